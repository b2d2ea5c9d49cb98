import { type CaseContext, caseCiteContext, decisionYearAfter } from "../case-context";
import type { CitationKind, ParsedCitation } from "../citation";
import { parseCitations } from "../parse-citations";
import { type RuleForm, replaceLearnedRuleForms } from "../rule-forms";
import { isDateSensitive } from "./cache-rules";
import { draftCaseNameBefore } from "./draft-case-name";
import { type QuoteClaims, readQuoteClaims } from "./quotations";
import { findUnrecognizedRuleCitations, type UnrecognizedRuleCite } from "./unrecognized-rules";

/** All that a verification needs of a text, so that a long one can be read away from the desktop process's loop. */
export type DraftReading = { citations: DraftCitation[]; unrecognizedRules: UnrecognizedRuleCite[] };

export type DraftCitation = {
  citation: ParsedCitation;
  claims: QuoteClaims;
  /** How the draft speaks of a cited case. */
  caseInDraft?: CaseInDraft;
};

export type CaseInDraft = {
  draftName?: string;
  context: CaseContext;
  decisionYear?: number;
  /** Changes when the draft renames the case or changes its court or year. */
  captionKey: string;
};

export type DraftReadingOptions = {
  assumeIrcForBareSections?: boolean;
  onlyKinds?: ReadonlySet<CitationKind>;
};

const NO_CLAIMS: QuoteClaims = { spans: [], unlocated: false };

export function readDraft(text: string, options: DraftReadingOptions = {}): DraftReading {
  const { assumeIrcForBareSections = false, onlyKinds } = options;
  const parsed = parseCitations(text, { assumeIrcForBareSections });
  const judged = onlyKinds ? parsed.filter(({ kind }) => onlyKinds.has(kind)) : parsed;
  const dated = judged.filter(isDateSensitive);
  const claims = new Map(readQuoteClaims(text, dated).map((claim, i) => [dated[i], claim]));
  return {
    citations: judged.map((citation) => ({
      citation,
      claims: claims.get(citation) ?? NO_CLAIMS,
      ...(citation.kind === "case" && { caseInDraft: readCaseInDraft(text, citation) }),
    })),
    unrecognizedRules: findUnrecognizedRuleCitations(text, parsed),
  };
}

export type DraftWork = { text: string; options: DraftReadingOptions; learnedForms: readonly RuleForm[] };

/** For another thread, which knows only the forms that it is told. */
export function readDraftWithForms({ text, options, learnedForms }: DraftWork): DraftReading {
  replaceLearnedRuleForms(learnedForms);
  return readDraft(text, options);
}

function readCaseInDraft(text: string, { occurrences }: ParsedCitation): CaseInDraft {
  const { start, end } = occurrences[0] ?? { start: 0, end: 0 };
  const context = caseCiteContext(text, start, end);
  // The caption says exactly where a name begins; the sentence before a citation only where it may.
  const draftName = context.name ?? draftCaseNameBefore(text, start);
  const decisionYear = decisionYearAfter(text, end) ?? context.year;
  const comparable = (name = "") =>
    name
      .toLowerCase()
      .replace(/[^a-z\d]+/g, " ")
      .trim();
  return {
    ...(draftName && { draftName }),
    context,
    ...(decisionYear && { decisionYear }),
    captionKey: [comparable(draftName), comparable(context.name), comparable(context.court), context.year ?? ""].join(
      "\0",
    ),
  };
}
