/**
 * Writes one running turn of the assistant into the chat. The turn runs in the desktop process; the window listens,
 * folds the stream into the assistant's message and stores it a few times a second. A note from the user closes the
 * message and the turn goes on in the next one; a reply whose message was closed meanwhile is added below it.
 */
import type { Id } from "../../../backend/_generated/dataModel";
import type { AgentEvent, AgentUpdate, ContentBlock, TokenUsage, ToolEvent } from "../../../shared/chat";
import { errKind, refusalCode } from "../../kit/errors";
import { reportCaught } from "../../kit/report";
import { fillGap } from "./fill-gap";
import { markModelActivity } from "./model-activity";
import { noteRunningReply } from "./orphaned-reply";
import { type AssistantMessagePatch, compactForPersist } from "./persist-limits";
import { type LocalTurnHandle, resumers, runningTurns, type TurnAgent } from "./running-turns";
import { applyUpdate, createTurnState, finalizeRunningBlocks, findStep, type TurnState } from "./turn-state";

const FLUSH_MS = 250;
export const LIVENESS_BUMP_INTERVAL_MS = 60_000;
const LATE_COMPLETION_LEAD =
  "Finished after losing contact — if this turn shows as interrupted above, disregard that; the completed result follows.";
/** A reply that was stopped on purpose is never brought back, least of all into a chat restarted without it. */
const STOPPED_BY_USER = "Stopped by user";
export const STOPPED_REASONS: readonly string[] = [STOPPED_BY_USER, "User aborted"];

export type MessageId = Id<"chatMessages">;
export type ChatId = Id<"chats">;

export type Continuation = {
  chatId: ChatId;
  interruptedAssistantMessageId: MessageId;
  content?: ContentBlock[];
  toolEvents?: ToolEvent[];
  usage?: TokenUsage;
  /** The words that the turn goes on with: the messages that hold them are taken in, others still wait. */
  note: string;
};
export type LateCompletion = {
  chatId: ChatId;
  content: ContentBlock[];
  toolEvents: ToolEvent[];
  usage?: TokenUsage;
  stopReason: string;
};

/** How a turn reaches the chat's records. */
export type TurnWriters = {
  patchAssistant: (patch: AssistantMessagePatch) => Promise<unknown>;
  markAlive?: (bump: { assistantMessageId: MessageId; awaitingUser?: boolean }) => Promise<unknown>;
  appendLateCompletion?: (completion: LateCompletion) => Promise<unknown>;
  /** Without it, a note that the assistant takes in ends the turn. */
  continueTurn?: (continuation: Continuation) => Promise<{ assistantMessageId: MessageId }>;
};

export type DriveTurnOptions = TurnWriters & {
  agent: TurnAgent;
  chatId: ChatId;
  assistantMessageId: MessageId;
  flushIntervalMs?: number;
  /** The turn to listen to; a resumed driver takes the first one it hears. */
  turnId?: string;
  seed?: TurnState;
  registerOnFirstEvent?: boolean;
};

export type LocalTurnDriver = {
  handle: LocalTurnHandle;
  fail: (message: string) => void;
  detach: () => void;
  /** Takes in an event that was missed. */
  hear: (event: AgentEvent) => void;
};

/** The turns that this window has a driver for, or had until they ended: their last events may still come. */
const knownTurns = new Set<string>();

