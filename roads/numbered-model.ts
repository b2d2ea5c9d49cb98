/**
 * A model that counts: asked "#7#" it says "7:1 7:2 7:3 …" between its steps, so that a test can tell whether all of an
 * answer arrived, once and in order.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";
import type { ContentBlock } from "../shared/chat";

/** What the model does in one call: it says so many numbers, and then uses a tool or ends. */
export type Part = { numbers: number; tool?: "askUser" | "writeFile" | "listFiles" };

type Message = { role: string; content: string | { type: string; text?: string }[] };
type Request = { messages: Message[]; tools?: unknown[] };

/**
 * The pause before each word makes an answer last long enough to be interrupted: 40 numbers take
 * at least a second.
 */
const PIECE_MS = 25;

export async function startNumberedModel() {
  // What is scripted, asked and ended is kept by mark, so several chats can use one server at once
  // without mixing their answers.
  const scripts = new Map<number, Part[]>();
  const asked = new Set<number>();
  const ended = new Set<number>();

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    let body = "";
    for await (const chunk of request) body += chunk;
    const { messages, tools = [] } = JSON.parse(body) as Request;
    // The latest user message with a mark decides. Later user messages without one, such as those
    // that bring a tool's result, are passed over, so the mark holds for all steps of an answer.
    const at = messages.findLastIndex((message) => message.role === "user" && markOf(message) !== undefined);
    // Without any marked message `at` is -1, and the mark falls back to 0.
    const mark = (messages[at] && markOf(messages[at])) ?? 0;
    const parts = scripts.get(mark) ?? [];
    // The server keeps no count of steps: each assistant message since the mark is a step already
    // done. After "#7#", one tool call and its result, the place is 1, the second part.
    const place = messages.slice(at + 1).filter(({ role }) => role === "assistant").length;
    // A call that offers no tools gets "Fine." whatever is scripted, and so does a call beyond the
    // last part.
    const part = tools.length > 0 ? parts[place] : undefined;
    asked.add(mark);

    response.writeHead(200, { "content-type": "text/event-stream" });
    const send = (type: string, data: object = {}) =>
      response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`);
    const message = { id: "m", type: "message", role: "assistant", model: "counting", content: [], stop_reason: null };
    send("message_start", { message: { ...message, usage: { input_tokens: 1, output_tokens: 1 } } });
    send("content_block_start", { index: 0, content_block: { type: "text", text: "" } });
    for (const word of part ? numbersOf(mark, parts, place) : ["Fine."]) {
      await sleep(PIECE_MS);
      // The reader has hung up. Returning here also keeps the mark out of `ended`, since this call
      // didn't get to its end.
      if (response.destroyed) return;
      send("content_block_delta", { index: 0, delta: { type: "text_delta", text: word } });
    }
    send("content_block_stop", { index: 0 });
    if (part?.tool) {
      // The id is built from mark and place, so it differs from step to step. The input starts out
      // empty and follows as JSON in a delta of its own.
      const use = { type: "tool_use", id: `t${mark}-${place}`, name: part.tool, input: {} };
      const input = JSON.stringify(inputOf(part.tool, `${mark}-${place}`));
      send("content_block_start", { index: 1, content_block: use });
      send("content_block_delta", { index: 1, delta: { type: "input_json_delta", partial_json: input } });
      send("content_block_stop", { index: 1 });
    } else ended.add(mark);
    const reason = part?.tool ? "tool_use" : "end_turn";
    send("message_delta", { delta: { stop_reason: reason }, usage: { output_tokens: 1 } });
    send("message_stop");
    response.end();
  }

  const server = createServer((request, response) => void answer(request, response));
  // Port 0 lets the system pick a free one, which is known only once the server listens; the
  // address below is read after that.
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    stop: () => void server.close(),
    // Has to come before the question is asked, as an unknown mark has no parts. Telling the same
    // mark again replaces its script.
    tell: (mark: number, parts: Part[]) => void scripts.set(mark, parts),
    isAsked: (mark: number) => asked.has(mark),
    hasEnded: (mark: number) => ended.has(mark),
    /** The whole answer as `readAnswer` reads it. */
    answerTo: (mark: number) => {
      // Built from the script alone, without regard to what was sent. For mark 7 with two numbers
      // and `listFiles`, then one number, it gives "7:17:2[listFilesdone]7:3". White space goes,
      // here and in `readAnswer`, so that paragraph breaks between blocks don't count as
      // differences.
      const parts = scripts.get(mark) ?? [];
      return parts
        .map(({ tool }, place) => numbersOf(mark, parts, place).join("") + (tool ? shownStep(tool, mark, place) : ""))
        .join("")
        .replace(/\s/g, "");
    },
  };
}

/** What a reader finds in the replies, step by step. */
export function readAnswer(blocks: ContentBlock[]): string {
  // Keeps the blocks in their order, so a step that is missing, doubled or misplaced makes the
  // text differ from `answerTo`. A tool's status is part of it: a step that isn't done yet doesn't
  // match either.
  return blocks
    .map((block) => {
      if (block.type === "text") return block.text;
      if (block.type === "document") return `[${block.filename}]`;
      const answers = block.answers?.map(({ question, answer }) => `${question}${answer}`) ?? [];
      return `[${[block.toolName, ...answers, block.status].join(" ")}]`;
    })
    .join("")
    .replace(/\s/g, "");
}

/**
 * Has to agree with what `readAnswer` makes of the input from `inputOf`; a change to one needs the
 * other. A question counts as answered with "State", so a test has to choose that option. A
 * written file shows twice, as the tool's step and as the document, named without its folder.
 */
function shownStep(tool: NonNullable<Part["tool"]>, mark: number, place: number): string {
  if (tool === "askUser") return `[askUser Which, ${mark}-${place}?State done]`;
  return tool === "writeFile" ? `[writeFile done][Paper ${mark}-${place}.md]` : "[listFiles done]";
}

function inputOf(tool: NonNullable<Part["tool"]>, name: string): object {
  if (tool === "writeFile") return { path: `Generated Documents/Paper ${name}.md`, content: `Paper ${name}` };
  if (tool === "listFiles") return {};
  const options = ["State", "Federal"].map((label) => ({ label, description: `The ${label} court` }));
  return { questions: [{ question: `Which, ${name}?`, header: "Court", multiSelect: false, options }] };
}

function numbersOf(mark: number, parts: Part[], place: number): string[] {
  // Counting goes on across the parts: with parts of 2 and 3 numbers, the second says 7:3, 7:4 and
  // 7:5. A gap or a repeat between steps is therefore visible in the numbers themselves.
  const before = parts.slice(0, place).reduce((sum, { numbers }) => sum + numbers, 0);
  return Array.from({ length: parts[place]?.numbers ?? 0 }, (_, index) => `${mark}:${before + index + 1} `);
}

function markOf({ content }: Message): number | undefined {
  // Blocks without text count as empty, and the line break between blocks keeps a mark from being
  // pieced together out of two of them. If a message holds several marks, the first one counts.
  const texts = typeof content === "string" ? [content] : content.map(({ text }) => text ?? "");
  const mark = /#(\d+)#/.exec(texts.join("\n"))?.[1];
  return mark === undefined ? undefined : Number(mark);
}
