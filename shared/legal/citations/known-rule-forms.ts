/**
 * All forms in which court rules are recognised in a text: the built-in ones, and those learned while the program runs.
 */

import { STATE_NAMES } from "../courts/state-names";
import { FURTHER_RULE_SETS, RULE_ALIASES, RULE_OF_THE_NAMES, RULE_SPELLINGS } from "../tables/rule-aliases";
import { RULE_FORMS, type RuleFormRow } from "../tables/rule-forms";

/** How the rules of one set are cited, and where their keys come from. */
export type RuleForm = { jurisdiction: string; written: string; keyPrefix: string; colonToHyphen: 0 | 1 };

/** "Utah Rules of Civil Procedure" for the "Utah R. Civ. P." of the table. */
const MAIN_SETS: Record<string, string> = {
  "Civ. P.": "Civil Procedure",
  "Crim. P.": "Criminal Procedure",
  "App. P.": "Appellate Procedure",
  "Evid.": "Evidence",
};
const MAIN_SET = /^(?:[A-Z][a-z]*\.? ?){1,2}R\. ((?:Civ|Crim|App)\. P\.|Evid\.)$/;
const spelledOut = RULE_FORMS.flatMap(
  ([jurisdiction, written, ...rest]): { rule: RuleFormRow; rules: RuleFormRow }[] => {
    const subject = MAIN_SETS[MAIN_SET.exec(written)?.[1] ?? ""];
    const state = STATE_NAMES[jurisdiction as keyof typeof STATE_NAMES]?.replace(/\b[a-z]/g, (letter) =>
      letter.toUpperCase(),
    );
    if (!subject || !state || /\b(?:Ct|Dist|Super|Fam)\./.test(written)) return [];
    return [
      {
        rule: [jurisdiction, `${state} Rule of ${subject}`, ...rest],
        rules: [jurisdiction, `${state} Rules of ${subject}`, ...rest],
      },
    ];
  },
);

export const RULE_SET_NAMES: readonly RuleForm[] = [...spelledOut.map(({ rules }) => rules), ...RULE_OF_THE_NAMES].map(
  toForm,
);
/** The forms of the tables, which none that is learned replaces. */
export const FIXED_RULE_FORMS: readonly RuleForm[] = [
  ...[
    ...RULE_FORMS,
    ...spelledOut.map(({ rule }) => rule),
    ...FURTHER_RULE_SETS,
    ...RULE_ALIASES,
    ...RULE_SPELLINGS,
  ].map(toForm),
  // "Federal Rules of Civil Procedure 12(b)(1) and 12(b)(6)"
  ...RULE_SET_NAMES,
];

let learnedForms: readonly RuleForm[] = [];
let knownForms: readonly RuleForm[] = FIXED_RULE_FORMS;

/** Every form known now: the tables' and those learned while the program runs. The same list until one is learned. */
export function currentRuleForms(): readonly RuleForm[] {
  return knownForms;
}

export function learnedRuleForms(): readonly RuleForm[] {
  return learnedForms;
}

/** Takes the place of all forms learned before. */
export function replaceLearnedRuleForms(forms: readonly RuleForm[]): void {
  learnedForms = forms;
  knownForms = [...FIXED_RULE_FORMS, ...forms];
}

/** Forms that differ only in their blanks are one form. */
export function formId(written: string): string {
  return written.replace(/\s+/g, "");
}

/** "56", "1.510", "4-1.5", "5:17", "91a", "83.7-A", "16-VIII". */
export const RULE_NUMBER_SRC =
  "\\d+[A-Za-z]{0,3}(?:[.:-]\\d+[A-Za-z]{0,3}|-(?:[A-Za-z]{1,2}|[IVX]{3,4})(?![A-Za-z]))*(?![A-Za-z0-9])";

export const PINPOINT_SRC = "(?:\\([A-Za-z0-9]{1,6}\\))+";

export function ruleKeyNumber(printed: string, colonToHyphen: 0 | 1): string {
  const number = printed.toLowerCase();
  return colonToHyphen ? number.replace(/:/g, "-") : number;
}

/** The subdivisions of a raw pinpoint, without the year of an edition that stands behind them. */
export function cleanPinpoint(raw: string | undefined): string | undefined {
  const groups = raw?.match(/\([A-Za-z0-9]{1,6}\)/g) ?? [];
  const year = groups.findIndex((group) => /^\((?:18|19|20)\d\d\)$/.test(group));
  return (year < 0 ? groups : groups.slice(0, year)).join("") || undefined;
}

/** The pinpoint that stands right behind a rule's number. */
export function pinpointAfter(text: string, end: number): string | undefined {
  return cleanPinpoint(PINPOINT_AFTER.exec(text.slice(end, end + PINPOINT_WINDOW))?.[1]);
}

const PINPOINT_WINDOW = 48;
/** New York and Massachusetts set them apart: "Mass. R. Civ. P. 12 (b) (6)". */
const SET_APART = "(?:\\s\\((?:[A-Za-z]|\\d{1,2}|[ivx]{1,4})\\))*(?=[.,;:)\\]]|$|\\s(?:and|or|to|is|was)\\s)";
const PINPOINT_AFTER = new RegExp(`^(?:\\r\\n|\\s)?(${PINPOINT_SRC}(?:${SET_APART})?)`);

function toForm([jurisdiction, written, keyPrefix, colonToHyphen]: RuleFormRow): RuleForm {
  return { jurisdiction, written, keyPrefix, colonToHyphen: colonToHyphen ?? 0 };
}
