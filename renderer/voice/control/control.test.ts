// @vitest-environment happy-dom
/** Keys, wake phrase and words of one window, with a chat on screen or without, against a played conversation. */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Api } from "../../../bridge/channels";
import { notify } from "../../kit";
import { meterMic } from "../audio/microphone-meter";
import { squelched } from "../audio/when-silenced";
import { answerVoiceConfirm, askVoiceConfirm, voiceConfirmOpen } from "../confirmation/pending";
import type { VoiceLine } from "../conversation/lines";
import { chatSpeaker } from "../reading/read-aloud";
import type { VoiceTool } from "../session/tools";
import { drawQuestion, SPEECH } from "../testing";
import { createConfirmTool } from "../tools/confirm";
import type { SaidWords, VoiceWorld } from "../tools/world";
import { setVoiceMuted } from "../voice-switches";
import { setWakeListening, tapMic } from "../wake/microphone-tap";
import { createFieldDictation } from "./field-dictation";
import { routeTools } from "./routed-tools";
import { createTalkKeys } from "./talk-keys";
import { createWakeFlow } from "./wake-flow";
import { type Conversation, createWordRouting } from "./word-routing";

// The rest of the kit stays real, and notify becomes a spy from which the tests read the notices.
// Vitest lifts this call above the imports, so the modules under test get the spy too.
vi.mock("../../kit", async (original) => ({ ...(await original<object>()), notify: vi.fn() }));

/**
 * openChat puts the removal of its inbox here. The chat speaker is shared by the whole module, so
 * an inbox that stayed could receive the words of the next test.
 */
let leaveChat = () => {};
beforeEach(() => {
  vi.useFakeTimers();
  const wake = { start() {}, stop() {}, audio() {} };
  globalThis.api = { app: { remoteSession: false }, voice: { log() {}, wake } } as unknown as Api;
  setVoiceMuted(true);
});
afterEach(() => {
  leaveChat();
  setWakeListening(false);
  vi.useRealTimers();
});

/**
 * Wires the real word routing, wake flow, field dictation and talk keys round a played
 * conversation. What the conversation and the chat's inbox are told goes into one log, did, so a
 * test can compare the order across both. With isLive false the window has no connection yet.
 */
