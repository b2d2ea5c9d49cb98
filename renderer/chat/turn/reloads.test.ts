/**
 * A window is loaded anew at any moment of a turn, on a network that takes its time and loses answers. Against the real
 * server functions. `RELOADED_TURNS=5000 FIRST_SEED=1 npx vitest run --project unit renderer/chat/turn/reloads`
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api as backend } from "../../../backend/_generated/api";
import { openFirm, place } from "../../../backend/firm.fixture";
import { playDesktop } from "../../../main/host/testing/played-desktop";
import type { AgentUpdate, ContentBlock } from "../../../shared/chat";
import { type Chance, createChance } from "../../../shared/testing/chance";
import type { ChatId, TurnAgent, TurnWriters } from "./turn-writers";

/**
 * Anything that isn't a number above or below zero falls back, so RELOADED_TURNS=0 also plays 15
 * turns.
 */
const turns = Number(process.env.RELOADED_TURNS) || 15;
const firstSeed = Number(process.env.FIRST_SEED) || 1;
/**
 * Each way of a call draws its delay from half of this, so one call there and back stays within
 * it.
 */
const SLOWEST_MS = 400;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2027, 2, 8, 9) });
  vi.spyOn(console, "warn").mockReturnValue();
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => void vi.useRealTimers());

test(`${turns} turns are written down whole, once and in order`, { timeout: 60_000 + turns * 500 }, async () => {
  // The seed decides the delays, the reloads and what the turn says. Every seed gets a firm of its
  // own, so one that fails can be played alone through FIRST_SEED.
  for (let seed = firstSeed; seed < firstSeed + turns; seed++) {
    const firm = await openFirm();
    const chance = createChance(seed);
    const lead = firm.as("lead");
    const chatId = await lead.mutation(backend.chats.createChat, { matterId: firm.matterId });
    const desktop = playDesktop();
    let page = await openPage(desktop.agent, lead, chance);
    const question = { chatId, content: "Why?", place };
    const { assistantMessageId } = await lead.mutation(backend.chats.startLocalTurn, question);
    page.turns.runLocalTurn({ ...page.writers, agent: page.agent, chatId, assistantMessageId, message: "Why?" });
    await vi.advanceTimersByTimeAsync(SLOWEST_MS);

    const said = tellTurn(chance);
    for (const update of said) {
      // The note is in the backend before the assistant tells of it, as the last check looks for
      // it as a user message between two parts of the answer.
      if (update.type === "interjected") await queueNote(lead, chatId, update.note);
      desktop.say(desktop.latestTurn(), update);
      // Updates come either in a burst, a millisecond apart at most, or with pauses long enough
      // for a write to go out in between.
      await vi.advanceTimersByTimeAsync(chance.below(chance.pick([2, 300])));
      if (!chance.once(6)) continue;
      page.close();
      // For this while no page listens. Calls that had already left still arrive, and what the
      // turn said has to come from the desktop later.
      await vi.advanceTimersByTimeAsync(chance.below(200));
      page = await openPage(desktop.agent, lead, chance);
    }
    // Calls wait for one another, so the last writes need room for a whole queue of them: 8
    // seconds here.
    await vi.advanceTimersByTimeAsync(20 * SLOWEST_MS);
    const messages = await lead.query(backend.chats.listMessages, { chatId });
    const shown = messages.map(({ role, status, content }) =>
      role === "user" ? `<${content}>` : `${shownText(content as ContentBlock[])}${status === "streaming" ? "…" : ""}`,
    );
    page.close();
    // A token, a written file and a note give `<Why?>1 [2.md]<Note 3>(3) `. A lost, doubled or
    // misplaced piece changes that string, and so does a row still streaming, through its "…". The
    // empty list says that the desktop has nothing left to hand over.
    expect([shown.join(""), desktop.kept()], `seed ${seed}`).toEqual([`<Why?>${said.map(shownOf).join("")}`, []]);
  }
});

type Lead = ReturnType<Awaited<ReturnType<typeof openFirm>>["as"]>;

