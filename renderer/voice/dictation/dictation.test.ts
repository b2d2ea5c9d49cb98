// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import StarterKit from "@tiptap/starter-kit";
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { formatPhoneInput } from "../../kit/fields/phone";
import { beginTalk, endTalk } from "../audio/microphone-meter";
import { playedSound } from "../testing";
import { startDictation } from "./dictation";
import { createEditableWords } from "./editable-text";
import { dictationTarget } from "./target";
import { fitBetween } from "./text-field";

/**
 * One microphone for the whole file: dictate hands its createCapture to startDictation, and a test
 * speaks through sound.microphone.hear.
 */
const sound = playedSound();
const notices: string[] = [];
/**
 * What the button of the latest notice would run. A notice without an action sets it back to
 * undefined.
 */
let copy: (() => unknown) | undefined;
// Vitest lifts this call above the imports. That works because the factory touches notices and
// copy only once notify is called.
vi.mock("../../kit", async (original) => ({
  ...(await original<object>()),
  notify(text: string, { action }: { action?: { run: () => unknown } }) {
    notices.push(text);
    copy = action?.run;
  },
}));

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // Emptied in place, because the mocked notify pushes into this very array.
  notices.length = 0;
  document.body.innerHTML = "<textarea></textarea>";
  // Where the browser can't type, the words are put in.
  document.execCommand = () => false;
  // The dictation swaps "/session" at the end of this address for "/dictate", which dictate waits
  // to see.
  vi.stubGlobal("api", {
    voice: { getSessionPass: async () => ({ ticket: "t", url: "wss://gate.example/v1/voice/session" }), log() {} },
  });
});

/** The last sign that a field listens takes a moment to fade. */
afterAll(() => vi.waitFor(() => expect(document.querySelector("[role=status]")).toBeNull()));

/** Somebody dictates where "|" stands, or with the words between two of them selected; without a text, where the caret is. */
async function dictate(text?: string, after?: Promise<void>) {
  const field = document.querySelector("textarea, input") as HTMLTextAreaElement;
  if (text !== undefined) {
    // "Dear |Judge Ito|, thanks" selects 5 to 14. With a single bar, as in "Judge | Thanks", the
    // third part is undefined: " Thanks" lands in the second, still counts as text, and nothing is
    // selected.
    const [before = "", selected = "", after] = text.split("|");
    field.value = before + selected + (after ?? "");
    field.focus();
    field.setSelectionRange(before.length, before.length + (after === undefined ? 0 : selected.length));
  }
  const sent: string[] = [];
  // State 0 is a connection still being made, so sound is kept and not sent until open is called.
  // The same object serves a second connection too, which puts its own handlers on it.
  const socket = {
    readyState: 0,
    // Sound is noted as one word, so that a test compares only the order and number of what was
    // sent.
    send: (what: unknown) => sent.push(typeof what === "string" ? what : "sound"),
    close() {},
  } as never;
  const gateway = socket as WebSocket;
  let address = "";
  let connections = 0;
  const { stop, placed } = startDictation(
    field,
    { matterId: "m 1", after },
    {
      createCapture: sound.createCapture,
      createSocket: (to) => {
        address = to;
        connections++;
        return gateway;
      },
    },
  );
  // The socket is made only after the session pass has arrived. Before that there are no handlers
  // for open, hear and close to call.
  await vi.waitFor(() => expect(address).toBe("wss://gate.example/v1/voice/dictate?matter=m%201"));
  return {
    sent,
    stop,
    placed,
    connections: () => connections,
    open() {
      // The state has to change as well: later sound and stop ask for it before they send.
      Object.assign(gateway, { readyState: 1 });
      gateway.onopen?.(new Event("open"));
    },
    // Works without open too, since the dictation takes answers whatever the state of the socket.
    hear: (words: string, done = false) =>
      gateway.onmessage?.(new MessageEvent("message", { data: JSON.stringify({ text: words, done }) })),
    close(code: number, reason = "") {
      Object.assign(gateway, { readyState: 3 });
      gateway.onclose?.({ code, reason } as CloseEvent);
    },
    /** Types where the old text stands. */
    edit: (old: string, by: string) =>
      field.setRangeText(by, field.value.indexOf(old), field.value.indexOf(old) + old.length),
    moveCaret: (to: number) => field.setSelectionRange(to, to),
    // The caret is drawn as "|", in the notation dictate takes.
    text: () => `${field.value.slice(0, field.selectionStart)}|${field.value.slice(field.selectionStart)}`,
  };
}

