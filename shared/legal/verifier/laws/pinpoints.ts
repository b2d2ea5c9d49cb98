/** Whether a subdivision such as "(a)(1)(B)" exists in a rule's text, each label within the one before it. */
import { fromRoman, toRoman } from "../../../text/roman";

const LABEL = /\(([A-Za-z0-9]{1,6})\)/g;
const LABELLED_TEXT = /(?:^|[\s.;:—–-])\([A-Za-z0-9]{1,6}\)\s/;
const BEFORE_LABEL = /[\s.;:—–()-]/;

/** Nothing when the text does not label its subdivisions that way. */
export function pinpointInText(body: string, pinpoint: string): boolean | undefined {
  const labels = labelsIn(pinpoint);
  if (labels.length === 0 || !LABELLED_TEXT.test(body)) return undefined;
  return readParagraphs(body).some(
    ({ path, text }) =>
      path.every((label, level) => label === labels[level]) && standInLine(text, labels.slice(path.length)),
  );
}

/** A label of the other kind, as in "A. Whoever" and "1. The clerk". */
const OTHER_LABEL = /(?:^|\s)(?:\d{1,2}|[A-Za-z])\.\s/;

/** The same for a court rule: one without labels has no subdivisions. */
export function subdivisionInRule(body: string, subdivision: string): boolean | undefined {
  const found = pinpointInText(body, subdivision);
  return found === undefined && !OTHER_LABEL_OF_LINE.test(body) ? false : found;
}

const OTHER_LABEL_OF_LINE = /^[ \t]*(?:\d{1,2}|[A-Za-z])\.\s/m;

/**
 * The same for a statute, whose outline is less strict: "(b)(B)" may stand below a paragraph that has no label. Only what
 * is nowhere in that order is missing, and any subdivision of a single paragraph.
 */
export function subdivisionInStatute(body: string, subdivision: string): boolean | undefined {
  const found = pinpointInText(body, subdivision);
  if (found) return true;
  if (found === undefined) return body.includes("\n") || OTHER_LABEL.test(body) ? undefined : false;
  const labels = labelsIn(subdivision);
  let from = 0;
  const to = endOfFirst(body, labels[0] ?? "");
  for (const label of labels) {
    const at = findMarker(body, label, from, to);
    if (at < 0) return false;
    from = at + label.length;
  }
  return undefined;
}

/** Where "(a)" ends for certain: at the last paragraph that begins with "(b)", which may also be of another "(a)". */
function endOfFirst(body: string, label: string): number {
  const ends = nextSiblings(label).map((next) => body.lastIndexOf(`\n(${next})`));
  const end = Math.max(...ends);
  return end > 0 && new RegExp(`(?:^|\\n)\\(${label}\\)`).test(body.slice(0, end)) ? end : body.length;
}

function labelsIn(text: string): string[] {
  return Array.from(text.matchAll(LABEL), ([, label = ""]) => label);
}

type Paragraph = { path: string[]; text: string };

const LABELS_OF_PARAGRAPH = /^[ \t]*(?:\([A-Za-z0-9]{1,6}\) ?)+/gm;

/**
 * The labelled paragraphs of a text, each with its place in the outline: within a line a label may also refer to another
 * subdivision, as in "Rule 12(b)(2)–(5)". A text with fewer than two, or without the first, is one paragraph.
 */
function readParagraphs(body: string): Paragraph[] {
  const leads = [...body.matchAll(LABELS_OF_PARAGRAPH)];
  if (leads.length < 2 || !/^\s*\([a1]\)/i.test(leads[0]?.[0] ?? "")) return [{ path: [], text: body }];
  const following = leads.flatMap(([lead]) => labelsIn(lead));
  let path: string[] = [];
  return leads.flatMap(({ index, 0: lead }, i) => {
    const text = body.slice(index + lead.length, leads[i + 1]?.index);
    return labelsIn(lead).map((label) => {
      following.shift();
      path = [...path.slice(0, levelOf(label, path, following)), label];
      return { path, text };
    });
  });
}

/** A label goes on with the innermost numbering that it can follow, or else begins one. */
function levelOf(label: string, path: readonly string[], following: readonly string[]): number {
  // "(i)" behind "(h)" is a number when "(ii)" comes next, and a letter otherwise.
  const second = label + label;
  const isRoman = /^i$/i.test(label) && following.find((next) => next === label || next === second) === second;
  if (isRoman) return path.length;
  const next = path.findLastIndex((open) => nextSiblings(open).includes(label));
  const level = next < 0 ? path.findLastIndex((open) => comesLater(label, open)) : next;
  return level < 0 ? path.length : level;
}

/** A rule may leave out what was repealed. */
function comesLater(label: string, open: string): boolean {
  const both = open + label;
  return /^\d+$/.test(both) ? Number(open) < Number(label) : /^(?:[a-z]{2}|[A-Z]{2})$/.test(both) && open < label;
}

function standInLine(body: string, labels: readonly string[]): boolean {
  let from = 0;
  let to = body.length;
  for (const label of labels) {
    const at = findMarker(body, label, from, to);
    if (at < 0) return false;
    from = at + label.length + 2;
    const ends = nextSiblings(label).map((sibling) => findMarker(body, sibling, from, to));
    to = Math.min(to, ...ends.filter((end) => end >= 0));
  }
  return true;
}

function findMarker(body: string, label: string, from: number, to: number): number {
  const marker = `(${label})`;
  for (let at = body.indexOf(marker, from); at >= 0 && at + marker.length <= to; at = body.indexOf(marker, at + 1)) {
    if (at === 0 || BEFORE_LABEL.test(body[at - 1] ?? "")) return at;
  }
  return -1;
}

/** The labels that end a subdivision: "(i)" may be a letter or a number, so "(j)" and "(ii)" both do. */
function nextSiblings(label: string): string[] {
  if (/^\d+$/.test(label)) return [String(Number(label) + 1)];
  const siblings: string[] = [];
  if (/^[a-yA-Y]$/.test(label)) siblings.push(String.fromCharCode(label.charCodeAt(0) + 1));
  const number = fromRoman(label.toLowerCase());
  if (number) {
    const next = toRoman(number + 1);
    siblings.push(label === label.toLowerCase() ? next : next.toUpperCase());
  }
  return siblings;
}
