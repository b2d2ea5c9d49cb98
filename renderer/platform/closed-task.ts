import { notify } from "../kit";

/** A closed task is gone from every list at once; for a moment it can be taken back. */
export const tellClosed = (title: string, status: "done" | "dismissed", reopen: () => unknown): void =>
  notify(status === "done" ? `Done: “${title}”` : `Dismissed “${title}”`, { undo: reopen });
