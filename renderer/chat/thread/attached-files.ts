/** Which files were attached to a question, read from the note at its end. */
import { sourceName } from "../reply/citations";
import { type ChatMessage, plainText } from "./message-text";

const ATTACHED_TAIL_RE = /\s*\[Attached files? for this question — read with your document tools: ([^\]]+)\]\s*$/;

/** Parts a question from the note about its attached files. */
export function splitAttachedTail(text: string): { body: string; files: string[] } {
  const note = ATTACHED_TAIL_RE.exec(text);
  // A comma may belong to a file's name; the next file always starts with its folder.
  const files = (note?.[1] ?? "")
    .split(/,\s+(?=sources\/)/)
    .map(sourceName)
    .filter(Boolean);
  return note && files.length > 0 ? { body: text.slice(0, note.index).trimEnd(), files } : { body: text, files: [] };
}

/** What was attached to the questions of a research chat, each file once. */
export function attachedFiles(messages: readonly Pick<ChatMessage, "role" | "content">[]): string[] {
  const questions = messages.filter(({ role }) => role === "user");
  return [...new Set(questions.flatMap(({ content }) => splitAttachedTail(plainText(content)).files))];
}
