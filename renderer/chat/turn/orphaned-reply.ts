/**
 * Which messages the turns of this window write, for as long as the window lives. After a reload the turn may have
 * ended while nobody listened; a turn of another window has its own listener.
 */

const KEY = "tolvo.runningReplies";
const KEPT = 20;

/** Those of this page; a reload begins another. */
const writtenHere = new Set<string>();

export function noteRunningReply(messageId: string): void {
  writtenHere.add(messageId);
  try {
    sessionStorage.setItem(KEY, JSON.stringify([...read().filter((id) => id !== messageId), messageId].slice(-KEPT)));
  } catch {
    // Without the note the message is ended as one whose turn has died.
  }
}

/** This window's turn was writing the message when the window was loaded anew. */
export const isLeftByEarlierPage = (messageId: string): boolean =>
  !writtenHere.has(messageId) && read().includes(messageId);

function read(): string[] {
  try {
    const ids: unknown = JSON.parse(sessionStorage.getItem(KEY) ?? "[]");
    return Array.isArray(ids) ? ids.filter((id) => typeof id === "string") : [];
  } catch {
    return [];
  }
}
