/**
 * Somebody does what they like to a Word file, and saves it again and again. A longer run:
 * `RUNS=5000 FIRST_SEED=1 npx vitest run --project unit shared/editor/word-save/random-saves`
 */
import { Fragment, type Node, type NodeType } from "@tiptap/pm/model";
import { canSplit, findWrapping, Transform } from "@tiptap/pm/transform";
import { expect, test } from "vitest";
import { type Random, randomFrom } from "../../../renderer/editor/sync/random-edits.fixture";
import { paperSchema } from "../schema";
import type { EditorNode } from "../to-sections";
import { type PartText, readWordFile, shownBlocks } from "../word-file";
import { saveInWord } from ".";

/**
 * Seeds run from FIRST_SEED upwards, one document each. A failure names its seed, so FIRST_SEED
 * set to it with RUNS=1 plays that one alone.
 */
const RUNS = Number(process.env.RUNS ?? 60);
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 1);

const run = (words: string, look = "") => `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${words}</w:t></w:r>`;
const p = (content: string, properties = "") => `<w:p><w:pPr>${properties}</w:pPr>${content}</w:p>`;
const mark = (kind: string) => `<w:r><w:fldChar w:fldCharType="${kind}"/></w:r>`;
/**
 * Both levels point to list 1, which the numbering part below defines with "%1." and "%1.%2".
 */
const item = (level: number) => `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="1"/></w:numPr>`;
const cell = (words: string) => `<w:tc><w:tcPr/>${p(run(words))}</w:tc>`;
const row = (...cells: string[]) => `<w:tr>${cells.map(cell).join("")}</w:tr>`;
/**
 * Has what a save could easily lose or double: a bookmark that starts in one paragraph and ends
 * two further on, a field in five runs, a section that ends in a paragraph, a table with an empty
 * cell, a page break alone in its paragraph and a link.
 */
const BODY = [
  p(run("Purchase Agreement", "<w:b/><w:smallCaps/>"), '<w:pStyle w:val="Title"/><w:jc w:val="center"/>'),
  p(`<w:bookmarkStart w:id="1" w:name="a"/>${run("The Buyer")}${run(" pays ", "<w:i/>")}${run("the Price.")}`, item(0)),
  p(
    `${run("See ")}${mark("begin")}<w:r><w:instrText> REF a </w:instrText></w:r>${mark("separate")}${run("1")}${mark("end")}`,
  ),
  p(`${run("It is due at once.")}<w:bookmarkEnd w:id="1"/>`, item(1)),
  p(`${run("Schedule")}<w:r><w:tab/><w:br/></w:r>`, '<w:sectPr><w:pgSz w:w="12240"/></w:sectPr>'),
  `<w:tbl><w:tblPr/><w:tblGrid><w:gridCol w:w="60"/><w:gridCol w:w="40"/></w:tblGrid>${row("Item", "Price")}${row("Desk", "")}</w:tbl>`,
  p('<w:r><w:br w:type="page"/></w:r>'),
  p(`<w:hyperlink w:anchor="a">${run("Back", "<w:u w:val='single'/>")}</w:hyperlink>`),
].join("");
const level = (at: number, text: string) =>
  `<w:lvl w:ilvl="${at}"><w:numFmt w:val="decimal"/><w:lvlText w:val="${text}"/><w:pPr><w:ind w:left="${at * 720}"/></w:pPr></w:lvl>`;
