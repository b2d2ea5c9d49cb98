import { expect, test } from "vitest";
import { standsInOpinion } from "./opinion-quotes";

const OPINION =
  "The fee award may go no further than to redress the wronged party. Fox v. Vice, 563 U. S. 826, 836 (2011). A court can shift only those fees incurred because of the misconduct, id., at 837, and no others.";

test.each([
  ["The fee award may go no further than to redress the wronged party.", "", true],
  ["to redress the wronged party. A court can shift only those fees", "", false],
  ["to redress the wronged party. A court can shift only those fees", " (citation omitted)", true],
  ["incurred because of the misconduct, and no others.", " (cleaned up)", true],
  ["A court can shift all fees, and no others.", " (citations omitted)", false],
])("%s%s: %s", (quote, note, isThere) => {
  expect(standsInOpinion(OPINION, quote, `Goodyear, 581 U.S. 101 (“${quote}”)${note}.`)).toBe(isThere);
});