function openWindow({ isLive = true } = {}) {
  const did: string[] = [];
  const shown: string[] = [];
  const note = (name: string) => (text?: string) => void did.push(text ? `${name} ${text}` : name);
  const lines: VoiceLine[] = [];
  const conversation = {
    live: isLive,
    lines,
    start: note("start"),
    interrupt: note("cut"),
    pressToTalk: note("press"),
    releaseToTalk: note("release"),
    // The note's wording is reduced to the one fact the tests need: whether it says that the words
    // went to the chat. Any other note is logged as "note kept".
    sendNote: (text: string) => did.push(text.includes("went to the chat") ? "note sent" : "note kept"),
    sendText: note("typed"),
    addLine: note("line"),
    holdLineSpeaking: () => false,
  };
  const talk = { current: conversation as unknown as Conversation };
  const said: { current: readonly SaidWords[] } = { current: [] };
  const dictation = createFieldDictation(
    () => undefined,
    () => {},
  );
  // Routing, wake flow and keys need one another. Those declared further down are reached through
  // arrow functions, which must not be called before all three exist: reading a const too early
  // throws.
  const routing = createWordRouting({
    talk,
    said,
    openNewNote: (text) => `note ${text}`,
    wakePhase: () => wake.phase(),
    endWake: () => void wake.end(),
  });
  const wake = createWakeFlow({ talk, routing, dictation, isKeyHeld: () => keys.isHeld() });
  const shortcut = { current: { matches: ({ code }: KeyboardEvent) => code === "KeyV", code: "KeyV" } };
  const keys = createTalkKeys({ talk, shortcut, routing, wake, dictation });
  const press = (more = {}) => keys.down(new KeyboardEvent("keydown", { code: "KeyV", cancelable: true, ...more }));
  const letGo = () => keys.up(new KeyboardEvent("keyup", { code: "KeyV" }));
  let turns = 0;
  return {
    said,
    did,
    shown,
    lines,
    routing,
    wake,
    keys,
    press,
    letGo,
    /** What has happened since the last look. */
    take: () => did.splice(0).filter((what) => !["press", "release"].includes(what)),
    // A new turn id on every call makes these words an utterance of their own, said at this
    // moment. Tests about late or repeated words call routing.hear themselves, with their own id
    // or time.
    hear: (text: string) => routing.hear(text, `${++turns}`, Date.now()),
    async say(text: string) {
      press();
      // 400 ms is long enough to count as talking, where 200 ms passes for a slip in a test below.
      // The second after the release gives the routing time to settle what becomes of the words.
      await vi.advanceTimersByTimeAsync(400);
      routing.hear(text, `${++turns}`, Date.now());
      letGo();
      await vi.advanceTimersByTimeAsync(1000);
    },
    async sound(ms: number, frame = SPEECH) {
      // One frame goes in for every 200 ms begun, so 1400 gives 7 frames and 10 400 gives 52. The
      // clock moves after each frame, which lets timers run in between.
      for (let passed = 0; passed < ms; passed += 200) {
        tapMic(frame);
        await vi.advanceTimersByTimeAsync(200);
      }
    },
    openChat(takes = true, chatId?: string) {
      // The line is logged before takes is returned, so "sent" in the log means that the words
      // were offered to the chat, not that it accepted them. With an id the line reads "kept in
      // reyes ...".
      const put = (name: string) => (text: string) => {
        did.push(`${name}${chatId ? ` in ${chatId}` : ""} ${text}`);
        return takes;
      };
      const inbox = {
        send: put("sent"),
        keep: put("kept"),
        show: (text: string) => void shown.push(text),
        clear: note("cleared"),
        takeBack: note("taken back"),
        setVoice() {},
      };
      // The names let the routing mend a misheard one: "Nwoso" comes out as "Nwosu" in the first
      // test. Without an id the chatId property is left out altogether instead of being undefined.
      leaveChat = chatSpeaker.addInbox({ ...inbox, ...(chatId && { chatId }), names: ["Nwosu"] });
    },
  };
}

/**
 * 6400 zero bytes are 3200 samples of 16 bits. At one frame per 200 ms that makes 16 000 samples a
 * second.
 */
const SILENCE = new Uint8Array(6400);

test("with a key, words for a chat wait in its box, and only a request to the application is answered", async () => {
  const window = openWindow();
  await window.say("What does the lease say about the roof?");
  // With no chat open nothing is put into a box, and nothing is squelched, so the conversation
  // itself may answer.
  expect([window.take(), squelched()]).toEqual([[], false]);
  window.openChat();
  await window.say("Hey Tolvo, ask Nwoso about the roof.");
  // The address to the assistant is cut off, the rest gets a new capital, and the name is mended
  // from the chat's names. The answer is squelched because the words were meant for the chat.
  expect(window.take()).toEqual(["cut", "cut", "kept Ask Nwosu about the roof.", "note kept"]);
  expect(squelched()).toBe(true);
  // Only what the application does disappears from the box: the next two sound alike.
  await window.say("Fix the address in the letter.");
  expect([window.take(), squelched()]).toEqual([["kept Fix the address in the letter."], false]);
  await window.say("Open the clients page.");
  window.routing.appActs();
  expect(window.take()).toEqual(["kept Open the clients page.", "taken back Open the clients page."]);
  // The key is still down when the matter opens.
  for (const [words, stays] of [
    ["Open Reyes.", false],
    ["Reyes opened the door.", true],
  ] as const) {
    // Here appActs comes while the key is down, before anything has been put into the box. "Open
    // Reyes." must then not get there at all, while "Reyes opened the door." is no request and is
    // kept on release.
    window.press();
    window.hear(words);
    window.routing.appActs();
    window.letGo();
    await vi.advanceTimersByTimeAsync(1000);
    expect(window.take().includes(`kept ${words}`)).toBe(stays);
  }
});

