/**
 * The ways to read a record for a quotation. The numbers beside a transcript's lines are known by counting on, which a
 * page with one or two lines doesn't: there they may be numbers or words that were said.
 */
import { NUMBER_AT_END, NUMBER_AT_START, removeRail } from "../../../../shared/documents/line-numbers";
import { normalizeForQuoteMatch } from "../../../../shared/legal/holds-quotation";

const SPOKEN = /^[ \t]*(?:\d{1,2}[ \t]+)?(?:[QA][.:]?[ \t]+\S|(?:THE|MR|MS|MRS|DR)\b\.? [A-Z'’ -]{2,30}:)/m;

/** All normalized; first the text as it stands. */
export function* readingsOfRecord(text: string): Generator<string> {
  yield normalizeForQuoteMatch(text);
  if (!SPOKEN.test(text)) return;
  for (const side of [NUMBER_AT_START, NUMBER_AT_END]) {
    const lines = text.split("\n");
    if (removeRail(lines, side, 1).length > 0) yield normalizeForQuoteMatch(lines.join("\n"));
  }
}
