/**
 * Unsent text, kept for each chat across changes of screen and reloads of the window. The first window also keeps a copy
 * outside of its session, for the next start.
 */
import { whenFirstWindow } from "./windows";

const PREFIX = "tolvo.chatDraft.";
const OWNER_KEY = "tolvo.chatDraftsOwner";
const MAX_CHARS = 100_000;

export const chatDraftKey = (chatId: string): string => `${PREFIX}chat.${chatId}`;
/** What was typed while the matter had no chat, or an empty one. */
export const blankDraftKey = (matterId: string): string => `${PREFIX}blank.${matterId}`;

/** The files that were attached to it, as JSON. */
export const attachedDraftKey = (matterId: string): string => `${PREFIX}attached.${matterId}`;

/** The age of the chat's newest message, and the question that was sent after it and isn't known to have arrived. */
export const sendingDraftKey = (chatId: string): string => `${PREFIX}sending.${chatId}`;
/** A sent question while it is being changed. */
export const editDraftKey = (messageId: string): string => `${PREFIX}edit.${messageId}`;
/** Answers that were filled in and not yet given. */
export const questionDraftKey = (stepId: string): string => `${PREFIX}question.${stepId}`;
/** A note that is being written for a matter, or one that is being changed. */
export const noteDraftKey = (ownerId: string): string => `${PREFIX}note.${ownerId}`;
/** A text of a matter's record that was changed and not saved. */
export const matterTextDraftKey = (matterId: string, field: string): string => `${PREFIX}${field}.${matterId}`;
/** A playbook that was changed and not saved. */
export const playbookDraftKey = (ownerId: string): string => `${PREFIX}playbook.${ownerId}`;

export function readDraft(key: string): string {
  try {
    return sessionStorage.getItem(key) ?? "";
  } catch {
    return "";
  }
}

export function storeDraft(key: string, text: string): void {
  try {
    for (const storage of isKeeper ? [sessionStorage, localStorage] : [sessionStorage]) {
      if (text) storage.setItem(key, text.slice(0, MAX_CHARS));
      else storage.removeItem(key);
    }
  } catch {
    // Without storage the draft lives as long as its screen.
  }
}

/** For words that end after their chat has left the screen, the beginning of which may stand in its draft already. */
export function finishInDraft(key: string, begun: string, text: string): void {
  const draft = readDraft(key);
  const at = begun ? draft.lastIndexOf(begun) : -1;
  if (at >= 0) storeDraft(key, draft.slice(0, at) + text + draft.slice(at + begun.length));
  else storeDraft(key, [draft.trimEnd(), text].filter(Boolean).join(" "));
}

/** Only one window keeps copies, so that no window takes up what another one holds. */
let isKeeper = false;

export const keepDraftsForNextStart = (): void =>
  whenFirstWindow(() => {
    copyDrafts(localStorage, sessionStorage);
    copyDrafts(sessionStorage, localStorage);
    isKeeper = true;
  });

/** Whoever signs in next on this computer finds none of another person's words in the composer. */
export function claimDrafts(userId: string): void {
  try {
    if (localStorage.getItem(OWNER_KEY) === userId) return;
    for (const storage of [sessionStorage, localStorage]) {
      for (const key of draftKeys(storage)) storage.removeItem(key);
    }
    localStorage.setItem(OWNER_KEY, userId);
  } catch {
    // Without storage there are no drafts either.
  }
}

function copyDrafts(from: Storage, to: Storage): void {
  for (const key of draftKeys(from)) if (to.getItem(key) === null) to.setItem(key, from.getItem(key) ?? "");
}

const draftKeys = (storage: Storage): string[] => Object.keys(storage).filter((key) => key.startsWith(PREFIX));

/** What is left of a draft after this text was sent: words typed meanwhile stay. */
export function withoutSent(draft: string, sent: string): string {
  const start = draft.trimStart();
  return start.startsWith(sent) ? start.slice(sent.length).trimStart() : draft;
}
