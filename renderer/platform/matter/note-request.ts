/** Asks a matter's knowledge page to open a new note. The page may still be on its way, so one request is kept. */

const FRESH_MS = 10_000;

type NoteRequest = { matterId: string; text: string; madeAt: number };

let waiting: NoteRequest | undefined;
const listeners = new Set<() => void>();

export function requestNewNote(matterId: string, text = ""): void {
  waiting = { matterId, text, madeAt: Date.now() };
  for (const listener of listeners) listener();
}

/** Each request is taken once; one that nobody took in time is over. */
export function takeNewNoteRequest(matterId: string): { text: string } | undefined {
  if (waiting?.matterId !== matterId) return undefined;
  const { text, madeAt } = waiting;
  waiting = undefined;
  return Date.now() - madeAt < FRESH_MS ? { text } : undefined;
}

export function onNewNoteRequest(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
