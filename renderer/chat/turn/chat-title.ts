/** The name of a new chat: the first words of its question, up to 60 characters. */
import { cutText } from "../../../shared/cut-text";

const TITLE_CHARS = 60;
const LEAST_CHARS = 20;

export function chatTitle(question: string): string {
  if (question.length <= TITLE_CHARS) return question;
  const cut = cutText(question, TITLE_CHARS);
  const words = cut.replace(/\s+\S*$/, "");
  return `${words.length >= LEAST_CHARS ? words : cut}…`;
}

/** The new name of a chat that was named after a question, once that was corrected; nothing when it keeps its own. */
export function titleAfterEdit(title: string | undefined, question: string, edited: string): string | undefined {
  const renewed = chatTitle(edited.trim());
  return title === chatTitle(question.trim()) && title !== renewed ? renewed : undefined;
}
