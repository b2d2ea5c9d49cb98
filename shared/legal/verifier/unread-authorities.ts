/**
 * Finds authorities of kinds that no source here serves, such as a Restatement or the Federal Register: left out of a
 * list of verdicts they would pass for checked.
 */
import type { Span } from "../citations/citation";
import { readPlainly } from "../citations/plain-text";
import type { CitationVerdict } from "./verdict";

const SECTION = "\\d[\\w.:–-]*(?:\\([\\w.]{1,6}\\))*";
const KINDS = [
  `U\\.? ?C\\.? ?C\\.? §* ?\\d{1,2}[A-Z]?-${SECTION}`,
  `Restatement(?: \\((?:First|Second|Third|Fourth)\\))? (?:of )?(?:the )?[A-Z][A-Za-z.,:& ]{2,60}? §+ ?${SECTION}`,
  `U\\.? ?S\\.? ?S\\.? ?G\\.? §* ?${SECTION}`,
  "\\d{1,3} Fed\\. ?Reg\\. \\d(?:[\\d,]*\\d)?",
  "\\d{1,3} Stat\\. \\d{1,4}",
  "Exec(?:utive|\\.) Order (?:No\\. ?)?\\d{1,2},?\\d{3}",
  "Pub(?:lic|\\.) ?L(?:aw|\\.) ?(?:No\\. ?)?\\d{2,3}[-–]\\d{1,4}",
  `(?:\\d{1,2} C\\.? ?F\\.? ?R\\.? (?:[Pp]art|[Pp]ts?\\.) \\d{1,4})`,
  `(?:ABA )?Model Rules?(?: of Professional Conduct)? ${SECTION}`,
  // Of a state that the paper doesn't name.
  "(?<!\\d )CR \\d{1,3}(?:\\.\\d{1,2})?(?:\\([A-Za-z\\d]{1,3}\\))+",
  `(?:RPC|LCvR|LCrR|L\\.R\\.) ${SECTION}`,
];
const UNREAD = new RegExp(`(?<![\\w.§])(?:${KINDS.join("|")})`, "g");

export type UnreadAuthority = { raw: string; occurrences: Span[] };

/** Those that stand in none of the `read` places. */
export function findUnreadAuthorities(source: string, read: readonly Span[]): UnreadAuthority[] {
  const { text, spanOf } = readPlainly(source);
  const found = new Map<string, UnreadAuthority>();
  for (const { index, 0: written } of text.matchAll(UNREAD)) {
    const raw = written.replace(/[.:–-]+$/, "");
    const span = spanOf(index, index + raw.length);
    if (read.some(({ start, end }) => start < span.end && span.start < end)) continue;
    const known = found.get(raw);
    if (known) known.occurrences.push(span);
    else found.set(raw, { raw, occurrences: [span] });
  }
  return [...found.values()];
}

export const judgeUnread = (authority: UnreadAuthority): CitationVerdict => ({
  ...authority,
  kind: "other",
  verdict: "unverifiable",
  source: "none",
  detail: "NOT checked: Tolvo has no source for this kind of authority. Look it up by hand before relying on it.",
});
