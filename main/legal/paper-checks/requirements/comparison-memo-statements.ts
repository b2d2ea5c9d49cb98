/** What a memo that compares two versions of a contract has to say of each deviation. */
import type { RequirementRow } from "./requirement-row";

/**
 * Matches "carveout" and "carve-out", singular or plural; there are no capitals in it because the
 * text it is tried on has been lower-cased.
 */
const CARVE_OUT = "carve-?outs?";
/**
 * Stems with a word border at the front alone, so "remov" finds "removed", "removal" and
 * "removing".
 */
const TAKEN_AWAY = String.raw`\b(?:remov|delet|elimin|struck|omit)`;
/**
 * The two words may stand in either order, with at most 120 characters between them and no full
 * stop or line feed, which keeps the pair roughly within one sentence. "the carve-outs were
 * removed" matches by the first half, "deleted the carve-out" by the second. There is no g flag
 * here or on the next pattern: with one, `test` would remember its last position and a shared
 * pattern could miss the next paper.
 */
const REMOVED_CARVE_OUT = new RegExp(`${CARVE_OUT}[^.\\n]{0,120}${TAKEN_AWAY}|${TAKEN_AWAY}[^.\\n]{0,120}${CARVE_OUT}`);
/**
 * The first half needs no word of change: "consent threshold" is enough. The second half starts
 * from "threshold" and looks ahead for a sign of change in the same stretch of text.
 */
const CHANGED_THRESHOLD =
  /(?:protective|vote|voting|consent)[^.\n]{0,120}threshold|threshold[^.\n]{0,120}(?:lower|rais|chang|majority|60)/;

/**
 * One phrase found anywhere in the memo settles a row, since `isMissed` looks for plain
 * substrings. Phrases therefore have to be in lower case, and a stem such as "dilut" covers both
 * "dilution" and "diluted". The first three rows have no condition and hold for every deviation
 * memo; the others wait for a file name or a wording. Findings come out in the order of the rows.
 */
export const COMPARISON_MEMO_STATEMENTS: readonly RequirementRow[] = [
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
    // Gets the lower-cased paper. Without a removed carve-out in it the row asks for nothing,
    // whatever the phrases say.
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
    // "Consent threshold." with none of the phrases below is reported; the same memo with
    // "dilution" in it passes.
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
    // Works together with the first row: a memo without "favors" is that row's business, unless it
    // says "party impact". Once "favors" stands in the text, this row asks for the other half.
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
];
