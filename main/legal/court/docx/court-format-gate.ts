/** Says of a generated paper whether it keeps its court's format, and what a repair would mend. */
import type { CourtFormatViolation, ReviewFlags, ReviewHit } from "../../../../bridge/records";
import { type PreferredFace, renderWithPreference } from "../../../../shared/legal/court-rules/choose-typeface";
import { NO_FORMAT_RULES } from "../../../../shared/legal/court-rules/missing-rules";
import { type CourtFormatRecord, type LengthLimit, ruleName } from "../../../../shared/legal/court-rules/record";
import { isLetterOrMemo } from "../letter-or-memo";
import { verifyPaper } from "./check-paper";
import { repairPaper } from "./conform";
import { measured } from "./findings";
import { openPaper } from "./paper";

type CourtFormatGateInput = {
  /** The file's name without its ending. */
  title: string;
  isFiling: boolean;
  /** Nothing when the paper's court isn't known. */
  record?: CourtFormatRecord | undefined;
  /** The faces that the paper asked for, most wanted first. */
  preferredFaces: PreferredFace[];
  preferredSizePt?: number | undefined;
};

type CourtFormatGateResult = {
  /** What a person has to look at. */
  hits: ReviewHit[];
  checkedAgainst?: string;
  defect?: string;
  violation?: CourtFormatViolation;
  pendingPageLimit?: NonNullable<ReviewFlags["pendingPageLimit"]>;
};

const SNIPPET_MAX_CHARS = 200;

export function courtFormatGate(bytes: Uint8Array, input: CourtFormatGateInput): CourtFormatGateResult {
  const { title, isFiling, record, preferredFaces, preferredSizePt } = input;
  if (!isFiling) return { hits: [] };
  if (!record) {
    return { hits: [hit(NO_FORMAT_RULES)] };
  }

  const { render } = renderWithPreference(record, preferredFaces, preferredSizePt);
  const check = { record, render, title };
  const paper = openPaper(bytes);
  const report = verifyPaper(paper, check);
  const violations = measured(report);
  const checkedAgainst = ruleName(record, record.court);
  const [limit] = report.deferredPageLimits;
  const hits = report.failures
    .filter((failure) => failure.unverifiable)
    .map(({ message }) => hit(`${message} Check it before filing (${checkedAgainst}).`));
  const pending = limit && { pendingPageLimit: pendingLimit(limit, checkedAgainst) };
  if (violations.length === 0) return { hits, checkedAgainst, ...pending };

  const fixed = new Set((paper && repairPaper(paper, check, report))?.fixed.map(({ message }) => message));
  const messages = violations.map(({ message }) => message);
  return {
    hits,
    checkedAgainst,
    defect: `It breaks ${checkedAgainst}: ${messages.join(" ")}`,
    violation: {
      courtId: record.id,
      checkedAgainst,
      violations: violations.map(({ requirement, message }) => ({ requirement, message })),
      fixable: messages.filter((message) => fixed.has(message)),
      remaining: messages.filter((message) => !fixed.has(message)),
    },
    ...pending,
  };
}

export function hit(message: string, pattern = "court_format_unverified"): ReviewHit {
  // The note of a delivery shows what was matched, and here that is the whole paper.
  const text = message.slice(0, SNIPPET_MAX_CHARS);
  return { pattern, match: text, unit: 0, unitKind: "paragraph", snippet: text };
}

function pendingLimit({ document, pages, cite }: LengthLimit, checkedAgainst: string) {
  const label = document.replace(/(?<!\s)\s*\([^()]*\)/g, "").trim();
  return { pages: pages ?? 0, label, rule: cite ?? checkedAgainst };
}

/** A caption stands within these lines or paragraphs. */
const CAPTION_UNITS = 25;

export function readsAsCourtFiling(units: readonly string[]): boolean {
  const head = units.slice(0, CAPTION_UNITS).map((unit) => unit.trim());
  if (head.some((line) => /^IN THE\b[\s\S]{0,160}?\bCOURT\b/.test(line) && line === line.toUpperCase())) return true;
  // Federal captions have no "IN THE", and often a "Civil Action No." or a plain "No. 27-10112".
  const isCaption = (line: string) =>
    /^CASE\s+(?:NO|NUMBER)\b/i.test(line) || /^UNITED STATES [A-Z ]*COURT\b/.test(line);
  return head.some(isCaption) && !isLetterOrMemo(head.join("\n"));
}
