/** The assistant's engine against the bare model client on the same replies: text, tool steps, memory. */
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { buildForBench } from "./lib/built.mjs";
import { compare, timed } from "./lib/compare.mjs";

const built = await buildForBench("agent", ["main/agent/testing/compare-with-client.ts"]);
/** @type {typeof import("../main/agent/testing/compare-with-client")} */
const { askMuch, streamText, takeToolSteps } = await import(`${built}/compare-with-client.js`);

/** @param {{ ours(count: number): Promise<unknown>, client(count: number): Promise<unknown> }} work @param {number} count */
const both = async (work, count) => {
  await work.ours(count);
  await work.client(count);
  return /** @type {const} */ ([() => timed(() => work.ours(count)), () => timed(() => work.client(count))]);
};

const [ourText, clientText] = await both(streamText, 50_000);
await compare("50,000 streamed pieces of text (aim: ratio 1.2)", ourText, "the model client alone", clientText, 9);
const [ourSteps, clientSteps] = await both(takeToolSteps, 250);
await compare("250 tool steps (aim: 500 ms more)", ourSteps, "the model client alone", clientSteps, 9);
const longTalk = () => timed(() => askMuch.ours(2000));
const shortTalks = () =>
  timed(async () => {
    for (let talk = 0; talk < 10; talk++) await askMuch.ours(200);
  });
await compare(
  "a conversation of 2,000 questions (aim: ratio 10, as its history)",
  longTalk,
  "ten of 200",
  shortTalks,
  3,
);

setFlagsFromString("--expose_gc");
/** @type {() => void} */
const collectGarbage = runInNewContext("gc");

/** Megabytes that stay in use as long as the conversation is kept. @param {() => Promise<unknown>} converse */
async function held(converse) {
  collectGarbage();
  const before = process.memoryUsage().heapUsed;
  const kept = [await converse()];
  collectGarbage();
  const megabytes = (process.memoryUsage().heapUsed - before) / 1e6;
  return kept.length > 0 ? megabytes : 0;
}

const ours = await held(() => askMuch.ours(2000));
const client = await held(() => askMuch.client(2000));
console.log(`memory after 2,000 questions: ${ours.toFixed(1)} MB; the model client alone: ${client.toFixed(1)} MB`);
