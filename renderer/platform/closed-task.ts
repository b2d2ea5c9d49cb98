import { notify } from "../kit";

/** Says that a task was done or dismissed, and offers for a moment to take it back. */
export const tellClosed = (title: string, status: "done" | "dismissed", reopen: () => unknown): void =>
  notify(status === "done" ? `Done: “${title}”` : `Dismissed “${title}”`, { undo: reopen });
