/** What a running answer writes into the chat: its text as it grows, a sign of life, and what was finished too late. */
import { useMutation } from "convex/react";
import { useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { Api } from "../../../bridge/channels";
import type { ContentBlock, TokenUsage, ToolEvent } from "../../../shared/chat";
import type { AssistantMessagePatch } from "./stored-steps";

export type MessageId = Id<"chatMessages">;
export type ChatId = Id<"chats">;

export type TurnAgent = Pick<Api["agent"], "start" | "cancel" | "interject" | "onEvent" | "keptTurns" | "replyStored">;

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

export type TurnWriters = {
  patchAssistant: (patch: AssistantMessagePatch) => Promise<unknown>;
  markAlive: (bump: { assistantMessageId: MessageId; awaitingUser?: boolean }) => Promise<{ live: boolean }>;
  appendLateCompletion: (completion: LateCompletion) => Promise<unknown>;
  /** Answers the same message where the turn gets no further one. */
  continueTurn: (continuation: Continuation) => Promise<{ assistantMessageId: MessageId }>;
};

/** The same object for as long as the screen lives. */
export function useTurnWriters(): TurnWriters {
  const patchAssistant = useMutation(backend.chats.patchAssistantMessage);
  const markAlive = useMutation(backend.chats.markLocalTurnAlive);
  const appendLateCompletion = useMutation(backend.chats.appendLateCompletion);
  const continueTurn = useMutation(backend.chats.continueLocalTurn);
  return useMemo(
    () => ({ patchAssistant, markAlive, appendLateCompletion, continueTurn }),
    [patchAssistant, markAlive, appendLateCompletion, continueTurn],
  );
}
