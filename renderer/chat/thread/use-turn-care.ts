import { useMutation } from "convex/react";
import { useEffect } from "react";
import { api } from "../../../backend/_generated/api";
import { usePlatform } from "../../frame/platform";
import { isOnlyWindow } from "../../frame/windows";
import { reportOnly, useLatest } from "../../kit";
import { resumeLocalTurn } from "../turn/local-turn";
import { isLeftByEarlierRun } from "../turn/orphaned-reply";
import { hasLocalTurn, takeOverLocalTurn } from "../turn/running-turns";
import type { ChatId } from "../turn/turn-driver";
import { finalizeRunningBlocks } from "../turn/turn-state";
import { useTurnWriters } from "../turn/use-turn-writers";
import { type ChatMessage, normalizeBlocks } from "./message-text";

const REPAIR_MS = 60_000;
const RESUME_MS = 15_000;
/** A driver that has not written for this long has lost its turn. */
const LOST_AFTER_MS = 90_000;

/**
 * Looks after a reply that still streams: the backend ends it when its turn has died, and this window writes it on
 * when the turn still runs in the desktop process but nobody here listens, as after a reload.
 */
export function useTurnCare(chatId: ChatId, running: ChatMessage | undefined): void {
  const { agent } = usePlatform();
  const writers = useTurnWriters();
  const repair = useMutation(api.chats.repairStaleStreaming);
  const latest = useLatest(running);
  const streamingId = running?._id;

  useEffect(() => {
    if (!streamingId) return;
    const look = () => void repair({ chatId }).catch(reportOnly("chat-stale-repair", { chatId }));
    look();
    const timer = setInterval(look, REPAIR_MS);
    return () => clearInterval(timer);
  }, [chatId, streamingId, repair]);

  useEffect(() => {
    const message = latest.current;
    if (!streamingId || message?._id !== streamingId || !isLeftByEarlierRun(streamingId)) return;
    const close = async () => {
      if (!(await isOnlyWindow())) return; // Another one may be writing it.
      // A blank note changes nothing, and tells whether a turn is there to take it.
      if (await agent.interject(chatId, "")) return;
      await writers.patchAssistant({
        assistantMessageId: streamingId,
        content: finalizeRunningBlocks(normalizeBlocks(message.content)),
        toolEvents: message.toolEvents ?? [],
        status: "complete",
        stopReason: "stream_died",
      });
    };
    close().catch(reportOnly("chat-stale-repair", { chatId }));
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
