/**
 * Compares the papers that are filed together: their captions, certificate of service, declarations, names, and what
 * they say the court decided.
 */
import { checkCaptions } from "./check-captions";
import { checkDeclarations } from "./check-declarations";
import { checkNames } from "./check-names";
import { checkRulings } from "./check-rulings";
import { checkService } from "./check-service";
import { findFilingSets } from "./find-filing-sets";
import type { CheckSet, FilingSetFinding, SetMember } from "./findings";
import { type FilingDoc, parseFiling } from "./read-filing-head";
import { clip } from "./words";

export type FilingSetAnalysis = { sets: SetMember[][]; findings: FilingSetFinding[] };

/**
 * Findings come out set by set, and within a set in this order.
 */
const CHECKS: readonly CheckSet[] = [checkCaptions, checkService, checkDeclarations, checkNames, checkRulings];
const SUMMARY_CHARS = 200;

/**
 * The papers are parsed and grouped, and each check sees one set at a time, so papers of different
 * sets are never compared. The returned sets carry just name, kind and title, not the parsed text.
 * Summaries are clipped to `SUMMARY_CHARS`, while a finding's `message` keeps its full length.
 */
export function analyzeFilingSet(papers: readonly FilingDoc[]): FilingSetAnalysis {
  const sets = findFilingSets(papers.map(parseFiling));
  return {
    sets: sets.map((set) => set.map(({ name, kind, title }) => ({ name, kind, title }))),
    findings: sets
      .flatMap((set) => CHECKS.flatMap((check) => check(set)))
      .map((finding) => ({ ...finding, summary: clip(finding.summary, SUMMARY_CHARS) })),
  };
}
