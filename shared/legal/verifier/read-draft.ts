/**
 * Collects what has to be verified in a draft: its citations, the words quoted from each, and quotations without a
 * citation.
 */
import { type CaseName, caseNameBefore, caseNameBehind } from "../citations/case-name-before";
import type { CitationKind, ParsedCitation, Span } from "../citations/citation";
import {
  type CaseContext,
  caseCiteContext,
  type Dating,
  datingAt,
  decisionYearAfter,
} from "../citations/court-and-year";
import { type RuleForm, replaceLearnedRuleForms } from "../citations/known-rule-forms";
import { parseCitations } from "../citations/parse-citations";
import { subdivisionOf } from "../citations/section-lists";
import { blankNotesBehindNumbers, blankPagePrint } from "../page-print";
import { findIdPages, type IdPage } from "./cases/id-pages";
import { firstPageOf } from "./cases/reporter-pages";
import { isShortForm, nameOfShortForm, withShortForms } from "./cases/short-forms";
import { findMissingParts, type MissingPart } from "./laws/constitution-parts";
import { withShortRules } from "./laws/short-rules";
import { withShortSections } from "./laws/short-sections";
import { findUnrecognizedRuleCitations, type UnrecognizedRuleCite } from "./laws/unrecognized-rules";
import { type LooseQuotation, type QuoteClaims, readQuoteClaims } from "./quotes/quote-claims";
import { findUnreadAuthorities, type UnreadAuthority } from "./unread-authorities";

/** All that a verification needs of a text, so that a long one can be read away from the desktop process's loop. */
export type DraftReading = {
  citations: DraftCitation[];
  loose: LooseQuotation[];
  missingParts: MissingPart[];
  unrecognizedRules: UnrecognizedRuleCite[];
  unread: UnreadAuthority[];
};

export type DraftCitation = {
  citation: ParsedCitation;
  claims: QuoteClaims;
  /** How the draft speaks of a cited case. */
  caseInDraft?: CaseInDraft;
  /** Where it cites which subdivision of a law that it cites several times. */
  subdivisions?: CitedSubdivision[];
};

export type CitedSubdivision = { subdivision: string; written: string; place: Span };

/** "back" is the name before a short form, which speaks of a case cited in full elsewhere. */
export type NameInDraft = { name: string; kind: CaseName["kind"] | "back" };

export type CaseInDraft = {
  /** What the draft calls the case at each place of the citation; nothing where it stands alone. */
  names: (NameInDraft | undefined)[];
  /** The court and year that it gives the case at each place. */
  datings: Dating[];
  /** The page of the reporter that it points to at each place. */
  pages: (number | undefined)[];
  /** Every page listed behind the citation, the last ones and those before a parallel reporter too. */
  listedPages: IdPage[];
  /** Where it points to another page by "Id." alone. */
  idPages: IdPage[];
  /** It cites an order about the case, such as "cert. denied, 400 U.S. 925". */
  isOrder: boolean;
  context: CaseContext;
  decisionYear?: number;
  /** Changes when the draft renames the case anywhere, or changes its court, its year or the pages cited. */
  captionKey: string;
};

export type DraftReadingOptions = {
  assumeIrcForBareSections?: boolean;
  onlyKinds?: ReadonlySet<CitationKind>;
};

/** Writers keep "§" and its number on one line with it. */
const HARD_SPACE = "\u00a0";

const NO_CLAIMS: QuoteClaims = { spans: [], unclear: [], affirmed: [], unlocated: false };

export function readDraft(written: string, options: DraftReadingOptions = {}): DraftReading {
  // "504" at the end of a line and "U.S. 555" behind the next line's number are one citation.
  const text = blankNotesBehindNumbers(blankPagePrint(written.replaceAll(HARD_SPACE, " ")));
  const { assumeIrcForBareSections = false, onlyKinds } = options;
  const inFull = parseCitations(text, { assumeIrcForBareSections });
  const parsed = withShortSections(text, withShortRules(text, withShortForms(text, inFull)));
  const judged = onlyKinds ? parsed.filter(({ kind }) => onlyKinds.has(kind)) : parsed;
  const quoted = readQuoteClaims(text, parsed);
  const claims = new Map(quoted.claims.map((claim, i) => [parsed[i], claim]));
  const idPages = findIdPages(text, parsed);
  const missingParts = onlyKinds ? [] : findMissingParts(text);
  const unrecognizedRules = findUnrecognizedRuleCitations(text, parsed);
  const read = [...parsed.flatMap(({ occurrences }) => occurrences), ...missingParts, ...unrecognizedRules];
  return {
    citations: judged.flatMap((citation) =>
      partsByCase(text, citation).map((part) => ({
        citation: part,
        claims: claims.get(citation) ?? NO_CLAIMS,
        ...(citation.kind === "case"
          ? { caseInDraft: readCaseInDraft(text, part, idPages.get(citation)) }
          : citation.pinpoints && part.occurrences.length > 1 && { subdivisions: readSubdivisions(text, part) }),
      })),
    ),
    loose: onlyKinds ? [] : quoted.loose,
    missingParts,
    unrecognizedRules,
    unread: onlyKinds ? [] : findUnreadAuthorities(text, read),
  };
}

function readSubdivisions(text: string, { occurrences }: ParsedCitation): CitedSubdivision[] {
  return occurrences.flatMap((place) => {
    const subdivision = subdivisionOf(text, place);
    return subdivision ? [{ subdivision, written: text.slice(place.start, place.end), place }] : [];
  });
}

export type DraftWork = { text: string; options: DraftReadingOptions; learnedForms: readonly RuleForm[] };

/** For another thread, which knows only the forms that it is told. */
export function readDraftWithForms({ text, options, learnedForms }: DraftWork): DraftReading {
  replaceLearnedRuleForms(learnedForms);
  return readDraft(text, options);
}

