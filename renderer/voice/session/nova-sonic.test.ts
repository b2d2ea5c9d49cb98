/*
 * Checks what a connection sends and reports without any socket, and then the matching of live
 * words by itself. The helper open() gathers outgoing frames in one array and emitted events in
 * another, and hear() feeds gateway events in and shortens what comes of them to one string per
 * event. Lists are compared whole, so the order of events counts as much as their content. Turns,
 * blocks and calls live in a connection, so each case opens its own. The last test needs no
 * connection, but a clock that it moves by hand.
 */
import { expect, test } from "vitest";
import { LiveUserWords } from "./live-words";
import { type NovaSonicOptions, novaSonicProtocol } from "./nova-sonic";
import type { VoiceProtocolEvent, VoiceSessionSetup } from "./protocol";
import type { VoiceTurn } from "./transcript";

const SETUP: VoiceSessionSetup = { instructions: "Help.", tools: [], endpointing: "relaxed", history: [] };

function open(setup: Partial<VoiceSessionSetup> = {}, options: NovaSonicOptions = {}) {
  const sent: { name: string; body: Record<string, unknown> }[] = [];
  const events: VoiceProtocolEvent[] = [];
  let ids = 0;
  // Ids count up instead of being random. The writer draws id1 and id2 for the prompt and the
  // microphone's block, then one more for each block of text or tool result. The options come
  // last, so a test may replace newId.
  const connection = novaSonicProtocol({ newId: () => `id${++ids}`, ...options }).open(
    { ...SETUP, ...setup },
    {
      send: (frame) => {
        // A frame holds one event under one name, so its first entry is all there is.
        const [[name, body]] = Object.entries(JSON.parse(frame).event) as [[string, Record<string, unknown>]];
        sent.push({ name, body });
      },
      emit: (event) => events.push(event),
    },
  );
  /** What frames of the gateway come to. */
  const hear = (...frames: object[]) => {
    // Emptied in place, because emit and the tests hold this same array. This also drops the
    // "ready" that opening has emitted.
    events.length = 0;
    for (const event of frames) connection.receive(JSON.stringify({ event }));
    return events.map((event) =>
      [event.type, "turnId" in event ? event.turnId : "", "text" in event ? event.text : ""].join(" ").trim(),
    );
  };
  return { connection, sent, events, hear, names: () => sent.splice(0).map(({ name }) => name) };
}

/**
 * The stage is JSON inside a string, one of the two forms that generationStage reads. With no
 * stage given, JSON.stringify leaves the key out and the string is "{}".
 */
const block = (contentId: string, role: string, type: string, stage?: string) => ({
  contentStart: { contentId, role, type, additionalModelFields: JSON.stringify({ generationStage: stage }) },
});
const words = (contentId: string, content: string) => ({ textOutput: { contentId, content } });
/**
 * The content must not be empty, or audioOutput would ignore it.
 */
const sound = (contentId: string) => ({ audioOutput: { contentId, content: "AAAA" } });
const end = (contentId: string, stopReason = "") => ({ contentEnd: { contentId, stopReason } });

test("a connection begins with its settings, its tools and the newest of what was said", () => {
  const said = (text: string, role: VoiceTurn["role"] = "user") => ({ role, turnId: text, text });
  // New and Old come to six characters and fit into the ten allowed; the twelve x's no longer fit,
  // and the blank entry is left out.
  const history = [said("x".repeat(12)), said("Old", "assistant"), said(" "), said("New")];
  const inputSchema = { type: "object" as const };
  const tools = [{ name: "go", description: "Goes.", inputSchema, mode: "blocking" as const }];
  const { sent, events, connection } = open({ history, tools, voice: "amy" }, { maxHistoryChars: 10 });
  expect(events).toEqual([{ type: "ready" }]);
  expect(sent[0]?.body).toMatchObject({ turnDetectionConfiguration: { endpointingSensitivity: "LOW" } });
  expect(sent[1]?.body).toMatchObject({
    audioOutputConfiguration: { voiceId: "amy", sampleRateHertz: 24_000 },
    toolConfiguration: { tools: [{ toolSpec: { name: "go", inputSchema: { json: '{"type":"object"}' } } }] },
  });
  const texts = sent.filter(({ name }) => name === "textInput").map(({ body }) => body.content);
  // The instructions go out as a textInput too, ahead of the history.
  expect(texts).toEqual(["Help.", "Old", "New"]);
  sent.length = 0;
  connection.endUserAudio?.();
  // The default 800 ms of silence goes out in pieces of 32 ms: 800 / 32 = 25 frames.
  expect(sent).toHaveLength(25);
  connection.close();
  // Leaves no frame behind, since the writer is closed. The slice below skips the 25 pieces of
  // silence.
  connection.sendText("late");
  expect(sent.slice(25).map(({ name }) => name)).toEqual(["contentEnd", "promptEnd", "sessionEnd"]);
});

