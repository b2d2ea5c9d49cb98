/** Does the heavy work of the checks in a thread of its own, which starts with the first job and ends when idle. */
import { existsSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { Worker } from "node:worker_threads";
import { sendCrashReport } from "../../shell/report";
import type { Answer, Request } from "./check-thread";
import { type Jobs, runJob, sendJobsTo } from "./thread-jobs";

const THREAD_FILE = "./check-thread.js";
const IDLE_MS = 60_000;

export function createAside(thread: URL, idleMs = IDLE_MS): Jobs {
  const waiting = new Map<number, { resolve: (result: unknown) => void; reject: (error: unknown) => void }>();
  let worker: Worker | undefined;
  let idle: NodeJS.Timeout | undefined;
  let lastId = 0;

  function start(): Worker {
    const started = new Worker(thread);
    // Neither the thread nor its timer keeps the application from quitting.
    started.unref();
    started.on("message", (message: Answer) => {
      if ("report" in message) return sendCrashReport(...message.report);
      const job = waiting.get(message.id);
      waiting.delete(message.id);
      if ("error" in message) job?.reject(Object.assign(new Error(message.error.message), message.error));
      else job?.resolve(message.result);
      if (waiting.size === 0) idle = setTimeout(() => end(started), idleMs).unref();
    });
    started.on("error", (error) => end(started, error));
    started.on("exit", (code) => end(started, new Error(`The thread of the checks ended with ${code}.`)));
    return started;
  }

  /** A paper that brought the thread down would bring down the application as well: it is not tried again here. */
  function end(ended: Worker, error?: unknown): void {
    if (worker !== ended) return;
    worker = undefined;
    void ended.terminate();
    for (const { reject } of waiting.values()) reject(error);
    waiting.clear();
  }

  return sendJobsTo((order) => {
    clearTimeout(idle);
    const id = ++lastId;
    return new Promise((resolve, reject) => {
      waiting.set(id, { resolve, reject });
      worker ??= start();
      worker.postMessage({ id, ...order } satisfies Request);
    });
  });
}

const thread = new URL(THREAD_FILE, import.meta.url);
// Programs that were not built, such as unit tests, have no file for the thread.
export const aside: Jobs = existsSync(fileURLToPath(thread)) ? createAside(thread) : sendJobsTo(runJob);
