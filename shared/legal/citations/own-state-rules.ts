/** Finds the rules that courts cite without naming their own state: "CR 56(c)" in Washington, "Civ.R. 56(C)" in Ohio. */
import { endsSentence } from "../sentence-ends";
import { cleanPinpoint, PINPOINT_SRC, RULE_NUMBER_SRC, ruleKeyNumber } from "./known-rule-forms";
import { readRuleList } from "./rule-lists";

type StateRules = {
  jurisdiction: string;
  /** What only papers of that state's courts have. */
  marks: RegExp;
  /** What stands before a rule's number, and before it in the key. */
  sets: Record<string, string>;
  number?: RegExp;
  colonToHyphen?: 1;
};

/** Florida's sets of rules are told apart by their first number. */
const FLORIDA_RULES: readonly (readonly [RegExp, string])[] = [
  [/^1\.\d{3}$/, "civ-"],
  [/^2\.\d{3}$/, "jud-"],
  [/^3\.\d{3}$/, "crim-"],
  [/^5\.\d{3}$/, "prob-"],
  [/^9\.\d{3}$/, "app-"],
  [/^12\.\d{3}$/, "flafamlrp-"],
];

const STATES: readonly StateRules[] = [
  {
    jurisdiction: "ky",
    marks: /\bKRS\b|\bKentucky\b|\bKy\./,
    sets: { CR: "kycr-", RCr: "kyrcr-", SCR: "kyscr-" },
    number: /^\d+\.\d{2,3}$/,
  },
  { jurisdiction: "ky", marks: /\bKRS\b|\bKentucky\b|\bKy\./, sets: { KRE: "kyre-" } },
  {
    jurisdiction: "wa",
    marks: /\bRCW\b|\bWn\. ?(?:2d|App)|\bWash\.|\bWashington\b(?!,? D\. ?C\.)/,
    sets: {
      CR: "washsuperctcivr-",
      CrR: "washsuperctcrimr-",
      RAP: "washrappp-",
      ER: "washrevid-",
      GR: "washgenr-",
      RPC: "washrproflconduct-",
    },
  },
  {
    jurisdiction: "oh",
    marks: /\bOhio\b|\bR\.C\. \d/,
    sets: {
      "Civ.R.": "ohiocivr-",
      "Crim.R.": "ohiocrimr-",
      "Evid.R.": "ohioevidr-",
      "App.R.": "ohioappr-",
      "Juv.R.": "ohiojuvr-",
      "Prof.Cond.R.": "ohioprofcondr-",
      "S.Ct.Prac.R.": "ohiosctpracr-",
    },
  },
  {
    jurisdiction: "nj",
    marks: /\bN\. ?J\.|\bNew Jersey\b/,
    sets: { "R.": "njctr-", Rule: "njctr-" },
    number: /^\d:\d+[A-Z]?-\d/,
  },
  {
    jurisdiction: "va",
    marks: /(?<!W\. ?)\bVa\.|(?<!West )\bVirginia\b/,
    sets: { Rule: "r-" },
    number: /^\d[A-C]?:\d+[A-Z]?$/,
    colonToHyphen: 1,
  },
  {
    jurisdiction: "ca",
    marks: /\bCal\.|\bCalifornia\b/,
    sets: { Rule: "crc-", rule: "crc-" },
    number: /^(?:\d|10)\.\d{3,4}$/,
  },
  {
    jurisdiction: "la",
    marks: /\bLa\.|\bLouisiana\b/,
    sets: { "C.C.P. art.": "lacodecivprocart-", "C.Cr.P. art.": "lacodecrimprocart-", "C.E. art.": "lacodeevidart-" },
  },
  ...FLORIDA_RULES.map(([number, prefix]) => ({
    jurisdiction: "fl",
    marks: /\bFla\.|\bFlorida\b/,
    sets: { Rule: prefix, rule: prefix },
    number,
  })),
  {
    jurisdiction: "mo",
    marks: /\bMo\.|\bMissouri\b|\bRSMo\b/,
    sets: { Rule: "morcp-" },
    number: /^\d\d\.\d\d$/,
  },
  {
    jurisdiction: "il",
    marks: /\bILCS\b|\bIll\.|\bIllinois\b/,
    sets: { "Supreme Court Rule": "sct-" },
    number: /^\d{1,3}$/,
  },
  { jurisdiction: "in", marks: /\bInd\.|\bIndiana\b/, sets: { "T.R.": "intr-", "Trial Rule": "intr-" } },
  {
    jurisdiction: "ms",
    marks: /\bMiss\.|\bMississippi\b/,
    sets: { "M.R.C.P.": "missrcivp-", "M.R.A.P.": "missrappp-", "M.R.E.": "missrevid-" },
  },
  { jurisdiction: "mi", marks: /\bMich\b|\bMichigan\b|\bMC[LR]\b/, sets: { "M.R.E.": "mre-" } },
  {
    jurisdiction: "mt",
    marks: /\bMont\.|\bMontana\b|\bMCA\b/,
    sets: { "M. R. Civ. P.": "montrcivp-", "M. R. Evid.": "montrevid-", "M. R. App. P.": "montrappp-" },
  },
];

const SETS = [...new Set(STATES.flatMap(({ sets }) => Object.keys(sets)))]
  .sort((a, b) => b.length - a.length)
  .map((set) => set.replace(/\./g, "\\.").replace(/ /g, " ?"))
  .join("|");

/**
 * "1 CR 56" is a page of the clerk's record, and so may be "CR 56"; no page has a subdivision. A single letter belongs to
 * the name behind it, as in "N. J. R. 4:5-1", unless that begins with a whole word: "B. Civ.R. 37 allows it" is a heading.
 */
