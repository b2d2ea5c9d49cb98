/** Reads one long draft in a thread of its own. */
import { parentPort, workerData } from "node:worker_threads";
import { type DraftWork, readDraftWithForms } from "../../../shared/legal/verifier/read-draft";

parentPort?.postMessage(readDraftWithForms(workerData as DraftWork));