type Dictated = Awaited<ReturnType<typeof dictate>>;

// The third column happens between interim and final words. In the last two rows the words were
// altered by the user, or stand there more than once: then "to dismiss" is not put in, and what
// the user has stays.
test.each<[string, string, (field: Dictated) => void, string]>([
  ["an empty field", "|", () => {}, "I move to dismiss|"],
  ["after a word, before a point", "Dear Judge|.", () => {}, "Dear Judge I move to dismiss|."],
  ["after a blank", "Judge |", () => {}, "Judge I move to dismiss|"],
  ["a selection", "Dear |Judge Ito|, thanks", () => {}, "Dear I move to dismiss|, thanks"],
  [
    "while the caret is elsewhere",
    "Judge | Thanks",
    ({ moveCaret }) => moveCaret(2),
    "Ju|dge I move to dismiss Thanks",
  ],
  [
    "while something before it changes",
    "Judge |",
    ({ edit }) => edit("Judge", "Your Honor"),
    "Your Honor I move to dismiss|",
  ],
  ["when the user has changed the words", "|", ({ edit }) => edit("move", "MOVE"), "I |MOVE"],
  ["when the same words stand twice", "A |", ({ edit }) => edit("A ", "I move I move"), "I move I moveI move|"],
])("words dictated into %s", async (_where, text, meanwhile, result) => {
  const field = await dictate(text);
  field.hear("I");
  field.hear("I move");
  meanwhile(field);
  field.hear("I move to dismiss", true);
  expect(field.text()).toBe(result);
  // The final answer closes the microphone by itself: nobody called stop here.
  expect(sound.microphone.isOpen).toBe(false);
});

test.each<[string, (typed: string) => string, string, string[], string, string[]]>([
  ["forms a number", formatPhoneInput, "|", ["two", "202", "202 555", "202 555 0188."], "+1 (202) 555-0188|", []],
  ["takes only numbers", formatPhoneInput, "|+1 (202) 555-0188|", ["call me"], "+1 (202) 555-0188|", ["“call me”"]],
  [
    "is full",
    (typed) => typed.slice(0, 6),
    "|",
    ["I move to", "I move to dismiss"],
    "I move|",
    ["“I move to dismiss”"],
  ],
])("words dictated into a field that %s", async (_what, form, text, heard, result, lost) => {
  const field = await dictate(text);
  const element = document.querySelector("textarea") as HTMLTextAreaElement;
  // Rewrites the value while the input event runs, so what stands there afterwards can differ from
  // what was put in.
  element.addEventListener("input", () => {
    element.value = form(element.value);
  });
  // The last text is final. It is found by its words and not by its place, so a row must not hold
  // the same text earlier.
  for (const words of heard) field.hear(words, words === heard.at(-1));
  expect(field.text()).toBe(result);
  expect(notices).toEqual(lost.map((words) => `These words could not be put into the text: ${words}`));
});

// A text input loses the point after a name but keeps the one of "Inc."; a search input loses that
// one too.
test.each([
  ["text", "Maria Alvarez.", "Maria Alvarez|"],
  ["text", "Calloway Farms, Inc.", "Calloway Farms, Inc.|"],
  ["search", "Calloway Farms, Inc.", "Calloway Farms, Inc|"],
])("a line of type %s takes “%s” without the point of a sentence", async (type, words, result) => {
  document.body.innerHTML = `<input type="${type}">`;
  const field = await dictate("|");
  field.hear(words, true);
  expect(field.text()).toBe(result);
});

