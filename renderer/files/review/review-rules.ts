/** What the review page makes of the records it shows. */

import { formatDate } from "../../kit";
import type { LiteDoc } from "../../platform/lite-docs";
import { isIngesting } from "../page/document-rules";

const REVIEW_MEMO = /matter[ _-]?review|review[ _-]?memo/i;

export type Memo = { name: string; time: number };

type Listed = { source: string; status: string; filename: string; createdAt: number };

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

export const isProvided = ({ source, status }: Pick<Listed, "source" | "status">): boolean =>
  source !== "generated" && status !== "deleted";

/** Its words are there, or on their way. */
export const hasWords = (row: Pick<LiteDoc, "source" | "status">): boolean =>
  isProvided(row) && (row.status === "ready" || row.status === "queued" || isIngesting(row));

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

export const nameKey = (name: string): string => name.trim().toLowerCase();

export const percent = (confidence: number): string => `${Math.round(confidence * 100)}%`;

const DUPLICATE_LABEL: Readonly<Record<string, string>> = {
  duplicate_of: "Duplicate",
  export_of: "Same text, different format",
  version_of: "Version / near-duplicate",
  supersedes: "Supersedes",
  attachment_of: "Attachment",
};

export function duplicateFacts(candidate: { type: string; confidence: number; skipRecommended?: boolean }): string {
  const { type, confidence, skipRecommended } = candidate;
  const advice = skipRecommended ? " · skip recommended" : "";
  return `${DUPLICATE_LABEL[type] ?? type} · ${percent(confidence)} match${advice}`;
}

const DUPLICATE_WORDS: Readonly<Record<string, string>> = {
  duplicate_of: "is a duplicate of",
  export_of: "has the same text as",
  version_of: "looks like a revision of",
};

export const duplicateWords = (type: string): string => DUPLICATE_WORDS[type] ?? "matches";

export const STRIP_MAX = 4;

/** What the strip of the Files page leaves to the review page. */
export function restNote(high: number, lower: number): string | undefined {
  const more = high - STRIP_MAX;
  const parts = [
    more > 0 && `${more} more`,
    lower > 0 && `${lower} ${more > 0 ? "" : "more "}lower-confidence match${lower === 1 ? "" : "es"}`,
  ].filter((part) => part !== false);
  return parts.length > 0 ? `…and ${parts.join(" and ")} on the Review page.` : undefined;
}