// Each row holds a name, the frames and the strings expected of them. In the first, the written
// "Yes." comes after END_TURN and still joins assistant-1, with no second turn-start. In the
// third, the final text has used up three live words, so the fourth, "now", shows under
// user-live-2. In the last, "constructor" must not reach a method that every object inherits.
test.each<[string, object[], string[]]>([
  [
    "an answer whose last words come in writing after its sound",
    [
      block("t", "ASSISTANT", "TEXT", "SPECULATIVE"),
      words("t", "Yes."),
      block("s", "ASSISTANT", "AUDIO"),
      sound("s"),
      end("s", "END_TURN"),
      block("f", "ASSISTANT", "TEXT", "FINAL"),
      words("f", "Yes."),
    ],
    [
      "turn-start assistant-1",
      "transcript assistant-1 Yes.",
      "audio assistant-1",
      "turn-end assistant-1",
      "transcript assistant-1 Yes.",
    ],
  ],
  [
    "an answer that the user spoke over",
    [block("t", "ASSISTANT", "TEXT"), words("t", ' { "interrupted" : true } ')],
    ["turn-start assistant-1", "turn-end assistant-1"],
  ],
  [
    "a question whose words came live",
    [
      { tolvoUserTranscript: { utteranceId: "u", text: "draft the" } },
      block("q", "USER", "TEXT"),
      { tolvoUserTranscript: { utteranceId: "u", text: "draft the letter" } },
      words("q", " "),
      words("q", "Draft the letter."),
      { tolvoUserTranscript: { utteranceId: "u", text: "draft the letter now" } },
      end("q"),
    ],
    [
      "transcript user-live-1 draft the",
      "turn-start user-live-1",
      "transcript user-live-1 draft the letter",
      "transcript user-live-1 Draft the letter.",
      "transcript user-live-2 now",
      "turn-end user-live-1",
    ],
  ],
  [
    "a hold line, which opens no turn",
    [sound("hold"), { toolUse: { toolUseId: "1", toolName: "find", content: "lease" } }, sound("hold")],
    ["audio hold-0", "tool-call", "audio hold-1"],
  ],
  [
    "several events in one frame, and what nobody knows",
    [{ ...words("x", "no role"), audioOutput: { contentId: "a", content: "AAAA" }, constructor: {}, else: {} }],
    ["turn-start assistant-1", "audio assistant-1"],
  ],
])("the window hears of %s", (_what, frames, events) => expect(open().hear(...frames)).toEqual(events));

// Call 1 was heard on this connection and gets a toolResult; call 0 was not, so its result is told
// as the user's text. The input "the lease" is not JSON and arrives as the plain string.
test("a result answers the call it belongs to, or is told in words on a later connection", () => {
  const { connection, hear, sent, events } = open();
  hear({ toolUse: { toolUseId: "1", toolName: "find", content: "the lease" } });
  expect(events[0]).toMatchObject({ input: "the lease" });
  sent.length = 0;
  connection.sendToolResult("1", { status: "ok", content: ["a"] }, "find");
  connection.sendToolResult("0", { status: "error", message: "gone" }, "open");
  // Without the contentStart and contentEnd around it, each result is a single frame.
  expect(sent.filter(({ name }) => !name.startsWith("content")).map(({ name, body }) => [name, body.content])).toEqual([
    ["toolResult", '{"result":["a"]}'],
    ["textInput", '(The result of the earlier open request: {"error":"gone"})'],
  ]);
});

test("live words leave out what a turn has had, also when the next utterance repeats it", () => {
  let now = 0;
  let turns = 0;
  const live = new LiveUserWords(
    () => `live-${++turns}`,
    () => now,
  );
  expect(live.update("1", "file the")).toEqual({ turnId: "live-1", text: "file the" });
  live.finalized("live-1", "File the motion.");
  // Within the 2000 ms in which a new utterance may repeat the final text. The two differ in
  // capitals and the full stop, so they match only as plain words.
  now = 1500;
  expect(live.update("2", "file the motion")).toBeUndefined();
  // Three of the four words repeat the final text; the one left over gets a turn of its own.
  expect(live.update("2", "file the motion today")).toEqual({ turnId: "live-2", text: "today" });
  live.finalized("live-2", "Today.");
  // 7500 ms after the last final text, the same word counts as said anew.
  now = 9000;
  expect(live.update("3", "today")).toEqual({ turnId: "live-3", text: "today" });
});
