/**
 * One message of the assistant on its way into the chat. What is said folds into it; it is stored a few times a second,
 * and whole when it ends. A note from the user ends it too, and then it knows where the turn goes on.
 */
import type { AgentUpdate, ContentBlock, TokenUsage } from "../../../shared/chat";
import { errKind, refusalCode } from "../../kit/errors";
import { createLiveness } from "./alive-signal";
import { type AssistantMessagePatch, compactForPersist } from "./stored-steps";
import { applyUpdate, createTurnState, finalizeRunningBlocks, findStep, type TurnState } from "./turn-state";
import type { ChatId, MessageId, TurnWriters } from "./turn-writers";

const FLUSH_MS = 250;
const LATE_COMPLETION_LEAD =
  "Finished after losing contact — if this turn shows as interrupted above, disregard that; the completed result follows.";
export const STOPPED_BY_USER = "Stopped by user";
/** A reply that was stopped on purpose is never brought back, least of all into a chat restarted without it. */
const STOPPED_REASONS: readonly string[] = [STOPPED_BY_USER, "User aborted"];

export type ReplyPlace = {
  id: MessageId;
  /** What stands in the message already: the turn got no further one, and goes on in this. */
  before?: TurnState;
  /** Why there is none: somebody else has the chat, or the writer's right to it has ended. */
  isRefused?: true;
  /** That message had ended and is stored whole: it takes nothing more, and the note still waits to be asked. */
  isOver?: true;
};
export type Ending = Pick<AssistantMessagePatch, "stopReason" | "errorMessage"> & { status: "complete" | "error" };

export function createStoredReply({
  chatId,
  place,
  writers,
  report,
}: {
  chatId: ChatId;
  /** Known at once for a turn's first message; the next ones are opened by the backend. */
  place: ReplyPlace | Promise<ReplyPlace>;
  writers: TurnWriters;
  report: (reason: string, messageId?: MessageId) => void;
}) {
  const liveness = createLiveness(writers.markAlive, report);
  let state = createTurnState();
  /** Tokens in the engine's running totals that belong to other messages; unknown until the first count comes. */
  let foreignUsage: TokenUsage | undefined;
  let isChanged = false;
  /** Settled when the backend holds the message. */
  let ending: Promise<unknown> | undefined;
  /** From a first change until it is stored. Every write carries the whole message, so the next one waits. */
  let isWriting = false;

  async function bumpAlive(awaitingUser?: boolean): Promise<void> {
    const { id } = await place;
    if (!ending) await liveness.bump(id, awaitingUser);
  }

  async function writeWhileChanged(): Promise<void> {
    if (isWriting) return;
    isWriting = true;
    while (isChanged && !ending) {
      await new Promise((done) => setTimeout(done, FLUSH_MS));
      const { id, before, isOver } = await place;
      if (ending || isOver) break;
      isChanged = false;
      try {
        await patch(id, { status: "streaming", ...contentOf(joined(before, state)) });
      } catch (error) {
        if (refusalCode(error) === "PRECONDITION_FAILED") {
          // The backend has closed the message. It still takes the end.
          liveness.end();
          return report("row-closed-elsewhere", id);
        }
        console.warn("[local-turn] streaming patch failed:", error);
        report(errKind(error), id);
      }
    }
    isWriting = false;
  }

  async function patch(id: MessageId, write: Omit<AssistantMessagePatch, "assistantMessageId">): Promise<void> {
    await writers.patchAssistant(compactForPersist({ assistantMessageId: id, ...write }));
  }

  async function writeEnd({ status, stopReason, errorMessage }: Ending): Promise<void> {
    const { id, before, isOver } = await place;
    if (isOver) return;
    const whole = joined(before, finished(state));
    try {
      await patch(id, {
        status,
        ...contentOf(whole),
        ...(errorMessage && { errorMessage }),
        ...(stopReason && { stopReason }),
      });
    } catch (error) {
      report(`settle-patch-rejected:${errKind(error)}`, id);
      if (status === "complete") await deliverLate(whole, stopReason);
    }
  }

  async function openNext(note: string, wasEnded: boolean): Promise<ReplyPlace> {
    const { id, before, ...end } = await place;
    const whole = joined(before, finished(state));
    if (end.isRefused || end.isOver) return { id, before: whole, ...end };
    const here: ReplyPlace = { id, before: whole, ...(wasEnded && { isOver: true }) };
    try {
      const { assistantMessageId } = await writers.continueTurn(
        compactForPersist({
          chatId,
          interruptedAssistantMessageId: id,
          note,
          ...(wasEnded ? {} : contentOf(whole)),
        }),
      );
      return assistantMessageId === id ? here : { id: assistantMessageId };
    } catch (error) {
      report(`continue-rejected:${errKind(error)}`, id);
      return { ...here, isRefused: true };
    }
  }

  /** The message is gone, or not this user's any more: the finished answer still reaches the chat. */
  async function deliverLate(whole: TurnState, stopReason = "late_completion"): Promise<void> {
    const { content, ...rest } = contentOf(whole);
    if (content.length === 0 || STOPPED_REASONS.includes(stopReason)) return;
    const lead: ContentBlock = { type: "text", text: LATE_COMPLETION_LEAD };
    try {
      await writers.appendLateCompletion(
        compactForPersist({ chatId, content: [lead, ...content], ...rest, stopReason }),
      );
    } catch {
      report("late-completion-append-failed");
    }
  }

  return {
    get isEnded() {
      return ending !== undefined;
    },
    bumpAlive,

    hear(update: AgentUpdate): void {
      const before = state;
      state = applyUpdate(state, update);
      if (update.type === "cost") {
        foreignUsage ??= difference(state.usage, update);
        state = { ...state, usage: difference(state.usage, foreignUsage) };
      }
      void bumpAlive(awaitsUser(before, state, update));
      isChanged = true;
      void writeWhileChanged();
    },

    /** Resolves when the backend holds the message for good, or will never take it. */
    end: (how: Ending): Promise<unknown> => (ending ??= writeEnd(how)),

    /** The assistant took in a note: the message ends here, and the turn goes on where the answer says. */
    leave(note: string): Promise<ReplyPlace> {
      const next = openNext(note, ending !== undefined);
      ending ??= next;
      return next;
    },

    /** Leaves the message as it is stored. */
    drop(): void {
      ending ??= Promise.resolve();
    },
  };
}

