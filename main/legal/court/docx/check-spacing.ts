/** Whether a court paper's lines are spaced as its court requires, leaving out what may be single-spaced. */
import { ruleName } from "../../../../shared/legal/court-rules/record";
import { paperLineSpacing, type SpacingRange, spacingWords } from "../../../../shared/legal/court-rules/spacing";
import { singleSpacingExemptions } from "../../../../shared/legal/court-rules/spacing-exemptions";
import { type CourtCheck, type CourtDocxFailure, failure, unverifiable } from "./findings";
import { isExemptFromSpacing, type MeasuredParagraph } from "./measure";

/**
 * Slack for multiples that come out of a division: 1.4999999 still meets a minimum of 1.5, while
 * 1.49 doesn't.
 */
const ROUNDING = 1e-6;

/** The line spacing of the body's paragraphs. */
export function checkSpacing(
  paragraphs: readonly MeasuredParagraph[],
  { record, title }: CourtCheck,
): CourtDocxFailure[] {
  const rule = ruleName(record, "the court's rule");
  const spacing = paperLineSpacing(record, title);
  // An open rule gives several candidate ranges instead of one, and every paragraph is then held
  // against all of them.
  const ranges: SpacingRange[] = spacing.ok ? [spacing] : spacing.candidates;
  // A range without a minimum counts as 0. With no ranges at all this is Infinity, which the
  // return below keeps from being used.
  const least = Math.min(...ranges.map(({ min }) => min ?? 0));
  const exemptions = singleSpacingExemptions(record);

  if (ranges.length === 0) return [];
  // Blank paragraphs show no line spacing to a reader. One whose fixed height suits the line
  // numbers of any candidate range is left out as well.
  const bound = paragraphs.filter(
    (paragraph) =>
      paragraph.text.trim() !== "" &&
      !isExemptFromSpacing(paragraph, exemptions) &&
      !ranges.some((range) => keepsLineNumbers(paragraph, range)),
  );
  // One paragraph for each pair of rule and multiple, so a long paper yields one finding for each
  // kind of spacing.
  const kinds = new Map(bound.map((paragraph) => [`${paragraph.lineRule}|${paragraph.lineMultiple}`, paragraph]));
  return [...kinds.values()].flatMap(({ lineMultiple: multiple, lineRule }) => {
    if (multiple === undefined) {
      // When some range sets no minimum, a fixed height can't be too close for it, so there is
      // nothing to confirm.
      if (least <= 0) return [];
      const amount = least === 2 ? "double" : least;
      const message = `A paragraph uses fixed line spacing ("${lineRule}"), which can't be confirmed as ${amount}-spaced.`;
      return [failure("spacing", message)];
    }
    // With candidates of at least 2 and at least 1.5, a multiple of 1 fits neither and fails, 2
    // fits both and passes, and 1.5 fits only one, so the user is asked to confirm it.
    const fitting = ranges.filter((range) => liesIn(range, multiple));
    if (!fitting[0]) return [failure("spacing", wrongSpacing(ranges, multiple, rule))];
    if (spacing.ok || fitting.length === ranges.length) return [];
    return [
      unverifiable("spacing", `${spacing.reason} Confirm this paper may be ${spacingWords(fitting[0])} (${rule}).`),
    ];
  });
}

/** Pleading paper numbers its lines in the margin, and only lines of a fixed height stand beside their numbers. */
export function keepsLineNumbers({ fixedMultiple }: MeasuredParagraph, { min }: SpacingRange): boolean {
  // The window is half a line wide and open at the top: for a minimum of 2, fixed heights from 2
  // up to but not including 2.5 qualify.
  return fixedMultiple !== undefined && min !== null && fixedMultiple + ROUNDING >= min && fixedMultiple < min + 0.5;
}

/**
 * A null bound is open. The slack widens both ends, so a value exactly on a bound passes despite
 * rounding.
 */
export function liesIn({ min, max }: SpacingRange, multiple: number): boolean {
  return (min === null || multiple + ROUNDING >= min) && (max === null || multiple - ROUNDING <= max);
}

function wrongSpacing(ranges: SpacingRange[], multiple: number, rule: string): string {
  const words = ranges.map(spacingWords).join(" or ");
  return ranges.length === 1
    ? `Text must be ${words} (${rule}); some is ${multiple}.`
    : `Text is spaced ${multiple}, which none of this court's spacing rules allows (${words}).`;
}
