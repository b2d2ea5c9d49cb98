/** Writes the blocks of the body or of a cell: only where they differ, and what is new beside what it stands by. */
import type { Node } from "@tiptap/pm/model";
import type { WordPiece } from "../../word/paragraphs";
import { attributeOf, type XmlElement } from "../../xml";
import { type Edit, insert } from "../../xml-edits";
import type { EditorNode } from "../to-sections";
import { isLine, isTable, type WordBlock } from "../word-blocks";
import type { Models, Shell } from "./models";
import { type Item, isOldText, type OldBlock } from "./old-blocks";
import { type Pair, pairInPlace } from "./pairs";
import { placeSections } from "./sections";
import { changeTable, newTable } from "./tables";
import { type Marks, markedText, writeWords } from "./words";

/**
 * The file's whole XML and its models. All offsets in blocks, elements and edits count into this
 * `xml`, which itself stays as it was until the edits are applied.
 */
export type Paper = { xml: string; models: Models };

/**
 * Works in two passes. The first gathers the new XML of each unbroken stretch of changed items,
 * since words may go from one paragraph of a stretch to another. The second walks the items in
 * order and turns that XML into edits, placing what is new right behind the last old block passed.
 * Items kept as they were get no edit, so their XML stays untouched.
 */
export function writeBlocks(
  paper: Paper,
  before: readonly OldBlock[],
  after: readonly Node[],
  container: XmlElement,
): Edit[] {
  // Keyed by the node object, not by its content: two equal paragraphs stay two entries. Lookups
  // work only with the very nodes of `before`.
  const known = new Map(before.map((old) => [old.node, old]));
  const moved = new Map<Node, OldBlock>();
  const pairs = pairInPlace(
    before.map(({ node }) => node),
    after,
    (found) => {
      for (const [now, old] of findMoved(found)) moved.set(now, known.get(old) as OldBlock);
      // Both sides of a move are named here, the new node and the old one it came from.
      return new Set([...moved].flatMap(([now, old]) => [now, old.node]));
    },
  );
  const items: Item[] = pairs.map((pair) => ({ old: pair.before && known.get(pair.before), now: pair.after }));
  const isKept = ({ old, now }: Item) => old !== undefined && now !== undefined && old.node.eq(now);
  if (items.every(isKept)) return [];

  const sections = placeSections(paper.xml, items, moved);
  const edits: Edit[] = [];
  const written = new Map<Node, string>();
  // With the items kept, changed, changed, kept, the stretch is [1, 3). `start` then jumps to 3
  // and the loop goes on at 4, as item 3 is known to be kept.
  for (let start = 0; start < items.length; start++) {
    let end = start;
    while (items[end] && !isKept(items[end] as Item)) end++;
    if (end > start)
      for (const [node, xml] of writeTexts(paper, items, [start, end], moved, sections.inside)) written.set(node, xml);
    start = end;
  }

  let last: OldBlock | undefined;
  /** The new block before this one, and whether the two stood beside each other before. */
  let above: { node: Node; isBeside: boolean } | undefined;
  for (const item of items) {
    const { old, now } = item;
    // Taken before `last` moves on to this item, so a line put between two tables lands in front
    // of the second one. Several new blocks in a row share this one offset, and their edits are
    // pushed in reading order.
    const place = last && elementOf(last.block);
    if (now && [above?.node, now].every((node) => node?.type.name === "table") && !(above?.isBeside && old)) {
      // Word takes two tables without a line between them for one.
      edits.push(insert(place?.end ?? firstPlace(container), "<w:p/>"));
    }
    // An old block that goes away between two tables clears `isBeside`. For table, paragraph,
    // table with the paragraph deleted, an empty one is therefore put in. Two old tables that
    // already stood side by side get none.
    if (now) above = { node: now, isBeside: old !== undefined };
    else if (above) above.isBeside = false;
    if (old) last = old;
    if (isKept(item)) continue;
    const xmlOf = (node: Node) => (written.get(node) ?? "") + (sections.behind.get(node) ?? "");
    if (old && now && isTable(old.block) && now.type.name === "table") {
      edits.push(...changeTable(paper, old.block, old.node, now));
    } else if (old) {
      // One edit replaces the old element whole. When nothing takes its place, what remains is the
      // bookmark ends that must outlive it and whatever section text belongs behind it.
      edits.push({ ...elementOf(old.block), text: (now ? xmlOf(now) : "") + xmlOf(old.node) });
    } else if (now) {
      edits.push(insert(place?.end ?? firstPlace(container), xmlOf(now)));
    }
  }
  return edits;
}

const elementOf = (block: WordBlock): { start: number; end: number } =>
  isLine(block) ? range(block.paragraph.element) : isTable(block) ? range(block.element) : range(block);
/**
 * Only the two offsets, because the result is spread into an edit and other fields of an element
 * would go along.
 */
const range = ({ start, end }: { start: number; end: number }) => ({ start, end });

/** Behind what a body or cell says of itself. */
const firstPlace = (container: XmlElement): number =>
  container.children.filter(({ name }) => name === "w:tcPr").at(-1)?.end ?? container.contentStart;

/** What was taken away here and stands there: it goes along as it is. */
function findMoved(pairs: readonly Pair[]): [now: Node, old: Node][] {
  const gone = pairs.flatMap(({ before, after }) => (before && !after ? [before] : []));
  return pairs.flatMap(({ before, after }): [Node, Node][] => {
    if (before || !after || after.textContent.trim() === "") return [];
    // Text needs only the same type and letters, as its runs are written again with the new marks.
    // Anything else is copied from the XML unchanged, so it has to be equal in full.
    const isSame = (old: Node) =>
      after.isTextblock ? old.type === after.type && old.textContent === after.textContent : old.eq(after);
    // Each old block is handed out once. If one paragraph is gone and two with its words appear,
    // the first gets it and the second counts as new.
    const at = gone.findIndex(isSame);
    return at === -1 ? [] : [[after, gone.splice(at, 1)[0] as Node]];
  });
}

