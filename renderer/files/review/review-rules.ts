/** What the review page makes of the records it shows. */
import type { LiteDoc } from "../../platform/lite-docs";
import { isIngesting } from "../page/document-rules";

export type Listed = { source: string; status: string; filename: string; createdAt: number };

export const isProvided = ({ source, status }: Pick<Listed, "source" | "status">): boolean =>
  source !== "generated" && status !== "deleted";

/** Its words are there, or on their way. */
export const hasWords = (row: Pick<LiteDoc, "source" | "status">): boolean =>
  isProvided(row) && (row.status === "ready" || row.status === "queued" || isIngesting(row));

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
