/** A chat's earlier messages as the engine takes them up again: plain text, whole messages only. */
import type { FunctionReturnType } from "convex/server";
import type { api } from "../../backend/_generated/api";
import type { EngineMessage } from "../agent/conversation";

type StoredMessage = FunctionReturnType<typeof api.chats.listMessages>[number];

/**
 * Empty texts are dropped before the last entry is compared, so a trailing message without text
 * cannot hide the one being sent.
 */
export function toHistory(rows: readonly StoredMessage[], message: string): EngineMessage[] {
  const history = rows
    .filter(isReplayable)
    .map(
      ({ role, content }): EngineMessage => ({
        role: role === "user" ? "user" : "assistant",
        content: messageText(content),
      }),
    )
    .filter(({ content }) => content !== "");
  // The turn sends its own message itself.
  const last = history.at(-1);
  // Stored texts are trimmed, so `message` must be too. Only the last entry is dropped: an earlier
  // identical question stays.
  return last?.role === "user" && last.content === message.trim() ? history.slice(0, -1) : history;
}

function isReplayable({ role, status, deletedAt }: StoredMessage): boolean {
  return (role === "user" || role === "assistant") && !deletedAt && status !== "streaming" && status !== "error";
}

/**
 * Blocks are joined without a separator, and those that are not text count as empty, so a message
 * made only of them vanishes from the history.
 */
function messageText(content: StoredMessage["content"]): string {
  const text =
    typeof content === "string" ? content : content.map((block) => (block.type === "text" ? block.text : "")).join("");
  return text.trim();
}
