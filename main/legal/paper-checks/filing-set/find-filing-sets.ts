/** Finds out which papers are filed together: those of one case. */
import type { PaperKind, ParsedFiling } from "./read-filing-head";

export type FilingSet = ParsedFiling[];

/** Papers that often carry no caption of their own. */
const SUPPORTING: ReadonlySet<PaperKind> = new Set(["certificate_of_service", "order", "declaration", "verification"]);

/**
 * Case numbers group first, then sets that prove to be one case are joined, and only then are
 * papers without a number placed, as they need those sets to choose from. The last filter restores
 * the order of `papers`, and a paper left alone is no set.
 */
export function findFilingSets(papers: readonly ParsedFiling[]): FilingSet[] {
  const filed = papers.filter(({ isExhibit }) => !isExhibit);
  const byCase = new Map<string, FilingSet>();
  for (const paper of filed) {
    if (paper.caseKey) byCase.set(paper.caseKey, [...(byCase.get(paper.caseKey) ?? []), paper]);
  }
  const sets = [...byCase.values()];
  // One case under two numbers is an error to be found, not two cases.
  for (const [place, set] of sets.entries()) {
    // Backwards, so that `splice` moves only places already looked at.
    for (let other = sets.length - 1; other > place; other--) {
      const papersOfOther = sets[other] ?? [];
      const isOneCase = set.some((paper) => papersOfOther.some((candidate) => haveSameParties(paper, candidate)));
      if (!isOneCase || !papersOfOther.every((paper) => fitsCourt(paper, set))) continue;
      set.push(...papersOfOther);
      sets.splice(other, 1);
    }
  }

  for (const paper of filed) {
    if (paper.caseKey || !(paper.courtKey ?? paper.partyKey)) continue;
    // A supporting paper needs no matching parties while there is just one set: an order with a
    // court but no number or parties joins it if the courts agree. Once a second set exists, the
    // parties must match.
    const [only] = sets.length === 1 && SUPPORTING.has(paper.kind) ? sets : [];
    const home =
      sets.find((set) => fitsCourt(paper, set) && set.some((member) => haveSameParties(member, paper))) ??
      (only && fitsCourt(paper, only) ? only : undefined);
    if (home) home.push(paper);
    else sets.push([paper]);
  }
  const [only, ...others] = sets;
  if (only && others.length === 0) {
    const isBare = ({ courtKey, caseKey, partyKey }: ParsedFiling) => !(courtKey ?? caseKey ?? partyKey);
    only.push(...filed.filter((paper) => paper.kind === "certificate_of_service" && isBare(paper)));
  }
  return sets.filter(({ length }) => length > 1).map((set) => filed.filter((paper) => set.includes(paper)));
}

function haveSameParties(left: ParsedFiling, right: ParsedFiling): boolean {
  // Two captions that are both missing must not count as equal.
  return left.partyKey !== undefined && left.partyKey === right.partyKey;
}

function fitsCourt({ courtKey }: ParsedFiling, set: FilingSet): boolean {
  // An unknown court on either side rules nothing out.
  return !courtKey || set.every((member) => !member.courtKey || member.courtKey === courtKey);
}
