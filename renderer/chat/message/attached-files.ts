/** Which files were attached to a question, read from the note at its end. */
import { splitAttachedNote } from "../../../shared/chats/attached-note";
import { sourceName } from "../reply/citations";
import { type ChatMessage, plainText } from "./message-text";

/** Parts a question from the note about its attached files. */
export function splitAttachedTail(text: string): { body: string; files: string[] } {
  const { question, paths } = splitAttachedNote(text);
  const files = paths.map(sourceName).filter(Boolean);
  return files.length > 0 ? { body: question, files } : { body: text, files: [] };
}

/** What was attached to the questions of a research chat, each file once. */
export function attachedFiles(messages: readonly Pick<ChatMessage, "role" | "content">[]): string[] {
  const questions = messages.filter(({ role }) => role === "user");
  return [...new Set(questions.flatMap(({ content }) => splitAttachedTail(plainText(content)).files))];
}
