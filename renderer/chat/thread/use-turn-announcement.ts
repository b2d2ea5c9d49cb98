import { useEffect, useRef, useState } from "react";
import type { ChatMessage } from "../message/message-text";

/** What a screen reader hears when a turn begins and ends. */
export function useTurnAnnouncement(messages: ChatMessage[] | undefined): string {
  const [announcement, setAnnouncement] = useState("");
  /** The chat whose turn was announced. */
  const heard = useRef<string>(undefined);
  const { status, chatId } = messages?.findLast((message) => message.role === "assistant") ?? {};
  useEffect(() => {
    const before = heard.current;
    heard.current = status === "streaming" ? chatId : undefined;
    if (before === heard.current) return;
    if (heard.current) setAnnouncement("Tolvo is working on a response.");
    else if (before !== chatId)
      setAnnouncement(""); // Another chat was opened; the turn goes on.
    else setAnnouncement(status === "error" ? "The response failed." : "Response ready.");
  }, [status, chatId]);
  return announcement;
}