/** A page with a memory of its own. What it asks may arrive although it has gone, and then nobody hears the answer. */
async function openPage(desktop: TurnAgent, lead: Lead, chance: Chance) {
  // Without this the import would return the module of the page before, with its maps of followed
  // and stored turns.
  vi.resetModules();
  const turnsOfPage = await import("./running-turns");
  let isOpen = true;
  const travel = async () => {
    // Read before the delay: a call counts as sent if the page was open when it set out, even if
    // it closes on the way.
    const isLeft = isOpen;
    await new Promise((done) => setTimeout(done, chance.below(SLOWEST_MS / 2)));
    return isLeft;
  };
  /** In order, as the client of the backend sends them. */
  let last: Promise<unknown> = Promise.resolve();
  const overNetwork =
    <Args extends unknown[], Answer>(call: (...args: Args) => Promise<Answer>) =>
    (...args: Args): Promise<Answer> => {
      const answer = last.then(async () => {
        // A promise that never settles, since a rejection would let the code of the closed page go
        // on and handle an error.
        if (!(await travel())) return new Promise<never>(() => {});
        // A refusal is kept as a value at first, so that it takes the way back too and can get
        // lost like any answer.
        const outcome = await call(...args).then(
          (value) => ({ value }),
          (error: unknown) => ({ error }),
        );
        await travel();
        if (!isOpen) return new Promise<never>(() => {});
        if ("error" in outcome) throw outcome.error;
        return outcome.value;
      });
      // The queue goes on after a refused call; the caller still gets the error from `answer`.
      last = answer.catch(() => undefined);
      return answer;
    };
  const { chats } = backend;
  const writers: TurnWriters = {
    patchAssistant: overNetwork((patch) => lead.mutation(chats.patchAssistantMessage, patch)),
    markAlive: overNetwork((bump) => lead.mutation(chats.markLocalTurnAlive, bump)),
    appendLateCompletion: overNetwork((late) => lead.mutation(chats.appendLateCompletion, late)),
    continueTurn: overNetwork((next) => lead.mutation(chats.continueLocalTurn, next)),
  };
  const agent: TurnAgent = {
    ...desktop,
    onEvent: (listener) => desktop.onEvent((event) => isOpen && listener(event)),
    // A closed page can't tell the desktop that a reply is stored, so the next page still finds
    // the turn there.
    replyStored: async (...args) => (isOpen ? desktop.replyStored(...args) : undefined),
  };
  const leave = turnsOfPage.takeUpTurns(agent, writers);
  return {
    turns: turnsOfPage,
    agent,
    writers,
    close() {
      // Set before leaving, so that nothing the turns do while they are let go reaches the backend
      // or the desktop.
      isOpen = false;
      leave();
    },
  };
}

const queueNote = (lead: Lead, chatId: ChatId, content: string) =>
  lead.mutation(backend.chats.queueUserMessage, { chatId, content });

function tellTurn(chance: Chance): AgentUpdate[] {
  const updates: AgentUpdate[] = [];
  const length = 5 + chance.below(40);
  const ended = (): AgentUpdate => ({
    type: "completed",
    text: "",
    turnCount: 1,
    totalInputTokens: 0,
    totalOutputTokens: 0,
    stopReason: "end_turn",
  });
  const note = (number: number, afterCompletion: boolean): AgentUpdate[] => [
    { type: "interjected", partialText: "", note: `Note ${number}`, afterCompletion },
    { type: "token", content: `(${number}) ` },
  ];
  // Each piece carries its number, which makes a gap, a repeat or a wrong order visible in the
  // joined text.
  for (let number = 1; number <= length; number++) {
    const step = { toolCallId: `t${number}`, toolName: "writeFile" };
    const path = `Generated Documents/${number}.md`;
    if (chance.once(8)) {
      updates.push({ type: "tool-call-start", ...step, toolInput: { path } });
      updates.push({ type: "tool-result", ...step, result: "Written.", durationMs: 1 });
    } else if (chance.once(12)) updates.push(...note(number, false));
    else updates.push({ type: "token", content: `${number} ` });
  }
  updates.push(ended());
  // A note after the completion opens another answer, which needs an ending of its own before the
  // final "done".
  if (chance.once(4)) updates.push(...note(length + 1, true), ended());
  return [...updates, { type: "done" }];
}

/**
 * What an update must leave in the chat, in the same notation that the stored messages are turned
 * into. A step counts once, at its result: `t7` becomes `[7.md]`.
 */
function shownOf(update: AgentUpdate): string {
  if (update.type === "token") return update.content;
  if (update.type === "interjected") return `<${update.note}>`;
  return update.type === "tool-result" ? `[${update.toolCallId.slice(1)}.md]` : "";
}

const shownText = (blocks: ContentBlock[]): string =>
  blocks
    .map((block) => (block.type === "text" ? block.text : block.type === "document" ? `[${block.filename}]` : ""))
    .join("");
