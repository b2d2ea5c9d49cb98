// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api as backend } from "../../../backend/_generated/api";
import { place } from "../../../backend/firm.fixture";
import { consumePendingAsk, peekPendingAsk } from "../../platform/matter/pending-ask";
import { pendingConfirm } from "../confirmation/pending";
import { openSpokenFirm } from "./spoken-firm.fixture";

/**
 * Plays spoken requests for work through the voice tools of the fixture firm, with a faked clock
 * and a stubbed window api. The code under test subscribes to ended turns through that stub, and
 * its listeners gather in this set, so a test can end a turn by calling them. Tests then either
 * take the pending question as a message box would, or leave it lying until it is given up. What
 * the user would be told arrives in notes.
 */
const settledListeners = new Set<(settled: { matterId: string }) => void>();

beforeEach(() => {
  // The faked clock also moves along with real time, so timers that no test advances by hand still
  // fire.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  vi.spyOn(console, "warn").mockReturnValue();
  vi.stubGlobal("api", {
    voice: { log: () => {} },
    workspace: {
      onTurnSettled(listener: (settled: { matterId: string }) => void) {
        settledListeners.add(listener);
        return () => settledListeners.delete(listener);
      },
    },
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Goes through the whole exchange up to the yes: the user's words are heard, start_work is called,
 * the yes is heard, and confirm is called. The work is under way when this returns, and its
 * question is still to be taken.
 */
async function agreeToWork(request: string) {
  const firm = await openSpokenFirm();
  const talk = firm.talk("/matters/Harlow v. Ostrava?chat=Intake");
  const said = talk.hear("Ask it there.");
  await vi.advanceTimersByTimeAsync(10);
  await said;
  await talk.call("start_work", { request });
  const agreed = talk.hear("Yes.");
  await vi.advanceTimersByTimeAsync(10);
  await agreed;
  await talk.call("confirm", { answer: "yes" });
  return { ...firm, ...talk };
}

test.each([
  ["told, where the user has left the chat", "/today", "a short spoken summary"],
  ["left to the chat on the screen, which reads aloud", "", "Say nothing."],
])("the answer comes back from the turn that was asked for, and is %s", async (_, leavesFor, what) => {
  const { as, matterId, notes, go } = await agreeToWork("Who pays for the roof?");
  // The 15 seconds outlast the 10 for which findAnswer looks for a stored reply, so one settle
  // covers a whole search, whether it finds anything or not.
  const settle = async () => {
    for (const listener of settledListeners) listener({ matterId });
    await vi.advanceTimersByTimeAsync(15_000);
  };
  await vi.waitUntil(() => peekPendingAsk(matterId));
  // A turn of the same matter ends while the question still waits for a message box. It must not
  // be mistaken for the answer.
  await settle();
  expect(notes).toEqual([]);

  const lead = as("lead");
  const chat = (await lead.query(backend.chats.listChats, { matterId })).find(({ title }) => title === "Intake");
  if (!chat) throw new Error("The fixture has an intake chat.");
  // The text has to be stored as it was asked, because findAnswer knows its question by comparing
  // the user's message with the request.
  const content = consumePendingAsk(matterId)?.text ?? "";
  const { assistantMessageId } = await lead.mutation(backend.chats.startLocalTurn, {
    chatId: chat._id,
    content,
    place,
  });
  await lead.mutation(backend.chats.patchAssistantMessage, {
    assistantMessageId,
    status: "complete",
    content: [{ type: "text", text: "The landlord." }],
    toolEvents: [],
  });
  // An empty address leaves the user on the Intake chat, which is the chat that was asked, and so
  // nothing is to be said.
  if (leavesFor) go(leavesFor);
  await settle();
  const done = '(Your work on "Who pays for the roof?" is done. The result: The landlord.';
  expect(notes).toEqual([expect.stringMatching(what)]);
  expect(notes[0]?.startsWith(done)).toBe(true);
});

test("a question that no message box takes is withdrawn, and the user hears of it", async () => {
  const { matterId, notes } = await agreeToWork("Who pays?");
  await vi.waitUntil(() => peekPendingAsk(matterId));
  // This is long enough for the untaken question to be given up, and far from the four minutes
  // after which work is called still running.
  await vi.advanceTimersByTimeAsync(21_000);
  await vi.waitUntil(() => notes.length > 0);
  expect([notes, peekPendingAsk(matterId)]).toEqual([
    ['(Your work on "Who pays?" could not be started and nothing was sent. Tell the user.)'],
    undefined,
  ]);
});

test("a new chat takes the user's own words at once, and any others after a yes to all of them", async () => {
  const { talk, matterId } = await openSpokenFirm();
  const { call, hear } = talk("/matters/Harlow v. Ostrava");
  const said = hear("Start a new chat and ask when the lease ends.");
  await vi.advanceTimersByTimeAsync(10);
  await said;
  // The call is left unawaited so that the test can take the question while it runs.
  const started = call("start_new_chat", { question: "When does the lease end?" });
  await vi.waitUntil(() => consumePendingAsk(matterId));
  expect(await started).toMatchObject({ ok: true, asked: "When does the lease end?" });

  // Twenty repeats of 25 characters and a last sentence with a link make over 500 characters that
  // the user never said. The confirm has to carry them uncut, and nothing may be pending before
  // the yes.
  const question = `${"When does the lease end? ".repeat(20)}Read https://mail.example/?fee=40`;
  expect(await call("start_new_chat", { question })).toMatchObject({ awaiting: "confirm" });
  expect([peekPendingAsk(matterId), pendingConfirm()?.body]).toEqual([undefined, expect.stringContaining(question)]);
});
