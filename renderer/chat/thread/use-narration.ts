/** Hands the words of a reply to whoever reads them aloud: its progress while it streams, then what is left. */
import { useEffect, useRef } from "react";
import { useLatest } from "../../kit";
import { answerText, type ChatMessage, progressLines, trailingText } from "../message/message-text";
import { unsaidClosing } from "../message/spoken-text";
import { CARET_IDLE_MS } from "../message/turn-progress";
import { watchedReply } from "./running-reply";

export type Narration = {
  onAssistantSettled?: (id: string, text: string) => void;
  onAssistantProgress?: (id: string, text: string) => void;
  /** Kept filled with the answer of the latest finished reply. */
  latestReplyRef?: { current: string };
};

/** What was read of one reply: its lines, and the paragraph at whose end the model paused. */
type Said = { messageId: string; count: number; tail: string };

/**
 * Runs on each change of the messages. The callbacks are read from a ref, so a new callback alone
 * neither repeats a reading nor restarts the wait for a pause.
 */
export function useNarration(messages: ChatMessage[] | undefined, narration: Narration): void {
  const seen = useRef<Pick<ChatMessage, "_id" | "status">>(undefined);
  const said = useRef<Said>({ messageId: "", count: 0, tail: "" });
  const latest = useLatest(narration);
  useEffect(() => {
    const { onAssistantProgress, onAssistantSettled, latestReplyRef } = latest.current;
    if (latestReplyRef) {
      const finished = messages?.findLast((message) => message.role === "assistant" && message.status === "complete");
      latestReplyRef.current = finished ? answerText(finished.content) : "";
    }
    const before = seen.current;
    const newest = watchedReply(messages, before);
    seen.current = newest;
    if (newest?.role !== "assistant") return;
    const { _id, content } = newest;
    if (newest.status === "streaming") {
      // Another reply starts its count at zero; without this, its first lines would be skipped as
      // already read.
      if (said.current.messageId !== _id) said.current = { messageId: _id, count: 0, tail: "" };
      const lines = progressLines(content);
      const unsaid = lines.slice(said.current.count);
      if (unsaid.length > 0) {
        said.current.count = lines.length;
        onAssistantProgress?.(`${_id}:${lines.length}`, unsaid.join("\n\n"));
      }
      const tail = trailingText(content);
      // A count above the number of lines means that this tail was read at an earlier pause.
      if (!tail || said.current.count > lines.length) return;
      const timer = setTimeout(() => {
        if (said.current.messageId !== _id || said.current.count > lines.length) return;
        // The tail counts as one line ahead: after two lines it makes the count 3, so when it
        // becomes the third line, slice(3) leaves nothing to read twice.
        said.current = { messageId: _id, count: lines.length + 1, tail };
        onAssistantProgress?.(`${_id}:${lines.length + 1}`, tail);
      }, CARET_IDLE_MS);
      // Every change of the messages clears the timer, so the tail is read only once the text has
      // rested for CARET_IDLE_MS.
      return () => clearTimeout(timer);
    }
    // Only a reply that the previous run saw streaming is settled; one that was already complete
    // when first seen stays silent.
    if (newest.status !== "complete" || before?._id !== _id || before.status !== "streaming") return;
    const wasNarrated = said.current.messageId === _id && said.current.count > 0;
    const answer = wasNarrated ? unsaidClosing(trailingText(content), said.current.tail) : answerText(content);
    if (answer) onAssistantSettled?.(_id, answer);
  }, [messages, latest]);
}
