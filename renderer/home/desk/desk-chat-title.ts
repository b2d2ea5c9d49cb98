import { cutText } from "../../../shared/cut-text";

const MAX_TITLE_FROM_MESSAGE = 60;

/** What a chat without a name is called. */
export const UNTITLED = "Untitled chat";

/** A chat is named after the question that began it. */
export function titleFromMessage(message: string): string {
  const title = message.trim();
  return title.length > MAX_TITLE_FROM_MESSAGE ? `${cutText(title, MAX_TITLE_FROM_MESSAGE)}…` : title;
}
