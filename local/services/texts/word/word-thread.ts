/** Does one piece of work on a Word file, in a thread of its own. */
import { parentPort, workerData } from "node:worker_threads";
import { WORD_WORK } from "./word-work";
import type { WordOrder } from "./work-on-word";

const { name, input } = workerData as WordOrder;
const work = WORD_WORK[name] as (...input: unknown[]) => unknown;
void Promise.resolve(work(...input)).then((result) => parentPort?.postMessage(result));
