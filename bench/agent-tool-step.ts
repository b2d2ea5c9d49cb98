/*
 * Times a run of tool steps in the engine against a client loop that adds the same kind of
 * messages by hand, both on prepared replies.
 */
import {
  compare,
  createClient,
  createEngine,
  readReply,
  readText,
  withReplies,
} from "../main/agent/testing/compare-with-client";

export const name = "assistant: milliseconds per tool step, against the model client alone";
export const aim = "at most 2 ms more than the client";

const STEPS = 200;

export function run(): Promise<{ ours: number; rival: number }> {
  const perStep = async (work: () => Promise<unknown>) => {
    const start = performance.now();
    // Replies ask for a tool while the call's number is below 200; the next one has text only,
    // which lets the engine finish.
    await withReplies((call) => ({ deltas: 5, ...(call < STEPS && { tool: "readFile" }) }), work);
    return (performance.now() - start) / STEPS;
  };
  return compare(
    () =>
      perStep(async () => {
        for await (const _ of createEngine().run("Read all exhibits.")) {
        }
      }),
    () =>
      perStep(async () => {
        const client = createClient();
        const messages: Parameters<typeof readReply>[1] = [{ role: "user", content: "Read all exhibits." }];
        // One round more than there are steps, for the closing answer. The whole history is sent
        // each time.
        for (let step = 0; step <= STEPS; step++) {
          messages.push({ role: "assistant", content: await readReply(client, messages) });
          messages.push({ role: "user", content: readText() });
        }
      }),
  );
}
