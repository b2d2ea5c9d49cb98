/** Reads folders in a thread of its own. */
import { parentPort, workerData } from "node:worker_threads";
import { runDiskWork } from "./disk-work";

parentPort?.postMessage(runDiskWork(workerData));
