import { RULE_NUMBER_SRC } from "./known-rule-forms";
import { createListReader } from "./section-lists";

/**
 * "9(b)" and "56" in "Fed. R. Civ. P. 8(a), 9(b) and 56.": a bare number within a clause may count something else, as in
 * "and 3 cases".
 */
export const readRuleList = createListReader(
  `${RULE_NUMBER_SRC}(?=\\([A-Za-z\\d]{1,3}\\)|[.;:)\\]]|$|,? (?:and|or|&) \\d|, (?:\\d|[a-z])| (?:govern|require|provide|permit|allow|apply|are|do|to|as|because|for)\\b)`,
);