/** True when an update puts a question to the user, false when it ends one. */
function awaitsUser(before: TurnState, after: TurnState, update: AgentUpdate): boolean | undefined {
  if (!("toolCallId" in update)) return undefined;
  const step = findStep(before.blocks, update.toolCallId);
  if (update.type === "tool-call-start") {
    return !step?.questions && findStep(after.blocks, update.toolCallId)?.questions ? true : undefined;
  }
  const hasEnded = update.type === "tool-result" || update.type === "tool-error";
  return hasEnded && step?.toolName === "askUser" && step.status === "running" ? false : undefined;
}

const finished = (state: TurnState): TurnState => ({ ...state, blocks: finalizeRunningBlocks(state.blocks) });

const contentOf = ({ blocks, toolEvents, usage }: TurnState) => ({
  content: blocks,
  toolEvents,
  ...(usage ? { usage } : {}),
});

function joined(before: TurnState | undefined, state: TurnState): TurnState {
  if (!before) return state;
  const usage = before.usage && state.usage ? sum(before.usage, state.usage) : (before.usage ?? state.usage);
  return {
    blocks: [...before.blocks, ...state.blocks],
    toolEvents: [...before.toolEvents, ...state.toolEvents],
    ...(usage ? { usage } : {}),
  };
}

const sum = (one: TokenUsage, other: TokenUsage): TokenUsage => ({
  inputTokens: one.inputTokens + other.inputTokens,
  outputTokens: one.outputTokens + other.outputTokens,
});

const difference = (one: TokenUsage | undefined, other: TokenUsage): TokenUsage => ({
  inputTokens: Math.max(0, (one?.inputTokens ?? 0) - other.inputTokens),
  outputTokens: Math.max(0, (one?.outputTokens ?? 0) - other.outputTokens),
});
