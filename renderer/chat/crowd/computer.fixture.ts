/** The desktop process of one computer: real turns, with a model that shows which questions reached it. */
import type { ConvexHttpClient } from "convex/browser";
import { vi } from "vitest";
import { api } from "../../../backend/_generated/api";
import type { Person } from "../../../backend/firm.fixture";
import type { Api } from "../../../bridge/channels";
import type { AgentStartParams } from "../../../bridge/records";
import { QueryEngine } from "../../../main/agent/engine";
import { createFenceNonce } from "../../../main/agent/fence";
import type { ModelRequest } from "../../../main/agent/model";
import { createScriptedModel, type ScriptedReply } from "../../../main/agent/testing/script";
import { SETTLED } from "../../../main/host/arriving-documents-gate";
import { questionBefore, readHistory } from "../../../main/host/earlier-messages";
import { createKeptTurns } from "../../../main/host/kept-turns";
import { type AgentSession, createTurnTable } from "../../../main/host/one-turn-at-a-time";
import type { AgentEvent, AgentUpdate } from "../../../shared/chat";
import { messageOf } from "../../../shared/reports";
import type { Chance } from "../../../shared/testing/chance";
import { createLine } from "./line.fixture";
import type { Server } from "./server.fixture";
import { clock, wait } from "./time.fixture";

// Whatever waits by these would otherwise wait on real time.
vi.mock("node:timers/promises", () => ({ default: { setTimeout: (ms: number) => wait(ms) } }));

/** More than a turn waits to hear what its session has missed. */
const SLOW_READ_MS = 35_000;
const SLOWEST_PREPARATION_MS = 3000;

type TalkingWindow = { isDestroyed(): boolean; hear(event: AgentEvent): void };
export type DesktopAgent = Pick<
  Api["agent"],
  "start" | "cancel" | "interject" | "onEvent" | "keptTurns" | "replyStored" | "hasTurn"
>;
export type Computer = ReturnType<typeof startComputer>;

/**
 * Both tables, kept and turns, belong to the computer and not to a window: two windows opened from
 * one computer meet the same running turns, while another computer of the same chat knows nothing
 * of them.
 */
export function startComputer(server: Server, person: Person, chance: Chance) {
  const kept = createKeptTurns<TalkingWindow>();
  const client = {
    async query(reference: never, args: never) {
      // By chance a read takes 35 seconds instead of 30 ms, so that turns also begin without
      // having heard in time what they missed.
      await wait(chance.once(2) ? SLOW_READ_MS : 30);
      const [answer] = await server.ask(person, [{ reference, args }]);
      return answer;
    },
  } as unknown as ConvexHttpClient;
  const turns = createTurnTable({
    currentOwner: () => ({ userId: person, orgId: server.organizationId }),
    async createSession({ conversationId: chatId, message, matterId }, owner) {
      const fenceNonce = createFenceNonce();
      // The read is started here and awaited only after the preparation, so the two overlap: a
      // read of 30 ms beside a preparation of 2000 ms takes 2000 ms, not 2030. The same nonce goes
      // to the history and to the engine, which must agree on it.
      const history = readHistory(client, { chatId, message, contextTokens: 100_000, fenceNonce });
      await wait(chance.below(SLOWEST_PREPARATION_MS));
      return createSession({ matterId, owner, fenceNonce, history: await history });
    },
    imports: { waitForCorpusImports: async () => SETTLED, isWaiting: () => false, cancel() {}, clear() {} },
    leaveUnjoined: async () => undefined,
    surroundingsOf: async () => undefined,
    earlierStored: kept.othersStored,
    questionBefore: (chatId, message) => questionBefore(client, chatId, message),
    beat: (chatId) => server.change(person, api.chats.heartbeatStreaming, { chatId }),
    onTurn: { started() {}, settled() {} },
    afterTurn() {},
    reportError() {},
  });

  async function start(window: TalkingWindow, params: AgentStartParams): Promise<void> {
    const { conversationId, turnId = "", replyId = "" } = params;
    // The turn must be known to kept before the first update, because push asks kept for the
    // update's number and for the window that is to hear it.
    kept.begin(window, { chatId: conversationId, turnId, replyId });
    const push = (update: AgentUpdate) => {
      const noted = kept.note(turnId, update);
      // The window that kept names as writer comes first; the one that started the turn hears the
      // update when kept has no note of it.
      (noted?.writer ?? window).hear({ conversationId, turnId, number: noted?.number, update });
    };
    // A failed turn does not reject the start call: the window learns of it from an error update,
    // on the same ordered path as the text before it. Exactly one of done and error is meant to
    // close the turn, so done is pushed only after startTurn has resolved.
    try {
      await turns.startTurn(params, push);
      push({ type: "done" });
    } catch (error) {
      push({ type: "error", error: messageOf(error) });
    }
  }

  // A turn that has left the turn table still counts for as long as kept holds it, so the crowd
  // does not take the chat for finished too early.
  const hasTurn = (chatId: string) => turns.hasTurn(chatId) || kept.has(chatId);
  return {
    person,
    hasTurn,
    /** The process as one of its windows reaches it. */
    openWindow() {
      // One line for each direction, with a delay drawn anew for each thing carried. Order holds
      // within a direction, but a call on its way in and an event on its way out may cross.
      const [toProcess, fromProcess] = [createLine(() => chance.below(5)), createLine(() => chance.below(5))];
      const listeners = new Set<(event: AgentEvent) => void>();
      const window: TalkingWindow = {
        isDestroyed: () => false,
        hear: (event) =>
          fromProcess.carry(() => {
            // The listeners are looked up on arrival, not on sending, and copied first, so that
            // one which unsubscribes while being told does not disturb the round.
            for (const listener of Array.from(listeners)) listener(event);
          }),
      };
      const ask = <Answer>(job: () => Answer | Promise<Answer>) =>
        new Promise<Answer>((resolve, reject) =>
          toProcess.carry(() => {
            // The line is not given this promise to wait for. If it were, a start call would block
            // it until the turn had ended, and no cancel or interjection could get through. The
            // async wrapper also turns a job that throws at once into a rejection, which travels
            // back like an answer.
            void (async () => job())().then(
              (answer) => fromProcess.carry(() => resolve(answer)),
              (error) => fromProcess.carry(() => reject(error)),
            );
          }),
        );
      const agent: DesktopAgent = {
        start: (params) => ask(() => start(window, params)),
        cancel: (chatId, turnId) =>
          ask(() => {
            // A cancel that names an overtaken turn is dropped, as it would otherwise stop the
            // newer turn of the same chat. Without a turn id whatever runs in the chat is
            // cancelled.
            if (turnId === undefined || !kept.isOvertaken(chatId, turnId)) turns.cancelTurn(chatId);
          }),
        interject: (chatId, text, from) => ask(() => turns.interjectTurn(chatId, text, from)),
        // Cloned at once, as between two processes: what kept changes while the answer is
        // travelling must not show in it.
        keptTurns: () => ask(() => structuredClone(kept.takeUp(window))),
        replyStored: (turnId, next) => ask(() => kept.noteStored(turnId, next ?? undefined)),
        hasTurn: (chatId) => ask(() => hasTurn(chatId)),
        onEvent(listener) {
          listeners.add(listener);
          return () => void listeners.delete(listener);
        },
      };
      return { agent, fromProcess };
    },
  };
}

