/** A word of the model on its way from the provider's server to the screen. */
import { createServer } from "node:http";
import { openApplication } from "./lib/application.mjs";
import { compare } from "./lib/compare.mjs";

/**
 * Handed to `compare` as if it were a rival's time, so a ratio below 1 means that the aim is met.
 */
const AIM_MS = 400;

/** @type {import("node:http").ServerResponse | undefined} */
let reply;
let onReply = () => {};
const model = createServer((request, response) => {
  // The question itself isn't read, but its body must be drained or `end` would not come.
  request.resume().on("end", () => {
    // Kept open and shared with `send`, so that the round decides when the word leaves.
    reply = response.writeHead(200, { "content-type": "text/event-stream" });
    const usage = { input_tokens: 1, output_tokens: 1 };
    const message = { id: "m", type: "message", role: "assistant", model: "m", content: [], usage };
    // The opening events go out ahead of the clock, which leaves only the word itself to be
    // measured.
    send({ type: "message_start", message });
    send({ type: "content_block_start", index: 0, content_block: { type: "text", text: "" } });
    onReply();
  });
});
await new Promise((done) => model.listen(0, "localhost", () => done(undefined)));
const { port } = /** @type {import("node:net").AddressInfo} */ (model.address());

const { page, matterId, stop } = await openApplication({
  TOLVO_MODEL_KEY: "none",
  TOLVO_MODEL_URL: `http://localhost:${port}`,
  TOLVO_CRITIC: "0",
});
try {
  await page.evaluate(`location.hash = "#/matters/${matterId}"`);
  await page.getByRole("button", { name: "New chat" }).waitFor();
  let count = 0;
  const wordToScreen = async () => {
    // A new word for each round: earlier answers can still be on the page, and a repeated word
    // would be found at once.
    const word = `Word${++count}`;
    const asked = new Promise((done) => {
      // Has to be in place before Enter is pressed, as the request may arrive right after.
      onReply = () => done(undefined);
    });
    await page.getByRole("textbox", { name: "Ask Tolvo" }).fill("Say a word.");
    await page.keyboard.press("Enter");
    await asked;
    // The page is already being watched when the clock starts and the word is sent.
    const seen = page.getByText(word).waitFor();
    const start = performance.now();
    send({ type: "content_block_delta", index: 0, delta: { type: "text_delta", text: `${word} is what I say. ` } });
    await seen;
    const time = performance.now() - start;
    // These events end the answer. The round then waits until the Stop button is gone, so that the
    // next question meets an idle chat.
    send({ type: "content_block_stop", index: 0 });
    send({ type: "message_delta", delta: { stop_reason: "end_turn" }, usage: { output_tokens: 1 } });
    send({ type: "message_stop" });
    reply?.end();
    await page.getByRole("button", { name: "Stop" }).waitFor({ state: "detached" });
    return time;
  };
  // The first round also pays for starting the chat, so its time is dropped.
  await wordToScreen();
  await compare("a word from the provider to the screen", wordToScreen, "the aim", async () => AIM_MS, 9);
} finally {
  await stop();
  model.close();
}

/** @param {{ type: string, [field: string]: unknown }} event */
function send(event) {
  // One server-sent event: its name, its data on a single line, and the blank line that closes it.
  reply?.write(`event: ${event.type}\ndata: ${JSON.stringify(event)}\n\n`);
}
