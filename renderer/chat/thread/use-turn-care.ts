import { useMutation } from "convex/react";
import { useEffect } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { reportOnly, useLatest } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { resumeLocalTurn } from "../turn/local-turn";
import { hasLocalTurn, takeOverLocalTurn } from "../turn/running-turns";
import type { ChatId } from "../turn/turn-driver";
import { finalizeRunningBlocks } from "../turn/turn-state";
import { useTurnWriters } from "../turn/use-turn-writers";
import { placeId } from "../turn/work-place";
import { type ChatMessage, normalizeBlocks } from "./message-text";

const REPAIR_MS = 60_000;
const RESUME_MS = 15_000;
/** Longer than a turn takes from its place in the chat to its start in the desktop process. */
const START_MS = 5000;
/** A driver that has not written for this long has lost its turn. */
const LOST_AFTER_MS = 90_000;

/**
 * Looks after a reply that still streams: the backend ends it when its turn has died, and this window writes it on
 * when the turn still runs in the desktop process but nobody here listens, as after a reload.
 */
export function useTurnCare(chatId: ChatId, running: ChatMessage | undefined): void {
  const { agent } = usePlatform();
  const writers = useTurnWriters();
  const repair = useMutation(backend.chats.repairStaleStreaming);
  const latest = useLatest(running);
  const streamingId = running?._id;

  useEffect(() => {
    if (!streamingId) return;
    const look = () => void repair({ chatId }).catch(reportOnly("chat-stale-repair", { chatId }));
    look();
    const timer = setInterval(look, REPAIR_MS);
    return () => clearInterval(timer);
  }, [chatId, streamingId, repair]);

  // A turn of this computer that its desktop process doesn't know has died with the application.
  useEffect(() => {
    if (!streamingId) return;
    let wasGone = false;
    const look = async () => {
      const message = latest.current;
      if (message?._id !== streamingId || message.placeId !== placeId()) return;
      const isGone = !(await agent.hasTurn(chatId));
      if (isGone && wasGone) {
        await writers.patchAssistant({
          assistantMessageId: streamingId,
          content: finalizeRunningBlocks(normalizeBlocks(message.content)),
          toolEvents: message.toolEvents ?? [],
          status: "complete",
          stopReason: "stream_died",
        });
      }
      wasGone = isGone;
    };
    const lookAgain = () => void look().catch(reportOnly("chat-stale-repair", { chatId }));
    lookAgain();
    const timer = setInterval(lookAgain, START_MS);
    return () => clearInterval(timer);
  }, [agent, chatId, streamingId, writers, latest]);

  useEffect(() => {
    if (!streamingId) return;
    let leave: (() => void) | undefined;
    const look = () => {
      const message = latest.current;
      if (message?._id !== streamingId) return;
      if (hasLocalTurn(chatId)) {
        if (Date.now() - (message.updatedAt ?? message._creationTime) < LOST_AFTER_MS) return;
        takeOverLocalTurn(chatId);
      }
      leave = resumeLocalTurn({
        agent,
        ...writers,
        chatId,
        assistantMessageId: message._id,
        blocks: Array.isArray(message.content) ? message.content : [],
        toolEvents: message.toolEvents ?? [],
        usage: message.usage,
      });
    };
    look();
    const timer = setInterval(look, RESUME_MS);
    return () => {
      clearInterval(timer);
      leave?.();
    };
  }, [agent, chatId, streamingId, writers, latest]);
}
