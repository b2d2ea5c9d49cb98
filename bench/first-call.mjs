/**
 * From the start of a turn until its first model call, in a new session against one that goes on. Aim: under 300 ms.
 * And how much of a request the provider has already read with the one before. Aim: 90 % from the second call on.
 */
import { createServer } from "node:http";
import { api } from "../backend/_generated/api.js";
import { openApplication } from "./lib/application.mjs";
import { compare } from "./lib/compare.mjs";

/** Called when the model is asked; what it answers does not matter. */
let onCall = () => {};
/** @type {{ text: string, isMarked: boolean }[][]} */
const requests = [];
const model = createServer(async (request, response) => {
  onCall();
  const chunks = [];
  for await (const chunk of request) chunks.push(chunk);
  requests.push(blocksOf(JSON.parse(Buffer.concat(chunks).toString())));
  response.writeHead(400).end("{}");
});

/** A request in the order in which the provider reads it. */
function blocksOf({ tools = [], system = [], messages = [] }) {
  const blocks = [...tools, ...system, ...messages.flatMap(({ content }) => content)];
  return blocks.map(({ cache_control, ...block }) => ({
    text: JSON.stringify(block),
    isMarked: Boolean(cache_control),
  }));
}

/** The share of `now` that stands, in the same words, before a cache mark of `before`. */
function cachedShare(before, now) {
  let [read, same, total] = [0, 0, 0];
  const firstNew = now.findIndex(({ text }, at) => text !== before[at]?.text);
  for (const [at, { text }] of now.entries()) {
    total += text.length;
    if (firstNew >= 0 && at >= firstNew) continue;
    same += text.length;
    if (before[at]?.isMarked) read = same;
  }
  return read / total;
}
await new Promise((done) => model.listen(0, "localhost", () => done(undefined)));
const { port } = /** @type {import("node:net").AddressInfo} */ (model.address());

const { page, backend, matterId, stop } = await openApplication({
  TOLVO_MODEL_KEY: "none",
  TOLVO_MODEL_URL: `http://localhost:${port}`,
});
try {
  /** @param {string} conversationId */
  const ask = async (conversationId) => {
    const start = performance.now();
    /** @type {Promise<number>} */
    const called = new Promise((done) => {
      onCall = () => done(performance.now() - start);
    });
    const turn = page.evaluate(`api.agent.start(${JSON.stringify({ conversationId, matterId, message: "Hello" })})`);
    const time = await called;
    await turn;
    return time;
  };
  const newChat = () => backend.mutation(api.chats.createChat, { matterId, title: "Benchmark" });
  const known = await newChat();
  await ask(known);
  await compare(
    "first model call of a new session",
    async () => ask(await newChat()),
    "of one that goes on",
    () => ask(known),
  );
  const [first, second, third] = await Promise.all([]).then(async () => {
    const started = requests.length;
    const chat = await newChat();
    await ask(chat);
    await ask(chat);
    await ask(await newChat());
    return requests.slice(started);
  });
  const percent = (share) => `${(100 * share).toFixed(1)} %`;
  console.log(
    `read before: ${percent(cachedShare(first, second))} of a chat's second call, ${percent(cachedShare(second, third))} of a new chat's first; ${Math.round(second.reduce((sum, { text }) => sum + text.length, 0) / 4)} tokens`,
  );
} finally {
  await stop();
  model.close();
}
