/**
 * Decides by the case index's answer whether a cited case is verified, missing, ambiguous, or another case than the
 * draft names.
 */
import { CASE_CITE_INDEX_GAP_FROM_YEAR, isIndexGap } from "../../citations/court-and-year";
import { servedNameConsistent } from "../../citations/served-case-name";
import { JOINED_CASES } from "../../tables/joined-cases";
import type { CaseInDraft, NameInDraft } from "../read-draft";
import type { CaseCandidate, CaseLookupRow } from "../transport";
import type { CitationVerdict } from "../verdict";
import { CASE_LAW_SITE } from "./case-resolver-answer";
import { areRivalCourts, knownAtOtherPage, type OtherCourt, otherCourt, whyNoPage } from "./reporter-pages";

const MAX_CANDIDATES = 8;

/** The opinions that share a citation. */
export function candidatesFromClusters(
  clusters:
    | readonly { id?: unknown; absolute_url?: string; case_name?: string; citations?: unknown }[]
    | null
    | undefined,
): CaseCandidate[] {
  // The cap comes before clusters without a usable number are dropped, so fewer than eight may
  // remain. Null or undefined gives an empty list.
  return (clusters ?? []).slice(0, MAX_CANDIDATES).flatMap((cluster) => {
    const { id, absolute_url = "", case_name: caseName = "", citations } = cluster;
    // "/opinion/42/x/" gives 42. Without a match `Number(undefined)` is NaN, and the cluster is
    // left out below.
    const clusterId = typeof id === "number" ? id : Number(/\/opinion\/(\d+)\//.exec(absolute_url)?.[1]);
    if (!Number.isFinite(clusterId)) return [];
    return [
      {
        clusterId,
        caseName,
        ...(absolute_url && { url: CASE_LAW_SITE + absolute_url }),
        ...(Array.isArray(citations) && { citations: citations.map(String) }),
      },
    ];
  });
}

/** Gives every citation its row: first those that name it exactly, then those that only hold or are held by it. */
export function matchRows(citations: readonly string[], rows: readonly CaseLookupRow[]): (CaseLookupRow | undefined)[] {
  // A row leaves the set when it is taken, so no two citations share one. Among several that fit,
  // the earliest in the answer wins.
  const free = new Set(rows);
  const take = (fits: (row: CaseLookupRow) => boolean) => {
    for (const row of free) {
      if (!fits(row)) continue;
      free.delete(row);
      return row;
    }
    return undefined;
  };
  // This pass has to finish for all citations before the looser one starts; otherwise a loose
  // match could take the row that a later citation names exactly.
  const exact = citations.map((raw) => take((row) => row.citation === raw || Boolean(row.normalized?.includes(raw))));
  return citations.map(
    (raw, i) =>
      exact[i] ??
      take(
        ({ citation, normalized = [] }) =>
          holdsWhole(raw, citation) || normalized.some((form) => holdsWhole(raw, form) || holdsWhole(form, raw)),
      ),
  );
}

/** "23 U.S. 5" stands in "123 U.S. 55" only as letters do. */
function holdsWhole(text: string, part: string): boolean {
  // An empty part is found at every position, and searching on for it past the end of the text
  // would not stop.
  if (part === "") return false;
  // A hit inside a longer number doesn't end the search: in "13 U.S. 5, 3 U.S. 5" the part "3 U.S.
  // 5" is refused after the "1" and accepted at its second place.
  for (let at = text.indexOf(part); at >= 0; at = text.indexOf(part, at + 1)) {
    if (!/[\p{L}\d]/u.test(text[at - 1] ?? "") && !/[\p{L}\d]/u.test(text[at + part.length] ?? "")) return true;
  }
  return false;
}

type Outcome = {
  verdict: "verified" | "ambiguous" | "not_found" | "unrecognized" | "failed";
  caseName?: string;
  clusterId?: number;
  url?: string;
  citations?: readonly string[];
  /** How many opinions shared the citation when one was picked by its name. */
  sharedBy?: number;
};

/**
 * Turns the row's HTTP-like status into an outcome. With 200 the place comes from the first
 * candidate, if there is one, and the name from the row itself.
 */
function classifyCaseLookup(row: CaseLookupRow, draftName?: string): Outcome {
  const { status, caseName, candidates } = row;
  switch (status) {
    case 200:
      return {
        verdict: "verified",
        ...(caseName && { caseName }),
        ...(candidates[0] && placeOf(candidates[0])),
      };
    case 300: {
      // Several opinions share the citation, and only the draft's name can decide between them.
      // With fewer than two candidates, or no clear winner, the outcome stays ambiguous.
      const picked = candidates.length > 1 ? pickCandidateByName(draftName, candidates) : undefined;
      if (!picked) return { verdict: "ambiguous" };
      return { verdict: "verified", ...placeOf(picked), caseName: picked.caseName, sharedBy: candidates.length };
    }
    case 404:
      return { verdict: "not_found" };
    case 400:
      return { verdict: "unrecognized" };
    default:
      return { verdict: "failed" };
  }
}

const placeOf = ({ clusterId, url, citations }: CaseCandidate) => ({
  clusterId,
  ...(url && { url }),
  ...(citations && { citations }),
});

/** The opinion that a draft means among those that share a citation. */
export function pickCandidateByName(
  draftName: string | undefined,
  candidates: readonly CaseCandidate[],
): CaseCandidate | undefined {
  // The score is the number of distinct words of the draft's name that also stand in the
  // candidate's. Order doesn't count, so "Brown v. Green" scores 2 for "Green v. Brown". Without a
  // draft name all scores are 0 and nothing is picked.
  const wanted = new Set(caseNameTokens(draftName ?? ""));
  const scores = candidates.map(({ caseName }) => {
    const tokens = caseNameTokens(caseName);
    return [...wanted].filter((token) => tokens.includes(token)).length;
  });
  const best = Math.max(0, ...scores);
  if (best === 0) return undefined;
  const isWhole = best === wanted.size;
  const isShared = scores.filter((score) => score === best).length > 1;
  const hasRival = scores.filter((score) => score > 0).length > 1;
  // A tie is accepted only when all the draft's words matched and there are at least two; then the
  // first candidate wins. A single best one that matched in part is accepted only if no other
  // shares a word. For "Green v. Brown", "Green v. Gray" beside "White v. Black" is picked (1 to
  // 0), but not beside "Brown v. White" (1 to 1).
  if (isShared ? !isWhole || wanted.size < 2 : hasRival && !isWhole) return undefined;
  return candidates[scores.indexOf(best)];
}

/**
 * Words that many captions share and that would make strangers look alike. "State v. Green" is
 * left with "green" alone.
 */
const NAME_NOISE = new Set(
  (
    "inc corp co company corporation llc ltd lp pa the of and v vs in re ex parte et al state florida fla county city " +
    "united states america department dept board bd assn association trust"
  ).split(" "),
);

/**
 * Apostrophes go before the split, so "Int’l" becomes the one word "intl" and not "int" and "l".
 * Words of one or two characters are dropped whether or not they are listed as noise.
 */
function caseNameTokens(name: string): string[] {
  return name
    .toLowerCase()
    .replace(/['’]/g, "")
    .split(/[^a-z\d]+/)
    .filter((token) => token.length > 2 && !NAME_NOISE.has(token));
}

const INDEX_GAP_DETAIL =
  "Not found by reporter citation — but stattera and CourtListener do not index reporter citations for most opinions decided 2019 or later, so this is NOT evidence the case is fabricated. Confirm it by name or from a copy of the opinion; do not remove it as fabricated.";
/** The index itself says that it lacks the page, whatever the year. */
const REPORTER_GAP_DETAIL =
  "NOT checked: the case-law index at hand holds only some of the published decisions. That is no sign that the case is fabricated — look it up in the reporter, Westlaw or Lexis.";
const ORDER_DETAIL =
  "NOT checked: the case-law index holds opinions, and not orders such as a denial of certiorari. Look this one up in the reporter.";
const UNKNOWN_FORM_DETAIL =
  "The case-law index does not recognize this citation's reporter or format — check it is written as volume, reporter, page (e.g. 419 So. 3d 85) and verify it by hand.";

export type CaseVerdict = Partial<CitationVerdict> & Pick<CitationVerdict, "verdict" | "source">;
type CaseJudgement = {
  verdict: CaseVerdict;
  /** The index can't tell: the case may still be found by its name. */
  mayFindByName?: boolean;
  /** The status with which the index failed. */
  failedWith?: number;
};
/** What a row says about the case that the draft names; no row means that the index read no citation there. */
export function judgeCaseRow(
  raw: string,
  row: CaseLookupRow | undefined,
  { names, decisionYear, context, isOrder }: CaseInDraft,
  now: number,
): CaseJudgement {
  // Fixes the source for every verdict built here; an absent detail leaves the field out instead
  // of setting it to undefined.
  const say = (verdict: CitationVerdict["verdict"], detail?: string, more: Partial<CitationVerdict> = {}) => ({
    verdict: { verdict, source: "courtlistener" as const, ...(detail && { detail }), ...more },
  });
  if (!row)
    return say(
      "unverifiable",
      "NOT checked: the case-law index could not read this citation. Check how it is written (volume, reporter, page), and look the case up by hand.",
    );

  // A name that is certain goes before an earlier one that is not; otherwise the first name at any
  // place is used. It matters only for a row with several candidates, since a wrong name is dealt
  // with in `findMisnamed`.
  const draftName = (names.find((each) => each?.kind === "certain") ?? names.find(Boolean))?.name;
  const outcome = classifyCaseLookup(row, draftName);
  switch (outcome.verdict) {
    case "verified":
      // The row's own court is passed along here. Below, where nothing was found, the court can be
      // judged only from the citation and the draft.
      return { verdict: judgeFound(raw, row, outcome, decisionYear, otherCourt(raw, context.court, row.court)) };
    case "ambiguous":
      return say("ambiguous", "Multiple matches — confirm the intended case.");
    case "not_found": {
      // Comes before the gap in the index is considered: a court whose decisions these reports
      // don't print is an error in the draft, whether or not the index has the page.
      const court = otherCourt(raw, context.court);
      if (court) return say("ambiguous", impossibleCourt(raw, court));
      if (isOrder) return say("unverifiable", ORDER_DETAIL);
      // Only outside a known gap does a missing row count against the citation. Inside one the
      // verdict is unverifiable, the year chooses the explanation, and the case may still be
      // sought by name.
      return isIndexGap(row, raw, decisionYear, now)
        ? {
            ...say("unverifiable", isRecent(decisionYear) ? INDEX_GAP_DETAIL : REPORTER_GAP_DETAIL, {
              caseIndexGap: true,
            }),
            mayFindByName: true,
          }
        : say("not_found", "No matching opinion — likely fabricated or mis-cited.");
    }
    case "unrecognized":
      return { ...say("unverifiable", UNKNOWN_FORM_DETAIL), mayFindByName: true };
    // A failure to answer is no finding about the case, so the verdict is unverifiable and the
    // status is handed on in `failedWith`.
    case "failed":
      return {
        ...say(
          "unverifiable",
          "NOT checked: the case-law index could not answer for this citation. Check again later.",
          { sourceFailure: "http_error" },
        ),
        failedWith: row.status,
      };
  }
}

const impossibleCourt = (raw: string, { named, decidedBy }: OtherCourt) =>
  `The reports at ${raw} print decisions of ${decidedBy}, none of the court that the citation names (${named}). Correct the citation or the court.`;

function isRecent(year: number | undefined): boolean {
  return year !== undefined && year >= CASE_CITE_INDEX_GAP_FROM_YEAR;
}

/**
 * A row that was found can still lead to "ambiguous", when the citation's place, year or court
 * contradicts it. The draft's name is not compared here.
 */
function judgeFound(
  raw: string,
  row: CaseLookupRow,
  { caseName, clusterId, url, citations, sharedBy }: Outcome,
  drafted: number | undefined,
  court: OtherCourt | undefined,
): CaseVerdict {
  const detail = sharedBy
    ? `${caseName || "Matched by case name"} — ${sharedBy} opinions share this citation; matched by the case name the draft gives.`
    : caseName;
  // Not compared when the opinion was picked by its name, since the candidate brings no year of
  // its own. A year missing on either side is no contradiction.
  const isOtherYear = !sharedBy && drafted !== undefined && row.year !== undefined && drafted !== row.year;
  // This message and the next are built in any case and used only if their condition holds, which
  // is why `court` may be undefined in them.
  const wrongYear = `${caseName ?? "This case"} was decided in ${row.year}, not ${drafted}. Correct the year, or check which case is meant.`;
  const wrongCourt = `${caseName ?? "This case"} was decided by ${court?.decidedBy}, not by the court that the citation names (${court?.named}). Correct the court, or check which case is meant.`;
  // The index also answers with the case on whose pages the place lies.
  const ownPlace = [raw, ...(row.normalized ?? [])].map((each) => knownAtOtherPage(each, citations));
  // Every form of the citation has to be known at another page. If a single one is not, as may be
  // so for a normalized form, nothing is said about the place.
  const begins = ownPlace.every(Boolean) ? ownPlace[0] : undefined;
  const wrongPlace = `${raw} resolves to ${caseName ?? "a case"}, which begins at ${begins}. Correct the volume and page.`;
  // One objection is reported at a time, the place before the year and the year before the court:
  // with a wrong page the other two may concern a different case.
  const wrong = begins ? wrongPlace : isOtherYear ? wrongYear : court && wrongCourt;
  return {
    source: "courtlistener",
    verdict: wrong ? "ambiguous" : "verified",
    ...(row.normalized?.[0] && { normalized: row.normalized[0] }),
    ...(clusterId !== undefined && { clusterId }),
    ...(url && { url }),
    ...(caseName && { caseName }),
    ...((wrong || detail) && { detail: wrong || detail }),
    ...(row.lastPage && { lastPage: row.lastPage }),
  };
}

/** What holds only at some of the citation's places (their indexes), where the draft cites the case otherwise. */
export type OtherAtPlaces = { verdict: CaseVerdict; places: number[] };

/** Where a case was found, the draft has to mean that case at every place; here is where it names another. */
export function findMisnamed(found: CaseVerdict & { raw?: string }, names: CaseInDraft["names"]): OtherAtPlaces[] {
  // Without a served name there is nothing to compare unless the case was verified. An ambiguous
  // verdict that carries a name is still compared.
  if (found.caseName === undefined && found.verdict !== "verified") return [];
  const misnamed = new Map<string, OtherAtPlaces>();
  names.forEach((drafted, place) => {
    const verdict = drafted && judgeName(drafted, found);
    if (!verdict) return;
    // Places with the same drafted name share one entry: a wrong name at places 0 and 2 gives one
    // verdict with `places` [0, 2].
    const known = misnamed.get(drafted.name);
    if (known) known.places.push(place);
    else misnamed.set(drafted.name, { verdict, places: [place] });
  });
  return [...misnamed.values()];
}

/** Where the draft gives a case another court or year than at its first place, and one of both can't be right. */
export function findMisdated(
  raw: string,
  row: CaseLookupRow | undefined,
  caseInDraft: CaseInDraft,
  now: number,
  misnamed: readonly OtherAtPlaces[],
): OtherAtPlaces[] {
  // The judgement on the draft's main year and court is the yardstick for the other places.
  const first = judgeCaseRow(raw, row, caseInDraft, now).verdict;
  if (first.caseName === undefined) return [];
  const misdated = new Map<string, OtherAtPlaces>();
  caseInDraft.datings.forEach(({ court, year }, place) => {
    // A short form gives neither.
    if (year === undefined || misnamed.some(({ places }) => places.includes(place))) return;
    // Judges the same row again as if this place's year and court were the citation's. If the row
    // says 2015 and so does the first place, a later "2014" yields a verdict of its own that asks
    // for the year to be corrected.
    const { verdict } = judgeCaseRow(raw, row, { ...caseInDraft, decisionYear: year, context: { court } }, now);
    // The detail names the contradiction, so an equal text means an equal judgement. It is also
    // the key by which places are grouped.
    if (verdict.detail === first.detail) return;
    const known = misdated.get(verdict.detail ?? "");
    if (known) known.places.push(place);
    else misdated.set(verdict.detail ?? "", { verdict, places: [place] });
  });
  return [...misdated.values()];
}

/**
 * Where the draft points to a page that the case can't have, or gives the case to two courts. `told` are the places of
 * which something else is said.
 */
export function findMisplaced(
  raw: string,
  row: CaseLookupRow | undefined,
  found: CaseVerdict,
  { pages, datings }: CaseInDraft,
  told: ReadonlySet<number>,
): OtherAtPlaces[] {
  if (found.verdict !== "verified") return [];
  // Places in `told` are skipped, so that one place doesn't get two complaints. The page is judged
  // before the courts and has precedence over them.
  const beyond = pages.flatMap((page, place) => {
    const verdict = page === undefined || told.has(place) ? undefined : judgePage(raw, row, found, page);
    return verdict ? [{ verdict, places: [place] }] : [];
  });
  // If the row names the court, each dating can be held against it in `findMisdated`. Only without
  // it are the draft's courts compared with one another.
  const rivals = (row?.court ? [] : datings).flatMap(({ court }, place) => {
    const isRival = court && datings.some((other) => other.court && areRivalCourts(court, other.court));
    return isRival && !told.has(place) && !beyond.some(({ places }) => places.includes(place)) ? [place] : [];
  });
  if (rivals.length === 0) return beyond;
  // No side is taken: the message lists each court at the remaining rival places once, and all
  // those places get the same verdict.
  const courts = [...new Set(rivals.flatMap((place) => datings[place]?.court ?? []))].join(" and ");
  const detail = `${found.caseName ?? "This case"} is given to two courts here: ${courts}. Correct the wrong one.`;
  return [...beyond, { verdict: { ...found, verdict: "ambiguous", detail }, places: rivals }];
}

/** Nothing when the case may have the page. */
export function judgePage(
  raw: string,
  row: CaseLookupRow | undefined,
  found: CaseVerdict,
  page: number,
): CaseVerdict | undefined {
  // Pages are judged only for a verified case, since otherwise it is open whose pages they would
  // be. The reason completes the sentence, as in "has no page 532: it ends at page 531".
  const reason = found.verdict === "verified" ? whyNoPage(raw, page, row) : undefined;
  if (!reason) return undefined;
  const detail = `${found.caseName ?? "This case"} has no page ${page}: ${reason}. Correct the page.`;
  return { ...found, verdict: "ambiguous", detail };
}

/** "Inc." has its full stop. */
const ended = (words = "") => words.replace(/\.?$/, ".");

/** Nothing when the draft's name is that of the case found. */
function judgeName(
  { name, kind }: NameInDraft,
  { raw, source, normalized, clusterId, caseName: served }: CaseVerdict & { raw?: string },
): CaseVerdict | undefined {
  // Three values: true for the same case, false for another, undefined where nothing can be told,
  // as when the index served no name.
  const isSame = served ? servedNameConsistent(name, served) : undefined;
  // A name of kind "back" is excused when nothing can be told, while other kinds then get the
  // milder doubt below. Cases joined under one citation may go by any of their listed names.
  if (
    isSame ||
    (kind === "back" && isSame === undefined) ||
    joinedAt(raw).some((other) => servedNameConsistent(name, other))
  )
    return undefined;
  // Lacks its first letter because it either opens the hint ("Find") or follows a semicolon
  // ("find").
  const next = "ind the case the draft means by name (findCase) and cite its own reporter page.";
  const agentHint =
    clusterId === undefined ? `F${next}` : `readOpinion(${clusterId}) is the opinion at this cite; f${next}`;
  const found = {
    source,
    verdict: "ambiguous" as const,
    ...(normalized && { normalized }),
    ...(clusterId !== undefined && { clusterId }),
    ...(served && { caseName: served }),
    agentHint,
  };
  // A flat mismatch needs both a clear contradiction and a name of one of these kinds. Anything
  // weaker only asks for the case to be confirmed.
  if (isSame === false && (kind === "certain" || kind === "back")) {
    return {
      ...found,
      caseNameMismatch: true,
      detail: `This citation resolves to a different case: ${ended(served)} The draft calls it ${ended(name)} Correct the case name or the citation — the volume and page do not belong to the case named.`,
    };
  }
  return {
    ...found,
    nameUnconfirmed: true,
    detail: `There is a case at this volume and page${served ? `, ${served}` : ""}, but nothing confirms that it is the one the draft speaks of here (“${name}”). Check which case is meant, and cite it by its full name.`,
  };
}

/**
 * Spaces are ignored on both sides, so "550 U. S. 544" and "550 U.S. 544" are the same place. An
 * entry starts with its page, and the rest are the names; without an entry the list is empty.
 */
function joinedAt(citation = ""): readonly string[] {
  const place = citation.replace(/\s+/g, "");
  const [, ...names] = JOINED_CASES.find(([page]) => page.replace(/\s+/g, "") === place) ?? [];
  return names;
}
