/** Finds the citations of one long draft in a thread of its own, so that the window doesn't wait for it. */
import { parentPort, workerData } from "node:worker_threads";
import { type DraftWork, readDraftWithForms } from "../../../shared/legal/verifier/read-draft";

parentPort?.postMessage(readDraftWithForms(workerData as DraftWork));
