/** How files that look alike are named, and which are sure enough to be settled together. */
import { percent } from "./review-rules";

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

const HIGH_CONFIDENCE_MIN = 0.95;

/** Duplicates that are sure enough to be settled together, and how many are left to look at. */
export function splitByConfidence<T extends { confidence: number; confidenceBand?: string }>(items: readonly T[]) {
  const high = items.filter(({ confidence, confidenceBand }) =>
    confidenceBand === undefined ? confidence >= HIGH_CONFIDENCE_MIN : confidenceBand === "high",
  );
  return { high, lowerCount: items.length - high.length };
}
