/** Describes a paper by its own first words: its kind, its day and a summary. */
import { documentClassOf } from "./documentClass";
import { ownDate } from "./ownDate";

/** `dates` holds the paper's own, where one can be sure of it. */
export type Manifest = { summary: string; documentClass?: string; dates: string[] };

const MAX_SUMMARY_LENGTH = 400;

export function describeText(filename: string, pages: readonly string[]): Manifest {
  const start = pages.slice(0, 3).join("\n").slice(0, 12_000);
  const own = ownDate(filename, pages);
  return {
    summary: beginningOf(start),
    documentClass: documentClassOf(filename, start),
    dates: own ? [own] : [],
  };
}

function beginningOf(text: string): string {
  const plain = text.replace(/\s+/g, " ").trim();
  if (plain.length <= MAX_SUMMARY_LENGTH) return plain;
  const cut = plain.slice(0, MAX_SUMMARY_LENGTH);
  const sentence = cut.lastIndexOf(". ");
  return sentence > MAX_SUMMARY_LENGTH / 3 ? cut.slice(0, sentence + 1) : `${cut.slice(0, cut.lastIndexOf(" "))}…`;
}