const CITED = new RegExp(
  `(?<![\\w.]|\\d |(?<![A-Za-z])[A-Z]\\. (?![A-Z][a-z]{2}))(${SETS}) ?(${RULE_NUMBER_SRC})(${PINPOINT_SRC})?`,
  "g",
);
/** North Carolina enacts its rules within two sections: "N.C. Gen. Stat. § 1A-1, Rule 12(b)(6)". */
const WITHIN_SECTION = new RegExp(`(?<=\\b(1A|8C)-1, )Rule (\\d{1,4})(?![\\w:.-]\\d)(${PINPOINT_SRC})?`, "g");

type OwnRule = { jurisdiction: string; key: string; start: number; end: number; raw?: string; pinpoint?: string };

export function findOwnStateRules(text: string): OwnRule[] {
  const found = Array.from(text.matchAll(CITED));
  const spoken = found.length > 0 ? findSpoken(text, found) : [];
  return [...found.flatMap((match) => readCited(text, match, spoken)), ...findWithinSections(text)];
}

/** A state that a text speaks of, and how often. */
type SpokenState = { state: StateRules; count: number };

/** Only states whose rule may be cited: each costs a walk through the whole text. */
function findSpoken(text: string, cited: readonly RegExpExecArray[]): SpokenState[] {
  const counts = new Map<string, number>();
  return STATES.flatMap((state) => {
    if (!cited.some(([, set = "", number = ""]) => prefixIn(state, set, number) !== undefined)) return [];
    const { source } = state.marks;
    const count = counts.get(source) ?? text.match(new RegExp(source, "g"))?.length ?? 0;
    counts.set(source, count);
    return count > 0 ? [{ state, count }] : [];
  });
}

const unspaced = (set: string) => set.replace(/ /g, "");

/** What stands before the number in the key, when the state has such a set with such a number. */
function prefixIn({ sets, number }: StateRules, cited: string, first: string): string | undefined {
  if (number && !number.test(first)) return undefined;
  return Object.entries(sets).find(([name]) => unspaced(name) === unspaced(cited))?.[1];
}

function readCited(text: string, match: RegExpExecArray, spoken: readonly SpokenState[]): OwnRule[] {
  const { index: start, 0: written, 1: set = "", 2: first = "", 3: groups = "" } = match;
  const state = leading(spoken.filter(({ state: each }) => prefixIn(each, set, first) !== undefined));
  if (!state || (/^(?:Supreme Court )?rule$/i.test(set) && isOfNamedSet(text, start))) return [];
  const cite = (number: string, from: number, to: number, subdivisions: string | undefined) => {
    const pinpoint = cleanPinpoint(subdivisions);
    const key = `${state.jurisdiction}:${prefixIn(state, set, first)}${ruleKeyNumber(number, state.colonToHyphen ?? 0)}`;
    return { jurisdiction: state.jurisdiction, key, start: from, end: to, ...(pinpoint && { pinpoint }) };
  };
  const end = start + written.length - groups.length;
  const further = readRuleList(text, { end, section: first }).filter(
    ({ section }) => state.number?.test(section) ?? true,
  );
  return [
    cite(first, start, end, groups),
    ...further.map((place) => ({
      ...cite(
        place.section,
        place.start,
        place.end,
        GROUPS.exec(text.slice(place.end, place.end + LONGEST_GROUPS))?.[0],
      ),
      raw: `${set} ${place.section}`,
    })),
  ];
}

/** "Local Rule 16.01" is none of the state's own, nor is "United States Supreme Court Rule 10". */
function isOfNamedSet(text: string, start: number): boolean {
  const before = /\S+(?= $)/.exec(text.slice(Math.max(0, start - 30), start))?.[0] ?? "";
  return /^[("“]*[A-Z][\w.']*$/.test(before) && !endsSentence(before) && !LEADS_TO_RULE.test(before);
}

const LEADS_TO_RULE =
  /^(?:Under|See|And|But|Both|With|In|The|Per|Unlike|While|Because|Florida|Missouri|Virginia)$|^\(?(?:See|Under)$/;

/** Of several states with such rules, the one that the paper speaks of most; nothing when that is no single one. */
function leading(states: readonly SpokenState[]): StateRules | undefined {
  const [most, next] = states.toSorted((a, b) => b.count - a.count);
  return most && most.count > (next?.count ?? 0) ? most.state : undefined;
}

const GROUPS = new RegExp(`^${PINPOINT_SRC}`);
const LONGEST_GROUPS = 48;

function findWithinSections(text: string): OwnRule[] {
  if (!text.includes("-1, Rule ")) return [];
  return Array.from(text.matchAll(WITHIN_SECTION), ({ index, 0: written, 1: section, 2: number, 3: groups = "" }) => ({
    jurisdiction: "nc",
    key: `nc:${section === "1A" ? "ncrcivp" : "ncrevid"}-${number}`,
    start: index,
    end: index + written.length - groups.length,
    raw: `N.C. Gen. Stat. § ${section}-1, Rule ${number}`,
    ...(groups && { pinpoint: groups }),
  }));
}

/** Montana writes some of its rules as Maine does. */
export const isMaineForm = (jurisdiction: string, written: string): boolean =>
  jurisdiction === "me" && /^M\.R\. ?(?:Civ|Evid|App)/.test(written);

export const isOfMontana = (text: string): boolean =>
  /\bMont\.|\bMontana\b|\bMCA\b/.test(text) && !/\bMaine\b|\bMe\. (?!at\b)|\bM\.R\.S/.test(text);
