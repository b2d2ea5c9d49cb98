/** Writes the blocks of the body or of a cell: only where they differ, and what is new beside what it stands by. */
import type { Node } from "@tiptap/pm/model";
import type { WordPiece } from "../../word/paragraphs";
import { attributeOf, childOf, type XmlElement } from "../../xml";
import { type Edit, insert } from "../../xml-edits";
import type { EditorNode } from "../to-sections";
import { isLine, isTable, type WordBlock, type WordLine } from "../word-blocks";
import type { Models } from "./models";
import { type Pair, pairInPlace } from "./pairs";
import { changeTable, newTable } from "./tables";
import { textOf, writeWords } from "./words";

export type OldBlock = { block: WordBlock; node: Node };
export type OldText = { block: WordLine; node: Node };
export type Paper = { xml: string; models: Models };

type Item = { old?: OldBlock | undefined; now?: Node | undefined };

export function writeBlocks(
  paper: Paper,
  before: readonly OldBlock[],
  after: readonly Node[],
  container: XmlElement,
): Edit[] {
  const known = new Map(before.map((old) => [old.node, old]));
  const moved = new Map<Node, OldBlock>();
  const pairs = pairInPlace(
    before.map(({ node }) => node),
    after,
    (found) => {
      for (const [now, old] of findMoved(found)) moved.set(now, known.get(old) as OldBlock);
      return new Set([...moved].flatMap(([now, old]) => [now, old.node]));
    },
  );
  const items: Item[] = pairs.map((pair) => ({ old: pair.before && known.get(pair.before), now: pair.after }));
  const isKept = ({ old, now }: Item) => old !== undefined && now !== undefined && old.node.eq(now);
  if (items.every(isKept)) return [];

  const edits: Edit[] = [];
  const written = new Map<Node, string>();
  for (let start = 0; start < items.length; start++) {
    let end = start;
    while (items[end] && !isKept(items[end] as Item)) end++;
    if (end > start)
      for (const [node, xml] of writeTexts(paper, items.slice(start, end), items, start, moved)) written.set(node, xml);
    start = end;
  }

  let last: OldBlock | undefined;
  /** The new block before this one, and whether the two stood beside each other before. */
  let above: { node: Node; isBeside: boolean } | undefined;
  for (const item of items) {
    const { old, now } = item;
    const place = last && elementOf(last.block);
    if (now && [above?.node, now].every((node) => node?.type.name === "table") && !(above?.isBeside && old)) {
      // Word takes two tables without a line between them for one.
      edits.push(insert(place?.end ?? firstPlace(container), "<w:p/>"));
    }
    if (now) above = { node: now, isBeside: old !== undefined };
    else if (above) above.isBeside = false;
    if (old) last = old;
    if (isKept(item)) continue;
    const text = now && written.get(now);
    if (old && now && isTable(old.block) && now.type.name === "table") {
      edits.push(...changeTable(paper, old.block, old.node, now));
    } else if (old) {
      edits.push({ ...elementOf(old.block), text: (text ?? "") + (written.get(old.node) ?? "") });
    } else if (text !== undefined) {
      edits.push(insert(place?.end ?? firstPlace(container), text));
    }
  }
  return edits;
}

const elementOf = (block: WordBlock): { start: number; end: number } =>
  isLine(block) ? range(block.paragraph.element) : isTable(block) ? range(block.element) : range(block);
const range = ({ start, end }: { start: number; end: number }) => ({ start, end });

/** Behind what a body or cell says of itself. */
const firstPlace = (container: XmlElement): number =>
  container.children.filter(({ name }) => name === "w:tcPr").at(-1)?.end ?? container.contentStart;

/** What was taken away here and stands there: it goes along as it is. */
function findMoved(pairs: readonly Pair[]): [now: Node, old: Node][] {
  const gone = pairs.flatMap(({ before, after }) => (before && !after ? [before] : []));
  return pairs.flatMap(({ before, after }): [Node, Node][] => {
    if (before || !after || after.textContent.trim() === "") return [];
    const isSame = (old: Node) =>
      after.isTextblock ? old.type === after.type && old.textContent === after.textContent : old.eq(after);
    const at = gone.findIndex(isSame);
    return at === -1 ? [] : [[after, gone.splice(at, 1)[0] as Node]];
  });
}

