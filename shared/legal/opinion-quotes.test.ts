/*
 * Runs the check of a quotation in its two steps: the sentence around the quoted words tells
 * whether citations were left out, and that answer decides how strictly the opinion is compared.
 */
import { expect, test } from "vitest";
import { leavesOutCitations, standsInOpinion } from "./opinion-quotes";

/**
 * The "not" in parentheses lies in the gap after "party."; it must not count as a lost negation,
 * or the third row would fail.
 */
const OPINION =
  'The fee award may go no further than to redress the wronged party. Fox v. Vice, 563 U. S. 826, 836 (2011) (a fee is not a fine). A court can shift only those fees incurred because of the misconduct, id., at 837, and no others. An award is not, in any event, "a punishment", and must be even-handed.';

test.each([
  ["The fee award may go no further than to redress the wronged party.", "", true],
  ["to redress the wronged party. A court can shift only those fees", "", false],
  ["to redress the wronged party. A court can shift only those fees", " (citation omitted)", true],
  ["to redress the wronged party. A court can shift only those fees", " (internal quotation marks omitted)", false],
  ["to redress the wronged party. A court can shift only those fees", " “Id.” (citation omitted)", false],
  ["incurred because of the misconduct, and no others.", " (cleaned up)", true],
  ["incurred because of the misconduct, and no others.", " (emphasis added; internal citations omitted)", true],
  ["A court can shift all fees, and no others.", " (citations omitted)", false],
  ["An award is … a punishment.", "", false],
  ["The fee award may . . . redress the wronged party.", "", false],
  ["An award is not … a punishment.", "", true],
  ["[A]n award [is] … ‘a punishment.’", "", false],
  ["and must be evenhanded.", "", true],
])("%s%s: %s", (quote, note, isThere) => {
  // The text behind the quotation is cut at the next opening mark, so with “Id.” between them
  // "(citation omitted)" no longer counts for the tested words.
  const paper = `Goodyear, 581 U.S. 101 (“${quote}”)${note}.`;
  expect(standsInOpinion(OPINION, quote, leavesOutCitations(paper, quote))).toBe(isThere);
});
