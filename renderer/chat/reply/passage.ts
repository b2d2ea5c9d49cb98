/**
 * The words of one paragraph, heading or cell, and how some of them become links. What is cited is looked for in the
 * words alone and never beyond them, so that no layout can part a link from its text.
 */
import type { Link, PhrasingContent, Root, RootContent } from "mdast";
import type { Span } from "../../../shared/legal/citations/citation";

export type Passage = {
  /** As it reads, without any marks. */
  words: string;
  /** With its emphasis as asterisks: that often tells where the name of a case begins. */
  marked: string;
  /** The place among the words of a place in the marked text, and the way back. */
  placeOf: (marked: number) => number;
  markedAt: (place: number) => number;
  emphasised: Span[];
  links: (Span & { url: string })[];
  /** Code stands for itself: what looks like a citation in it is no citation. */
  code: Span[];
  isCell: boolean;
};

/** What becomes of some words: they turn into a link, a link in them leads elsewhere, or others take their place. */
export type Change = Span & ({ link: string } | { relink: string | undefined } | { instead: PhrasingContent[] });

type Holder = { children: PhrasingContent[] };
const HOLDERS = ["paragraph", "heading", "tableCell"];

const MARKS: Record<string, string> = { emphasis: "*", strong: "**" };

/** The passages of a text, in their order. */
export function passagesOf({ children }: { children: readonly RootContent[] }): Passage[] {
  return children.flatMap((node) => {
    if (HOLDERS.includes(node.type)) return [readPassage(node as Holder, node.type === "tableCell")];
    return "children" in node ? passagesOf(node) : [];
  });
}

function readPassage(holder: Holder, isCell: boolean): Passage {
  const found = { emphasised: [] as Span[], links: [] as Passage["links"], code: [] as Span[] };
  const pieces: { marked: number; start: number; length: number }[] = [];
  let words = "";
  let marked = "";
  const read = (node: PhrasingContent) => {
    const start = words.length;
    if ("children" in node) {
      const mark = MARKS[node.type] ?? "";
      marked += mark;
      node.children.forEach(read);
      marked += mark;
      if (mark) found.emphasised.push({ start, end: words.length });
      if (node.type === "link") found.links.push({ start, end: words.length, url: node.url });
      return;
    }
    const own = wordsOf(node);
    pieces.push({ marked: marked.length, start, length: own.length });
    words += own;
    marked += own;
    if (node.type === "inlineCode") found.code.push({ start, end: words.length });
  };
  holder.children.forEach(read);
  const placeOf = (place: number) => {
    const piece = pieces.findLast((each) => each.marked <= place);
    return piece ? piece.start + Math.min(place - piece.marked, piece.length) : 0;
  };
  // Between two pieces, that is before the marks.
  const markedAt = (place: number) => {
    const piece = pieces.findLast((each) => each.start < place);
    return piece ? piece.marked + place - piece.start : 0;
  };
  return { words, marked, placeOf, markedAt, ...found, isCell };
}

function wordsOf(node: PhrasingContent): string {
  if (node.type === "text" || node.type === "inlineCode") return node.value;
  return node.type === "break" ? "\n" : "";
}

const lengthOf = (node: PhrasingContent): number =>
  "children" in node ? node.children.reduce((length, child) => length + lengthOf(child), 0) : wordsOf(node).length;

/** The text with the changes of each of its passages, in their order. Whatever has none stays the same object. */
export function withChanges(root: Root, changes: readonly (readonly Change[])[]): Root {
  let passage = 0;
  const change = <Node extends object>(node: Node): Node => {
    if (!("children" in node)) return node;
    if ("type" in node && HOLDERS.includes(String(node.type))) {
      const own = changes[passage++] ?? [];
      return own.length > 0 ? { ...node, children: changed((node as unknown as Holder).children, own) } : node;
    }
    return { ...node, children: (node.children as object[]).map(change) };
  };
  return change(root);
}

function changed(nodes: readonly PhrasingContent[], changes: readonly Change[]): PhrasingContent[] {
  const output: PhrasingContent[] = [];
  const rest = nodes.toReversed();
  let place = 0;
  for (const change of changes) {
    output.push(...take(rest, change.start - place));
    const own = take(rest, change.end - change.start);
    if ("link" in change) output.push({ type: "link", url: change.link, children: own as Link["children"] });
    else output.push(...("instead" in change ? change.instead : relinked(own, change.relink)));
    place = change.end;
  }
  return [...output, ...rest.reverse()];
}

/** Takes so many letters off the end of `rest`, where the first words are. Emphasis that is cut goes on behind it. */
function take(rest: PhrasingContent[], length: number): PhrasingContent[] {
  const taken: PhrasingContent[] = [];
  let missing = length;
  for (let node = rest.pop(); node; node = rest.pop()) {
    const own = lengthOf(node);
    if (own > missing) {
      const [first, second] = missing > 0 ? cut(node, missing) : [undefined, node];
      if (first) taken.push(first);
      rest.push(second);
      break;
    }
    taken.push(node);
    missing -= own;
  }
  return taken;
}

function cut(node: PhrasingContent, place: number): [PhrasingContent | undefined, PhrasingContent] {
  if ("children" in node) {
    const rest = node.children.toReversed();
    const first = take(rest, place);
    return [{ ...node, children: first } as PhrasingContent, { ...node, children: rest.reverse() } as PhrasingContent];
  }
  if (node.type !== "text" && node.type !== "inlineCode") return [undefined, node];
  return [
    { ...node, value: node.value.slice(0, place) },
    { ...node, value: node.value.slice(place) },
  ];
}

/** Links that lead to `url`, or only their words. */
function relinked(nodes: readonly PhrasingContent[], url: string | undefined): PhrasingContent[] {
  return nodes.flatMap((node): PhrasingContent[] => {
    if (!("children" in node)) return [node];
    if (node.type !== "link") return [{ ...node, children: relinked(node.children, url) } as PhrasingContent];
    return url === undefined ? node.children : [{ ...node, url }];
  });
}

export const overlaps = (one: Span, other: Span): boolean => one.start < other.end && other.start < one.end;
