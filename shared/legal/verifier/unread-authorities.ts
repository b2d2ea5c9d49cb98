/**
 * Finds authorities of kinds that no source here serves, such as a Restatement or the Federal Register: left out of a
 * list of verdicts they would pass for checked.
 */
import type { Span } from "../citations/citation";
import { readPlainly } from "../citations/plain-text";
import { STATE_SHORT } from "../citations/statute-forms";
import { STATE_NAMES } from "../courts/state-names";
import type { CitationVerdict } from "./verdict";

const SECTION = "\\d[\\w.:–-]*(?:\\([\\w.]{1,6}\\))*";
const STATE = `(?:${STATE_SHORT}|NY|${Object.values(STATE_NAMES)
  .map((name) => name.replace(/\b[a-z]/g, (letter) => letter.toUpperCase()))
  .join("|")})`;
const KINDS = [
  `(?:U\\.? ?C\\.? ?C\\.?|Uniform Commercial Code) §* ?\\d{1,2}[A-Z]?-${SECTION}`,
  `Restatement(?: \\((?:First|Second|Third|Fourth)\\))? (?:of )?(?:the )?[A-Z][A-Za-z.,:& ]{2,60}? §+ ?${SECTION}`,
  `(?:U\\.? ?S\\.? ?S\\.? ?G\\.?|(?:U\\. ?S\\. )?Sent(?:encing|'g) Guidelines(?: Manual)?) §* ?${SECTION}`,
  "\\d{1,3} Fed\\. ?Reg\\. \\d(?:[\\d,]*\\d)?",
  "\\d{1,3} Stat\\. \\d{1,4}",
  "(?:H\\.? ?R\\.?|S\\.) (?:Conf\\. )?Rep\\. No\\. \\d{2,3}[-–]\\d{1,4}",
  "Exec(?:utive|\\.) Order (?:No\\. ?)?\\d{1,2},?\\d{3}",
  "Pub(?:lic|\\.) ?L(?:aw|\\.) ?(?:No\\. ?)?\\d{2,3}[-–]\\d{1,4}",
  `(?:\\d{1,2} C\\.? ?F\\.? ?R\\.? (?:[Pp]art|[Pp]ts?\\.) \\d{1,4})`,
  `(?:ABA )?Model Rules?(?: of Professional Conduct)? ${SECTION}`,
  // The constitutions and regulations of states, and what cities enact.
  `${STATE} ?Const(?:\\.|itution)?,? (?:(?:of )?\\d{4},? )?(?:[Aa]rt\\.?|[Aa]rticle) ?[IVXL\\d]{1,6}(?:-[A-Z])?(?:, §+ ?${SECTION})?`,
  `${STATE} ?Const\\.? §+ ?${SECTION}`,
  `Const \\d{4}, art \\d{1,2}, §+ ?${SECTION}`,
  `[Aa]rt(?:\\.|icle) [IVXL]{1,6}, (?:§+|[Ss]ec(?:tion|\\.)) ?${SECTION}(?:,|,? of the) ${STATE} ?Const(?:\\.|itution)`,
  `\\d{1,3} (?:NYCRR|N\\.Y\\.C\\.R\\.R\\.|CMR|C\\.M\\.R\\.|VAC|Code Mass\\. Regs\\.|Colo\\. Code Regs\\.|Pa\\. Code|[A-Z][A-Za-z.]{1,6} Adm(?:in)?\\. Code) §* ?${SECTION}`,
  `(?:N\\.J\\.A\\.C\\.|A\\.A\\.C\\.|N\\.Y\\. Comp\\. Codes R\\. & Regs\\. tit\\. \\d{1,2}, §+|WAC|OAR|NAC|COMAR|IDAPA|Ohio Adm\\.Code|Fla\\. Admin\\. Code(?: Ann\\.)? R\\. ?\\d+[A-Z]?\\d*-?|[A-Z][A-Za-z.]{1,6} (?:Admin\\. Code|Code Regs\\.),? (?:[Tt]it\\. \\d{1,3},? )?§*(?: [A-Z]{2,5})?|Minn\\. R\\.(?= \\d{4}\\.\\d{4})) ?${SECTION}`,
  `(?:[A-Z][A-Za-z.-]{1,15} ){1,3}(?:Mun(?:icipal|\\.)|Admin(?:istrative|\\.)|County) Code,? §+ ?${SECTION}`,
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
    const raw = written.replace(/(?<!Const)[.:–-]+$/, "");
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