test("a slip on the key does nothing, repetitions don't paste, and a key that is up again starts no talk", async () => {
  const window = openWindow();
  window.press();
  await vi.advanceTimersByTimeAsync(200);
  window.letGo();
  await vi.advanceTimersByTimeAsync(1000);
  // This looks at did itself: take leaves out "press" and "release" and would hide a talk that was
  // begun by mistake.
  expect(window.did).toEqual([]);
  // A key that is held sends keydown again and again. The repetition has to be swallowed, or it
  // would reach the focused field, yet start nothing. The event must be cancelable, otherwise
  // defaultPrevented would stay false whatever the handler does.
  const repeated = new KeyboardEvent("keydown", { code: "KeyV", repeat: true, cancelable: true });
  window.keys.down(repeated);
  expect([window.did, repeated.defaultPrevented]).toEqual([[], true]);

  const cold = openWindow({ isLive: false });
  cold.press();
  // The key is up before the connection stands, so connected begins no talk. The second press is
  // still down at that moment and gives "press". The played conversation stays not live, which is
  // why "start" is logged again.
  cold.letGo();
  cold.keys.connected();
  expect(cold.did).toEqual(["start"]);
  cold.press();
  cold.keys.connected();
  expect(cold.did).toEqual(["start", "start", "press"]);
  cold.keys.letGo(); // the window has lost the focus
  expect(cold.did.at(-1)).toBe("release");
});

test.each([
  ["for seconds into a silent microphone", 2200, SILENCE, true],
  ["for a moment", 1000, SILENCE, false],
  ["for seconds, and speaks softly", 2200, new Uint8Array(new Int16Array(3200).fill(200).buffer), false],
])("whoever holds the key %s is told when nothing was heard", async (_how, ms, frame, isTold) => {
  // The spy is shared by the rows, so the notice of an earlier one would be counted here.
  vi.mocked(notify).mockClear();
  const window = openWindow();
  window.press();
  await vi.advanceTimersByTimeAsync(400);
  // The clock stands still in this loop, so the length of the silence can come only from the
  // metered frames: 2200 ms are 11 of them, 1000 ms are 5. The third row has as many frames as the
  // first, but their samples are 200 instead of zero.
  for (let passed = 0; passed < ms; passed += 200) meterMic(frame);
  window.letGo();
  expect(vi.mocked(notify).mock.calls.map(([text]) => text)).toEqual(
    isTold ? [expect.stringContaining("Nothing was heard")] : [],
  );
});

test("hands-free, what is said with pauses becomes one message; words that can't be sent are not lost", async () => {
  const window = openWindow();
  window.openChat();
  setWakeListening(true);
  window.wake.wake();
  await window.sound(800);
  expect(window.wake.state.get()).toBe("talking");
  await window.sound(1400, SILENCE);
  window.hear("Draft a letter");
  // Two seconds of quiet after the first part don't send it, and the speech that follows adds to
  // the same message. Since take empties the log, the list compared after the long wait holds only
  // what happened during it.
  await window.sound(2000, SILENCE);
  await window.sound(600);
  await window.sound(1400, SILENCE);
  window.hear("to the landlord.");
  expect(window.take()).not.toContain("sent Draft a letter");
  await vi.advanceTimersByTimeAsync(5100);
  expect(window.take()).toEqual(["cut", "sent Draft a letter to the landlord.", "note sent"]);
  // Ten quiet seconds end it.
  await window.sound(10_400, SILENCE);
  expect(window.wake.state.get()).toBe("off");

  leaveChat();
  window.openChat(false);
  window.wake.wake();
  await window.sound(800);
  await window.sound(1400, SILENCE);
  window.hear("And sign it.");
  // The inbox now refuses. "sent" is still logged, because the offer was made, but the note must
  // say that the words were kept, and a line tells the user where they wait.
  await vi.advanceTimersByTimeAsync(5100);
  expect(window.take()).toEqual(
    expect.arrayContaining(["sent And sign it.", "note kept", expect.stringContaining("wait in the message box")]),
  );
});

