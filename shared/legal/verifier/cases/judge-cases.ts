/**
 * Checks the cases that a draft cites, and says which can't be checked: Westlaw, Lexis and docket numbers, missing
 * pages.
 */
import { findNeutralCitations } from "../../citations/case-citations";
import type { ParsedCitation } from "../../citations/citation";
import { type CaseInDraft, furtherPages } from "../read-draft";
import type { CaseLookupRow, CitationTransport } from "../transport";
import type { CitationVerdict } from "../verdict";
import { type Run, remember } from "../verify-run";
import {
  type CaseVerdict,
  findMisdated,
  findMisnamed,
  findMisplaced,
  judgeCaseRow,
  judgePage,
  matchRows,
  type OtherAtPlaces,
} from "./case-lookup";
import { findByName } from "./find-by-name";
import { lastPageMarked } from "./page-marks";
import { firstPageOf } from "./reporter-pages";

type Opinion = Awaited<ReturnType<NonNullable<CitationTransport["readOpinion"]>>>;
/**
 * The id travels through judgeList untouched, so that remember can tell whose verdict it gets.
 */
export type PendingCase = { citation: ParsedCitation; caseInDraft: CaseInDraft; id: string };

export const DATABASE_CITE: CaseVerdict = {
  verdict: "unverifiable",
  source: "none",
  detail:
    "Westlaw/Lexis citation — database numbers like this cannot be checked against the open case-law indexes, so this case was NOT verified. That is not evidence it is fabricated: confirm it in Westlaw or Lexis (or cite an official reporter) before relying on it.",
  agentHint:
    "Keep the cite and tell the attorney it must be confirmed in Westlaw/Lexis; never call it fabricated. If the case has an official reporter cite, find it by name (findCase) and cite that instead.",
};
const INCOMPLETE_CITE: CaseVerdict = {
  verdict: "unverifiable",
  source: "none",
  detail:
    "Incomplete citation — volume and reporter but no first page, so it cannot be looked up. Take the full citation (with page) from the filing that cites it, then verify again.",
};

const DOCKET_CITE: CaseVerdict = {
  verdict: "unverifiable",
  source: "none",
  detail:
    "Cited by its docket number only, which the open case-law indexes cannot look up, so this case was NOT verified. That is not evidence it is fabricated: confirm it in the court's docket, or cite a reporter.",
};

export async function judgeIncomplete(raw: string, { context }: CaseInDraft, { transport }: Run): Promise<CaseVerdict> {
  // A docket number is settled without asking any service; only a citation without a page goes on
  // to the search by name.
  if (/No/.test(raw)) return DOCKET_CITE;
  const found = await findByName(raw, context, transport);
  if (!found) return INCOMPLETE_CITE;
  return {
    ...found,
    detail: `${found.detail} The citation itself has no page — take it from the filing that cites it.`,
  };
}

const LONGEST_LIST = 200;

/** The index takes whole lists, and the by-name search only what they left open. */
export async function judgeCases(pending: readonly PendingCase[], run: Run): Promise<CitationVerdict[]> {
  // 450 cases make lists of 200, 200 and 50. They are looked up at once, and Promise.all keeps
  // their order. The result may be longer than the input, since one case can yield several
  // verdicts.
  const lists = Array.from({ length: Math.ceil(pending.length / LONGEST_LIST) }, (_, at) =>
    pending.slice(at * LONGEST_LIST, (at + 1) * LONGEST_LIST),
  );
  return (await Promise.all(lists.map((list) => judgeList(list, run)))).flat();
}

async function judgeList(pending: readonly PendingCase[], run: Run): Promise<CitationVerdict[]> {
  const { transport, health, now } = run;
  const texts = pending.map(({ citation }) => citation.raw);
  const rows = await transport.lookupCaseCitations(texts);
  if ("error" in rows) {
    const { error: detail, code: sourceFailure = "unknown" } = rows;
    // One failed request leaves its whole list unverifiable, and the failure is noted once for
    // each citation. Nothing of it is remembered, and the other lists go on.
    return pending.map(({ citation }) => {
      health.noteFailed("courtlistener", sourceFailure);
      return { ...citation, verdict: "unverifiable", source: "courtlistener", detail, sourceFailure };
    });
  }

  // From here on rows go by position: matched[i] belongs to pending[i].
  const matched = matchRows(texts, rows);
  const results = await Promise.all(
    pending.map(async ({ citation, caseInDraft, id }, i) => {
      // This comes before the judgement, because the last page read from the opinion becomes part
      // of the row that the later checks use.
      const opinion = await readWhereNeeded(citation.raw, matched[i], caseInDraft, run);
      // Another time its pages may be known.
      const isLasting = !opinion || !("error" in opinion);
      const row = withLastPage(citation.raw, matched[i], opinion);
      // Only a citation that the index does not know can hide a footnote number. A hit ends the
      // matter here, before any search by name.
      const behindNote = row?.status === 404 ? await findBehindNote(citation.raw, run) : undefined;
      if (behindNote) {
        health.noteAnswered("courtlistener");
        return { id, verdict: { ...citation, ...behindNote }, others: [], beyond: [], isLasting };
      }
      const judged = judgeCaseRow(citation.raw, row, caseInDraft, now);
      if (judged.failedWith === undefined) health.noteAnswered("courtlistener");
      else health.noteFailed("courtlistener", "http_error", judged.failedWith);
      // What the name search finds replaces the verdict of the index. The checks of date, place
      // and page below are then skipped, as they rest on the index's row; only the names are still
      // compared.
      const byName = judged.mayFindByName ? await findByName(citation.raw, caseInDraft.context, transport) : undefined;
      const verdict = { ...citation, ...(byName ?? judged.verdict) };
      const misnamed = findMisnamed(verdict, caseInDraft.names);
      const misdated = byName ? [] : findMisdated(citation.raw, row, caseInDraft, now, misnamed);
      const others = [...misnamed, ...misdated];
      // A place listed in two entries would be reported twice by splitByPlaces. So findMisplaced
      // runs last and is given the places that already have a verdict of their own.
      const told = new Set(others.flatMap(({ places }) => places));
      const misplaced = byName ? [] : findMisplaced(citation.raw, row, verdict, caseInDraft, told);
      // Each page cited by "Id. at" that fails gets a verdict of its own, whose only occurrence is
      // the span of that "Id."; a page with nothing against it adds nothing.
      const beyond = caseInDraft.idPages.flatMap(({ page, start, end }) => {
        const judgement = byName ? undefined : judgePage(citation.raw, row, verdict, page);
        return judgement ? [{ ...verdict, ...judgement, occurrences: [{ start, end }] }] : [];
      });
      return { id, verdict, others: [...others, ...misplaced], beyond, isLasting };
    }),
  );
  // Only a case with one verdict for all its places is kept. The extra verdicts depend on how this
  // draft cites the case, and a failed reading of the opinion may succeed later.
  remember(
    run,
    results.filter(({ others, beyond, isLasting }) => isLasting && others.length + beyond.length === 0),
  );
  return results.flatMap(({ verdict, others, beyond }) => [...splitByPlaces(verdict, others), ...beyond]);
}

