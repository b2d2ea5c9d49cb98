/*
 * Starts a worker thread with the `--import` hook and expects its message, which never comes if
 * the hook keeps the thread waiting for addresses.
 */
import { once } from "node:events";
import { Worker } from "node:worker_threads";
import { expect, test } from "vitest";

test("the application's threads don't wait for the addresses of the services", async () => {
  const hook = new URL("open-browser-early.mjs", import.meta.url).href;
  const thread = new Worker("require('node:worker_threads').parentPort.postMessage('works')", {
    eval: true,
    execArgv: ["--import", hook],
  });
  expect(await once(thread, "message")).toEqual(["works"]);
});
