/*
 * Runs the real partner against two local HTTP servers that stand in for the speech service and
 * the model. Sound of known length and loudness goes in, and the tests check what each service was
 * sent and what came back. The servers' answers depend on lists shared by the whole file, so the
 * tests rely on their order.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { readBody, readJson, type Server, serve } from "../../http";
import type { ToolResult, Turn } from "./partner";
import { partnerFrom } from "./services";
import { createSentences } from "./thinking";

type Asked = { system: string; messages: { role: string; content: unknown }[]; tools: { name: string }[] };

/**
 * Each request to write something down takes the next text. The first test uses up both; later
 * requests get a segment without text.
 */
const heard = ["Open the lease,", "please."];
let heardMs: number[] = [];
const asked: Asked[] = [];
let speech: Server;
let model: Server;

beforeAll(async () => {
  speech = await serve("the speech service", async (exchange) => {
    if (exchange.url.pathname === "/v1/audio/speech") {
      // Three bytes are one and a half 16-bit samples, so the cut between the two writes falls
      // inside a sample.
      exchange.response.write(Buffer.from([1, 2, 3]));
      setTimeout(() => exchange.response.end(Buffer.from([4, 5, 6])), 20);
      return;
    }
    // Latin-1 makes one character of each byte, so the length of the text is the number of bytes
    // sent.
    const form = (await readBody(exchange)).toString("latin1");
    expect(form).toContain("WAVEfmt");
    // 32 bytes are one millisecond, as in `sound`. The form's other fields and the WAV header
    // count too and add a little.
    heardMs.push(form.length / 32);
    exchange.response.end(JSON.stringify({ segments: [{ start: 0, text: heard.shift() }] }));
  });
  model = await serve("the model", async (exchange) => {
    asked.push((await readJson(exchange)) as Asked);
    // The first request is answered with a tool call and every later one with text, so the model
    // has to be asked again after the tool.
    const blocks =
      asked.length === 1
        ? [{ type: "tool_use", id: "toolu_1", name: "go_to", input: {} }]
        : [{ type: "text", text: "" }];
    // The tool's input comes as a piece of JSON after an empty start, so it has to be gathered
    // from the stream.
    const delta =
      asked.length === 1
        ? { type: "input_json_delta", partial_json: '{"matter":"lease"}' }
        : { type: "text_delta", text: "It's open. Smith v. Jones is next." };
    const message = {
      id: "m",
      type: "message",
      role: "assistant",
      model: "m",
      content: [],
      usage: { input_tokens: 7 },
    };
    const events = [
      { type: "message_start", message },
      { type: "content_block_start", index: 0, content_block: blocks[0] },
      { type: "content_block_delta", index: 0, delta },
      { type: "content_block_stop", index: 0 },
      { type: "message_delta", delta: { stop_reason: "end_turn" }, usage: { output_tokens: 5 } },
      { type: "message_stop" },
    ];
    exchange.response.writeHead(200, { "content-type": "text/event-stream" });
    exchange.response.end(events.map((event) => `event: ${event.type}\ndata: ${JSON.stringify(event)}\n\n`).join(""));
  });
});
afterAll(() => Promise.all([speech.stop(), model.stop()]));

const talk = (record = (_used: object) => {}) => {
  const partner = partnerFrom("talk", { url: speech.url, model: "w" }, { url: model.url, key: "k" }, record);
  if (typeof partner === "string") throw new Error(partner);
  return partner;
};
/**
 * Repeats one little-endian sample whose high byte is `level`: level 20 gives 20 × 256 = 5120. 16
 * samples of two bytes make a millisecond.
 */
const sound = (ms: number, level: number) => Buffer.alloc(ms * 32, Buffer.from([0, level]));

test("what is said between two pauses is written down and joined; silence is never sent", async () => {
  const live: string[] = [];
  const ear = talk().listen((text) => live.push(text));
  const say = (ms: number, level: number) => {
    // Fed in steps of 20 ms, because pauses and lengths are judged after each buffer.
    for (let at = 0; at < ms; at += 20) ear.take(sound(20, level));
  };
  say(1000, 0);
  say(500, 20);
  // Longer than the 600 ms pause, so the first piece is sent while the ear is still open.
  say(700, 0);
  await expect.poll(() => live).toEqual(["Open the lease,"]);
  say(2000, 0);
  // No pause follows, so `finish` has to send this piece itself.
  say(300, 20);
  expect(await ear.finish()).toBe("Open the lease, please.");
  // An ear that heard nothing has nothing to send and gives an empty text.
  expect(
    await talk()
      .listen(() => {})
      .finish(),
  ).toBe("");
});