// Inside a sentence the capital and the point go, but a name keeps both. After a finished sentence
// only the blank is added.
test.each([
  ["In August, she", "In any event.", " said nothing.", " in any event"],
  ["She wrote to", "Brightwater Logistics, Inc.", " and left.", " Brightwater Logistics, Inc."],
  ["She left.", "In any event.", "", " In any event."],
])("between %j and its end, %j becomes part of the sentence", (before, heard, after, words) =>
  expect(fitBetween(before, heard, after)).toBe(words),
);

test("what was said while the connection opened is heard, also when the key is up by then", async () => {
  const field = await dictate("|");
  sound.microphone.hear(new Uint8Array(64));
  // The connection isn't open yet, so stop can't send "end". Opening has to make up for it, after
  // the kept sound.
  field.stop();
  expect(sound.microphone.isOpen).toBe(false);
  field.open();
  expect(field.sent).toEqual(["sound", "end"]);
  field.hear("Yes.", true);
  expect(field.text()).toBe("Yes.|");
});

test("nothing listens for a field that is gone, and words that came too late for it are given back", async () => {
  const writeText = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  const field = await dictate("|");
  field.open();
  field.hear("I move");
  document.body.innerHTML = "";
  // The dictation notices that its field is gone only when the next sound comes. It stops then,
  // and that sound is not sent: "end" stands alone.
  sound.microphone.hear(new Uint8Array(64));
  expect([sound.microphone.isOpen, field.sent]).toEqual([false, ["end"]]);
  field.hear("I move to dismiss.", true);
  expect(notices).toEqual(["These words could not be put into the text: “I move to dismiss.”"]);
  // Presses the button of the notice, which copies the words in full.
  copy?.();
  expect(writeText).toHaveBeenCalledWith("I move to dismiss.");
});

test("a short word doesn't overtake the long sentence before it", async () => {
  const sentence = await dictate("|");
  sentence.stop();
  // Without a text the field stays as it is. The promise makes this dictation wait for the first
  // one's words.
  const word = await dictate(undefined, sentence.placed);
  word.hear("Granted.", true);
  // Its answer was final, yet its words are held back while the sentence is still being written
  // down.
  expect(word.text()).toBe("|");
  sentence.hear("I move to dismiss.", true);
  // The waiting words follow in a promise callback, so they are not there at once.
  await vi.waitFor(() => expect(word.text()).toBe("I move to dismiss. Granted.|"));
});

test("a field that closed with all the words in it has lost nothing", async () => {
  const field = await dictate("|");
  field.hear("i move");
  document.body.innerHTML = "";
  // Differs from what already stood there only in its capital and its point, so no notice is due.
  field.hear("I move.", true);
  expect(notices).toEqual([]);
});

test("a dictation into a silent microphone counts as one", async () => {
  beginTalk();
  const field = await dictate("|");
  // Sound has 32 bytes a millisecond, so these ten pieces of zeros make two seconds of silence.
  // They reach the meter through the dictation's own capture.
  for (let heard = 0; heard < 10; heard++) sound.microphone.hear(new Uint8Array(6400));
  expect(endTalk()).toBe(true);
  // Ends the dictation, so that it doesn't listen on into the next test.
  field.hear("", true);
});

test("somebody whose last words the gateway never wrote down is told", async () => {
  const field = await dictate("|");
  field.open();
  field.hear("I move");
  // Has to come before stop, which sets the timer for the last words. That timer runs 15,000 ms.
  vi.useFakeTimers();
  field.stop();
  vi.advanceTimersByTime(15_000);
  vi.useRealTimers();
  expect([field.text(), notices]).toEqual(["I move|", [expect.stringContaining("may be missing")]]);
});

