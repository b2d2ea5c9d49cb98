/** Repairs in a finished court paper what its court's rules leave no choice in. */
import type { CourtFormatRecord, CourtRender } from "../../../../shared/legal/court-rules/record";
import { applyEdits, type Edit } from "../../../../shared/xml-edits";
import { withRepairs } from "../../word/built-paper";
import { withTexts } from "../../word/docx-parts";
import { verifyPaper } from "./check-paper";
import { addPageNumbers, conformSections } from "./conform-page";
import { conformParagraphs, runTargets, spacingTarget } from "./conform-text";
import { type CourtCheck, type CourtDocxFailure, type CourtDocxReport, measured, type Requirement } from "./findings";
import { amendPaper, type CourtPaper, DOCUMENT, openPaper } from "./paper";
import { readModel } from "./style-model";

type ConformDocxResult = {
  /** Nothing when the paper is left as it was. */
  bytes?: Uint8Array;
  /**
   * Violations of the first check whose message no longer turns up when the changed paper is
   * checked; empty when the paper is left as it was.
   */
  fixed: CourtDocxFailure[];
  remaining: CourtDocxFailure[];
};

/**
 * Opens and checks the paper, lets repairPaper work out new texts, and has withTexts put them into
 * a new file. If either of the last two yields nothing, no bytes are returned and the certain
 * failures of the first check all stay in remaining.
 */
export function conformCourtDocx(
  bytes: Uint8Array,
  record: CourtFormatRecord,
  render: CourtRender,
  { title }: { title: string },
): ConformDocxResult {
  const check = { record, render, title };
  const paper = openPaper(bytes);
  const report = verifyPaper(paper, check);
  const repair = paper && repairPaper(paper, check, report);
  const rewritten = repair && withTexts(bytes, withRepairs(bytes, repair.texts));
  if (!repair || !rewritten) return { fixed: [], remaining: measured(report) };
  return { bytes: rewritten, fixed: repair.fixed, remaining: repair.remaining };
}

/**
 * Length, certificate and other are absent, so a paper that breaks only those is left untouched.
 * One listed violation is enough to start the work, and text and sections are then gone through
 * whichever it was.
 */
const CONFORMABLE: ReadonlySet<Requirement> = new Set([
  "typeface",
  "size",
  "footnoteSize",
  "quotationSize",
  "spacing",
  "margins",
  "paper",
  "pagination",
] as const);
/**
 * Matches word/footer2.xml but not word/document.xml, which is handled apart because only the body
 * gets a spacing target.
 */
const OTHER_TEXT_PART = /^word\/(?:(?:header|footer)\d*|footnotes|endnotes)\.xml$/;

export type Repair = Omit<ConformDocxResult, "bytes"> & {
  /** The new texts of parts, by their names. */ texts: Map<string, string>;
};

/** The changes that rid a paper of some of its violations; nothing when there are none such. */
export function repairPaper(paper: CourtPaper, check: CourtCheck, report: CourtDocxReport): Repair | undefined {
  const violations = measured(report);
  if (!violations.some(({ requirement }) => CONFORMABLE.has(requirement))) return undefined;
  const texts = repairedTexts(paper, check, violations);
  if (texts.size === 0) return undefined;

  // What counts as fixed is measured on the changed paper, not presumed from the edits.
  const after = verifyPaper(amendPaper(paper, texts), check);
  const remaining = measured(after);
  const isLeft = new Set(remaining.map(({ message }) => message));
  const fixed = violations.filter(({ message }) => !isLeft.has(message));
  const isBroken = (failures: CourtDocxFailure[]) => failures.some(({ requirement }) => requirement === "other");
  // A repair that mends nothing is dropped, and so is one that brings in an "other" failure where
  // there was none. Such a failure that was there before doesn't stop it.
  if (fixed.length === 0 || (isBroken(remaining) && !isBroken(violations))) return undefined;
  return { texts, fixed, remaining };
}

/**
 * Gathers the edits of a part first and applies them in one go to its old text, since they are
 * worked out from the unchanged paper. An empty map tells repairPaper that there is nothing to
 * write.
 */
function repairedTexts(paper: CourtPaper, check: CourtCheck, violations: CourtDocxFailure[]): Map<string, string> {
  const texts = new Map<string, string>();
  const model = readModel(paper);
  const document = paper.part(DOCUMENT);
  if (!model || !document) return texts;

  const targets = runTargets(check);
  const edits = new Map<string, Edit[]>();
  const add = (name: string, more: Edit[]) => edits.set(name, [...(edits.get(name) ?? []), ...more]);
  add(DOCUMENT, conformParagraphs(model, document, targets, spacingTarget(check)));
  for (const name of paper.names) {
    const part = OTHER_TEXT_PART.test(name) ? paper.part(name) : undefined;
    if (part) add(name, conformParagraphs(model, part, targets));
  }
  // A paper whose page numbers pass gets no second set.
  if (violations.some(({ requirement }) => requirement === "pagination")) {
    const numbers = addPageNumbers(paper, document, targets);
    for (const [name, more] of numbers.edits) add(name, more);
    // A new part has no old text to edit, so it goes in whole.
    for (const [name, text] of numbers.newParts) texts.set(name, text);
  }
  // After the references to footers, which open a section.
  add(DOCUMENT, conformSections(document, check.record));
  for (const [name, changes] of edits) {
    const xml = paper.text(name);
    if (xml !== undefined && changes.length > 0) texts.set(name, applyEdits(xml, changes));
  }
  return texts;
}
