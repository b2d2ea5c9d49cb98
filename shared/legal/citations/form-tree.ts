/** Finds written forms, such as "Fed. R. Civ. P.", in a plain text (`readPlainly`), however their blanks are set. */

export type Written = { written: string };
type FoundForm<Form> = { form: Form; end: number };
export type FormTree<Form> = {
  /** The forms that stand at a place, the longest first. */
  at(text: string, start: number): FoundForm<Form>[];
};

type Node<Form> = { next: Map<number, Node<Form>>; form?: Form };

const BLANK = 32;

/**
 * All forms in one tree of their characters: looking for 800 of them at a place costs no more than reading the few
 * characters that one of them shares with the text.
 */
export function createFormTree<Form extends Written>(forms: readonly Form[]): FormTree<Form> {
  let root: Node<Form> | undefined;
  return {
    at(text, start) {
      // Only now, for every start would wait for trees that are first needed when somebody has a text read.
      root ??= plantAll(forms);
      const found: (FoundForm<Form> & { length: number })[] = [];
      follow(root, text, start, 0, found);
      return found.sort((a, b) => b.length - a.length);
    },
  };
}

/** The next place from `from` on where a capital letter or a digit begins a word. */
export function nextWord(text: string, from: number): number {
  for (let at = from; at < text.length; at++) {
    const code = text.charCodeAt(at);
    if (isCapitalOrDigit(code) && !isLetterOrDigit(text.charCodeAt(at - 1)) && !isWithinInitials(text, at)) return at;
  }
  return text.length;
}

/**
 * "N.M. R. Civ. P." are no rules of Maine, which writes "M. R. Civ. P.". Behind a blank, only New Mexico's own letters
 * belong together: "A. N.J.S.A. 2A:14-2 bars the claim" is a heading with its letter.
 */
const WITHIN_INITIALS = /(?<=(?<![A-Za-z])[A-Z]\.)[A-Z]\.|(?<=(?<![A-Za-z])N\. )M\./y;

function isWithinInitials(text: string, at: number): boolean {
  if (text[at + 1] !== ".") return false;
  WITHIN_INITIALS.lastIndex = at;
  return WITHIN_INITIALS.test(text);
}

function plantAll<Form extends Written>(forms: readonly Form[]): Node<Form> {
  const root: Node<Form> = { next: new Map() };
  // Headings write forms in capitals; a form that is written so by itself comes later and wins.
  for (const form of forms) plant(root, form.written.toUpperCase(), form);
  for (const form of forms) plant(root, form.written, form);
  return root;
}

function plant<Form>(root: Node<Form>, written: string, form: Form): void {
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

function follow<Form>(
  node: Node<Form>,
  text: string,
  at: number,
  length: number,
  found: (FoundForm<Form> & { length: number })[],
): void {
  if (node.form) found.push({ form: node.form, end: at, length });
  if (node.next.size === 0) return;
  const blank = node.next.get(BLANK);
  const code = text.charCodeAt(at);
  if (blank) follow(blank, text, code === BLANK ? at + 1 : at, length, found);
  const next = code === BLANK ? undefined : node.next.get(code);
  if (next) follow(next, text, at + 1, length + 1, found);
}

function isCapitalOrDigit(code: number): boolean {
  return (code >= 65 && code <= 90) || (code >= 48 && code <= 57);
}

function isLetterOrDigit(code: number): boolean {
  return isCapitalOrDigit(code) || (code >= 97 && code <= 122);
}
