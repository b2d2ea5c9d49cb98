/** From the start of a turn until its first model call, in a new session against one that goes on. Aim: under 300 ms. */
import { createServer } from "node:http";
import { api } from "../backend/_generated/api.js";
import { openApplication } from "./lib/application.mjs";
import { compare } from "./lib/compare.mjs";

/** Called when the model is asked; what it answers does not matter. */
let onCall = () => {};
const model = createServer((request, response) => {
  onCall();
  request.resume().on("end", () => response.writeHead(400).end("{}"));
});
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
} finally {
  await stop();
  model.close();
}