/** The new XML of everything in a stretch of changed blocks; under an old block's node, what is left when it goes. */
function writeTexts(
  paper: Paper,
  stretch: readonly Item[],
  items: readonly Item[],
  start: number,
  moved: ReadonlyMap<Node, OldBlock>,
): [Node, string][] {
  const { xml, models } = paper;
  const isMoved = (old: OldBlock) => [...moved.values()].includes(old);
  const texts = stretch.filter(({ now }) => now?.isTextblock && !moved.has(now));
  const nodes = texts.flatMap(({ now }) => now ?? []);
  const lines = stretch.flatMap(({ old, now }) => {
    if (!old || !isOldText(old) || isMoved(old)) return [];
    const heir = now ? nodes.indexOf(now) : -1;
    return [{ old, heir: heir === -1 ? undefined : heir }];
  });
  const shells = new Map<Node, ReturnType<Models["shellFor"]>>();
  stretch.forEach(({ old, now }, index) => {
    if (!now?.isTextblock) return;
    const origin = old ?? moved.get(now);
    const near = [...items.slice(0, start + index).reverse(), ...items.slice(start + index + 1)].flatMap((item) =>
      item.old && isOldText(item.old) ? [item.old] : [],
    );
    shells.set(now, models.shellFor(now, origin && isOldText(origin) ? origin : undefined, near));
  });
  const { contents, left } = writeWords(
    xml,
    lines.map(({ old, heir }) => ({ ...textOf(jsonOf(old.node)), paragraph: old.block.paragraph, heir })),
    nodes.map((node) => textOf(jsonOf(node))),
    (marks, line) => models.lookFor(marks, shells.get(nodes[line] as Node)?.model),
  );
  const words = new Map(nodes.map((node, index) => [node, contents[index] ?? ""]));
  for (const [node, old] of moved) {
    if (!stretch.some(({ now }) => now === node) || !isOldText(old)) continue;
    const line = { ...textOf(jsonOf(old.node)), paragraph: old.block.paragraph, heir: 0 };
    const usual = (marks: Parameters<Models["lookFor"]>[0]) => models.lookFor(marks, old);
    words.set(node, writeWords(xml, [line], [textOf(jsonOf(node))], usual).contents[0] ?? "");
  }

  const sections = sectionsFor(xml, stretch);
  return stretch.flatMap(({ old, now }): [Node, string][] => {
    const found: [Node, string][] = [];
    const shell = now && shells.get(now);
    if (now && shell) found.push([now, models.paragraph(shell, words.get(now) ?? "", sections.get(now))]);
    else if (now) {
      const origin = moved.get(now);
      if (origin) found.push([now, xml.slice(elementOf(origin.block).start, elementOf(origin.block).end)]);
      else if (now.type.name === "table") found.push([now, newTable(paper, now)]);
    }
    const index = old ? lines.findIndex((line) => line.old === old) : -1;
    if (old && index !== -1 && !now) {
      const rest = halves(xml, left, index) + (sections.get(old.node) ?? "");
      if (rest) found.push([old.node, rest]);
    }
    return found;
  });
}

const isOldText = (old: OldBlock): old is OldText => isLine(old.block);
const jsonOf = (node: Node) => node.toJSON() as EditorNode;

/**
 * Which of the new paragraphs ends the section that an old one has ended. A section whose last paragraph is gone keeps an
 * empty one: without it, its text would take the next one's page.
 */
function sectionsFor(xml: string, stretch: readonly Item[]): Map<Node, string> {
  const found = new Map<Node, string>();
  stretch.forEach(({ old }, index) => {
    if (!old || !isOldText(old)) return;
    const section = childOf(childOf(old.block.paragraph.element, "w:pPr"), "w:sectPr");
    if (!section) return;
    const own = stretch.slice(index).findIndex((item, at) => at > 0 && item.old !== undefined);
    const texts = stretch
      .slice(index, own === -1 ? undefined : index + own)
      .flatMap(({ now }) => (now?.isTextblock ? [now] : []));
    const end = texts.find(({ attrs }) => attrs.look?.endsSection) ?? texts.at(-1);
    const text = xml.slice(section.start, section.end);
    if (end) found.set(end, text);
    else found.set(old.node, `<w:p><w:pPr>${text}</w:pPr></w:p>`);
  });
  return found;
}

/** Of what goes with a paragraph, the ends of bookmarks and comments whose other end stays. */
function halves(xml: string, left: readonly WordPiece[][], index: number): string {
  const nameOf = ({ element }: WordPiece) => {
    const range = /^w:(.+?)(Start|End)$/.exec(element.name);
    return range && { end: range[2], key: `${range[1]} ${attributeOf(xml, element, "w:id")}` };
  };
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
