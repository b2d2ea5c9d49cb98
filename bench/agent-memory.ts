/*
 * Measures how much heap a long conversation leaves behind, in the engine and in a bare client
 * that keeps the same talk as a plain list of messages. Each side runs against prepared replies
 * and returns what it wants kept, and the heap is compared before and after with garbage collected
 * both times.
 */
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import {
  createClient,
  createEngine,
  readReply,
  readText,
  withReplies,
} from "../main/agent/testing/compare-with-client";

export const name = "assistant: megabytes held after 2,000 questions, against the model client with the same messages";
export const aim = "no more than the client's";

const QUESTIONS = 2000;

export async function run(): Promise<{ ours: number; rival: number }> {
  const ours = await held(async () => {
    const engine = createEngine();
    // Even calls ask for a tool and odd ones only answer, so a question that starts on an even
    // call takes two.
    await withReplies(
      (call) => ({ deltas: 5, ...(call % 2 === 0 && { tool: "readFile" }) }),
      async () => {
        for (let question = 0; question < QUESTIONS; question++) {
          for await (const _ of engine.run(`What does exhibit ${question} say?`)) {
          }
        }
      },
    );
    return engine;
  });
  const rival = await held(async () => {
    const client = createClient();
    const messages: Parameters<typeof readReply>[1] = [];
    await withReplies(
      () => ({ deltas: 5 }),
      async () => {
        for (let question = 0; question < QUESTIONS; question++) {
          messages.push({ role: "user", content: `What does exhibit ${question} say? ${readText()}` });
          // Only the newest question is sent, while the list keeps them all; it is the list that
          // is measured.
          messages.push({ role: "assistant", content: await readReply(client, messages.slice(-1)) });
        }
      },
    );
    return { client, messages };
  });
  return { ours, rival };
}

/** What stays in memory as long as the result is kept. */
async function held(make: () => Promise<unknown>): Promise<number> {
  // The flag takes effect for contexts made after it, so the collector is fetched from a new one.
  setFlagsFromString("--expose_gc");
  const collect: () => void = runInNewContext("gc");
  collect();
  const before = process.memoryUsage().heapUsed;
  // The array holds the result through the second collection, and is emptied only after the
  // reading. Heap growing from 30 to 35 million bytes gives 5.
  const kept = [await make()];
  collect();
  const megabytes = (process.memoryUsage().heapUsed - before) / 1e6;
  kept.length = 0;
  return megabytes;
}
