/**
 * Ends a reply that still seems to be written although its turn has died: the backend tells by its silence, this
 * computer by what it knows.
 */
import { useMutation } from "convex/react";
import { useEffect } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { reportOnly, useLatest } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { type ChatMessage, normalizeBlocks } from "../message/message-text";
import { finalizeRunningBlocks } from "../turn/turn-state";
import type { ChatId } from "../turn/turn-writers";
import { useTurnWriters } from "../turn/turn-writers";
import { placeId } from "../turn/work-place";

const REPAIR_MS = 60_000;
/** Longer than a turn takes from its place in the chat to its start in the desktop process. */
const START_MS = 5000;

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
}
