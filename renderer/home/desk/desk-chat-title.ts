import { cutText } from "../../../shared/cut-text";

const MAX_TITLE_FROM_MESSAGE = 60;

/** A chat is named after the question that began it. */
export function titleFromMessage(message: string): string {
  const title = message.trim();
  return title.length > MAX_TITLE_FROM_MESSAGE ? `${cutText(title, MAX_TITLE_FROM_MESSAGE)}…` : title;
}
