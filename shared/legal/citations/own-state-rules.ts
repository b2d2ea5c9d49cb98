/** Finds the rules that courts cite without naming their own state: "CR 56(c)" in Washington, "Civ.R. 56(C)" in Ohio. */
import { PINPOINT_SRC, RULE_NUMBER_SRC } from "./known-rule-forms";

type StateRules = {
  jurisdiction: string;
  /** What only papers of that state's courts have. */
  marks: RegExp;
  /** What stands before a rule's number, and before it in the key. */
  sets: Record<string, string>;
  number?: RegExp;
};

const STATES: readonly StateRules[] = [
  {
    jurisdiction: "ky",
    marks: /\bKRS\b|\bKentucky\b|\bKy\./,
    sets: { CR: "kycr-", RCr: "kyrcr-", KRE: "kyre-" },
    number: /^\d+\.\d\d$/,
  },
  {
    jurisdiction: "wa",
    marks: /\bRCW\b|\bWn\. ?(?:2d|App)|\bWash\.|\bWashington\b(?!,? D\. ?C\.)/,
    sets: { CR: "washsuperctcivr-", CrR: "washsuperctcrimr-", RAP: "washrappp-", ER: "washrevid-" },
  },
  {
    jurisdiction: "oh",
    marks: /\bOhio\b|\bR\.C\. \d/,
    sets: { "Civ.R.": "ohiocivr-", "Crim.R.": "ohiocrimr-", "Evid.R.": "ohioevidr-", "App.R.": "ohioappr-" },
  },
  { jurisdiction: "nj", marks: /\bN\. ?J\.|\bNew Jersey\b/, sets: { "R.": "njctr-" }, number: /^\d:\d/ },
];

/** "1 CR 56" is a page of the clerk's record, and so may be "CR 56"; no page has a subdivision. */
const CITED = new RegExp(
  `(?<![\\w.]|\\d |[A-Z]\\. )(CR|CrR|RCr|RAP|ER|KRE|Civ\\.R\\.|Crim\\.R\\.|Evid\\.R\\.|App\\.R\\.|R\\.) ?(${RULE_NUMBER_SRC})(${PINPOINT_SRC})?`,
  "g",
);

type OwnRule = { jurisdiction: string; key: string; start: number; end: number; pinpoint?: string };

export function findOwnStateRules(text: string): OwnRule[] {
  const found = Array.from(text.matchAll(CITED));
  if (found.length === 0) return [];
  const spoken = STATES.filter(({ marks }) => marks.test(text));
  return found.flatMap(({ index, 0: written, 1: set = "", 2: number = "", 3: pinpoint }) => {
    const state = spoken.find(({ sets, number: form }) => sets[set] !== undefined && (form?.test(number) ?? true));
    if (!state) return [];
    const end = index + written.length - (pinpoint?.length ?? 0);
    const key = `${state.jurisdiction}:${state.sets[set]}${number.toLowerCase()}`;
    return [{ jurisdiction: state.jurisdiction, key, start: index, end, ...(pinpoint && { pinpoint }) }];
  });
}
