/**
 * Has Word files read and changed by a thread that ends with its work. A small file can be made to take minutes and
 * gigabytes, and meanwhile this process has to serve everybody else.
 */
import { existsSync } from "node:fs";
import { availableParallelism } from "node:os";
import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { Worker } from "node:worker_threads";
import { createConnections, createLimiter } from "../../../../shared/limiter";
import { refuse } from "../programs/problems";
import { WORD_WORK, type WordWork } from "./word-work";

export type WordOrder = { name: keyof WordWork; input: unknown[] };

/** A thousand pages take a few seconds. */
const BOUNDS = { seconds: 20, megabytes: 1000 };

const THREAD_FILE = "./word-thread.js";
const thread = new URL(THREAD_FILE, import.meta.url);

const anywhere = createLimiter(Math.max(3, Math.floor(availableParallelism() / 2)));
/** Neither a file nor a matter with many such files takes all the threads. */
const [ofMatter, ofFile] = [createConnections(2), createConnections(1)];

/** `key`: whose turn it is, which goes by the file, and the folder of its matter. */
export function workOnWord<Name extends keyof WordWork>(
  key: string,
  name: Name,
  ...input: Parameters<WordWork[Name]>
): Promise<Awaited<ReturnType<WordWork[Name]>>> {
  const folder = dirname(dirname(key));
  return ofFile(key, () => ofMatter(folder, () => anywhere(() => runApart(thread, { name, input }))));
}

export async function runApart<Result>(file: URL, order: WordOrder, { seconds, megabytes } = BOUNDS): Promise<Result> {
  // Programs that were not built, such as unit tests, have no file for the thread.
  if (!existsSync(fileURLToPath(file))) {
    return (WORD_WORK[order.name] as (...input: unknown[]) => Result)(...order.input);
  }
  const worker = new Worker(file, { workerData: order, resourceLimits: { maxOldGenerationSizeMb: megabytes } });
  const timer = setTimeout(() => worker.terminate(), seconds * 1000);
  const outcome = await new Promise<{ result: Result } | { error?: unknown }>((done) => {
    worker.once("message", (result) => done({ result }));
    worker.once("error", (error) => done({ error }));
    worker.once("exit", () => done({}));
  });
  clearTimeout(timer);
  void worker.terminate();
  if ("result" in outcome) return outcome.result;
  const { error } = outcome;
  if (error && (error as { code?: string }).code !== "ERR_WORKER_OUT_OF_MEMORY") throw error;
  return refuse("too_large");
}
