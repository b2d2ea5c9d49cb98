/** Finds the court decisions that a reply cites and turns each citation into a link that opens the opinion. */
import { AUTHORITY_HREF_PREFIX } from "../../../shared/cite-link";
import { escapeRegExp } from "../../../shared/escape-regexp";
import { caseNameBefore } from "../../../shared/legal/citations/case-name-before";
import type { Span } from "../../../shared/legal/citations/citation";
import { parseCitations } from "../../../shared/legal/citations/parse-citations";
import { withoutSourceTags } from "../../../shared/verified-tags";
import type { ReplyAuthority } from "./contexts";

const PINPOINT_AFTER = /^,\s*(\d{1,5})(?!\d)/;
/** What else may stand between the first page that is meant and the court: "at *3", "–56", ", 599 & n.4". */
const COURT_YEAR_AFTER = /^(?:,\s*at\s(?=\*))?(?:[\s\d,&–-]|\*(?=\d)|nn?\.)*(\([^()\r\n]{0,40}\b(?:1[89]|20)\d\d\))/;

/** What is a link already stays one. */
const LINK = /\[[^[\]]*\]\([^)]*\)/g;

/** Parties of so many cases that their name alone means none of them. */
const EVERYBODYS = ["state", "united states", "u.s.", "people", "commonwealth"];

type Place = {
  start: number;
  end: number;
  citation: string;
  caseName?: string;
  pinpoint?: number;
  courtYear?: string;
  display: string;
};

export function preprocessAuthorities(input: string): { text: string; authorities: ReplyAuthority[] } {
  const linked = linkAuthorities([input]);
  return { text: linked.blocks.join(""), authorities: linked.authorities };
}

/** Links the cases of a text that comes in blocks. The blocks are read one by one, the list is one for all. */
export function linkAuthorities(
  blocks: string[],
  before: readonly ReplyAuthority[] = [],
): { blocks: string[]; authorities: ReplyAuthority[] } {
  const authorities = before.map((authority) => ({ ...authority }));
  const linked = blocks.map((block) => {
    const { text, places } = readCases(block);
    let output = "";
    let cursor = 0;
    for (const place of places) {
      output += `${text.slice(cursor, place.start)}[${place.display}](${AUTHORITY_HREF_PREFIX}${indexOf(place, authorities)})`;
      cursor = place.end;
    }
    return output + text.slice(cursor);
  });
  const bind = shortFormBinder(authorities);
  return { blocks: bind ? linked.map(bind) : linked, authorities };
}

function indexOf({ start: _, end: __, ...place }: Place, authorities: ReplyAuthority[]): number {
  const known = authorities.find(({ citation }) => citation === place.citation);
  if (known) {
    known.caseName ??= place.caseName;
    return known.i;
  }
  authorities.push({ i: authorities.length, ...place });
  return authorities.length - 1;
}

const MAX_REMEMBERED = 2000;
const remembered = new Map<string, { text: string; places: Place[] }>();

/** A growing reply is read many times a second; only its last block is new each time. */
function readCases(block: string): { text: string; places: Place[] } {
  const known = remembered.get(block);
  if (known) return known;
  const text = withoutSourceTags(block);
  const read = { text, places: findPlaces(text) };
  if (remembered.size >= MAX_REMEMBERED) remembered.clear();
  remembered.set(block, read);
  return read;
}

function findPlaces(text: string): Place[] {
  const links = Array.from(text.matchAll(LINK), (link) => ({ start: link.index, end: link.index + link[0].length }));
  const spans = parseCitations(text, { court: undefined })
    .filter(({ kind }) => kind === "case")
    .flatMap(({ raw, occurrences }) => occurrences.map((span) => ({ ...span, citation: raw.replace(/\s+/g, " ") })))
    .filter((span) => !links.some((link) => span.start < link.end && link.start < span.end))
    .sort((a, b) => a.start - b.start);
  const places: Place[] = [];
  let cursor = 0;
  spans.forEach((span, at) => {
    if (span.start < cursor) return;
    const { caseName, start } = findName(text, cursor, span);
    const { pinpoint, end: pageEnd } = pinpointOf(text, span, spans[at + 1]);
    let end = pageEnd;
    for (let next = at + 1; caseName && isSameCase(text, end, spans[next - 1], spans[next]); next++) {
      end = pinpointOf(text, spans[next] ?? span, spans[next + 1]).end;
    }
    const courtYear = COURT_YEAR_AFTER.exec(text.slice(end, end + 80));
    if (courtYear) end += courtYear[0].length;
    places.push({
      start,
      end,
      citation: span.citation,
      ...(caseName && { caseName }),
      ...(pinpoint !== undefined && { pinpoint }),
      ...(courtYear?.[1] && { courtYear: courtYear[1] }),
      display: text.slice(start, end).trim(),
    });
    cursor = end;
  });
  return places;
}

type CaseSpan = Span & { citation: string };

function pinpointOf(text: string, span: Span, next?: Span): { pinpoint?: number; end: number } {
  const found = PINPOINT_AFTER.exec(text.slice(span.end, span.end + 20));
  const end = span.end + (found?.[0].length ?? 0);
  // Of "410 U.S. 113, 93 S. Ct. 705" the second number begins the next citation.
  return found && end <= (next?.start ?? end) ? { pinpoint: Number(found[1]), end } : { end: span.end };
}

/** Of "Roe v. Wade, 410 U.S. 113, 93 S. Ct. 705" the second citation is the same case in another reporter. */
function isSameCase(text: string, end: number, before?: CaseSpan, next?: CaseSpan): boolean {
  const reporterOf = (span?: CaseSpan) => span?.citation.replace(/^\d+ | \S+$/g, "");
  return /^(?:[–-]\d+)?,\s+$/.test(text.slice(end, next?.start ?? end)) && reporterOf(before) !== reporterOf(next);
}

function findName(text: string, from: number, span: Span): { caseName?: string; start: number } {
  const found = caseNameBefore(text, span.start, from);
  return found?.kind === "certain" ? { caseName: found.name, start: found.start } : { start: span.start };
}

function shortFormBinder(authorities: ReplyAuthority[]): ((text: string) => string) | undefined {
  const byForm = new Map<string, number>();
  for (const { i, caseName } of authorities) {
    const form = caseName && shortForm(caseName);
    if (form && !byForm.has(form)) byForm.set(form, i);
  }
  if (byForm.size === 0) return undefined;
  const forms = [...byForm.keys()].map(escapeRegExp).join("|");
  // A link is taken whole, so that nothing inside one is linked again.
  const pattern = new RegExp(`${LINK.source}|(?<![*_])(\\*\\*|\\*|__|_)(${forms})\\1(?![*_])`, "g");
  return (text) =>
    text.replace(pattern, (whole, _marker: string | undefined, form: string | undefined) =>
      form === undefined ? whole : `[${whole}](${AUTHORITY_HREF_PREFIX}${byForm.get(form)})`,
    );
}

function shortForm(caseName: string): string | undefined {
  const [firstParty = ""] = caseName.split(/\s+vs?\.\s+/);
  const form = firstParty.replace(/^(?:In re|Ex parte)\s/, "").trim();
  return form.length >= 2 && !EVERYBODYS.includes(form.toLowerCase()) ? form : undefined;
}

/** How an authority reads outside of markdown. "2019 WL 123, at *3" keeps its page, "17 F.4th ___" its blank. */
export const withoutEmphasis = (display: string): string => display.replace(/(?<!\bat )\*|(?<!_)_{1,2}(?!_)/g, "");
