/** Finds cited court rules in a text, such as "Fed. R. Civ. P. 12(b)(6)", also where several stand in a list. */
import { createFormTree, type FormTree, nextWord } from "./form-tree";
import {
  cleanPinpoint,
  currentRuleForms,
  PINPOINT_SRC,
  pinpointAfter,
  RULE_NUMBER_SRC,
  RULE_SET_NAMES,
  type RuleForm,
  ruleKeyNumber,
} from "./known-rule-forms";
import { findOwnStateRules, isMaineForm, isOfMontana } from "./own-state-rules";
import type { PlainText } from "./plain-text";
import { readRuleList } from "./rule-lists";

type RuleCitationMatch = {
  key: string;
  jurisdiction: string;
  /** Places in the plain text. */
  start: number;
  end: number;
  pinpoint?: string;
  /** For a further rule of a list, which does not name its set again. */
  raw?: string;
};

/**
 * Sticky, so `lastIndex` must be set to the end of the set's name before each use. It lets "Rule"
 * stand once more between the set and the number, as in "Fed. R. Civ. P. Rule 12".
 */
const LEADING_NUMBER = new RegExp(` ?(?:,? ?[Rr](?:ule|ULE) )?(${RULE_NUMBER_SRC})`, "y");
const RULE = `(${RULE_NUMBER_SRC})((?:\\([\\w.]{1,20}\\))*)`;
const RULE_FIRST = new RegExp(
  `\\b(?:R(?:ules?|ULES?)|rules?) ${RULE}((?:(?:, ?(?:and |or )?| (?:and|or|&|AND|OR) )(?:(?:[Rr](?:ule|ULE) )?${RULE_NUMBER_SRC}(?:\\([\\w.]{1,20}\\))*|(?:\\([\\w.]{1,20}\\))+)){0,9})`,
  "g",
);
/**
 * The lookbehind keeps a bracketed subdivision from passing for a rule: in "12(b)(6) and (7)" the
 * 7 follows a bracket and is skipped.
 */
const RULES = new RegExp(`(?<![\\w(])${RULE}`, "g");
const COMMA = / (?:of (?:the )?)?| ?, ?/y;
/**
 * Stricter than `COMMA`: before a set's full name a mere blank or "of" without "the" is not
 * enough.
 */
const BEFORE_SET_NAME = /(?: (?:of the|OF THE)| ?,) /y;
const WISCONSIN = /(?<![A-Za-z0-9.])SCR ?(\d+(?::\d+(?:\.\d+[A-Za-z]?)*|\.\d+[A-Za-z]?(?:\.\d+)*))(?![A-Za-z0-9])/g;

/** Its Supreme Court's rules are "SCR 3.130" as well. */
const KENTUCKY = /\bKRS\b|\bKentucky\b|\bKy\./;

