/** The file's sections stay, each once, whatever has become of the paragraphs that ended them. */
import type { Node } from "@tiptap/pm/model";
import { childOf } from "../../xml";
import { isLine } from "../word-blocks";
import type { Item, OldBlock } from "./old-blocks";

type Ends = {
  /** What a new paragraph says of the section that ends with it. */
  inside: Map<Node, string>;
  /** What comes behind an old or a new block. */
  behind: Map<Node, string>;
};

export function placeSections(xml: string, items: readonly Item[], moved: ReadonlyMap<Node, OldBlock>): Ends {
  const ends: Ends = { inside: new Map(), behind: new Map() };
  const isEnd = (node: Node | undefined) => node?.attrs.look?.endsSection === true;
  const isFree = (node: Node) => node.isTextblock && !ends.inside.has(node);
  const open = new Map<number, { old: Node; text: string }>();
  items.forEach(({ old, now }, index) => {
    if (!old || !isLine(old.block)) return;
    const section = childOf(childOf(old.block.paragraph.element, "w:pPr"), "w:sectPr");
    if (!section) return;
    const text = xml.slice(section.start, section.end);
    // A paragraph that nobody has touched keeps its bytes, and the section's end is among them.
    if (now?.eq(old.node)) ends.inside.set(now, text);
    else open.set(index, { old: old.node, text });
  });
  const place = (index: number, end: Node | undefined) => {
    const section = open.get(index);
    if (!section || !end) return;
    ends.inside.set(end, section.text);
    open.delete(index);
  };

  const shown = items.flatMap(({ now }) => (now && isEnd(now) ? [now] : []));
  for (const [index, { old }] of open)
    place(
      index,
      shown.find((now) => items[index]?.now === now || moved.get(now)?.node === old),
    );
  for (const [index, { old }] of open) if (isEnd(old)) place(index, shown.find(isFree));
  for (const index of open.keys()) {
    const next = items.findIndex((item, at) => at > index && item.old !== undefined);
    const own = items.slice(index, next === -1 ? undefined : next).flatMap(({ now }) => now ?? []);
    place(index, own.filter(isFree).at(-1));
  }
  // Without an end of its own, a section's text would take the next one's page.
  for (const { old, text } of open.values()) ends.behind.set(old, `<w:p><w:pPr>${text}</w:pPr></w:p>`);
  // A copy of the break between two sections.
  for (const now of shown.filter(isFree)) ends.behind.set(now, '<w:p><w:r><w:br w:type="page"/></w:r></w:p>');
  return ends;
}
