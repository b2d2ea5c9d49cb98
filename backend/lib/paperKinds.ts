/** What a paper is, by its name and the folder that it came in. */
import { baseName } from "../../shared/file-names";
import { cleanRelPath } from "../../shared/workspace-paths";
import type { Doc } from "../_generated/dataModel";

const DRAFT_FOLDERS = /^(?:work product|drafts?|firm drafts|our drafts)$/i;

/** Whether the folder that a file came in tells that the firm wrote it itself. */
export function looksLikeOwnWork(relativePath: string | undefined): boolean {
  const folders = cleanRelPath(relativePath ?? "")
    .split("/")
    .slice(0, -1);
  // Whoever hands over a whole case folder has it inside that one.
  return folders.slice(0, 2).some((folder) => DRAFT_FOLDERS.test(folder));
}

const DOC_TYPES: [RegExp, NonNullable<Doc<"documents">["docType"]>][] = [
  [/\b(?:memo|memorandum)\b/i, "memo"],
  [/\b(?:motion|mtd|msj)\b/i, "motion"],
  [/\b(?:complaint|answer|petition|notice|reply|response|brief|filing|order)\b/i, "filing"],
  [/\b(?:letter|demand|correspondence)\b/i, "letter"],
  [/\b(?:chronology|timeline)\b/i, "chronology"],
  [/\bindex\b/i, "index"],
  [/\b(?:packet|binder)\b/i, "packet"],
  [/\bexhibits?\b/i, "exhibit"],
  [/\b(?:table|schedule|log|list)\b/i, "table"],
  [/\b(?:summary|digest|overview)\b/i, "summary"],
];

export function docTypeOf(filename: string): NonNullable<Doc<"documents">["docType"]> {
  const words = baseName(filename).replace(/[_.-]+/g, " ");
  const isTable = /\.(?:xlsx|csv)$/i.test(filename);
  return DOC_TYPES.find(([pattern]) => pattern.test(words))?.[1] ?? (isTable ? "table" : "analysis");
}
