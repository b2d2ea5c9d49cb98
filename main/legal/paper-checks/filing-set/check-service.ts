/** A certificate of service names every paper that is served with it. */
import type { FilingSet } from "./find-filing-sets";
import type { FilingSetFinding } from "./findings";
import type { PaperKind, ParsedFiling } from "./read-filing-head";
import { clip, normWords } from "./words";

/**
 * A kind without an entry is never demanded of a certificate. That holds for the certificate
 * itself, so it need not name itself.
 */
const KIND_NOUNS: Partial<Record<PaperKind, string[]>> = {
  motion: ["motion", "petition", "application"],
  declaration: ["declaration", "affidavit"],
  verification: ["verification"],
  order: ["order"],
  brief: ["brief", "memorandum"],
  notice: ["notice"],
};
const MIN_TITLE_CHARS = 6;

export function checkService(set: FilingSet): FilingSetFinding[] {
  const served = set.filter(({ kind }) => KIND_NOUNS[kind]);
  return set.flatMap((certificate) => {
    if (certificate.kind !== "certificate_of_service") return [];
    // The blanks at the ends let the first and last words of the certificate match too, since
    // `isNamed` looks for words with a blank on both sides.
    const text = ` ${normWords(certificate.body.join("\n"))} `;
    const unnamed = served.filter((paper) => !isNamed(paper, text, served));
    if (unnamed.length === 0) return [];
    const names = unnamed.map(({ name }) => name);
    const papers = unnamed.map(({ name, title }) => `"${clip(title, 120)}" (${name})`).join(", ");
    const is = unnamed.length > 1 ? "are" : "is";
    return [
      {
        code: "certificate_omits",
        severity: "defect",
        documents: [certificate.name, ...names],
        fault: [certificate.name],
        summary: `Certificate of service does not name: ${names.join(", ")}.`,
        message: `"${certificate.name}" is the certificate of service for this set but does not name ${papers}, which ${is} filed and served with it. The certificate must list every paper served.`,
      } satisfies FilingSetFinding,
    ];
  });
}

/** `text` in the form of `normWords`, with a blank at either end. */
function isNamed({ kind, title }: ParsedFiling, text: string, served: readonly ParsedFiling[]): boolean {
  // Whole words only: "order" is not found inside "orders".
  const holds = (words: string) => text.includes(` ${words} `);
  const words = normWords(title)
    .split(" ")
    .filter((word) => word !== "proposed");
  // A title shorter than six characters could turn up by chance, so it has to pass one of the
  // looser tests below.
  if (words.join(" ").length >= MIN_TITLE_CHARS && holds(words.join(" "))) return true;
  const nouns = KIND_NOUNS[kind] ?? [];
  const isBegun = nouns.some((noun) => {
    const at = words.indexOf(noun);
    // Three words from the noun on will do for a long title: "motion to compel discovery
    // responses" counts as named by "motion to compel". A noun with fewer than two words after it
    // can't be matched this way.
    return at >= 0 && at + 3 <= words.length && holds(words.slice(at, at + 3).join(" "));
  });
  // A bare "the motion" is clear only while the set has a single paper of that kind; with two
  // motions it would not tell which one was served.
  return isBegun || (served.filter((paper) => paper.kind === kind).length === 1 && nouns.some(holds));
}
