/** What the assistant proposes in a draft: pieces of text and whole blocks, grouped by the proposal they belong to. */
import type { Mark, Node } from "@tiptap/pm/model";
import { plainText } from "../../../shared/editor/inline-runs";
import { isSuggestionMark } from "../../../shared/editor/text-marks";

export type SuggestionKind = "insert" | "delete";
export type SuggestionSpan = {
  suggestionId: string;
  kind: SuggestionKind;
  text: string;
  /** The same text, apart by what happens to it. */
  removed: string;
  added: string;
  /** Absent where it is the assistant's. */
  author?: string;
  /** What a block is called whose words stand in fields of its own. */
  block?: string;
};
type ControlTarget = { pos: number; id: string; kind: SuggestionKind };
export type SuggestionHit = { from: number; to: number } & (
  | { node: Node; mark?: undefined }
  | { mark: Mark; node?: undefined }
);

const UNLABELED = "unlabeled";
const BLOCK_TEXT_CHARS = 80;

const BLOCK_NAMES: Partial<Record<string, string>> = {
  courtCaption: "caption",
  courtSignature: "signature block",
  courtCertificate: "certificate of service",
  courtWherefore: "request for relief",
  pageBreak: "page break",
  fieldGrid: "lines to fill in",
  checkboxGroup: "checkboxes",
  authorities: "list of authorities",
};

const KINDS: Partial<Record<string, SuggestionKind>> = { suggestionInsert: "insert", suggestionDelete: "delete" };

const kindOf = (mark: Mark) => KINDS[mark.type.name] ?? "insert";
const idOf = (attrs: Record<string, unknown>) => String(attrs.suggestionId ?? UNLABELED);

export function findSuggestions(doc: Node): SuggestionSpan[] {
  const spans = new Map<string, SuggestionSpan>();
  const add = (suggestionId: string, kind: SuggestionKind, text: string, shown = text) => {
    const span = spans.get(suggestionId) ?? { suggestionId, kind, text: "", removed: "", added: "" };
    span.text += text;
    span[kind === "insert" ? "added" : "removed"] += shown;
    spans.set(suggestionId, span);
    return span;
  };
  /** The block whose text has been told already. */
  let told = { id: "", end: 0 };
  doc.descendants((node, position) => {
    if (node.attrs.suggestion) {
      const words = `${node.textBetween(0, node.content.size, " ", " ")} `;
      const text = node.textContent.slice(0, BLOCK_TEXT_CHARS);
      const span = add(idOf(node.attrs), node.attrs.suggestion, text, words);
      const name = BLOCK_NAMES[node.type.name];
      if (name) span.block = name;
      told = { id: idOf(node.attrs), end: position + node.nodeSize };
    }
    for (const mark of node.isText ? node.marks : []) {
      const isTold = position < told.end && idOf(mark.attrs) === told.id;
      if (isSuggestionMark(mark) && !isTold) add(idOf(mark.attrs), kindOf(mark), node.text ?? "");
      const span = isSuggestionMark(mark) && mark.attrs.author !== "tolvo" && spans.get(idOf(mark.attrs));
      if (span) span.author = mark.attrs.author;
    }
  });
  return [...spans.values()];
}

/** Where a pair of small buttons stands: pieces that follow each other closely share one. */
export function controlTargets(doc: Node): ControlTarget[] {
  const targets: ControlTarget[] = [];
  doc.descendants((node, pos) => {
    if (node.attrs.suggestion) {
      targets.push({ pos, id: idOf(node.attrs), kind: node.attrs.suggestion });
      return false;
    }
    const mark = node.isText && node.marks.find(isSuggestionMark);
    if (!mark) return true;
    const last = targets.at(-1);
    const id = idOf(mark.attrs);
    const isShared = last?.id === id && last.pos + 1 >= pos - node.nodeSize;
    if (!isShared) targets.push({ pos, id, kind: kindOf(mark) });
    return false;
  });
  return targets;
}

/** The parts of one proposal, or of all, the last one first: deciding on one moves none that is still to come. */
export function hits(doc: Node, suggestionId?: string): SuggestionHit[] {
  const found: SuggestionHit[] = [];
  const isWanted = (attrs: Record<string, unknown>) => suggestionId === undefined || idOf(attrs) === suggestionId;
  doc.descendants((node, from) => {
    const to = from + node.nodeSize;
    if (node.attrs.suggestion && isWanted(node.attrs)) {
      found.push({ from, to, node });
      return false;
    }
    for (const mark of node.isText ? node.marks : []) {
      if (isSuggestionMark(mark) && isWanted(mark.attrs)) found.push({ from, to, mark });
    }
    return true;
  });
  return found.sort((one, other) => other.from - one.from);
}

/**
 * The place at which the document says these words, whatever its blanks, letter case and quotation marks: the first one,
 * or a later one by its number. Words that run over paragraphs or stand in a court block are found as well.
 */
export function findQuoteRange(doc: Node, quote: string, occurrence = 0): { from: number; to: number } | undefined {
  const needle = fold(quote.replace(/\s+/g, " ").trim());
  if (needle.length < 3) return undefined;
  return (
    locate(flatten(doc, false), needle, occurrence) ??
    locate(flatten(doc, true), needle, occurrence) ??
    // As the words will stand once the proposals among them are accepted.
    locate(flatten(doc, true, true), needle, occurrence)
  );
}

export const fold = (text: string) => text.toLowerCase().replace(/[“”]/g, '"').replace(/[‘’]/g, "'");

type Flat = { text: string; places: number[] };

function locate({ text, places }: Flat, needle: string, occurrence: number) {
  let start = text.indexOf(needle);
  for (let passed = 0; passed < occurrence && start >= 0; passed++) start = text.indexOf(needle, start + 1);
  if (start < 0) return undefined;
  return { from: places[start] ?? 0, to: (places[start + needle.length - 1] ?? 0) + 1 };
}

function flatten(doc: Node, isWhole: boolean, isAccepted = false): Flat {
  let text = "";
  const places: number[] = [];
  const add = (character: string, place: number) => {
    const isSpace = /\s/.test(character);
    if (isSpace && text.endsWith(" ")) return;
    const folded = isSpace ? " " : fold(character);
    text += folded;
    for (let unit = 0; unit < folded.length; unit++) places.push(place);
  };
  doc.descendants((node, position) => {
    if (isWhole && node.isBlock) add(" ", position);
    if (isWhole && node.attrs.data)
      for (const character of plainText(textsIn(node.attrs.data))) add(character, position);
    if (isAccepted && node.marks.some((mark) => KINDS[mark.type.name] === "delete")) return;
    let place = position;
    for (const character of node.text ?? "") {
      add(character, place);
      place += character.length;
    }
  });
  return { text, places };
}

function textsIn(value: unknown): string {
  if (typeof value === "string") return value;
  return typeof value === "object" && value !== null ? Object.values(value).map(textsIn).join(" ") : "";
}
