/** A model that shows which questions reached it: "#7#" among what it is told for the first time becomes "Answer to <7>." */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";

/**
 * Content is plain text or a list of blocks, and a block may hold content in turn, as the result
 * of a tool does.
 */
type Content = string | { text?: string; content?: Content }[];

/**
 * Port 0 lets the system pick a free one, which is read back once the server listens.
 */
export async function startEchoModel(): Promise<{ url: string; stop: () => void }> {
  const server = createServer((request, response) => void answer(request, response));
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, stop: () => void server.close() };
}

async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
  let body = "";
  for await (const chunk of request) body += chunk;
  const messages = (JSON.parse(body).messages as { role: string; content: Content }[]).map((message) => ({
    role: message.role,
    text: saidText(message.content),
  }));
  // Finds the last reply that already carried an answer. With none the index is -1, and the slice
  // below begins at 0, the whole conversation.
  const answered = messages.findLastIndex(({ role, text }) => role === "assistant" && text.includes("Answer to <"));
  const asked = messages.slice(answered + 1).filter(({ role }) => role === "user");
  // The set drops repeats: "#7# and #8#, again #7#" gives 7 and 8, in that order.
  const marks = new Set(asked.flatMap(({ text }) => [...text.matchAll(/#(\d+)#/g)].map(([, mark]) => mark)));

  response.writeHead(200, { "content-type": "text/event-stream" });
  const send = (type: string, data: object = {}) =>
    response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`);
  const message = { id: "m", type: "message", role: "assistant", model: "echo", content: [], stop_reason: null };
  send("message_start", { message: { ...message, usage: { input_tokens: 1, output_tokens: 1 } } });
  send("content_block_start", { index: 0, content_block: { type: "text", text: "" } });
  // All answers in one piece: a note may cut the reply between any two.
  const answers = [...marks].map((mark) => `Answer to <${mark}>. `).join("");
  // The split falls behind each space and keeps it, so the nine words follow one by one after the
  // answers. At 60 ms each the reply lasts at least 600 ms, time enough to interrupt it.
  for (const text of [answers, ..."And so on for a while, as answers do.".split(/(?<= )/)]) {
    await sleep(60);
    // Whoever asked may have hung up during the pause, and then there is nobody left to write to.
    if (response.destroyed) return;
    send("content_block_delta", { index: 0, delta: { type: "text_delta", text } });
  }
  send("content_block_stop", { index: 0 });
  send("message_delta", { delta: { stop_reason: "end_turn" }, usage: { output_tokens: 1 } });
  send("message_stop");
  response.end();
}

/**
 * Goes down into nested blocks until it meets text. A block with neither text nor content counts
 * as empty.
 */
const saidText = (content: Content): string =>
  typeof content === "string"
    ? content
    : content.map((block) => block.text ?? saidText(block.content ?? "")).join("\n");
