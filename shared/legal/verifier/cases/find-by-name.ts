/*
 * Asks the resolver for a case by caption and court and turns its answer into a verdict, or into
 * nothing where a name settles nothing. The cited court is tried first, and its state only when no
 * caption matched there. Rows that come back are cut down to those whose caption fits, with
 * repeats of one case dropped, so that the number left tells how sure the match is. One match with
 * a distinctive caption is verified; several matches, a generic caption, another court or another
 * page make the verdict ambiguous. Nothing is kept between calls.
 */
import { captionIsGeneric, captionMatches } from "../../citations/compare-case-names";
import { type CaseContext, courtForResolver, stateOfCourt } from "../../citations/court-and-year";
import type { CitationTransport } from "../transport";
import type { CaseVerdict } from "./case-lookup";
import type { CaseByNameRow } from "./case-resolver-answer";
import { isOfSupremeCourt, knownAtOtherPage } from "./reporter-pages";

const SHOWN_MATCHES = 3;

/** Looks a case up by its caption and court, where its citation is not indexed; nothing when that settles nothing. */
export async function findByName(
  cited: string,
  { name, court = isOfSupremeCourt(cited) ? SUPREME_COURT : undefined, year }: CaseContext,
  { resolveCaseByName }: Pick<CitationTransport, "resolveCaseByName">,
): Promise<CaseVerdict | undefined> {
  // A missing court is filled in only for a citation like "504 U.S. 555", whose reports themselves
  // show the Supreme Court.
  if (!resolveCaseByName || !name || !court) return undefined;
  const search = async (where: string) => {
    const rows = await resolveCaseByName({ name, court: where, ...(year && { year }) });
    return "error" in rows ? { code: rows.code, matches: [] } : { matches: matching(name, rows) };
  };

  const named = await search(courtForResolver(court));
  // A court that the resolver does not take as a key leaves an empty list, so that its state is
  // still tried below. After another error nothing is known, and the callers fall back on their
  // own verdict.
  const isCourtRefused = "code" in named && named.code === "unsupported_key";
  if ("code" in named && !isCourtRefused) return undefined;
  let { matches } = named;
  const state = matches.length === 0 ? stateOfCourt(court) : undefined;
  if (state) {
    const elsewhere = (await search(state)).matches;
    // A match found only under the state contradicts the cited court, provided that court could be
    // searched. If it was refused, the state's matches are the first real answer and go on as
    // candidates. An error of this second search counts as no match.
    if (elsewhere[0] && !isCourtRefused) return inOtherCourt(elsewhere[0], court);
    matches = elsewhere;
  }
  // The test of the first match matters: every() is true of an empty list.
  const [elsewhere] = matches;
  // Without its year the case may be an earlier or later one of that name, which nobody has found.
  if (elsewhere && matches.every((match) => knownAtOtherPage(cited, match.citations)))
    return year ? atOtherPage(elsewhere, cited) : undefined;
  // Its reports are indexed by their pages, so that a name alone settles nothing.
  if (court === SUPREME_COURT) return undefined;
  return matches[0] && judge(name, matches[0], matches);
}

const SUPREME_COURT = "U.S.";

/**
 * findByName has already made sure that the match has such a page, so it is defined here.
 */
function atOtherPage(match: CaseByNameRow, cited: string): CaseVerdict {
  const page = knownAtOtherPage(cited, match.citations);
  return {
    ...foundBy(match),
    verdict: "ambiguous",
    detail: `Found by name, but at another page: ${describe(match)} stands at ${page}, not at ${cited}. A court may have decided two cases of that name: correct the volume and page only if this one is meant.`,
    agentHint: `readOpinion(${match.clusterId}) shows whether the draft means this decision; only then cite its own page.`,
  };
}

const foundBy = ({ clusterId, caseName, url }: CaseByNameRow) =>
  ({ source: "stattera", foundByName: true, clusterId, caseName, ...(url && { url }) }) as const;

function matching(name: string, rows: readonly CaseByNameRow[]): CaseByNameRow[] {
  // judge goes by the count, so two rows of one case must not look like two cases.
  return distinctCases(rows.filter(({ caseName }) => captionMatches(name, caseName)));
}

function judge(name: string, match: CaseByNameRow, matches: readonly CaseByNameRow[]): CaseVerdict {
  const found = foundBy(match);
  // Several matches come before a generic caption as the reason given, and either one rules out
  // "verified".
  const doubt =
    matches.length > 1
      ? `${matches.length} cases in that court match this caption`
      : captionIsGeneric(name)
        ? "a caption this common names many cases"
        : undefined;
  if (!doubt) {
    return {
      ...found,
      verdict: "verified",
      detail: `Found by name: ${describe(match)}. The reporter citation is not indexed for this court and year, so the volume and page could not be checked — the case itself exists.`,
      agentHint: `Read it with readOpinion(${match.clusterId}).`,
    };
  }
  // Of 5 matches three are described and "; and 2 more" follows; with 3 or fewer nothing is added.
  const more = matches.length - SHOWN_MATCHES;
  const shown = matches.slice(0, SHOWN_MATCHES).map(describe).join("; ") + (more > 0 ? `; and ${more} more` : "");
  return {
    ...found,
    verdict: "ambiguous",
    nameUnconfirmed: true,
    detail: `Found by name, but the name alone does not confirm which case is cited (${doubt}): ${shown}. The reporter citation is not indexed for this court and year, so the volume and page could not be checked either — confirm the case against the opinion or its docket number before relying on it.`,
    agentHint: `Read it with readOpinion(${match.clusterId}) and confirm it is the case the draft relies on (docket number, holding).`,
  };
}

function inOtherCourt(match: CaseByNameRow, court: string): CaseVerdict {
  return {
    source: "stattera",
    foundByName: true,
    clusterId: match.clusterId,
    verdict: "ambiguous",
    detail: `Found by name, but not in the court the citation names (${court}): ${describe(match)}. Correct the court in the parenthetical; the volume and page could not be checked.`,
    agentHint: `Read it with readOpinion(${match.clusterId}) before correcting the court.`,
  };
}

function distinctCases(rows: readonly CaseByNameRow[]): CaseByNameRow[] {
  // "3D20-1234" and "3d20 1234" both become "3d201234". A row without a docket number is compared
  // by its clusterId alone, and of two alike the earlier stays.
  const docket = ({ docketNumber = "" }: CaseByNameRow) => docketNumber.toLowerCase().replace(/[^a-z\d]/g, "");
  const kept: CaseByNameRow[] = [];
  for (const row of rows) {
    const isKnown = kept.some(
      (other) => other.clusterId === row.clusterId || (docket(row) && docket(other) === docket(row)),
    );
    if (!isKnown) kept.push(row);
  }
  return kept;
}

/** "Smith v. Jones (Fla. 3d DCA, 2021-04-07), No. 3D20-1234". */
function describe({ caseName, court, dateFiled, docketNumber }: CaseByNameRow): string {
  const place = [court, dateFiled].filter(Boolean).join(", ");
  return `${caseName}${place && ` (${place})`}${docketNumber ? `, No. ${docketNumber}` : ""}`;
}
