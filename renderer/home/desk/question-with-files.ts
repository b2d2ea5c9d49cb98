/** How a question is sent with its files: its words, and where the assistant finds them. */
import { withAttachedNote } from "../../../shared/chats/attached-note";

/** A file that was saved on this computer for the next question. */
export type DeskAttachment = { relPath: string; name: string };

export function questionWithFiles(words: string, files: readonly DeskAttachment[]): string {
  if (files.length === 0) return words;
  const them = files.length === 1 ? "the attached file" : "the attached files";
  const question = words || `Please review ${them} and tell me what matters.`;
  return withAttachedNote(
    question,
    files.map(({ relPath }) => relPath),
  );
}
