/**
 * Checks a finished court paper against its court's typeface, size, spacing, margins, page numbers and length. The
 * file is only read.
 */
import type { CourtFormatRecord, CourtRender } from "../../../../shared/legal/court-rules/record";
import { attributeOf, type XmlElement } from "../../../../shared/xml";
import { checkLength } from "./check-length";
import { checkPageNumbers, checkPages } from "./check-page";
import { checkSpacing } from "./check-spacing";
import { checkRun } from "./check-text";
import { type CourtCheck, type CourtDocxFailure, type CourtDocxReport, failure } from "./findings";
import { countNoteWords, type MeasuredParagraph, type MeasuredRun, measurePart } from "./measure";
import { type CourtPaper, DOCUMENT, openPaper, type PaperPart } from "./paper";
import { readModel } from "./style-model";

/**
 * Opening and checking are separate steps, so a caller that already holds an opened paper can go
 * straight to verifyPaper.
 */
export function verifyCourtDocx(
  bytes: Uint8Array,
  record: CourtFormatRecord,
  render: CourtRender,
  { title }: { title: string },
): CourtDocxReport {
  return verifyPaper(openPaper(bytes), { record, render, title });
}

/**
 * Takes word/header.xml and word/footer12.xml, but no part in a folder below word/.
 */
const MARGINAL_PART = /^word\/(?:header|footer)\d*\.xml$/;
const NOTE_PARTS = ["word/footnotes.xml", "word/endnotes.xml"];
const SEPARATORS = new Set(["separator", "continuationSeparator", "continuationNotice"]);

/**
 * Takes undefined as well as a paper, so the result of openPaper can be passed in without a test
 * before it.
 */
export function verifyPaper(paper: CourtPaper | undefined, check: CourtCheck): CourtDocxReport {
  const model = paper && readModel(paper);
  const document = paper?.part(DOCUMENT);
  // An unreadable paper must come back with a failure. An empty list would read as a paper that
  // passed.
  if (!paper || !model || !document) {
    const message = "The exported file couldn't be read back to check it.";
    return { failures: [failure("other", message)], deferredPageLimits: [] };
  }
  // A part the paper doesn't have measures as no paragraphs, so papers without headers or notes
  // need no case of their own.
  const measure = (part: PaperPart | undefined): MeasuredParagraph[] =>
    part ? measurePart(model, part).filter(({ isFallback }) => !isFallback) : [];

  const body = measure(document);
  const marginal = paper.names.filter((name) => MARGINAL_PART.test(name)).flatMap((name) => measure(paper.part(name)));
  const noteParts = NOTE_PARTS.flatMap((name) => withoutSeparators(paper.part(name)) ?? []);
  const notes = noteParts.flatMap(measure);
  const noteWords = new Map(noteParts.flatMap((part) => [...countNoteWords(part)]));
  const length = checkLength(body, noteWords, check);
  // Headers and footers are held to the same sizes as the body, while notes go to checkRun as
  // notes and meet their own floor. Spacing is checked in the body alone.
  const failures = [
    ...distinctRuns([...body, ...marginal]).flatMap((run) => checkRun(run, false, check)),
    ...distinctRuns(notes).flatMap((run) => checkRun(run, true, check)),
    ...checkSpacing(body, check),
    ...checkPages(document, check),
    ...checkPageNumbers(paper),
    ...length.failures,
  ];
  return { failures: onePerMessage(failures), deferredPageLimits: length.deferred };
}

/** A paper has thousands of runs in a handful of faces and sizes. */
function distinctRuns(paragraphs: readonly MeasuredParagraph[]): MeasuredRun[] {
  const runs = paragraphs.flatMap((paragraph) => paragraph.runs);
  // The key holds the three values checkRun decides by, so one run can stand for all that share
  // them. If checkRun comes to read another property, the key must gain it too, or differing runs
  // would be merged unseen.
  return [...new Map(runs.map((run) => [`${run.face}|${run.sizePt}|${run.heading}`, run])).values()];
}

/** Leaves out the lines that part notes from the text. */
function withoutSeparators(part: PaperPart | undefined): PaperPart | undefined {
  if (!part) return undefined;
  // An ordinary note often carries no w:type. The empty string isn't among the separators, so such
  // a note is kept.
  const isNote = (element: XmlElement) => !SEPARATORS.has(attributeOf(part.xml, element, "w:type") ?? "");
  // Copies the roots and leaves the parsed part as it was. The elements kept still hold their
  // offsets into the unchanged xml.
  const roots = part.root.children.map((root) => ({ ...root, children: root.children.filter(isNote) }));
  return { ...part, root: { ...part.root, children: roots } };
}

/**
 * Different runs can give the same message: Arial at 12 and at 14 points both fail with the same
 * words about the face. The first is kept, in the order found.
 */
function onePerMessage(failures: CourtDocxFailure[]): CourtDocxFailure[] {
  const messages = new Map<string, CourtDocxFailure>();
  for (const each of failures) if (!messages.has(each.message)) messages.set(each.message, each);
  return [...messages.values()];
}
