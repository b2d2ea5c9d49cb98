/** When a reply that still seems to be written counts as interrupted: after ten minutes in which nothing was added. */
import { useEffect, useState } from "react";
import type { ChatMessage } from "../message/message-text";

/** A reply that has not moved for this long reads as interrupted, whatever its row says. */
const STALE_STREAM_UI_MS = 600_000;
const STALE_CLOCK_MS = 60_000;

export function useStaleStream(message: ChatMessage): boolean {
  const [now, setNow] = useState(Date.now);
  const isStreaming = message.status === "streaming";
  useEffect(() => {
    if (!isStreaming) return;
    const timer = setInterval(() => setNow(Date.now()), STALE_CLOCK_MS);
    return () => clearInterval(timer);
  }, [isStreaming]);
  return isStreaming && now - (message.updatedAt ?? message._creationTime) > STALE_STREAM_UI_MS;
}
