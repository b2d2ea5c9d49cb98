/** What kind of draft a file is by its name, and the kinds that a skill may declare for what it makes. */
import { baseName } from "../file-names";

export const DOC_TYPES = [
  "memo",
  "letter",
  "motion",
  "filing",
  "chronology",
  "index",
  "packet",
  "exhibit",
  "table",
  "analysis",
  "summary",
] as const;
export type DocType = (typeof DOC_TYPES)[number];

/** The words of a name that tell the kind; the first that fits counts. */
const NAMED: [RegExp, DocType][] = [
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

export function docTypeOf(filename: string): DocType {
  const words = baseName(filename).replace(/[_.-]+/g, " ");
  const isTable = /\.(?:xlsx|csv)$/i.test(filename);
  return NAMED.find(([pattern]) => pattern.test(words))?.[1] ?? (isTable ? "table" : "analysis");
}
