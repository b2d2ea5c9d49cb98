/**
 * Follows one turn of the assistant through the messages that it fills. The turn runs in the desktop process, which
 * keeps what was said until this window has seen it stored: whoever follows the turn anew hears it from there.
 */
import type { KeptTurn } from "../../../bridge/records";
import type { AgentEvent, AgentUpdate } from "../../../shared/chat";
import { errKind } from "../../kit/errors";
import { reportCaught } from "../../kit/report";
import { markModelActivity } from "./model-activity";
import { createStoredReply, type Ending, type ReplyPlace, STOPPED_BY_USER } from "./stored-reply";
import type { ChatId, MessageId, TurnAgent, TurnWriters } from "./turn-writers";

export type FollowedTurn = ReturnType<typeof followTurn>;

export function followTurn({
  agent,
  writers,
  chatId,
  turnId,
  replyId,
  onRunning,
  onStored,
}: {
  agent: TurnAgent;
  writers: TurnWriters;
  chatId: ChatId;
  turnId: string;
  replyId: MessageId;
  /** Called whenever the turn begins or ceases to write a message. */
  onRunning: (isRunning: boolean) => void;
  /** Called when the turn is over and the backend holds all of it. */
  onStored: () => void;
}) {
  const report = (reason: string, messageId = replyId) => reportCaught("local-turn", reason, { chatId, messageId });
  const openReply = (place: ReplyPlace | Promise<ReplyPlace>) => createStoredReply({ chatId, place, writers, report });
  let reply = openReply({ id: replyId });
  let isClosed = false;
  let last = 0;
  /** Events that came before their turn: a large one takes another road through the bridge. */
  const early = new Map<number, AgentUpdate>();
  const stopListening = agent.onEvent(hear);
  void reply.bumpAlive();

  function hear(event: AgentEvent): void {
    if (event.turnId !== turnId) return;
    if (event.number === undefined) take(event.update);
    else if (event.number > last) early.set(event.number, event.update);
    for (let update = early.get(last + 1); update; update = early.get(last + 1)) {
      last += 1;
      early.delete(last);
      take(update);
    }
  }

  function take(update: AgentUpdate): void {
    if (isClosed) return;
    if (update.type === "interjected") goOnAfter(update.note);
    else if (update.type === "done") close({ status: "complete" });
    else if (update.type === "error") {
      close({ status: "error", stopReason: update.stopReason, errorMessage: update.error });
    } else if (!reply.isEnded) takeIntoReply(update);
  }

  function takeIntoReply(update: AgentUpdate): void {
    if (update.type === "completed") {
      // A note may still follow, and the closing "done".
      onRunning(false);
      void reply.end({ status: "complete", stopReason: update.stopReason });
    } else if (update.type === "model_activity") {
      void reply.bumpAlive();
      markModelActivity(chatId, update);
    } else reply.hear(update);
  }

  function goOnAfter(note: string): void {
    const after = last;
    const place = reply.leave(note);
    reply = openReply(place);
    onRunning(true);
    void reply.bumpAlive();
    void place.then(({ id, before, isRefused }) => {
      if (isClosed) return;
      if (isRefused) {
        // The refusal may come late: what runs in the chat by then answers another question.
        agent.cancel(chatId, turnId).catch((error: unknown) => report(`cancel-failed:${errKind(error)}`));
        close({ status: "complete", stopReason: "stream_died" });
      } else if (!before) tellStored({ replyId: id, after });
    });
  }

  function close(ending: Ending): void {
    if (isClosed) return;
    isClosed = true;
    stopListening();
    onRunning(false);
    void reply.end(ending).then(() => {
      onStored();
      tellStored(null);
    });
  }

  /** From now on the desktop process need not keep it. */
  const tellStored = (next: { replyId: MessageId; after: number } | null) =>
    void agent.replyStored(turnId, next).catch((error: unknown) => report(`stored-untold:${errKind(error)}`));

  return {
    hear,
    /** Takes in what was said before this window followed the turn. */
    replay({ events, last: upTo }: Pick<KeptTurn, "events" | "last">): void {
      for (const { number, update } of events) {
        last = number;
        take(update);
      }
      last = upTo;
    },
    /** Fails when the assistant may go on all the same. */
    async cancel(stopReason = STOPPED_BY_USER): Promise<void> {
      if (isClosed) return;
      // Whoever stops the chat means all that runs there; the next question only ends the turn before it.
      const cancelled = stopReason === STOPPED_BY_USER ? agent.cancel(chatId) : agent.cancel(chatId, turnId);
      close({ status: "complete", stopReason });
      await cancelled;
    },
    fail: (message: string) => close({ status: "error", errorMessage: message }),
    /** Lets go of the turn without a word: whoever follows it next writes everything down. */
    drop(): void {
      if (isClosed) return;
      isClosed = true;
      reply.drop();
      stopListening();
      onRunning(false);
    },
  };
}
