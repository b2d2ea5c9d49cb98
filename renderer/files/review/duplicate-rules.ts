/** How two files that look alike are described: a duplicate, the same text in another format, or another version. */
import { clockStamp, formatDate } from "../../kit";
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

type File = { filename: string; folder: string; addedAt: number };

/**
 * Which of two versions would be put aside, by its folder and date, and by its name where they have two; which would
 * stay, and whether somebody from outside has sent that.
 */
export function versionFacts({
  document,
  target,
}: {
  document: File;
  target: File & { isFromOutside?: true };
}): string {
  const [older, newer] = [document, target].map(({ addedAt }) => formatDate(addedAt, { year: true }));
  const isOneDay = older === newer;
  const isOneName = document.filename === target.filename;
  const told = ({ filename, folder, addedAt }: File, day = "") =>
    `${isOneName ? "" : `“${filename}” `}${folder ? `in ${folder}` : "outside any folder"}, added ${day}${isOneDay ? ` at ${clockStamp(addedAt)}` : ""}`;
  const warning = target.isFromOutside ? " Somebody from outside sent the newer one: compare the two first." : "";
  return `“Skip” puts the older one aside (${told(document, older)}) and keeps the newer one (${told(target, newer)}).${warning}`;
}

const DUPLICATE_WORDS: Readonly<Record<string, string>> = {
  duplicate_of: "is a duplicate of",
  export_of: "has the same text as",
  version_of: "looks like an earlier version of",
};

export const duplicateWords = (type: string): string => DUPLICATE_WORDS[type] ?? "matches";
