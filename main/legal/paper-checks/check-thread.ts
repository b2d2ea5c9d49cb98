/** A thread of its own for the checks. Jobs run at the same time as far as they wait for the disk. */
import { parentPort } from "node:worker_threads";
import { type CrashTransport, setCrashTransport } from "../../shell/report";
import { type Order, runJob } from "./thread-jobs";

export type Request = Order & { id: number };
export type Answer =
  | { id: number; result: unknown }
  // An error that is sent as one arrives without its own name.
  | { id: number; error: { name: string; message: string } }
  | { report: Parameters<CrashTransport> };

const answer = (message: Answer) => parentPort?.postMessage(message);

setCrashTransport((...report) => answer({ report }));

parentPort?.on("message", async ({ id, ...order }: Request) => {
  try {
    answer({ id, result: await runJob(order) });
  } catch (error) {
    const { name, message } = error instanceof Error ? error : new Error(String(error));
    answer({ id, error: { name, message } });
  }
});