test("hands-free, the listening ends with the palette, unless a question comes that is still to be answered", async () => {
  const window = openWindow();
  const run = vi.fn(async () => {});
  setWakeListening(true);
  window.wake.wake();
  window.wake.leaveWithAsk();
  expect(window.wake.state.get()).toBe("off");
  window.wake.wake();
  // Without work under way leaveWithAsk ended the listening at once. While busy it has to wait for
  // what the work brings; the question is there before busy ends, so the wake flow goes on and can
  // hear the answer.
  window.wake.setBusy(true); // names are checked before the question
  window.wake.leaveWithAsk();
  askVoiceConfirm({ title: "Create it?", body: "", doneLine: "Done.", run });
  drawQuestion();
  window.wake.setBusy(false);
  await window.sound(1400, SILENCE);
  await window.sound(800);
  expect(window.wake.state.get()).toBe("talking");
  window.hear("Yes.");
  // The change is started while the words are being handled, but the question closes only after
  // its promise has settled. That takes the turn of the event loop that the next line gives.
  expect([voiceConfirmOpen(), run.mock.calls.length]).toEqual([true, 1]);
  await vi.advanceTimersByTimeAsync(0);
  expect(voiceConfirmOpen()).toBe(false);
});

test("words for a chat are not lost to a question that comes up meanwhile", async () => {
  const window = openWindow();
  window.openChat();
  window.press();
  await vi.advanceTimersByTimeAsync(400);
  askVoiceConfirm({ title: "Archive it?", body: "", doneLine: "Gone.", run: async () => {} });
  drawQuestion();
  // The key went down before the question came up, so these words belong to the message that was
  // begun and not to the question.
  window.hear("Ask the landlord about the roof.");
  window.letGo();
  await vi.advanceTimersByTimeAsync(1000);
  expect(window.take()).toContain("kept Ask the landlord about the roof.");
  // What is said when it stands there is about it.
  await window.say("Who is that?");
  // The words are neither a yes nor a no. They are cleared from the chat's box, and the question
  // goes on waiting.
  expect([window.take(), voiceConfirmOpen()]).toEqual([["cleared"], true]);
  await answerVoiceConfirm(false);

  // Without a key a message is still collected when the question is answered.
  window.wake.wake();
  window.routing.begin(true);
  window.hear("Draft a letter.");
  window.routing.end(true);
  // The question arrives while "Draft a letter." is still being held for more words. The yes goes
  // to the question, and the message is put into the box unsent instead of being dropped or joined
  // with "Yes.".
  askVoiceConfirm({ title: "Archive it?", body: "", doneLine: "Gone.", run: async () => {} });
  drawQuestion();
  await vi.advanceTimersByTimeAsync(1000);
  window.routing.begin(true);
  window.hear("Yes.");
  window.routing.end(true);
  expect(window.take()).toContain("kept Draft a letter.");
});

test("words are not lost with their connection, and never sent half", async () => {
  const window = openWindow();
  window.openChat();
  window.press();
  await vi.advanceTimersByTimeAsync(400);
  window.routing.hearPartial("Draft the letter", "1:a");
  // With false, what was heard so far stays as a finished part: "Draft the letter". With true,
  // further down, the unfinished "to the" will be heard anew, so it must not be added as well, or
  // the message would read "to the to the landlord.".
  window.routing.connectionEnds(false);
  window.routing.hearPartial("to the", "2:a");
  window.letGo();
  // Here the next connection hears it again, from the beginning.
  window.routing.connectionEnds(true);
  await vi.advanceTimersByTimeAsync(2000);
  // The key has been up for two seconds, longer than a finished sentence needs to reach the box. A
  // half that will be heard again has to wait for its end.
  expect(window.take()).toEqual([]);
  window.routing.hearPartial("to", "3:a");
  // The new hearing has only got as far as "to", but "to the" was already known. What is shown
  // doesn't shrink back.
  expect(window.shown.at(-1)).toBe("Draft the letter to the");
  window.routing.hear("to the landlord.", "3:a", Date.now());
  await vi.advanceTimersByTimeAsync(1000);
  expect(window.take()).toContain("kept Draft the letter to the landlord.");

  window.wake.wake();
  window.routing.begin(true);
  window.routing.hearPartial("And send it only if", "2:b");
  window.routing.connectionEnds(false);
  window.routing.end(true);
  await vi.advanceTimersByTimeAsync(5100);
  // Without a key a whole sentence would be sent. One that broke off at "only if" goes into the
  // box, where the user can finish it.
  expect(window.take().slice(0, 3)).toEqual(["cut", "kept And send it only if", "note kept"]);
});

