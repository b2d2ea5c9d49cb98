/** The storage in a thread of its own: files that come in and are read don't keep the firm's records waiting. */
import { Worker } from "node:worker_threads";
import type { StorageKeys } from "../../../shared/presign";
import type { Clock } from "../clock";
import type { Storage } from "./index";
import { openObjects } from "./objects";

export type ThreadOptions = { data: string; ahead: Clock["ahead"]; port: number | undefined };
export type ThreadAddress = { url: string; keys: StorageKeys };

export async function startStorageThread(options: { data: string; clock: Clock; port?: number }): Promise<Storage> {
  const { data, clock, port } = options;
  // Opening clears away what an earlier run left unfinished, so it comes before anything new can begin.
  const objects = openObjects(data);
  const workerData: ThreadOptions = { data, ahead: clock.ahead, port };
  const thread = new Worker(new URL("./storage-thread.js", import.meta.url), { workerData });
  const { url, keys } = await new Promise<ThreadAddress>((done, fail) => {
    thread.once("message", done);
    thread.once("error", fail);
  });
  // Without its files the firm can't work: everything ends, and the launcher says so.
  thread.on("error", (error) => {
    throw error;
  });
  return {
    url,
    keys,
    objects,
    stop: () =>
      new Promise((done) => {
        thread.once("exit", () => done());
        thread.postMessage("stop");
      }),
  };
}
