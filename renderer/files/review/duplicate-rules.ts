/** How two files that look alike are described: a duplicate, the same text in another format, or another version. */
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
