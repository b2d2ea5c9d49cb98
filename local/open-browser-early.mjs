/**
 * Loaded by `--import` into the application on the stand-in shell: the browser opens while the services still start.
 * The application itself begins when the launcher has sent it their addresses.
 */
import { createRequire } from "node:module";
import { isMainThread } from "node:worker_threads";

// Its threads load this file as well. No addresses are sent to them, and they would wait for ever.
if (isMainThread) {
  const { app } = createRequire(import.meta.url)("electron");
  const addresses = new Promise((done) => process.once("message", done));
  app.setPath("userData", process.env.TOLVO_USER_DATA);
  // Where another instance has the folder, its browser has it too.
  if (app.requestSingleInstanceLock()) void app.whenReady();
  // Nothing else may keep the program alive yet.
  const waiting = setInterval(() => {}, 60_000);
  Object.assign(process.env, await addresses);
  clearInterval(waiting);
  // Node loads what `fetch` stands on at its first use, which else is when the page asks for its first files.
  void globalThis.Response;
}