/** Only the opinion itself tells which pages it has. It is read where the draft points to more than its beginning. */
async function readWhereNeeded(
  cited: string,
  row: CaseLookupRow | undefined,
  caseInDraft: CaseInDraft,
  { transport }: Run,
): Promise<Opinion | undefined> {
  const found = row?.status === 200 ? row.candidates[0] : undefined;
  // These tests need no request, so an opinion is fetched only if the index found the case, its
  // first page is known and the draft cites further pages.
  if (!found || !firstPageOf(cited) || furtherPages(cited, caseInDraft).length === 0) return undefined;
  return transport.readOpinion?.(found.clusterId);
}

function withLastPage(cited: string, row: CaseLookupRow | undefined, opinion: Opinion | undefined) {
  const first = firstPageOf(cited);
  const text = opinion && "text" in opinion ? opinion.text : undefined;
  // For "504 U.S. 555" with the marks *556, *557 and *558 the last page is 558. Without usable
  // marks the row stays as it was; otherwise a copy is returned.
  const lastPage = first && text ? lastPageMarked(text, first) : undefined;
  return row && lastPage ? { ...row, lastPage } : row;
}

/** No reporter has a thousand volumes: "1" and "504 U.S. 555" may be printed as "1504 U.S. 555". */
async function findBehindNote(raw: string, { transport }: Run): Promise<CaseVerdict | undefined> {
  const volume = /^\d{4}(?= )/.exec(raw)?.[0];
  // "2012 ND 12" begins with a year, and is no "12 N.D. 12".
  if (!volume || findNeutralCitations(raw).length > 0) return undefined;
  // "1250 F.3d 12" is tried as "250 F.3d 12" and "50 F.3d 12". Of "1504 U.S. 555" only "504 U.S.
  // 555" is left, since no volume is written "04".
  const others = [1, 2].map((digits) => raw.slice(digits)).filter((other) => !other.startsWith("0"));
  const rows = await transport.lookupCaseCitations(others);
  if ("error" in rows) return undefined;
  const matched = matchRows(others, rows);
  // The shorter note wins if both are found. With no hit the index is -1, so that found is
  // undefined and the search ends below.
  const at = matched.findIndex((row) => row?.status === 200);
  const found = others[at];
  if (!found) return undefined;
  // "1504 U.S. 555" is one character longer than "504 U.S. 555", which leaves "1" as the note.
  const note = raw.slice(0, raw.length - found.length);
  const caseName = matched[at]?.caseName;
  const name = caseName ? `, ${caseName}` : "";
  const detail = `There is no volume ${volume}, but there is ${found}${name}. If "${note}" is the number of a footnote, the citation is right: set the number apart.`;
  return { verdict: "ambiguous", source: "courtlistener", detail };
}

/** One verdict for the places where the draft cites the case alike, and one for each other name, court or year. */
function splitByPlaces(verdict: CitationVerdict, others: readonly OtherAtPlaces[]): CitationVerdict[] {
  // Places are positions in verdict.occurrences. With three occurrences and one entry for place 1,
  // the main verdict keeps places 0 and 2, and the entry gets place 1. If the entries take every
  // place, the main verdict is left out.
  const at = (places: readonly number[]) => verdict.occurrences.filter((_, place) => places.includes(place));
  const apart = others.flatMap(({ places }) => places);
  const alike = verdict.occurrences.filter((_, place) => !apart.includes(place));
  return [
    ...(alike.length > 0 ? [{ ...verdict, occurrences: alike }] : []),
    ...others.map((other) => ({ ...verdict, ...other.verdict, occurrences: at(other.places) })),
  ];
}
