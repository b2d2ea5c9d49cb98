/*
 * Times one long streamed answer through the engine and through the bare client, each drained to
 * its end, and shares the time among its pieces.
 */
import { compare, createClient, createEngine, readReply, withReplies } from "../main/agent/testing/compare-with-client";

export const name = "assistant: microseconds per streamed piece of text, against the model client alone";
export const aim = "at most 1.2 times the client's";

const DELTAS = 20_000;

export function run(): Promise<{ ours: number; rival: number }> {
  const perDelta = async (work: () => Promise<unknown>) => {
    const start = performance.now();
    await withReplies(() => ({ deltas: DELTAS }), work);
    // Milliseconds become microseconds here: 40 ms for 20,000 pieces are 2 each.
    return ((performance.now() - start) * 1000) / DELTAS;
  };
  return compare(
    () =>
      perDelta(async () => {
        for await (const _ of createEngine().run("Tell me about the lease.")) {
        }
      }),
    () => perDelta(() => readReply(createClient(), [{ role: "user", content: "Tell me about the lease." }])),
  );
}
