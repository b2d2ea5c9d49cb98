/** What every finished paper of a kind has to hold. Phrases are looked for in the text in lower case. */
import { COMPARISON_MEMO_STATEMENTS } from "./comparison-memo-statements";
import { isPlainFlmdMotion } from "./flmd-motion";
import type { RequirementRow } from "./requirement-row";

/** A memo that answers one question has nothing to rate. */
const LISTS_ISSUES =
  /(?:^|\n)\W*(?:issue|risk|finding|concern) (?:no\. ?)?\d|\b(?:list of|key|main|open|principal|material|following|these|other) (?:issues|risks|findings|concerns)\b|\b(?:issues|risks|findings|red flags|concerns) (?:list|identified|found|spotted|matrix|register)\b|(?:^|\n)\W*(?:issues|risks|findings|red flags|concerns)\W*(?:\n|$)/;

/**
 * A row for "any" holds for papers of every kind, one for a named kind for that kind alone.
 * Phrases are plain text and not patterns, so the brackets in "3.01(g)" need no escape. The rows
 * on comparison memos are spread into the middle, and findings keep this order: a deviation memo
 * hears of a "verify consistency" note before its missing labels. `isBanned` turns a row round, so
 * that finding a phrase is the failure.
 */
export const REQUIREMENT_ROWS: readonly RequirementRow[] = [
  {
    id: "severity-vocabulary",
    docType: "analysis-memo",
    severity: "medium",
    // Rates are asked for where the memo lists issues. "Issue 1: the term." at the start of a line
    // counts as a list, "The issue is notice." doesn't, so a memo that answers one question passes
    // without a rating.
    whenText: (text) => LISTS_ISSUES.test(text),
    phrases: ["critical", "high", "severity"],
    label: "every issue needs a severity rating",
    message:
      "Rate every issue with explicit severity (negligible/low/moderate/high/critical) — ordering without rating is not rating.",
  },
  {
    id: "no-verification-punts",
    docType: "any",
    severity: "high",
    isBanned: true,
    phrases: [
      "verify consistency",
      "flag for line edit",
      "confirm in the final",
      "should be confirmed in a redline pass",
    ],
    label: 'a "needs verification" note left in the text — verify it or flag the conflict',
    message:
      "'Needs verification' is a finding, not a deferral — verify against the matter documents now, or report the discrepancy as a flagged CONFLICT.",
  },
  ...COMPARISON_MEMO_STATEMENTS,
  {
    id: "flmd-3.01g-certificate",
    docType: "any",
    severity: "high",
    whenText: isPlainFlmdMotion,
    // The rule's own heading reads "Certification".
    phrases: ["local rule 3.01(g) certificate", "local rule 3.01(g) certification"],
    label: "missing the Local Rule 3.01(g) Certificate (M.D. Fla.)",
    message:
      'M.D. Fla. L.R. 3.01(g)(2): a motion must end with a section headed "Local Rule 3.01(g) Certificate" certifying that the movant conferred with the opposing party, stating whether the parties agree on all or part of the motion, and, if opposed, explaining how the conference occurred. Add it under that exact heading (court-filing: a `certificates` entry with that label).',
  },
];