test("words stay with the chat in which they were begun", async () => {
  const window = openWindow();
  window.openChat(true, "reyes");
  window.press();
  await vi.advanceTimersByTimeAsync(400);
  window.letGo();
  leaveChat();
  window.openChat(true, "calloway");
  // The words arrive when their chat has been left and another is open. They still go to the inbox
  // that was there when the key went down; the next message goes to the new one.
  window.hear("Settle for half.");
  await vi.advanceTimersByTimeAsync(1000);
  await window.say("Ask for more.");
  const kept = window.take().filter((what) => what.startsWith("kept"));
  expect(kept).toEqual(["kept in reyes Settle for half.", "kept in calloway Ask for more."]);
  // The whole list of calls is compared, so a second notice, or one for the words that stayed in
  // their own chat, would fail here.
  expect(vi.mocked(notify).mock.calls).toEqual([["Your words wait in the chat in which you began them."]]);

  window.press();
  await vi.advanceTimersByTimeAsync(400);
  window.routing.hearPartial("Offer", "late");
  window.letGo();
  leaveChat();
  window.openChat(true, "reyes");
  window.press();
  await vi.advanceTimersByTimeAsync(400);
  // The id "late" was first heard in calloway, and that decides, even though the key is down again
  // in reyes. window.hear would give a new id and lose this link.
  window.routing.hear("Offer a month.", "late", Date.now());
  window.letGo();
  await vi.advanceTimersByTimeAsync(1000);
  expect(window.take().filter((what) => what.startsWith("kept"))).toEqual(["kept in calloway Offer a month."]);
});

test("a question on the screen is answered once, by its user, and words about it go on", async () => {
  const window = openWindow();
  const run = vi.fn(async () => {});
  const ask = () => {
    // No host is rendered here, so the question has to be marked as seen by hand. Until then
    // isAnswerTo compares with infinity, and no word counts as an answer.
    askVoiceConfirm({ title: "Delete?", body: "", doneLine: "Gone.", run });
    drawQuestion();
  };
  ask();
  // Its own question comes back through the microphone, and then a yes.
  window.lines.push({ turnId: "a", role: "assistant", text: "Shall I delete Jane Smith?", live: false });
  window.routing.noteSpeaking(true);
  await window.say("That's wrong, it's spelled differently.");
  expect([voiceConfirmOpen(), run.mock.calls.length]).toEqual([false, 0]);
  ask();
  await window.say("Yes.");
  expect([window.take().at(-1), run.mock.calls.length]).toEqual(["line Gone.", 1]);

  // Whoever began before the question could be seen has not agreed to it, however late the words arrive.
  const early = Date.now();
  askVoiceConfirm({ title: "Delete?", body: "", doneLine: "Gone.", run });
  await window.say("Yes.");
  drawQuestion();
  await vi.advanceTimersByTimeAsync(700);
  window.press();
  await vi.advanceTimersByTimeAsync(400);
  window.routing.hear("Okay.", "early", early);
  window.letGo();
  expect([voiceConfirmOpen(), run.mock.calls.length]).toEqual([true, 1]);
  await answerVoiceConfirm(false);

  window.hear("Delete Jane Smith");
  // The words repeat part of the assistant's last line while it counts as speaking, so they are
  // taken for its own voice. Half a second after it has stopped, the same words are the user's.
  expect([window.routing.press.isEcho, squelched()]).toEqual([true, true]);
  window.routing.noteSpeaking(false);
  await vi.advanceTimersByTimeAsync(500);
  await window.say("Delete Jane Smith");
  expect(window.routing.press.isEcho).toBe(false);
  window.openChat();
  window.routing.noteSpeaking(true);
  await window.say("Shall I delete Jane Smith?");
  // With a chat open and the key held, the words are kept even though they match the assistant's
  // line exactly and it still counts as speaking.
  expect(window.take()).toContain("kept Shall I delete Jane Smith?");
  window.routing.noteSpeaking(false);
  await window.say("New note: call the court.");
  expect(window.take().at(-1)).toBe("line note Call the court.");
});

