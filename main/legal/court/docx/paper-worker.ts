/** Does one piece of work on a paper in a thread of its own. */
import { parentPort, workerData } from "node:worker_threads";
import { doPaperWork, type PaperWork } from "./paper-work";

parentPort?.postMessage(doPaperWork(workerData as PaperWork));