/** The new XML of everything in a stretch of changed blocks; under an old block's node, what is left when it goes. */
function writeTexts(
  paper: Paper,
  items: readonly Item[],
  [start, end]: [number, number],
  moved: ReadonlyMap<Node, OldBlock>,
  sections: ReadonlyMap<Node, string>,
): [Node, string][] {
  const { xml, models } = paper;
  const stretch = items.slice(start, end);
  const shells = new Map<Node, Shell>();
  stretch.forEach(({ old, now }, index) => {
    if (!now?.isTextblock) return;
    const origin = old ?? moved.get(now);
    // Blank paragraphs look for no source below, since every text includes the empty string.
    const words = now.textContent.trim();
    // What a paragraph was parted from shows best how it is set, then whatever stands beside it.
    const source = stretch.filter((item) => words !== "" && item.old?.node.textContent.includes(words));
    // Nearest first going up, then going down, through all items and not just this stretch: for
    // item 3 that is 2, 1, 0, then 4, 5 and so on.
    const beside = [...items.slice(0, start + index).reverse(), ...items.slice(start + index + 1)];
    const near = [...source, ...beside].flatMap((item) => (item.old && isOldText(item.old) ? [item.old] : []));
    shells.set(now, models.shellFor(now, origin && isOldText(origin) ? origin : undefined, near));
  });
  const { words, left } = wordsOf(paper, stretch, shells, moved);
  return stretch.flatMap(({ old, now }): [Node, string][] => {
    if (!now) return old ? [[old.node, left.get(old.node) ?? ""]] : [];
    const [shell, origin] = [shells.get(now), moved.get(now)];
    if (shell) return [[now, models.paragraph(shell, words.get(now) ?? "", sections.get(now))]];
    // A moved block without text of its own, such as a table, is copied letter for letter from
    // where it stood.
    if (origin) return [[now, xml.slice(elementOf(origin.block).start, elementOf(origin.block).end)]];
    return now.type.name === "table" ? [[now, newTable(paper, now)]] : [];
  });
}

/** The runs of each new paragraph, and what outlives the old ones that are gone. */
function wordsOf(
  { xml, models }: Paper,
  stretch: readonly Item[],
  shells: ReadonlyMap<Node, Shell>,
  moved: ReadonlyMap<Node, OldBlock>,
): { words: Map<Node, string>; left: Map<Node, string> } {
  // Moved paragraphs stay out here and are written further down, each against its own old line.
  // Otherwise their words would be matched with those of the neighbours.
  const nodes = stretch.flatMap(({ now }) => (now?.isTextblock && !moved.has(now) ? [now] : []));
  const gone = new Set(moved.values());
  const lines = stretch.flatMap(({ old, now }) => {
    if (!old || !isOldText(old) || gone.has(old)) return [];
    // `heir` is an index into `nodes`, not into the stretch. It is undefined when the old
    // paragraph is deleted, or when what now stands in its place is no text or was moved there.
    const heir = now ? nodes.indexOf(now) : -1;
    return [{ old, heir: heir === -1 ? undefined : heir }];
  });
  const { contents, left } = writeWords(
    xml,
    lines.map(({ old, heir }) => ({ ...markedText(jsonOf(old.node)), paragraph: old.block.paragraph, heir })),
    nodes.map((node) => markedText(jsonOf(node))),
    (marks, line) => models.lookFor(marks, shells.get(nodes[line] as Node)?.model),
  );
  const words = new Map(nodes.map((node, index) => [node, contents[index] ?? ""]));
  for (const { now } of stretch) {
    const old = now && moved.get(now);
    if (!old || !isOldText(old)) continue;
    const line = { ...markedText(jsonOf(old.node)), paragraph: old.block.paragraph, heir: 0 };
    const usual = (marks: Marks) => models.lookFor(marks, old);
    words.set(now, writeWords(xml, [line], [markedText(jsonOf(now))], usual).contents[0] ?? "");
  }
  // `left` goes by the order of `lines`, so both must keep the same indexes.
  return { words, left: new Map(lines.map(({ old }, index) => [old.node, halves(xml, left, index)])) };
}

const jsonOf = (node: Node) => node.toJSON() as EditorNode;

/** Of what goes with a paragraph, the ends of bookmarks and comments whose other end stays. */
function halves(xml: string, left: readonly WordPiece[][], index: number): string {
  // `w:bookmarkStart` with id 3 gives the key "bookmark 3" and the end "Start". The kind is part
  // of the key because a bookmark and a comment may share an id. Other elements give null.
  const nameOf = ({ element }: WordPiece) => {
    const range = /^w:(.+?)(Start|End)$/.exec(element.name);
    return range && { end: range[2], key: `${range[1]} ${attributeOf(xml, element, "w:id")}` };
  };
  // Looks at all lines of the stretch: if a bookmark starts in one deleted paragraph and ends in
  // the next, both ends go. If only its start is deleted, that start is kept, or the end that
  // stays would have no partner.
  const all = left.flat().flatMap((piece) => nameOf(piece) ?? []);
  const isHalf = (piece: WordPiece) => {
    const own = nameOf(piece);
    return own !== null && !all.some(({ key, end }) => key === own.key && end !== own.end);
  };
  return (left[index] ?? [])
    .filter(isHalf)
    .map(({ element }) => xml.slice(element.start, element.end))
    .join("");
}
