/** The name of a new chat: the first words of its question, up to 60 characters. */
import { cutText } from "../text/cut-text";

const TITLE_CHARS = 60;
const LEAST_CHARS = 20;

export function chatTitle(question: string): string {
  if (question.length <= TITLE_CHARS) return question;
  const cut = cutText(question, TITLE_CHARS);
  const words = cut.replace(/\s+\S*$/, "");
  return `${words.length >= LEAST_CHARS ? words : cut}…`;
}

/** The research desk names its chats by all that fits, also when that ends within a word. */
export function deskChatTitle(question: string): string {
  return question.length > TITLE_CHARS ? `${cutText(question, TITLE_CHARS)}…` : question;
}

/** The new name of a chat that was named after a question, once that was corrected; nothing when it keeps its own. */
export function titleAfterEdit(
  title: string | undefined,
  question: string,
  edited: string,
  nameOf = chatTitle,
): string | undefined {
  const renewed = nameOf(edited.trim());
  return title === nameOf(question.trim()) && title !== renewed ? renewed : undefined;
}