test.each([
  ["Delete that paragraph.", "delete_chat", "The user's words go into the open chat as their message. Say nothing."],
  ["Delete the last reply.", "delete_chat", "did delete_last_exchange"],
  ["Delete this chat.", "delete_chat", "did delete_chat"],
  ["Who pays for the roof?", "look_up", "The user's words go into the open chat as their message. Say nothing."],
  ["Who pays for the roof?", "whats_on_screen", "did whats_on_screen"],
])("in a chat, after “%s” the call of %s gives: %s", async (words, name, note) => {
  const window = openWindow();
  window.openChat();
  const tool = (own: string): VoiceTool => ({
    name: own,
    description: own,
    inputSchema: { type: "object" },
    // The note names the handler that really ran. After "Delete the last reply." a call of
    // delete_chat gives "did delete_last_exchange": the words decide, not the tool that was
    // called.
    handler: () => ({ note: `did ${own}` }),
  });
  const names = ["delete_chat", "delete_last_exchange", "look_up", "whats_on_screen"];
  const tools = routeTools(names.map(tool), window.routing);
  window.press();
  await vi.advanceTimersByTimeAsync(400);
  window.hear(words);
  const context = { toolUseId: "1", signal: new AbortController().signal };
  expect(await tools.find((each) => each.name === name)?.handler({}, context)).toMatchObject({ note });
});

test("with a key, the words that a question on the screen comes of don't stay in the chat's box", async () => {
  const window = openWindow();
  window.openChat();
  const addClient: VoiceTool = {
    name: "create_client",
    description: "",
    inputSchema: { type: "object" },
    async handler() {
      await Promise.resolve(); // names are checked before the question
      askVoiceConfirm({ title: "Create it?", body: "", doneLine: "Done.", run: async () => {} });
    },
  };
  const [tool] = routeTools([addClient], window.routing);
  window.press();
  await vi.advanceTimersByTimeAsync(400);
  window.hear("Add Bluewater.");
  // The question comes up only after the handler's own wait, so nothing at the start of the call
  // shows that there will be one. The key is also still down, and the words reach the box later.
  await tool?.handler({}, { toolUseId: "1", signal: new AbortController().signal });
  window.letGo();
  await vi.advanceTimersByTimeAsync(1000);
  expect(window.take()).toEqual(expect.arrayContaining(["kept Add Bluewater.", "taken back Add Bluewater."]));
  await answerVoiceConfirm(false);
});

test("a late result is told when the user has finished, whatever became of their last words", async () => {
  const window = openWindow();
  window.openChat();
  await window.say("Draft the letter.");
  window.press();
  await vi.advanceTimersByTimeAsync(400);
  window.routing.deliver("(The work is done.)");
  window.take();
  await vi.advanceTimersByTimeAsync(3000);
  // Three seconds pass with the key down, and the result is still held back so that it doesn't
  // talk over the user. Nothing is heard during this press, yet its release must let the result
  // go.
  expect(window.take()).toEqual([]);
  window.letGo();
  await vi.advanceTimersByTimeAsync(1000);
  window.routing.answerStarts("2");
  expect([window.take(), squelched()]).toEqual([["typed (The work is done.)"], false]);
});

/** Said without a key in an open chat. What only sounds like the other kind stands beside it. */
const SAID_IN_A_CHAT = {
  sent: `
    Draft a motion to dismiss. / Summarize the deposition of, uh, Curtis Dale. / What did he tell his supervisor?
    Create a timeline of the crash. / Delete the second paragraph. / Take out the second exhibit. / Make it shorter.
    No, wait, the other defendant. / Add a note to the file. / Take another note of the hearing. / Who is the lead attorney?
    Yes, and cite the police report. / Cancel the meeting with the landlord. / Open with the facts, then the argument.
    Delete the client's middle name from the letter. / Volvo is the defendant, not the client. / Yes. / Never mind that.
    I want to go through every one of the five open questions on the lease again, and then decide which we send.`,
  kept: `
    Open the clients page. / Take me to the deadlines. / New chat. / Rename this chat to Lease intake. / Go back.
    Delete the last reply. / Undo your last answer. / Close this chat. / Check conflicts. / Report a bug.
    Open a new matter for the Smith estate. / Archive this client. / Pull up the lease. / Show me the police report.
    Hey Tolvo, contact support. / Fix the address in the letter. / Switch to a more formal tone.`,
};
/**
 * Phrases are parted by a slash or a line break, trimmed, and empty pieces are dropped, so the
 * layout of the lists doesn't matter. Each becomes a row such as "New chat." with "kept". A phrase
 * can't contain a slash itself.
 */
