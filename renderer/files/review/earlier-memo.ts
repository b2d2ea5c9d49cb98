/** The review memo that a matter has already, and what is asked before another one is drafted. */
import { formatDate } from "../../kit";
import type { Listed } from "./review-rules";

const REVIEW_MEMO = /matter[ _-]?review|review[ _-]?memo/i;

export type Memo = { name: string; time: number };

/** The newest review memo of the matter, among its drafts and its work product. */
export function findReviewMemo(
  documents: readonly Listed[],
  workProduct: readonly { title?: string; createdAt: number }[],
): Memo | undefined {
  const memos = [
    ...documents
      .filter(({ source, status }) => source === "generated" && status !== "deleted")
      .map(({ filename, createdAt }) => ({ name: filename, time: createdAt })),
    ...workProduct.map(({ title = "", createdAt }) => ({ name: title, time: createdAt })),
  ].filter(({ name }) => REVIEW_MEMO.test(name));
  return memos.reduce<Memo | undefined>(
    (newest, memo) => (memo.time > (newest?.time ?? -1) ? memo : newest),
    undefined,
  );
}

/** Before a memo is drafted again: where the one before is, and whether there is anything new. */
export function redraftQuestion(memo: Memo, added: number): string {
  const news =
    added === 0
      ? "Nothing new has been added to the corpus since it was drafted."
      : added === 1
        ? "1 document has been added to the matter since — a redraft will fold it in."
        : `${added} documents have been added to the matter since — a redraft will fold them in.`;
  return `"${memo.name}" is in Drafts (added ${formatDate(memo.time)}). ${news} Draft a fresh memo? The existing one stays in Drafts.`;
}
