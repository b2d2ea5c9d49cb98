/** Describes a paper by its own first words: its kind, its day and a summary. */
import { endsSentence } from "../../../shared/legal/sentence-ends";
import { shortenAtWord } from "../../../shared/text/cut-text";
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
  // Neither the initial of a name nor the number of a paragraph ends a sentence.
  const last = Array.from(cut.matchAll(/\S+(?= )/g)).findLast(
    ([word]) => endsSentence(word) && !/^\d{1,2}\.$/.test(word),
  );
  const end = last ? last.index + last[0].length : 0;
  return end > MAX_SUMMARY_LENGTH / 3 ? cut.slice(0, end) : shortenAtWord(plain, MAX_SUMMARY_LENGTH);
}
