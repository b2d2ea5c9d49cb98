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

/**
 * A request in the order in which the provider reads it.
 * @param {Record<"tools" | "system" | "messages", any[] | undefined>} request
 */
function blocksOf({ tools = [], system = [], messages = [] }) {
  const blocks = [...tools, ...system, ...messages.flatMap(({ content }) => content)];
  return blocks.map(({ cache_control, ...block }) => ({
    text: JSON.stringify(block),
    isMarked: Boolean(cache_control),
  }));
}

/** @param {{ text: string }[]} blocks */
const sizeOf = (blocks) => blocks.reduce((sum, { text }) => sum + text.length, 0);

/** How much of a request stands, in the same words, before a cache mark of the request before it. */
function readBefore(/** @type {number} */ at) {
  const [before = [], now = []] = requests.slice(at - 1);
  const firstNew = now.findIndex(({ text }, index) => text !== before[index]?.text);
  const same = before.slice(0, firstNew < 0 ? now.length : firstNew);
  const share = sizeOf(same.slice(0, same.findLastIndex(({ isMarked }) => isMarked) + 1)) / sizeOf(now);
  return `${(100 * share).toFixed(1)} %`;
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
  const chat = await newChat();
  const at = requests.length;
  for (const asked of [chat, chat, await newChat()]) await ask(asked);
  const tokens = Math.round(sizeOf(requests[at] ?? []) / 4);
  console.log(
    `read before: ${readBefore(at + 1)} of a chat's second call, ${readBefore(at + 2)} of a new chat's first one`,
  );
  console.log(`the first call has about ${tokens} tokens`);
} finally {
  await stop();
  model.close();
}