/** "588 U.S. ___" is any case of its volume: each that the draft names has to be found by itself. */
function partsByCase(text: string, citation: ParsedCitation): ParsedCitation[] {
  if (!citation.incomplete) return [citation];
  const places = new Map<string, Span[]>();
  for (const place of citation.occurrences) {
    const { name = "" } = caseCiteContext(text, place.start, place.end);
    places.set(name, [...(places.get(name) ?? []), place]);
  }
  return Array.from(places.values(), (occurrences) => ({ ...citation, occurrences }));
}

function readCaseInDraft(text: string, { occurrences }: ParsedCitation, idPages: IdPage[] = []): CaseInDraft {
  const { start, end } = occurrences[0] ?? { start: 0, end: 0 };
  const context = caseCiteContext(text, start, end);
  const names = occurrences.map((place) => nameAt(text, place));
  const datings = occurrences.map((place) => datingAt(text, place.start, place.end));
  const pages = occurrences.map((place) => pageAt(text, place));
  const listedPages = occurrences.flatMap((place) => listPages(text, place));
  const isOrder = ORDER_BEFORE.test(text.slice(Math.max(0, start - ORDER_CHARS), start));
  const decisionYear = decisionYearAfter(text, end) ?? context.year;
  const comparable = (name = "") =>
    name
      .toLowerCase()
      .replace(/[^\p{L}\d]+/gu, " ")
      .trim();
  const called = new Set(names.flatMap((each) => (each ? [`${each.kind} ${comparable(each.name)}`] : [])));
  const dated = new Set(datings.map(({ court, year }) => `${comparable(court)} ${year ?? ""}`));
  return {
    names,
    datings,
    pages,
    listedPages,
    idPages,
    isOrder,
    context,
    ...(decisionYear && { decisionYear }),
    captionKey: [called, dated, new Set([...listedPages, ...idPages].map(({ page }) => page)), new Set([isOrder])]
      .map((each) => [...each].sort().join("\x01"))
      .join("\0"),
  };
}

const ORDER_BEFORE =
  /\b(?:cert(?:\.|iorari)|reh['’]?g|rehearing|appeal|stay|review|leave to appeal)(?: en banc)? (?:denied|granted|dismissed|den\.|dism(?:['’]d|\.))[*_]*,[\s*_]*$/;
const ORDER_CHARS = 50;

/**
 * "61" in "523 U.S. 57, 61 (1998)" and "523 U.S. at 61", and nothing before "118 S. Ct. 974" or "2003-Ohio-2573", nor
 * the year of a careless "388 U.S. 1, 1967.", nor the second entry of "312 U.S. 100, 657, 61 S. Ct. 451".
 */
const PAGE_BEHIND =
  /^,\s?(?:at )?(?:pp?\. ?)?(?!(?:1[6-9]|20)\d\d(?:[,;.)\]]|$))(\d{1,5})(?!, ?\d+ [A-Z])(?=[,;.)\]]|[–-]\d|\s?[([&]|\snn?\.|$)/;

/** Where the draft points to more of a case than the page at which it begins, "Id. at 512" included. */
export function furtherPages(cited: string, { listedPages, idPages }: CaseInDraft): IdPage[] {
  const first = firstPageOf(cited);
  return [...listedPages, ...idPages].filter(({ page }) => page !== first);
}

/** Another page of a list such as ", 27–28, 30 & n.5", and no volume of another reporter, nor a year. */
const NEXT_PAGE =
  /^(?:[–-]\d+)?(?: ?(?:& )?nn?\. ?\d+)?,\s?(?:at )?(?:pp?\. ?)?(?!(?:1[6-9]|20)\d\d(?:[,;.)\]]|$))(\d{1,5})(?![\d\p{L}]| \p{Lu}|-\p{Lu})/u;
const MOST_PAGES = 20;

/** All pages that stand behind a citation, also where other reporters follow. */
function listPages(text: string, place: Span): IdPage[] {
  const found: IdPage[] = [];
  const own = pageAt(text, place);
  if (own !== undefined) found.push({ ...place, page: own });
  for (let at = place.end; found.length < MOST_PAGES; ) {
    const next = NEXT_PAGE.exec(text.slice(at, at + PAGE_WINDOW * 2));
    if (!next) break;
    found.push({ ...place, page: Number(next[1]) });
    at += next[0].length;
  }
  return found;
}

function pageAt(text: string, { start, end }: Span): number | undefined {
  const written = text.slice(start, end);
  const page = isShortForm(written)
    ? /\sat\s(?:pp?\.\s?)?(\d+)/.exec(written)
    : PAGE_BEHIND.exec(text.slice(end, end + PAGE_WINDOW));
  return page ? Number(page[1]) : undefined;
}
const PAGE_WINDOW = 20;

function nameAt(text: string, { start, end }: Span): NameInDraft | undefined {
  if (isShortForm(text.slice(start, end))) {
    const name = nameOfShortForm(text, start);
    return name ? { name, kind: "back" } : undefined;
  }
  const before = caseNameBefore(text, start);
  if (before) return { name: before.name, kind: before.kind };
  const other = caseNameBehind(text, end) ?? nameAtNoteMark(text, start);
  return other ? { name: other, kind: "near" } : undefined;
}

/** The name in the sentence whose footnote begins with the citation: "Roe v. Wade so held.[^1]" */
function nameAtNoteMark(text: string, start: number): string | undefined {
  const mark = /(?:^|\n)(\[\^[^\]\s]{1,20}\]): ?(?:See )?$/.exec(text.slice(Math.max(0, start - 40), start))?.[1];
  return mark && caseNameBefore(text, text.indexOf(mark))?.name;
}
