/** Finds citations of parts that the Constitution doesn't have, such as "U.S. Const. amend. XXXI". */
import type { Span } from "../../citations/citation";
import { readPlainly } from "../../citations/plain-text";
import type { CitationVerdict } from "../verdict";

export type MissingPart = Span & { raw: string; detail: string };

/** How many sections each article and amendment is divided into. */
const ARTICLES = [10, 4, 3, 4, 0, 0, 0];
/**
 * The entry at n - 1 belongs to amendment n, and the length is the highest number there is. A 0
 * means that the part exists undivided, so "amend. IV" is fine and "amend. IV, § 2" isn't.
 */
const AMENDMENTS = [0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 5, 2, 0, 0, 3, 0, 6, 3, 2, 2, 2, 4, 2, 0];

/**
 * The lookahead after the number keeps a longer word or number from being read by its first
 * characters alone. The section is optional, and a clause after it is left unread.
 */
const CITED_PART =
  /\bU\. ?S\. Const(?:\.|itution),? (art|amend)(?:icle|ment|s)?\.? ([IVXL]+|\d{1,2})(?![A-Za-z\d])(?:, (?:§ ?|[Ss]ec(?:tion|\.) )(\d{1,3}))?/gi;

export function findMissingParts(source: string): MissingPart[] {
  const { text, spanOf } = readPlainly(source);
  return Array.from(text.matchAll(CITED_PART)).flatMap(
    ({ index, 0: raw, 1: kind = "", 2: written = "", 3: section }) => {
      // Upper case first, since the pattern ignores case and VALUES knows only capitals.
      const number = /\d/.test(written) ? Number(written) : romanNumber(written.toUpperCase());
      const detail = /art/i.test(kind)
        ? faultOf("article", ARTICLES, number, section)
        : faultOf("amendment", AMENDMENTS, number, section);
      return detail ? [{ raw, detail, ...spanOf(index, index + raw.length) }] : [];
    },
  );
}

function faultOf(part: string, sections: readonly number[], number: number, section?: string): string | undefined {
  const held = sections[number - 1];
  // Tested before the section, since an unknown part has no count to compare with. Number 0 ends
  // here too, as index -1 holds nothing.
  if (held === undefined) return `The Constitution has ${sections.length} ${part}s, and none with this number.`;
  if (section === undefined || (Number(section) >= 1 && Number(section) <= held)) return undefined;
  return held === 0 ? `This ${part} has no sections.` : `This ${part} has only ${held} sections.`;
}

const VALUES: Record<string, number> = { I: 1, V: 5, X: 10, L: 50 };

function romanNumber(written: string): number {
  const values = Array.from(written, (letter) => VALUES[letter] ?? 0);
  // A letter counts negatively when a greater one follows: XIV is 10 - 1 + 5 = 14.
  return values.reduce((sum, value, at) => sum + (value < (values[at + 1] ?? 0) ? -value : value), 0);
}

export const judgeMissingPart = ({ raw, detail, start, end }: MissingPart): CitationVerdict => ({
  kind: "other",
  raw,
  verdict: "not_found",
  source: "none",
  detail,
  occurrences: [{ start, end }],
});