/** Rule citations by kind of writing: set before number, "Rule 1.510, Fla. R. Civ. P.", "Rule 12 of the …", SCR. */
export function* matchRuleCitations(plain: PlainText): Generator<RuleCitationMatch> {
  const { text } = plain;
  const isMontana = isOfMontana(text);
  const { forms, setNames } = compile();

  for (let at = nextWord(text, 0); at < text.length; at = nextWord(text, at + 1)) {
    // The first form with a number behind it decides, and the others at this place are not tried.
    // Forms that are Maine's are passed over in a text of Montana.
    for (const { form, end } of forms.at(text, at)) {
      LEADING_NUMBER.lastIndex = end;
      const number = LEADING_NUMBER.exec(text);
      if (!number || (isMontana && isMaineForm(form.jurisdiction, form.written))) continue;
      const match = { start: at, end: LEADING_NUMBER.lastIndex };
      yield { ...target(form, number[1]), ...match, ...pinpoint(sourcePinpoint(plain, match)) };
      const places = readRuleList(text, { end: match.end, section: number[1] ?? "" });
      for (const { section, ...place } of places) {
        // For the 9 in "Fed. R. Civ. P. 8(a), 9(b) and 56." this gives "Fed. R. Civ. P. 9", as the
        // text at its own place lacks the set.
        const raw = `${text.slice(at, end)} ${section}`;
        yield { ...target(form, section), ...place, raw, ...pinpoint(sourcePinpoint(plain, place)) };
      }
      // The loop adds 1 again, so the search goes on right behind the last rule of the list.
      at = (places.at(-1) ?? match).end - 1;
      break;
    }
  }

  // Held back until the loop is done: parseCitations lets the first claim win, so a set found
  // through `forms` goes before one found by its full name.
  const byName: RuleCitationMatch[] = [];
  for (const rule of text.matchAll(RULE_FIRST)) {
    const [whole, number, groups, others] = rule;
    const end = rule.index + whole.length;
    const ofSet = setAfter(text, end, COMMA, forms);
    if (ofSet && others) {
      const gap = text.slice(end, ofSet.end);
      // "Rules 12(b)(6) and 56 of the Fed. R. Civ. P." yields "Rule 12(b)(6) of the Fed. R. Civ.
      // P." and "Rule 56 of the Fed. R. Civ. P.". Each piece covers only its own number and
      // subdivisions; if all ran on to the set, they would overlap and only the first could be
      // claimed.
      for (const { index, 0: written, 1: each, 2: subdivisions } of whole.matchAll(RULES)) {
        const start = rule.index + index;
        const raw = `Rule ${written}${gap}`;
        yield { ...target(ofSet.form, each), start, end: start + written.length, raw, ...pinpoint(subdivisions) };
      }
      continue;
    }
    if (ofSet) yield { ...target(ofSet.form, number), start: rule.index, end: ofSet.end, ...pinpoint(groups) };
    const named = WHOLE_PINPOINT.test(groups ?? "") && setAfter(text, end, BEFORE_SET_NAME, setNames);
    if (named) byName.push({ ...target(named.form, number), start: rule.index, end: named.end, ...pinpoint(groups) });
  }
  yield* byName;

  const isKentucky = KENTUCKY.test(text);
  for (const rule of text.matchAll(WISCONSIN)) {
    // In a text that mentions Kentucky only numbers with a colon, such as "SCR 20:1.9", count as
    // Wisconsin's, since the dotted ones may be Kentucky's own.
    if (isKentucky && !rule[1]?.includes(":")) continue;
    const match = { start: rule.index, end: rule.index + rule[0].length };
    const key = `wi:scr-${rule[1]?.toLowerCase()}`;
    yield { key, jurisdiction: "wi", ...match, ...pinpoint(sourcePinpoint(plain, match)) };
  }
  yield* findOwnStateRules(text);
}

const WHOLE_PINPOINT = new RegExp(`^(?:${PINPOINT_SRC})?$`);

function target({ jurisdiction, keyPrefix, colonToHyphen }: RuleForm, number = "") {
  return { key: `${jurisdiction}:${keyPrefix}${ruleKeyNumber(number, colonToHyphen)}`, jurisdiction };
}

/**
 * Gives an empty object rather than an undefined field, so that spreading it adds no `pinpoint` at
 * all.
 */
function pinpoint(raw: string | undefined) {
  const cleaned = cleanPinpoint(raw);
  return cleaned ? { pinpoint: cleaned } : {};
}

/** From the source: in the plain text a pinpoint behind two blanks looks as if it belonged to the number. */
function sourcePinpoint({ source, spanOf }: PlainText, { start, end }: { start: number; end: number }) {
  return pinpointAfter(source, spanOf(start, end).end);
}

/**
 * `between` must be sticky: its test has to match right at `end` and leaves `lastIndex` where the
 * set should begin. A form that a letter follows is refused, as it would end in the middle of a
 * word.
 */
function setAfter(text: string, end: number, between: RegExp, forms: FormTree<RuleForm>) {
  between.lastIndex = end;
  if (!between.test(text)) return undefined;
  return forms.at(text, between.lastIndex).find((found) => !/[A-Za-z]/.test(text[found.end] ?? ""));
}

let compiled: { from: readonly RuleForm[]; forms: FormTree<RuleForm>; setNames: FormTree<RuleForm> } | undefined;

/** Kept until the known forms change. */
function compile() {
  const from = currentRuleForms();
  // Compared by identity: the trees are built anew only when currentRuleForms returns another
  // array, and a change within the same array would go unnoticed.
  if (compiled?.from !== from)
    compiled = { from, forms: createFormTree(from), setNames: createFormTree(RULE_SET_NAMES) };
  return compiled;
}
