/**
 * Unsent text, kept for each chat across changes of screen and reloads of the window. The first window also keeps a copy
 * on disk, for the next start.
 */
import { reportOnly } from "../kit/errors";
import { createValueStore } from "../kit/value-store";
import { textsOnDisk } from "./kept-on-disk";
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
  const kept = text.slice(0, MAX_CHARS);
  keepForNextStart(key, kept);
  try {
    if (kept) sessionStorage.setItem(key, kept);
    else sessionStorage.removeItem(key);
  } catch {
    // Without storage the draft lives as long as its screen.
  }
}

/** Whose words these are, and whether this window keeps them for the next start: what one window holds, no other takes up. */
let owner: string | undefined;
let isKeeper = false;

const ON_DISK = "tolvo.chatDrafts/";
const diskKey = (key: string) => `${ON_DISK}${owner}/${key}`;

function keepForNextStart(key: string, text: string): void {
  if (isKeeper && owner) textsOnDisk.keep(diskKey(key), text || undefined).catch(reportOnly("storage", { key }));
}

/** For words that end after their chat has left the screen, the beginning of which may stand in its draft already. */
export function finishInDraft(key: string, begun: string, text: string): void {
  const draft = readDraft(key);
  const at = begun ? draft.lastIndexOf(begun) : -1;
  if (at >= 0) storeDraft(key, draft.slice(0, at) + text + draft.slice(at + begun.length));
  else storeDraft(key, [draft.trimEnd(), text].filter(Boolean).join(" "));
}

/**
 * Whether the texts of the last start are back. Message boxes and notes read theirs once, when they open, and would put
 * their own empty text in its place.
 */
export const areDraftsBack = createValueStore(false);
/** Nobody is kept out of the application by a disk that doesn't answer. */
const MOST_WAIT_MS = 5000;

let longestWait: ReturnType<typeof setTimeout> | undefined;

function awaitDrafts(): void {
  areDraftsBack.set(false);
  clearTimeout(longestWait);
  longestWait = setTimeout(() => areDraftsBack.set(true), MOST_WAIT_MS);
}

export function keepDraftsForNextStart(): void {
  awaitDrafts();
  whenFirstWindow({
    begin() {
      isKeeper = true;
      takeUpDrafts();
    },
    wait: () => areDraftsBack.set(true),
  });
}

/** Whoever signs in next on this computer finds none of another person's words in the composer, and asks none of them. */
export function claimDrafts(userId: string): void {
  if (owner === userId) return;
  owner = userId;
  // Whoever signs in later than the window opened has texts on disk, too.
  if (isKeeper) awaitDrafts();
  try {
    const before = sessionStorage.getItem(OWNER_KEY);
    if (before !== userId) {
      sessionStorage.clear(); // A question that was handed to a chat may wait there too.
      sessionStorage.setItem(OWNER_KEY, userId);
      // The page that the other person left may be closed to them.
      if (before) window.location.hash = "";
    }
    takeUpDrafts();
  } catch {
    // Without storage there are no drafts either.
  }
}

function takeUpDrafts(): void {
  if (!isKeeper || !owner) return;
  takeOverOldDrafts();
  const [own, begunBy] = [diskKey(""), owner];
  const takeUp = (kept: Map<string, string>) => {
    if (owner !== begunBy) return;
    for (const key of draftKeys()) if (!kept.has(own + key)) keepForNextStart(key, readDraft(key));
    for (const [place, text] of kept) {
      const key = place.slice(own.length);
      if (!place.startsWith(own)) textsOnDisk.keep(place, undefined).catch(reportOnly("storage", { key: "drafts" }));
      else if (sessionStorage.getItem(key) === null) sessionStorage.setItem(key, text);
    }
  };
  textsOnDisk
    .read(ON_DISK)
    .then(takeUp)
    .catch(reportOnly("storage", { key: "drafts" }))
    .finally(() => owner === begunBy && areDraftsBack.set(true));
}

/** Earlier versions kept them in a store that reaches the disk too late, for one person at a time. */
function takeOverOldDrafts(): void {
  const isOwn = localStorage.getItem(OWNER_KEY) === owner;
  for (const key of Object.keys(localStorage).filter((each) => each.startsWith(PREFIX))) {
    if (isOwn && !readDraft(key)) storeDraft(key, localStorage.getItem(key) ?? "");
    localStorage.removeItem(key);
  }
}

/** Resolves once every unsent text of this window also outlives a power cut. */
export async function secureDrafts(): Promise<void> {
  const kept = isKeeper ? new Map() : await textsOnDisk.read(diskKey(""));
  const own = draftKeys().filter((key) => !kept.has(diskKey(key)));
  await Promise.all(own.map((key) => textsOnDisk.keep(diskKey(key), readDraft(key), "strict")));
}

const draftKeys = (): string[] => Object.keys(sessionStorage).filter((key) => key.startsWith(PREFIX));

/** What is left of a draft after this text was sent: words typed meanwhile stay. */
export function withoutSent(draft: string, sent: string): string {
  const start = draft.trimStart();
  return start.startsWith(sent) ? start.slice(sent.length).trimStart() : draft;
}
