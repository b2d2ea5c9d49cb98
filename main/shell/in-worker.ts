import { Worker } from "node:worker_threads";

/** Runs one piece of work in a thread of its own, so that the window goes on answering. `file` is a built program. */
export function runInWorker<Result>(file: URL, workerData: unknown): Promise<Result> {
  return new Promise((resolve, reject) => {
    const worker = new Worker(file, { workerData });
    worker.once("message", resolve);
    worker.once("error", reject);
    worker.once("exit", (code) => reject(new Error(`${file.pathname.split("/").at(-1)} ended with ${code}.`)));
  });
}