export function driveTurn(options: DriveTurnOptions): LocalTurnDriver {
  const { agent, chatId, markAlive, continueTurn, appendLateCompletion } = options;
  const flushMs = options.flushIntervalMs ?? FLUSH_MS;

  let state: TurnState = { ...createTurnState(), ...options.seed };
  let row = options.assistantMessageId;
  /** What the row held when a resumed driver took it up. */
  let stored = options.seed?.blocks;
  let boundTurn = options.turnId;
  let stopReason: string | undefined;
  let isDirty = false;
  let isSettled = false;
  let isClosed = false;
  let isDetached = false;
  let isRegistered = false;
  /** The backend closed this row: nothing more is streamed into it. */
  let isRowClosed = false;
  let flushTimer: ReturnType<typeof setTimeout> | undefined;
  let streamingWrite: Promise<void> | undefined;
  /** The request for the next row, while it is out. */
  let nextRow: Promise<void> | undefined;
  /** Messages that a note has ended, until the backend has closed their row and opened the next. */
  const leaving: (TurnState & { wasSettled: boolean })[] = [];
  let hasNoNextRow = false;
  /** Tokens in the engine's running totals that belong to other rows; unknown until the first count comes. */
  let foreignUsage: TokenUsage | undefined;
  let lastAliveAt = 0;
  let isRowDead = false;
  let hasReportedAlive = false;

  if (boundTurn) knownTurns.add(boundTurn);
  const entry = { handle: { cancel }, detach };
  const stopListening = agent.onEvent(onEvent);
  if (!options.registerOnFirstEvent) {
    noteRunningReply(row);
    register();
    bumpAlive();
  }
  return { handle: entry.handle, fail: (message) => settle("error", message), detach, hear: onEvent };

  function onEvent(event: AgentEvent): void {
    if (event.conversationId !== chatId) return;
    // The end of one turn must not close the message of another that was taken up meanwhile.
    if (event.turnId && !boundTurn && knownTurns.has(event.turnId)) return;
    const verdict = turnEventVerdict(boundTurn, event.turnId);
    boundTurn = verdict.bound;
    if (boundTurn) knownTurns.add(boundTurn);
    if (verdict.accept) onUpdate(event.update);
  }

  function onUpdate(update: AgentUpdate): void {
    if (isClosed) return;
    if (!isRegistered) register();
    if (update.type === "interjected") rebind(update.note);
    else if (update.type === "done") {
      settle("complete");
      close();
    } else if (!isSettled) onReplyUpdate(update);
  }

  function onReplyUpdate(update: AgentUpdate): void {
    switch (update.type) {
      case "completed":
        stopReason = update.stopReason || undefined;
        if (stored) state = { ...state, blocks: fillGap(state.blocks, stored, update.text) };
        settle("complete");
        break;
      case "error":
        stopReason = update.stopReason || undefined;
        settle("error", update.error);
        close();
        break;
      case "model_activity":
        bumpAlive();
        markModelActivity(chatId, update.reasoning);
        break;
      default:
        bumpAlive();
        fold(update);
    }
  }

  function fold(update: AgentUpdate): void {
    const before = state;
    state = applyUpdate(state, update);
    if (update.type === "cost") state = { ...state, usage: usageOfRow(update, before.usage) };
    const awaitingUser = awaitsUser(before, state, update);
    if (awaitingUser !== undefined) bumpAlive(awaitingUser);
    isDirty = true;
    scheduleFlush();
  }

  /** The engine counts on from turn to turn, and a turn can fill several rows: each row gets its own share. */
  function usageOfRow(cost: Extract<AgentUpdate, { type: "cost" }>, counted: TokenUsage | undefined): TokenUsage {
    foreignUsage ??= {
      inputTokens: cost.totalInputTokens - cost.inputTokens - (counted?.inputTokens ?? 0),
      outputTokens: cost.totalOutputTokens - cost.outputTokens - (counted?.outputTokens ?? 0),
    };
    return {
      inputTokens: Math.max(0, cost.totalInputTokens - foreignUsage.inputTokens),
      outputTokens: Math.max(0, cost.totalOutputTokens - foreignUsage.outputTokens),
    };
  }

  function scheduleFlush(): void {
    flushTimer ??= setTimeout(() => {
      flushTimer = undefined;
      if (isDirty && !isSettled) writeStreaming();
    }, flushMs);
  }

  function writeStreaming(): void {
    if (nextRow || isRowClosed) return;
    // Every write carries the whole message: while one is out, the next waits instead of queueing up behind it.
    if (streamingWrite) return;
    isDirty = false;
    const writtenRow = row;
    streamingWrite = patchRow({ status: "streaming", ...contentOf(state) })
      .catch((error: unknown) => {
        if (isRefusedAsClosed(error)) {
          if (writtenRow !== row || isRowClosed) return;
          isRowClosed = true;
          clearFlush();
          report("row-closed-elsewhere");
          return;
        }
        console.warn("[local-turn] streaming patch failed:", error);
        report(errKind(error));
      })
      .then(() => {
        streamingWrite = undefined;
        if (isDirty && !isSettled) scheduleFlush();
      });
  }

  async function patchRow(write: Omit<AssistantMessagePatch, "assistantMessageId">): Promise<void> {
    await options.patchAssistant(compactForPersist({ assistantMessageId: row, ...write }));
  }

  function settle(status: "complete" | "error", errorMessage?: string): void {
    if (isSettled) return;
    isSettled = true;
    clearFlush();
    unregister();
    const final = { ...state, blocks: finalizeRunningBlocks(state.blocks) };
    const write = {
      status,
      ...contentOf(final),
      ...(errorMessage ? { errorMessage } : {}),
      ...(stopReason ? { stopReason } : {}),
    };
    const finish = () => {
      if (isDetached) return;
      const unwritten = hasNoNextRow ? leaving.filter((message) => !message.wasSettled) : [];
      void writeFinal(unwritten.length > 0 ? { ...write, ...contentOf(joined([...unwritten, final])) } : write);
    };
    if (nextRow) void nextRow.then(finish);
    else finish();
  }

  async function writeFinal(write: Omit<AssistantMessagePatch, "assistantMessageId">): Promise<void> {
    const writtenRow = row;
    try {
      await patchRow(write);
    } catch (error) {
      const isKnown = isRefusedAsClosed(error) && writtenRow === row && isRowClosed;
      if (!isKnown) report(`settle-patch-rejected:${errKind(error)}`);
      if (write.status === "complete") await deliverLate(write);
    }
  }

  /** The row was closed while this window had lost contact: the finished answer still reaches the chat. */
  async function deliverLate(write: Omit<AssistantMessagePatch, "assistantMessageId">): Promise<void> {
    const { content, toolEvents, usage } = write;
    const reason = write.stopReason ?? "late_completion";
    if (!appendLateCompletion || content.length === 0 || STOPPED_REASONS.includes(reason)) return;
    const lead: ContentBlock = { type: "text", text: LATE_COMPLETION_LEAD };
    const completion = {
      chatId,
      content: [lead, ...content],
      toolEvents,
      stopReason: reason,
      ...(usage ? { usage } : {}),
    };
    try {
      await appendLateCompletion(compactForPersist(completion));
    } catch {
      report("late-completion-append-failed");
    }
  }

  /** The assistant took in a note: this message ends here, and the same turn goes on in the next. */
  function rebind(note: string): void {
    const closing = { ...state, blocks: finalizeRunningBlocks(state.blocks), wasSettled: isSettled };
    clearFlush();
    state = createTurnState();
    stored = undefined;
    isDirty = false;
    isSettled = false;
    isRowDead = false;
    stopReason = undefined;
    lastAliveAt = 0;
    if (foreignUsage) foreignUsage = sum(foreignUsage, closing.usage);
    if (!runningTurns.has(chatId)) register();
    if (!continueTurn) {
      report("interjected-without-continue");
      cancelAgent();
      close();
      return;
    }
    leaving.push(closing);
    const request = async () => {
      if (isDetached || hasNoNextRow) return;
      const continuation: Continuation = {
        chatId,
        interruptedAssistantMessageId: row,
        note,
        ...(closing.wasSettled ? {} : contentOf(closing)),
      };
      const next = await continueTurn(compactForPersist(continuation));
      // A newer turn has the chat. What this one still says stays with what it has said.
      hasNoNextRow = next.assistantMessageId === row;
      if (hasNoNextRow) return;
      row = next.assistantMessageId;
      noteRunningReply(row);
      isRowClosed = false;
      leaving.shift();
    };
    // A second note can come before the first has its row; it then closes that row, not the one before.
    const requested = nextRow ? nextRow.then(request) : request();
    const answered: Promise<void> = requested.then(
      () => onNextRow(answered),
      (error: unknown) => onRefusedRow(error),
    );
    nextRow = answered;
  }

  function onNextRow(answered: Promise<void>): void {
    if (nextRow !== answered) return;
    nextRow = undefined;
    bumpAlive();
    if (isDirty && !isSettled) writeStreaming();
  }

  /** No next row: the turn stops, and what was said before the note and since goes where it still can. */
  function onRefusedRow(error: unknown): void {
    nextRow = undefined;
    if (isDetached) return;
    hasNoNextRow = true;
    report(`continue-rejected:${errKind(error)}`);
    cancelAgent();
    if (state.blocks.length > 0 || leaving.some((message) => !message.wasSettled)) {
      stopReason = "stream_died";
      settle("complete");
    }
    close();
  }

  function bumpAlive(awaitingUser?: boolean): void {
    if (!markAlive || nextRow || isSettled || isRowDead || isRowClosed) return;
    if (awaitingUser === undefined && Date.now() - lastAliveAt < LIVENESS_BUMP_INTERVAL_MS) return;
    lastAliveAt = Date.now();
    const bumpedRow = row;
    markAlive({ assistantMessageId: row, ...(awaitingUser === undefined ? {} : { awaitingUser }) }).then(
      (answer) => {
        const isDead = typeof answer === "object" && answer !== null && "live" in answer && answer.live === false;
        if (isDead && bumpedRow === row) isRowDead = true;
      },
      (error: unknown) => {
        if (!hasReportedAlive) report(`alive-bump-failed:${errKind(error)}`);
        hasReportedAlive = true;
      },
    );
  }

  function cancel(): void {
    if (isClosed) return;
    cancelAgent();
    stopReason = STOPPED_BY_USER;
    settle("complete");
    close();
  }

  function detach(): void {
    if (isClosed) return;
    isSettled = true;
    isDetached = true;
    if (boundTurn) knownTurns.delete(boundTurn);
    close();
  }

  function close(): void {
    isClosed = true;
    clearFlush();
    unregister();
    if (resumers.get(chatId)?.detach === detach) resumers.delete(chatId);
    stopListening();
  }

  function register(): void {
    isRegistered = true;
    runningTurns.set(chatId, entry);
  }

  function unregister(): void {
    if (runningTurns.get(chatId) === entry) runningTurns.delete(chatId);
  }

  function clearFlush(): void {
    clearTimeout(flushTimer);
    flushTimer = undefined;
  }

  function cancelAgent(): void {
    agent.cancel(chatId).catch((error: unknown) => report(`cancel-failed:${errKind(error)}`));
  }

  function report(reason: string): void {
    reportCaught("local-turn", reason, { chatId, messageId: row });
  }
}

/** Whether an event belongs to the turn that a driver follows, and which turn that is from now on. */
export function turnEventVerdict(
  bound: string | undefined,
  turnId: string | undefined,
): { accept: boolean; bound: string | undefined } {
  if (turnId === undefined) return { accept: true, bound };
  return { accept: bound === undefined || bound === turnId, bound: bound ?? turnId };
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

const isRefusedAsClosed = (error: unknown): boolean => refusalCode(error) === "PRECONDITION_FAILED";

const contentOf = ({ blocks, toolEvents, usage }: TurnState) => ({
  content: blocks,
  toolEvents,
  ...(usage ? { usage } : {}),
});

const joined = (messages: TurnState[]): TurnState => ({
  blocks: messages.flatMap((message) => message.blocks),
  toolEvents: messages.flatMap((message) => message.toolEvents),
  usage: messages.reduce<TokenUsage | undefined>((total, message) => sum(total, message.usage), undefined),
});

const sum = (one: TokenUsage | undefined, other: TokenUsage | undefined): TokenUsage => ({
  inputTokens: (one?.inputTokens ?? 0) + (other?.inputTokens ?? 0),
  outputTokens: (one?.outputTokens ?? 0) + (other?.outputTokens ?? 0),
});