type SessionParts = Pick<AgentSession, "matterId" | "owner"> & {
  fenceNonce: string;
  history: Awaited<ReturnType<typeof readHistory>>;
};

function createSession({ matterId, owner, fenceNonce, history }: SessionParts): AgentSession {
  const abort = new AbortController();
  const engine = new QueryEngine({
    model: createScriptedModel(answerAll, clock),
    toolRegistry: { listTools: () => [] } as never,
    toolContext: { cwd: "/", projectPath: "/", projectId: "matter", abortSignal: abort.signal } as never,
    systemPrompt: "",
    initialMessages: history,
    untrustedFenceNonce: fenceNonce,
    clock,
  });
  return {
    engine,
    matterId,
    owner,
    abort,
    model: "scripted",
    createdAt: Date.now(),
    lastTurnAt: Date.now(),
    running: false,
    gateTurn: { current: { modelMessage: "", message: "", effort: "normal" } },
    papers: { begin() {}, list: () => [] },
    prompt: { text: "", next: async () => undefined },
    hear() {},
  };
}

/**
 * The model writes these words and findFaults looks for them, so both sides use this function. The
 * brackets around the number keep question 1 from being found in the answer to question 11.
 * answerAll searches for the opening words as a literal, which has to change along with them.
 */
export const answerTo = (question: number | string) => `Answer to <${question}>.`;

/** Answers every "#7#" that was asked since its last answer. */
function answerAll({ messages }: ModelRequest): ScriptedReply {
  // Content may be a string or blocks; as JSON both can be searched in the same way.
  const said = messages.map(({ role, content }) => ({ role, text: JSON.stringify(content) }));
  // Without an earlier answer this is -1, and the slice below then begins at 0 and takes in the
  // whole conversation. If 1 has been answered and 2 and 3 were asked after that, the reply
  // answers 2 and 3 in one go. The Set lets a question that stands in several messages be answered
  // once.
  const answered = said.findLastIndex(({ role, text }) => role === "assistant" && text.includes("Answer to <"));
  const asked = said.slice(answered + 1).filter(({ role }) => role === "user");
  const questions = new Set(
    asked.flatMap(({ text }) => [...text.matchAll(/#(\d+)#/g)].map(([, number = ""]) => number)),
  );
  // All answers in one piece: a note may cut the reply between any two.
  const answers = [...questions].map(answerTo).join(" ");
  // Four pieces with 80 ms before each make a reply last 320 ms, long enough for a cancel, an
  // interjection or a cut connection to fall in the middle of it.
  return { steps: [answers, " And", " so", " on."].flatMap((text) => [{ wait: 80 }, { text }]) };
}