test("who speaks without a pause sees the words meanwhile, parted in a breath or where it is quietest", async () => {
  heardMs = [];
  const ear = talk().listen(() => {});
  const say = (ms: number, level: number) => {
    for (let at = 0; at < ms; at += 20) ear.take(sound(20, level));
  };
  say(3000, 20);
  // At 3240 ms the piece is still under 4000, so it needs a pause of 600 ms and goes on. After the
  // next 3000 ms of speech 200 ms are enough, and it closes at 3000 + 240 + 3000 + 200 = 6440 ms.
  say(240, 0);
  say(3000, 20);
  say(240, 0); // the first piece is long enough by now
  // The 40 ms of silence left over are kept as a lead. With 6000 ms of speech the softer 60 ms lie
  // between 6040 and 6100 ms, and when the piece reaches 8000 ms it is cut there. What remains
  // stays under 8000 ms, so no third piece is sent.
  say(6000, 20);
  say(60, 5);
  say(5000, 20);
  await expect.poll(() => heardMs).toHaveLength(2);
  // The requests can arrive in either order, so they are sorted: the second piece, about 6100 ms,
  // is the shorter. Rounding to 100 ms absorbs where exactly the cut falls.
  const [first = 0, second = 0] = heardMs.toSorted((one, other) => one - other);
  expect([Math.round(first / 100), Math.round(second / 100)]).toEqual([61, 65]);
});

test("the model does what it was asked for with the announced tools, then speaks sentence by sentence", async () => {
  const bills: object[] = [];
  const partner = talk((used) => bills.push(used));
  const calls: unknown[] = [];
  const turn: Turn = {
    said: "Open the lease",
    hasInterrupted: false,
    setup: {
      tools: [{ name: "go_to", description: "Open a screen.", inputSchema: { type: "object" } }],
      history: [{ role: "assistant", text: "Hello" }],
    },
    signal: new AbortController().signal,
    callTool: async (...call): Promise<ToolResult> => {
      calls.push(call);
      return { content: '{"ok":true}', isDone: true };
    },
  };
  const said: unknown[] = [];
  for await (const deed of partner.answer(turn)) said.push(deed);
  expect(calls).toEqual([["go_to", { matter: "lease" }]]);
  expect(said).toEqual([{ say: "It's open." }, { say: "Smith v. Jones is next." }]);
  // The history begins with the assistant, yet the first message sent is a user's; the history and
  // the new words follow it.
  expect(asked[0]).toMatchObject({
    system: expect.stringContaining("`leadAttorney`"),
    tools: [{ name: "go_to" }],
    messages: [{ role: "user" }, { content: "Hello" }, { content: "Open the lease" }],
  });
  // The result has to go back under the ID of the model's own tool call.
  expect(asked[1]?.messages.at(-1)).toMatchObject({ content: [{ tool_use_id: "toolu_1", content: '{"ok":true}' }] });
  // Usage is recorded once for each request, so a turn with one tool call makes two entries.
  expect(bills).toMatchObject([{ ai_context: 7, ai_output: 5 }, { ai_output: 5 }]);
});

test("speech arrives in whole samples, and a service that is gone says so", async () => {
  const { signal } = new AbortController();
  const pieces: Buffer[] = [];
  for await (const pcm of talk().speak("Yes.", signal)) pieces.push(pcm);
  // The service cut a sample in two, so the odd byte has to wait for the next chunk. The
  // comparison below shows that none is lost.
  expect(pieces.every(({ length }) => length % 2 === 0)).toBe(true);
  expect(Buffer.concat(pieces)).toEqual(Buffer.from([1, 2, 3, 4, 5, 6]));
  vi.spyOn(console, "error").mockImplementation(() => {});
  const gone = partnerFrom("dictate", { url: "http://localhost:9", model: "w" }, undefined, () => {});
  if (typeof gone === "string") throw new Error(gone);
  const ear = gone.listen(() => {});
  // 300 ms of loud sound is well over the least that counts as speech, so a request is really
  // tried.
  ear.take(sound(300, 20));
  await expect(ear.finish()).rejects.toThrow("The speech service doesn't answer.");
  // Whoever speaks on hears of it at once.
  expect(() => ear.take(sound(300, 20))).toThrow("The speech service doesn't answer.");
  // A missing model is told as a string, not thrown, so the caller can pass it on as a reason.
  expect(partnerFrom("talk", { url: speech.url, model: "w" }, undefined, () => {})).toContain("needs a model");
});

test("a sentence ends neither in a name nor in a number", () => {
  const sentences = createSentences();
  const text = 'It is $1.5 million. Mr. Hale v. Ortiz settled! "Good," he said. And';
  // Added letter by letter, as text may trickle in from a model. The full stops in `$1.5`, `Mr.`
  // and `v.` must not release a sentence, and a closing quotation mark stays with its words.
  expect([...text].flatMap((letter) => sentences.add(letter))).toEqual([
    "It is $1.5 million.",
    "Mr. Hale v. Ortiz settled!",
    '"Good," he said.',
  ]);
  // Words without an end are held back until `rest` asks for them; otherwise the last ones would
  // never be spoken.
  expect(sentences.rest()).toBe("And");
});
