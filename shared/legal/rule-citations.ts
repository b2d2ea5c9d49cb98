import type { PlainText } from "./plain-text";
import {
  cleanPinpoint,
  currentRuleForms,
  PINPOINT_SRC,
  pinpointAfter,
  RULE_NUMBER_SRC,
  RULE_SET_NAMES,
  type RuleForm,
  ruleKeyNumber,
} from "./rule-forms";

export type RuleCitationMatch = {
  key: string;
  jurisdiction: string;
  /** Places in the plain text. */
  start: number;
  end: number;
  pinpoint?: string;
};

const LEADING_NUMBER = new RegExp(` ?(?:R(?:ule|ULE) )?(${RULE_NUMBER_SRC})`, "y");
const RULE_FIRST = new RegExp(`\\bR(?:ule|ULE) (${RULE_NUMBER_SRC})((?:\\([\\w.]{1,20}\\))*)`, "g");
const COMMA = / ?, ?/y;
const OF_THE = / (?:of the|OF THE) /y;
const WISCONSIN = /(?<![A-Za-z0-9.])SCR ?(\d+(?::\d+(?:\.\d+[A-Za-z]?)*|\.\d+[A-Za-z]?(?:\.\d+)*))(?![A-Za-z0-9])/g;

/** Rule citations by kind of writing: set before number, "Rule 1.510, Fla. R. Civ. P.", "Rule 12 of the …", SCR. */
export function* matchRuleCitations(plain: PlainText): Generator<RuleCitationMatch> {
  const { text } = plain;
  const { forms, setNames } = compile();

  for (let at = nextWord(text, 0); at < text.length; at = nextWord(text, at + 1)) {
    for (const { form, end } of forms.at(text, at)) {
      LEADING_NUMBER.lastIndex = end;
      const number = LEADING_NUMBER.exec(text);
      if (!number) continue;
      const match = { start: at, end: LEADING_NUMBER.lastIndex };
      yield { ...target(form, number[1]), ...match, ...pinpoint(sourcePinpoint(plain, match)) };
      at = match.end - 1;
      break;
    }
  }

  const byName: RuleCitationMatch[] = [];
  for (const rule of text.matchAll(RULE_FIRST)) {
    const [whole, number, groups] = rule;
    const end = rule.index + whole.length;
    const ofSet = setAfter(text, end, COMMA, forms);
    if (ofSet) yield { ...target(ofSet.form, number), start: rule.index, end: ofSet.end, ...pinpoint(groups) };
    const named = WHOLE_PINPOINT.test(groups ?? "") && setAfter(text, end, OF_THE, setNames);
    if (named) byName.push({ ...target(named.form, number), start: rule.index, end: named.end, ...pinpoint(groups) });
  }
  yield* byName;

  for (const rule of text.matchAll(WISCONSIN)) {
    const match = { start: rule.index, end: rule.index + rule[0].length };
    const key = `wi:scr-${rule[1]?.toLowerCase()}`;
    yield { key, jurisdiction: "wi", ...match, ...pinpoint(sourcePinpoint(plain, match)) };
  }
}

const WHOLE_PINPOINT = new RegExp(`^(?:${PINPOINT_SRC})?$`);

function target({ jurisdiction, keyPrefix, colonToHyphen }: RuleForm, number = "") {
  return { key: `${jurisdiction}:${keyPrefix}${ruleKeyNumber(number, colonToHyphen)}`, jurisdiction };
}

function pinpoint(raw: string | undefined) {
  const cleaned = cleanPinpoint(raw);
  return cleaned ? { pinpoint: cleaned } : {};
}

/** From the source: in the plain text a pinpoint behind two blanks looks as if it belonged to the number. */
function sourcePinpoint({ source, spanOf }: PlainText, { start, end }: { start: number; end: number }) {
  return pinpointAfter(source, spanOf(start, end).end);
}

function setAfter(text: string, end: number, between: RegExp, forms: FormTree) {
  between.lastIndex = end;
  if (!between.test(text)) return undefined;
  return forms.at(text, between.lastIndex).find((found) => !/[A-Za-z]/.test(text[found.end] ?? ""));
}

let compiled: { from: readonly RuleForm[]; forms: FormTree; setNames: FormTree } | undefined;

/** Kept until the known forms change. */
function compile() {
  const from = currentRuleForms();
  if (compiled?.from !== from)
    compiled = { from, forms: createFormTree(from), setNames: createFormTree(RULE_SET_NAMES) };
  return compiled;
}

type Node = { next: Map<number, Node>; form?: RuleForm };
type FormTree = ReturnType<typeof createFormTree>;

const BLANK = 32;

/**
 * All written forms in one tree of their characters: looking for 800 forms at a place costs no more than reading the
 * few characters that one of them shares with the text.
 */
function createFormTree(forms: readonly RuleForm[]) {
  const root: Node = { next: new Map() };
  // Headings write forms in capitals; a form that is written so by itself comes later and wins.
  for (const form of forms) plant(root, form.written.toUpperCase(), form);
  for (const form of forms) plant(root, form.written, form);
  return {
    /** The forms that stand at a place of a plain text, the longest first. */
    at(text: string, start: number): { form: RuleForm; end: number }[] {
      const found: { form: RuleForm; end: number; length: number }[] = [];
      follow(root, text, start, 0, found);
      return found.sort((a, b) => b.length - a.length);
    },
  };
}

function plant(root: Node, written: string, form: RuleForm): void {
  let node = root;
  for (const mark of looselySpaced(written)) {
    const code = mark.charCodeAt(0);
    let next = node.next.get(code);
    if (!next) {
      next = { next: new Map() };
      node.next.set(code, next);
    }
    node = next;
  }
  node.form = form;
}

/** Blanks where the text may have one or none: between words, and behind the full stops within a word. */
function looselySpaced(written: string): string {
  return written.replace(/\.(?=\S)/g, ". ");
}

function follow(
  node: Node,
  text: string,
  at: number,
  length: number,
  found: { form: RuleForm; end: number; length: number }[],
): void {
  if (node.form) found.push({ form: node.form, end: at, length });
  if (node.next.size === 0) return;
  const blank = node.next.get(BLANK);
  const code = text.charCodeAt(at);
  if (blank) follow(blank, text, code === BLANK ? at + 1 : at, length, found);
  const next = code === BLANK ? undefined : node.next.get(code);
  if (next) follow(next, text, at + 1, length + 1, found);
}

/** The next place from `at` on where a capital letter or a digit begins a word. */
function nextWord(text: string, from: number): number {
  for (let at = from; at < text.length; at++) {
    const code = text.charCodeAt(at);
    if (isCapitalOrDigit(code) && !isLetterOrDigit(text.charCodeAt(at - 1))) return at;
  }
  return text.length;
}

function isCapitalOrDigit(code: number): boolean {
  return (code >= 65 && code <= 90) || (code >= 48 && code <= 57);
}

function isLetterOrDigit(code: number): boolean {
  return isCapitalOrDigit(code) || (code >= 97 && code <= 122);
}
