/** Unsent text, kept for each chat across changes of screen and reloads of the window. */

const PREFIX = "tolvo.chatDraft.";
const MAX_CHARS = 100_000;

export const chatDraftKey = (chatId: string): string => `${PREFIX}chat.${chatId}`;
/** What was typed while the matter had no chat, or an empty one. */
export const blankDraftKey = (matterId: string): string => `${PREFIX}blank.${matterId}`;

export function readDraft(key: string): string {
  try {
    return sessionStorage.getItem(key) ?? "";
  } catch {
    return "";
  }
}

export function storeDraft(key: string, text: string): void {
  try {
    if (text) sessionStorage.setItem(key, text.slice(0, MAX_CHARS));
    else sessionStorage.removeItem(key);
  } catch {
    // Without storage the draft lives as long as its screen.
  }
}

/** What is left of a draft after this text was sent: words typed meanwhile stay. */
export function withoutSent(draft: string, sent: string): string {
  const start = draft.trimStart();
  return start.startsWith(sent) ? start.slice(sent.length).trimStart() : draft;
}
