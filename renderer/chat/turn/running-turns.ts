/** The turns that this window writes down. At most one of a chat runs; the one before it may still be storing its end. */
import type { AgentStartParams } from "../../../bridge/records";
import type { AgentEvent } from "../../../shared/chat";
import { messageOf } from "../../../shared/reports";
import { reportOnly } from "../../kit/errors";
import { type FollowedTurn, followTurn } from "./followed-turn";
import type { ChatId, MessageId, TurnAgent, TurnWriters } from "./turn-writers";

export type LocalTurnRequest = TurnWriters & {
  agent: TurnAgent;
  chatId: ChatId;
  assistantMessageId: MessageId;
} & Omit<AgentStartParams, "conversationId" | "turnId" | "replyId">;

/** By the turn's id. */
const followed = new Map<string, FollowedTurn>();
/** Turns that are over and stored. Their last events may still come. */
const stored = new Set<string>();
/** By chat. */
const running = new Map<string, FollowedTurn>();

export function runLocalTurn({ agent, chatId, assistantMessageId, ...request }: LocalTurnRequest): void {
  const { patchAssistant, markAlive, appendLateCompletion, continueTurn, ...params } = request;
  const writers = { patchAssistant, markAlive, appendLateCompletion, continueTurn };
  const turnId = crypto.randomUUID();
  const turn = follow({ agent, writers, chatId, turnId, replyId: assistantMessageId });
  agent
    .start({ ...params, conversationId: chatId, turnId, replyId: assistantMessageId })
    .catch((error: unknown) => turn.fail(messageOf(error)));
}

function follow(options: Omit<Parameters<typeof followTurn>[0], "onRunning" | "onStored">): FollowedTurn {
  const { chatId, turnId } = options;
  const turn = followTurn({
    ...options,
    onRunning(isRunning) {
      const current = followed.get(turnId);
      if (isRunning && current) running.set(chatId, current);
      else if (running.get(chatId) === current) running.delete(chatId);
    },
    onStored() {
      stored.add(turnId);
      followed.delete(turnId);
    },
  });
  followed.set(turnId, turn);
  running.set(chatId, turn);
  return turn;
}

/**
 * Writes down what turns have said while this window was loading, and what another one has left when it closed.
 * Returns the stop, which lets go of every turn: what is not stored by then stays with the desktop process.
 */
export function takeUpTurns(agent: TurnAgent, writers: TurnWriters): () => void {
  const unheard: AgentEvent[] = [];
  let isAsking = false;
  let isStopped = false;

  async function ask(): Promise<void> {
    if (isAsking) return;
    isAsking = true;
    try {
      for (const kept of await agent.keptTurns()) {
        const { turnId } = kept;
        if (isStopped || isKnown(turnId)) continue;
        const chatId = kept.conversationId as ChatId;
        const turn = follow({ agent, writers, chatId, turnId, replyId: kept.replyId as MessageId });
        turn.replay(kept);
        for (const event of unheard) turn.hear(event);
      }
    } finally {
      isAsking = false;
      unheard.length = 0;
    }
  }

  const askAgain = () => void ask().catch(reportOnly("local-turn", {}));
  const stopListening = agent.onEvent((event) => {
    if (event.number === undefined || !event.turnId || isKnown(event.turnId)) return;
    unheard.push(event);
    askAgain();
  });
  askAgain();
  return () => {
    isStopped = true;
    stopListening();
    for (const turn of followed.values()) turn.drop();
    followed.clear();
  };
}

const isKnown = (turnId: string): boolean => followed.has(turnId) || stored.has(turnId);

/** Stops the chat's turn; nothing when this window writes none. */
export const cancelLocalTurn = (chatId: string, stopReason?: string): Promise<void> | undefined =>
  running.get(chatId)?.cancel(stopReason);

export const hasLocalTurn = (chatId: string): boolean => running.has(chatId);

/** Hands a note into the running turn; true when the assistant took it. `from` names the colleague who wrote it. */
export async function interjectLocalTurn(
  agent: Pick<TurnAgent, "interject">,
  chatId: string,
  text: string,
  from?: string,
): Promise<boolean> {
  return hasLocalTurn(chatId) && (await agent.interject(chatId, text, from));
}
