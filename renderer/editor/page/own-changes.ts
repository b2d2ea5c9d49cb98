import { isHistoryTransaction } from "@tiptap/pm/history";
import type { Transaction } from "@tiptap/pm/state";

/**
 * Whether somebody changes the text here and now, so that what follows from it is still to be done. Where a colleague
 * changes it, that is done there; whoever takes a change back wants the text as it was.
 */
export const isOwnChange = (change: Transaction): boolean =>
  change.docChanged && change.getMeta("addToHistory") !== false && !isHistoryTransaction(change);
