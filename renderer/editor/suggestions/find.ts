/** What the assistant proposes in a draft: pieces of text and whole blocks, grouped by the proposal they belong to. */
import type { Mark, Node } from "@tiptap/pm/model";

export type SuggestionKind = "insert" | "delete";
export type SuggestionSpan = {
  suggestionId: string;
  kind: SuggestionKind;
  text: string;
  /** The same text, apart by what happens to it. */
  removed: string;
  added: string;
};
export type ControlTarget = { pos: number; id: string; kind: SuggestionKind };
export type SuggestionHit = { from: number; to: number } & (
  | { node: Node; mark?: undefined }
  | { mark: Mark; node?: undefined }
);

const UNLABELED = "unlabeled";
const BLOCK_TEXT_CHARS = 80;

const KINDS: Partial<Record<string, SuggestionKind>> = { suggestionInsert: "insert", suggestionDelete: "delete" };

export const isSuggestionMark = ({ type }: Mark): boolean => type.name in KINDS;
const kindOf = (mark: Mark) => KINDS[mark.type.name] ?? "insert";
const idOf = (attrs: Record<string, unknown>) => String(attrs.suggestionId ?? UNLABELED);

export function findSuggestions(doc: Node): SuggestionSpan[] {
  const spans = new Map<string, SuggestionSpan>();
  const add = (suggestionId: string, kind: SuggestionKind, text: string) => {
    const span = spans.get(suggestionId) ?? { suggestionId, kind, text: "", removed: "", added: "" };
    span.text += text;
    span[kind === "insert" ? "added" : "removed"] += text;
    spans.set(suggestionId, span);
  };
  doc.descendants((node) => {
    if (node.attrs.suggestion)
      add(idOf(node.attrs), node.attrs.suggestion, node.textContent.slice(0, BLOCK_TEXT_CHARS));
    if (node.isText)
      for (const mark of node.marks) if (isSuggestionMark(mark)) add(idOf(mark.attrs), kindOf(mark), node.text ?? "");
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

/** The first place at which the document says these words, whatever its blanks and letter case. */
export function findQuoteRange(doc: Node, quote: string): { from: number; to: number } | undefined {
  const needle = quote.replace(/\s+/g, " ").trim().toLowerCase();
  if (needle.length < 3) return undefined;
  let text = "";
  const places: number[] = [];
  doc.descendants((node, position) => {
    let place = position;
    for (const character of node.text ?? "") {
      const isSpace = /\s/.test(character);
      const folded = isSpace ? " " : character.toLowerCase();
      if (!(isSpace && text.endsWith(" "))) {
        text += folded;
        for (let unit = 0; unit < folded.length; unit++) places.push(place);
      }
      place += character.length;
    }
  });
  const start = text.indexOf(needle);
  if (start < 0) return undefined;
  const last = places[start + needle.length - 1] ?? 0;
  return { from: places[start] ?? 0, to: last + 1 };
}
