/** What a reporter can hold: whose decisions it prints, and whether a case is known at another of its pages. */
import { isShortFor } from "../../citations/caption-words";
import { stateOfCourt } from "../../citations/court-and-year";
import { normalCitation } from "../../citations/normal-citation";

/** Only the first four volumes of its reports hold decisions of other courts. */
const SUPREME_COURT_REPORTS = /^(?!0*[1-4] U)\d+ (?:U\. ?S\.|S\. ?Ct\.|L\. ?Ed\.(?: ?2d)?) \d/;
const APPEALS_REPORTS = /^\d+ F\. ?(?:3d|4th) \d/;
const TRIAL_REPORTS = /^\d+ F\. ?Supp\.(?: ?[23]d)? \d/;
const LOWER_FEDERAL_COURT = /\bCir\.|^(?:[NSEWMC]\. ?)?D\. ?[A-Z]/;

export type OtherCourt = { named: string; decidedBy: string };

export const isOfSupremeCourt = (cited: string): boolean => SUPREME_COURT_REPORTS.test(cited);

/**
 * The court in "504 U.S. 555 (11th Cir. 1992)" or "651 F.3d 684 (N.D. Ill. 2011)", which those reports can't be of, or
 * another circuit than the one that `decided` the case.
 */
export function otherCourt(cited: string, named: string | undefined, decided = ""): OtherCourt | undefined {
  if (!named) return undefined;
  const [own, known] = [circuitOf(named), circuitOf(decided)];
  if ((own && known && own !== known) || areOtherDistricts(named, decided))
    return { named, decidedBy: `the ${decided}` };
  const isOfCircuit = /\bCir\./.test(named);
  const isFederal = LOWER_FEDERAL_COURT.test(named);
  const isOfState = stateOfCourt(named) !== undefined;
  if (isOfSupremeCourt(cited) && (isFederal || isOfState))
    return { named, decidedBy: "the Supreme Court of the United States" };
  if (APPEALS_REPORTS.test(cited) && !isOfCircuit && (isFederal || isOfState))
    return { named, decidedBy: "a federal court of appeals" };
  // Of a district court the Supreme Court names only the state: "(Minn. 1987)".
  if (TRIAL_REPORTS.test(cited) && isOfCircuit) return { named, decidedBy: "a federal trial court" };
  return undefined;
}

/** "9", "D.C." or "Fed.". */
const circuitOf = (court: string): string | undefined =>
  /^(\d+(?=\p{L}+ Cir\.)|D\. ?C\.(?= Cir\.)|Fed\.(?= Cir\.))/u.exec(court)?.[1];

/** "S.D.N.Y." or "SDNY" is not "E.D.N.Y." or "D. Mass.", and "D. Neb." is "D.Nebr.". */
function areOtherDistricts(one: string, other: string): boolean {
  const [own, known] = [districtOf(one), districtOf(other)];
  if (!own || !known) return false;
  const [short = "", long = ""] = [own.state, known.state].sort((a, b) => a.length - b.length);
  return !isShortFor(short, long) || Boolean(own.side && known.side && own.side !== known.side);
}

function districtOf(court: string): { side: string; state: string } | undefined {
  const letters = court.replace(/[\s.]+/g, "");
  const [, side = "", state] = /^(?:DC(?=[NSEWMC]D))?([NSEWMC]?)D([A-Z]\p{L}+)$/u.exec(letters) ?? [];
  return state && !LOWER_COURT.test(court) ? { side, state: state.toLowerCase() } : undefined;
}

/** Which courts can't both have decided one case: two circuits, or a state's high court and one below it. */
function rankOfCourt(court: string): string | undefined {
  const state = stateOfCourt(court);
  const isLower = LOWER_COURT.test(court) && !HIGH_COURT_OF_APPEALS.test(court);
  return circuitOf(court) ?? (state && `${state} ${isLower ? "lower" : "high"}`);
}

/** "(N.Y. Ct. App. 1990)" is a careless "(N.Y. 1990)". */
const HIGH_COURT_OF_APPEALS = /^(?:N\. ?Y\.|Md\.|D\. ?C\.) Ct\. (?:of )?App\.$/;
const LOWER_COURT = /\b(?:App|DCA|Dist|Ch|Super|Commw|Cir|Cnty)\b/;

export function areRivalCourts(one: string, other: string): boolean {
  const [rank, otherRank] = [rankOfCourt(one), rankOfCourt(other)];
  return rank !== undefined && otherRank !== undefined && rank !== otherRank;
}

/** The longest decisions: a trial court's may fill a volume, and a state's own reports have small pages. */
const longestIn = (cited: string): number =>
  TRIAL_REPORTS.test(cited) ? Number.POSITIVE_INFINITY : LARGE_PAGES.test(cited) ? 300 : 600;
const LARGE_PAGES = /^\d+ (?:U\. ?S\.|S\. ?Ct\.|F\. ?(?:2d|3d|4th)|(?:S\. ?[WE]|N\. ?[WE]|So|P|A)\. ?(?:2d|3d)) /;

/** Nothing for "T.C. Memo. 2011-84" and "2012 IL 110662", which begin at no page. */
export function firstPageOf(cited: string): number | undefined {
  const page = /^\d{1,3} \D.* (\d+)$/.exec(cited)?.[1];
  return page ? Number(page) : undefined;
}

/** Why a page is none of the case that begins where the citation says. */
export function whyNoPage(
  cited: string,
  page: number,
  { nextCaseAt, lastPage }: { nextCaseAt?: number; lastPage?: number } = {},
): string | undefined {
  const first = firstPageOf(cited);
  if (first === undefined) return undefined;
  if (page < first) return `it begins only at page ${first}`;
  if (lastPage) return page > lastPage ? `it ends at page ${lastPage}` : undefined;
  if (nextCaseAt && page > nextCaseAt) return `another case begins at page ${nextCaseAt}`;
  if (page > first + longestIn(cited))
    return `it begins at page ${first}, and no decision in these reports is that long`;
  return undefined;
}

/** Where a case is known to stand in the same reporter, or another series of it, if not at the page cited. */
export function knownAtOtherPage(cited: string, known: readonly string[] = []): string | undefined {
  if (known.some((page) => normalCitation(page) === normalCitation(cited))) return undefined;
  return known.find((page) => seriesOf(page) === seriesOf(cited));
}

/** "f" for "670 F.3d 1244". */
function seriesOf(citation: string): string | undefined {
  const [, name = ""] = /^\s*\d+\s+(\D.*?)\s+\d+\s*$/.exec(citation) ?? [];
  return normalCitation(name).replace(/(?:2d|3d|[4-9]th)$/, "") || undefined;
}
