/**
 * A turn ends with the application, the message it was writing does not: the chat would say for minutes that the
 * assistant is at work. So each window remembers which messages its turns write, for the run of the application
 * (session storage) and beyond it (local storage); the difference is what an earlier run has left behind.
 */

const KEY = "tolvo.runningReplies";
const KEPT = 20;

/** Those of this page; a reload begins another. */
const writtenHere = new Set<string>();

export function noteRunningReply(messageId: string): void {
  writtenHere.add(messageId);
  for (const storage of storages()) {
    const others = read(storage).filter((id) => id !== messageId);
    try {
      storage.setItem(KEY, JSON.stringify([...others, messageId].slice(-KEPT)));
    } catch {
      // Without the note the backend ends the message a few minutes later.
    }
  }
}

export function isLeftByEarlierRun(messageId: string): boolean {
  const [session, local] = storages();
  return local !== undefined && read(local).includes(messageId) && !(session && read(session).includes(messageId));
}

/** This window's turn was writing the message when the window was loaded anew. */
export function isLeftByEarlierPage(messageId: string): boolean {
  const [session] = storages();
  return session !== undefined && read(session).includes(messageId) && !writtenHere.has(messageId);
}

function storages(): Storage[] {
  try {
    return [sessionStorage, localStorage];
  } catch {
    return [];
  }
}

function read(storage: Storage): string[] {
  try {
    const ids: unknown = JSON.parse(storage.getItem(KEY) ?? "[]");
    return Array.isArray(ids) ? ids.filter((id) => typeof id === "string") : [];
  } catch {
    return [];
  }
}
