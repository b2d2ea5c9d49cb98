/** Runs the document storage inside its own thread, until it is told to stop. */
import { parentPort, workerData } from "node:worker_threads";
import { createClock } from "../clock";
import { startStorage } from "./index";
import type { ThreadAddress, ThreadOptions } from "./thread";

const { data, ahead, port } = workerData as ThreadOptions;
void startStorage({ data, clock: createClock(ahead), ...(port && { port }) }).then(({ url, keys, stop }) => {
  const address: ThreadAddress = { url, keys };
  parentPort?.postMessage(address);
  parentPort?.once("message", async () => {
    await stop();
    process.exit();
  });
});