const phrases = Object.entries(SAID_IN_A_CHAT).flatMap(([fate, said]) =>
  said.split(/[/\n]/).flatMap((phrase) => (phrase.trim() ? [[phrase.trim(), fate] as const] : [])),
);

test.each(phrases)("“%s” is %s, once and whole", async (phrase, fate) => {
  const window = openWindow();
  window.openChat();
  window.wake.wake();
  window.routing.begin(true);
  window.hear(phrase);
  window.routing.end(true);
  await vi.advanceTimersByTimeAsync(5100);
  // Notes, lines and cuts are left out, and what remains must be exactly one entry. That catches a
  // phrase that is both kept and sent, or sent in two pieces.
  const boxed = window.take().filter((what) => /^(?:sent|kept|cleared)/.test(what));
  expect(boxed).toEqual([`${fate} ${phrase.replace(/^Hey Tolvo, c/, "C")}`]);
});

/** Said while a question waits on the screen. The assistant reports a yes each time, however little was meant. */
const ANSWERS = {
  done: `
    Yes. / Yeah. / Yep, do it. / Sure. / Okay. / Okay, go ahead. / Confirm. / Correct. / Please do. / Yes please.
    Sounds good. / Mm-hmm. / That's right. / Remove it. / Delete that client. / Perfect, thank you. / Go for it. / Yes, delete it.
    Um, yes. / Yes, delete Jon Smith. / Go ahead and remove him. / Okay, that works. / Yes, the Smith client, please. / All right.`,
  left: `
    No. / Nope. / Nah. / Cancel. / Don't. / Don’t do it. / Stop. / Never mind. / Leave it. / No, wait.
    No, the other Smith. / That's wrong, it's Jon. / Wrong one. / Not quite. / Incorrect.`,
  asked: `
    Okay, cancel. / Okay, don’t. / Okay, wait. / Yes, but not now. / Yes, if he agrees. / Okay, one moment. / Uh.
    Correct the spelling. / What does it delete? / Okay, what happens to the files? / Sure, later. / Wait. / Hold on.
    Actually, the other one. / Who is that? / Yes or no, what do you think? / Okay, hang on a second. / Hmm, let me think.
    Okay, forget it. / Okay, scrap that. / Okay, skip it. / Okay, read that again. / Yes, read it to me. / Yes, I heard you.
    Okay, archive it. / Yes, delete Jane. / Okay, so. / Okay, um. / Sure, tell me more. / Yeah, go back. / Please explain.
    Good question. / Yes, call the clerk. / Of course he is. / Is that the right one? / Change the name to Jon. / Add a phone number. / I am not sure. / Good morning. What is due today?`,
};
const answers = Object.entries(ANSWERS).flatMap(([fate, said]) =>
  said.split(/[/\n]/).flatMap((phrase) => (phrase.trim() ? [[phrase.trim(), fate] as const] : [])),
);

test.each(answers)("“%s” leaves the change %s", async (phrase, fate) => {
  const window = openWindow();
  const run = vi.fn(async () => {});
  // The name in the title matters: "Yes, delete Jon Smith." is near enough to agree to it, while
  // "Yes, delete Jane." names somebody else and leaves the question open.
  askVoiceConfirm({ title: "Delete John Smith?", body: "", doneLine: "Gone.", run });
  drawQuestion();
  await window.say(phrase);
  const { confirm } = createConfirmTool({ said: () => window.said.current } as VoiceWorld);
  // If the routing has not settled the matter, the tool is called with a yes whatever was said. It
  // gets the user's words through said and has to hold that yes against them.
  if (!window.routing.press.isAnswered) await confirm({ answer: "yes" }, {});
  // A run means done. Without one, an open question means asked, and a closed one means left:
  // "Never mind." closes it, "Wait." doesn't.
  expect(run.mock.calls.length > 0 ? "done" : voiceConfirmOpen() ? "asked" : "left").toBe(fate);
  await answerVoiceConfirm(false);
});
