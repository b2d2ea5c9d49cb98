import { useEffect, useRef, useState } from "react";
import type { ChatMessage } from "./message-text";

/** What a screen reader hears when a turn begins and ends. */
export function useTurnAnnouncement(newest: ChatMessage | undefined): string {
  const [announcement, setAnnouncement] = useState("");
  const wasStreaming = useRef(false);
  const isStreaming = newest?.role === "assistant" && newest.status === "streaming";
  const hasFailed = newest?.status === "error";
  useEffect(() => {
    if (isStreaming === wasStreaming.current) return;
    wasStreaming.current = isStreaming;
    if (isStreaming) setAnnouncement("Tolvo is working on a response.");
    else setAnnouncement(hasFailed ? "The response failed." : "Response ready.");
  }, [isStreaming, hasFailed]);
  return announcement;
}