// Positions count from 1, before "One": 5 to 9 is "two " and 9 to 15 is "three.". Position 16 lies
// between the paragraphs, so the caret moves on to 17, before "Four.". In the last row ", or" is
// typed at 8, and the place for the words stays in front of it.
test.each<[string, [number, number], (editor: Editor) => void, string]>([
  ["replace what was selected before", [5, 9], () => {}, "One and three. Four."],
  // With the talk keys down, Shift and Ctrl among them, a click selects up to there, or a whole paragraph.
  [
    "replace nothing selected since",
    [5, 5],
    ({ commands }) => commands.setTextSelection({ from: 9, to: 15 }),
    "One two and three. Four.",
  ],
  [
    "replace no paragraph clicked since",
    [5, 5],
    ({ commands }) => commands.setNodeSelection(16),
    "One two three. and Four.",
  ],
  [
    "stand before what is typed until they come",
    [8, 8],
    ({ commands }) => commands.insertContent(", or"),
    "One two and, or three. Four.",
  ],
])("words dictated into a paper %s", (_what, [from, to], meanwhile, result) => {
  const content = "<p>One two three.</p><p>Four.</p>";
  const editor = new Editor({ element: document.body, extensions: [StarterKit], content });
  // Must precede createEditableWords, which looks once, when it is called, whether something is
  // selected to be replaced.
  editor.commands.setTextSelection({ from, to });
  const words = createEditableWords(editor.view.dom);
  meanwhile(editor);
  expect(words.place("and")).toBe(true);
  expect(editor.getText({ blockSeparator: " " })).toBe(result);
  editor.destroy();
});

test("“new paragraph” begins one, in a paper and in a field", async () => {
  const said = "They leak. New paragraph. Nobody came.";
  const editor = new Editor({ element: document.body, extensions: [StarterKit], content: "<p>Roofs.</p><p>Four.</p>" });
  // The end of "Roofs.": the first part joins that paragraph, the second gets one of its own
  // before "Four.".
  editor.commands.setTextSelection(7);
  expect(createEditableWords(editor.view.dom).place(said)).toBe(true);
  expect(editor.getText({ blockSeparator: "|" })).toBe("Roofs. They leak.|Nobody came.|Four.");
  editor.destroy();

  document.body.innerHTML = "<textarea></textarea>";
  const field = await dictate("Roofs.|");
  field.hear(said, true);
  expect(field.text()).toBe("Roofs. They leak.\n\nNobody came.|");
});

test("what was said before and while a connection broke off is heard anew over the next", async () => {
  const field = await dictate("|");
  field.open();
  sound.microphone.hear(new Uint8Array(64));
  field.hear("I move to");
  // A code below 4000 without a reason counts as a lost connection, so the dictation connects
  // again.
  field.close(1006);
  // Heard between two connections: kept, but sent to neither yet.
  sound.microphone.hear(new Uint8Array(64));
  await vi.waitFor(() => expect(field.connections()).toBe(2));
  // Leaves only what the second connection gets, which must be both pieces of sound from the
  // beginning.
  field.sent.length = 0;
  field.open();
  field.stop();
  expect(field.sent).toEqual(["sound", "sound", "end"]);
  field.hear("I");
  expect(field.text()).toBe("I move to|");
  field.hear("I move to dismiss.", true);
  expect([field.text(), notices]).toEqual(["I move to dismiss.|", []]);
});

test("a broken dictation keeps its words and says what happened", async () => {
  const field = await dictate("|");
  field.hear("I move");
  // From 4000 on there is no second try: the words stay, and the gateway's own reason becomes the
  // notice.
  field.close(4003, "Voice is off for this account.");
  expect(field.text()).toBe("I move|");
  expect(notices).toEqual(["Voice is off for this account."]);
});

test("only what takes plain words is a target, and no chat's message box", () => {
  document.body.innerHTML = `<input><input type="search"><input type="email"><input type="password"><input readonly>
    <textarea disabled></textarea><div data-voice-chat><textarea></textarea></div><button></button>`;
  const found = [...document.querySelectorAll("input, textarea, button")].map((each) => !!dictationTarget(each));
  // In the order of the document: only the plain input and the search input are targets.
  expect(found).toEqual([true, true, false, false, false, false, false, false]);
});
