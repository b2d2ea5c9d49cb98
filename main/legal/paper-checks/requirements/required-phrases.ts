/** What every finished paper of a kind has to hold. Phrases are looked for in the text in lower case. */
import type { RequirementFailure } from "../types";
import { isPlainFlmdMotion } from "./flmd-motion";

export type DocumentClass = "deviation-memo" | "analysis-memo" | "any";

export type RequirementRow = RequirementFailure & {
  docType: DocumentClass;
  phrases: readonly string[];
  /** None of the phrases may occur; else one of them has to. */
  isBanned?: true;
  whenSource?: RegExp;
  whenText?: (text: string) => boolean;
};

const CARVE_OUT = "carve-?outs?";
const TAKEN_AWAY = String.raw`\b(?:remov|delet|elimin|struck|omit)`;
const REMOVED_CARVE_OUT = new RegExp(`${CARVE_OUT}[^.\\n]{0,120}${TAKEN_AWAY}|${TAKEN_AWAY}[^.\\n]{0,120}${CARVE_OUT}`);
const CHANGED_THRESHOLD =
  /(?:protective|vote|voting|consent)[^.\n]{0,120}threshold|threshold[^.\n]{0,120}(?:lower|rais|chang|majority|60)/;

/** A memo that answers one question has nothing to rate. */
const LISTS_ISSUES =
  /(?:^|\n)\W*(?:issue|risk|finding|concern) (?:no\. ?)?\d|\b(?:list of|key|main|open|principal|material|following|these|other) (?:issues|risks|findings|concerns)\b|\b(?:issues|risks|findings|red flags|concerns) (?:list|identified|found|spotted|matrix|register)\b|(?:^|\n)\W*(?:issues|risks|findings|red flags|concerns)\W*(?:\n|$)/;

export const REQUIREMENT_ROWS: readonly RequirementRow[] = [
  {
    id: "deviation-schema-columns",
    docType: "deviation-memo",
    severity: "high",
    phrases: ["favors", "party impact"],
    label: 'each deviation needs a party-impact ("Favors") label',
    message:
      "Deviation records need explicit party-impact (Favors) labels per item — who gains money or control, derived from the mechanism.",
  },
  {
    id: "deviation-category-axis",
    docType: "deviation-memo",
    severity: "high",
    phrases: ["economic", "governance"],
    label: "deviations need a category: Economic, Governance, Structural or Administrative",
    message:
      "Deviations need domain categories (Economic / Governance / Structural / Administrative) as a separate axis from DIFFERS/CONFLICT labels.",
  },
  {
    id: "per-item-action",
    docType: "deviation-memo",
    severity: "high",
    phrases: ["negotiate", "reject", "accept"],
    label: "each deviation needs its own Accept, Reject or Negotiate call",
    message:
      "Each deviation needs its own Accept / Reject / Negotiate call — grouped recommendations don't substitute.",
  },
  {
    id: "severity-vocabulary",
    docType: "analysis-memo",
    severity: "medium",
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
  {
    id: "term-sheet-baseline",
    docType: "deviation-memo",
    severity: "high",
    whenSource: /term-sheet|term_sheet|termsheet|letter-of-intent|loi/i,
    phrases: ["term sheet", "letter of intent"],
    label: "changes aren't checked against the term sheet or letter of intent in the matter",
    message:
      "A negotiated baseline (term sheet / LOI) is in the matter — every economic and governance change must be checked against it, not only against the prior draft.",
  },
  {
    id: "removed-carveout-exposure",
    docType: "deviation-memo",
    severity: "high",
    whenText: (text) => REMOVED_CARVE_OUT.test(text),
    phrases: ["beyond the", "external", "industry-wide", "closing condition", "termination right"],
    label: "a removed carve-out without its practical exposure",
    message:
      "A removed carve-out is half a finding — state the practical exposure: which external events (industry-wide downturns, changes in law or accounting standards) can now trigger closing conditions or termination rights the carve-outs used to absorb.",
  },
  {
    id: "threshold-scenario-analysis",
    docType: "deviation-memo",
    severity: "high",
    whenText: (text) => CHANGED_THRESHOLD.test(text),
    phrases: ["dilut", "future round", "subsequent financ", "falls below", "secondary", "scenario", "later round"],
    label: "a voting-threshold change without the ownership scenarios",
    message:
      "A threshold change is a FORWARD-looking finding: beyond who can block today, state under which ownership scenarios (dilution in later rounds, transfers, syndicate growth) each threshold keeps or loses the veto, and where the crossover sits.",
  },
  {
    id: "bilateral-party-impact",
    docType: "deviation-memo",
    severity: "medium",
    whenText: (text) => text.includes("favors"),
    phrases: [
      "at the expense",
      "bears the",
      "burden",
      "cost to the",
      "funds the",
      "loses",
      "at the company's cost",
      "at the investor's cost",
      "disadvantag",
    ],
    label: "names who gains but not who bears the cost",
    message:
      "Party impact is bilateral — name who gains AND who bears the cost together ('Favors Investor — the Company funds the higher cap'), not the beneficiary alone.",
  },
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