const PARTS: [string, string][] = [
  ["word/document.xml", `<w:document><w:body>${BODY}<w:sectPr/></w:body></w:document>`],
  ["word/styles.xml", "<w:styles></w:styles>"],
  [
    "word/numbering.xml",
    `<w:numbering><w:abstractNum w:abstractNumId="0">${level(0, "%1.")}${level(1, "%1.%2")}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
  ],
];

/**
 * Adds up the sizes of the blocks before `index`; with `index` equal to the number of blocks this
 * is the end of the document.
 */
const placeOf = (doc: Node, index: number) =>
  doc.children.slice(0, index).reduce((place, { nodeSize }) => place + nodeSize, 0);

/**
 * Does one random thing to the document. Places are all worked out from the document as it is
 * before the step, and some picks do nothing because their guard says no.
 */
function edit(change: Transform, random: Random): void {
  const { doc } = change;
  const texts: [Node, number][] = [];
  // `void` matters here: a callback that returned false for a list or table would keep
  // `descendants` from going into it, and the paragraphs inside would never be picked.
  doc.descendants((node, place) => void (node.isTextblock && texts.push([node, place])));
  const [text, place] = random.pick(texts);
  // Both ends stay within the one paragraph. With `place` 0 and five characters, `at` is 1 to 6
  // and `end` lies between `at` and 6, so the range may be empty.
  const at = place + 1 + random.below(text.content.size + 1);
  const end = at + random.below(place + 2 + text.content.size - at);
  const index = random.below(doc.childCount);
  // `top` is where a block begins, while `gap` is any border between blocks, the very end
  // included; hence the one more in its range.
  const [top, gap] = [placeOf(doc, index), placeOf(doc, random.below(doc.childCount + 1))];
  const { heading, paragraph: plain } = paperSchema.nodes as Record<"heading" | "paragraph", NodeType>;
  const paragraph = (words: string) => paperSchema.node("paragraph", null, paperSchema.text(words));
  const wrap = (kind: string) => {
    const range = doc.resolve(at).blockRange();
    const around = range && findWrapping(range, paperSchema.nodes[kind] as NodeType);
    if (range && around) change.wrap(range, around);
  };
  // Only the picked function is called. Splits, joins and wraps are asked for first, since a
  // Transform throws on a step that doesn't fit, and blocks are deleted only while more than six
  // paragraphs are left.
  random.pick([
    () => change.insert(at, paperSchema.text("new <words>", doc.resolve(at).marks())),
    () => change.delete(at, end),
    () => texts.length > 6 && change.delete(top, top + doc.child(index).nodeSize),
    () => canSplit(doc, at) && change.split(at),
    () => [index - 1, index].every((each) => doc.maybeChild(each)?.isTextblock) && change.join(top),
    () => change.addMark(at, end, paperSchema.mark(random.pick(["bold", "italic", "underline"]))),
    () => change.removeMark(at, end),
    () => change.setNodeAttribute(place, "textAlign", random.pick([null, "center"])),
    () => change.setBlockType(at, at, random.pick([heading, plain]), text.attrs),
    () => wrap(random.pick(["bulletList", "orderedList", "blockquote"])),
    () => change.insert(gap, doc.child(index)),
    () => change.insert(gap, Fragment.from([paragraph("One"), paperSchema.node("pageBreak"), paragraph("Two")])),
    () => {
      const size = doc.child(index).nodeSize;
      // The copy goes in before the old block is taken out. With `top` 10 and `size` 4, a gap at 2
      // pushes the old one to 14, while a gap behind it leaves it at 10.
      const old = top + (gap > top ? 0 : size);
      change.insert(gap, doc.child(index)).delete(old, old + size);
    },
  ])();
}

const shownIn = (textOf: PartText): Node => {
  const file = readWordFile(textOf);
  return paperSchema.nodeFromJSON({ type: "doc", content: file && shownBlocks(file) });
};
/**
 * Counts breaks that stand directly in the document, not those deeper inside.
 */
const breaksIn = ({ children }: Node) => children.filter(({ type }) => type.name === "pageBreak").length;

test("a Word file says whatever was done to it, and keeps its sections, bookmarks and page breaks", () => {
  for (let seed = FIRST_SEED; seed < FIRST_SEED + RUNS; seed++) {
    const random = randomFrom(seed);
    const parts = new Map(PARTS);
    // Looks the part up at each call, so the same function hands out the saved file as soon as
    // `parts` has been updated.
    const textOf = (name: string) => parts.get(name);
    let doc = shownIn(textOf);
    for (let save = 1; save <= 4; save++) {
      const change = new Transform(doc);
      // Counts down to 0 inclusive, which makes one to four edits before each save.
      for (let edits = random.below(4); edits >= 0; edits--) edit(change, random);
      // The next round goes on from this document and not from what the file now shows, so a save
      // must also fit a file that an earlier save has written.
      doc = change.doc;
      const saved = saveInWord(textOf, doc.toJSON() as EditorNode);
      const name = `seed ${seed}, save ${save}`;
      expect(saved, name).toMatchObject({ ok: true });
      if (saved.ok) for (const [part, xml] of saved.changed) parts.set(part, xml);

      // The pieces between the signs are one more than the signs. The two sections are the one
      // that ends in the paragraph "Schedule" and the one at the end of the body.
      const count = (sign: string) => (textOf("word/document.xml") ?? "").split(sign).length - 1;
      expect([count("<w:sectPr"), count("<w:bookmarkStart")], name).toEqual([2, count("<w:bookmarkEnd")]);
      const shown = shownIn(textOf);
      // The break of a section that somebody deletes comes back with it.
      expect(breaksIn(shown), name).toBeGreaterThanOrEqual(breaksIn(doc));
      // Saving what the file itself shows must change no part at all; otherwise opening and saving
      // would alter a file that nobody has edited.
      expect(saveInWord(textOf, shown.toJSON() as EditorNode), name).toEqual({ ok: true, changed: new Map() });
    }
  }
});
