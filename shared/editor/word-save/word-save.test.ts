/*
 * Checks to the byte what a save writes. The helpers build a small Word body as a string, `save`
 * shows it as an editor document, lets a Transform change it and hands back the new body with any
 * other parts that were rewritten. Runs made by `run` carry a `w:rsidR`, which newly written runs
 * lack, so an expected text tells whether a run was kept or made anew. The last tests use
 * `saveEdits` instead, where a file was changed both here and in Word.
 */
import type { Node } from "@tiptap/pm/model";
import { Transform } from "@tiptap/pm/transform";
import { expect, test } from "vitest";
import { paperSchema } from "../schema";
import type { EditorNode } from "../to-sections";
import { readWordFile, shownBlocks } from "../word-file";
import { saveEdits, saveInWord } from ".";

const NS = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
/**
 * Defines the outermost level only; a test further down relies on the second one being missing.
 */
const form = (id: number, format: string, text: string) =>
  `<w:abstractNum w:abstractNumId="${id}"><w:lvl w:ilvl="0"><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl></w:abstractNum>`;
/**
 * The file has the lists 6, counted "1.", and 7, counted "(a)", so a list that a save adds gets
 * the number 8. Its one heading style is for level 1 and has an id that doesn't look like
 * "Heading1", so a save has to find it by its name.
 */
const parts: Record<string, string> = {
  "word/numbering.xml": `<w:numbering ${NS}>${form(2, "decimal", "%1.")}${form(3, "lowerLetter", "(%1)")}<w:num w:numId="6"><w:abstractNumId w:val="2"/></w:num><w:num w:numId="7"><w:abstractNumId w:val="3"/></w:num></w:numbering>`,
  "word/styles.xml": `<w:styles ${NS}><w:style w:type="paragraph" w:styleId="Kopf1"><w:name w:val="heading 1"/></w:style></w:styles>`,
};

/** The new body, and the new texts of other parts. */
function save(body: string, edit: (change: Transform) => unknown) {
  // The body is wrapped anew at each call and all other parts come from `parts`; one that isn't
  // there is undefined.
  const textOf = (name: string) =>
    name === "word/document.xml" ? `<w:document ${NS}><w:body>${body}</w:body></w:document>` : parts[name];
  const file = readWordFile(textOf);
  if (!file) throw new Error("The file can't be read.");
  const change = new Transform(paperSchema.nodeFromJSON({ type: "doc", content: shownBlocks(file) }));
  edit(change);
  const saved = saveInWord(textOf, change.doc.toJSON() as EditorNode);
  // A refused save gives its reason in the place of the body, which the last test reads.
  if (!saved.ok) return { body: saved.reason, others: [] };
  const { "word/document.xml": xml, ...others } = Object.fromEntries(saved.changed);
  // If the document itself isn't among the changed parts, the old body is returned, so a case
  // where nothing changes can be compared in the same way.
  return { body: /<w:body>([\s\S]*)<\/w:body>/.exec(xml ?? "")?.[1] ?? body, others: Object.values(others) };
}

const text = (words: string) => paperSchema.text(words);
/** Where some words stand, or where they end. */
function at({ doc }: Transform, words: string, end = false): number {
  // The first paragraph with the words wins. They must stand within one paragraph but may run
  // across several marks. Words that are nowhere give -1, and the step or `resolve` that gets this
  // throws, so a misspelt case can't pass unseen.
  let found = -1;
  doc.descendants((node, position) => {
    // One is added for the paragraph's own opening: in a paragraph at 0 with "The Buyer pays.",
    // "Buyer" stands at 5 and ends at 10.
    const place = node.isTextblock ? node.textContent.indexOf(words) : -1;
    if (place !== -1 && found === -1) found = position + 1 + place + (end ? words.length : 0);
  });
  return found;
}
/**
 * Puts words in with the marks that hold at that place, as typing there would.
 */
const type = (after: string, words: string) => (change: Transform) =>
  change.insert(at(change, after, true), text(words).mark(change.doc.resolve(at(change, after, true)).marks()));
/**
 * The paragraph that holds the words and the position right before it; `position + block.nodeSize`
 * is then the place behind it.
 */
const blockOf = (change: Transform, words: string): [Node, number] => {
  const place = change.doc.resolve(at(change, words));
  return [place.parent, place.before()];
};

/**
 * Without a look there is no `w:rPr` at all, since an empty one would already be a difference in
 * the bytes.
 */
const run = (words: string, look = "") =>
  `<w:r w:rsidR="0A">${look && `<w:rPr>${look}</w:rPr>`}<w:t xml:space="preserve">${words}</w:t></w:r>`;
const p = (content: string, properties = "") => `<w:p>${properties && `<w:pPr>${properties}</w:pPr>`}${content}</w:p>`;
const mark = (kind: string) => `<w:r><w:fldChar w:fldCharType="${kind}"/></w:r>`;
/**
 * A field is spread over runs: begin, its code, a separator, the result that is shown, and end.
 */
const field = (code: string, result: string) =>
  `${mark("begin")}<w:r><w:instrText> ${code} </w:instrText></w:r>${mark("separate")}${result}${mark("end")}`;
/**
 * Start and end belong together by their id, so a paragraph that is split or deleted may part them
 * but not lose one.
 */
const bookmark = (content: string) => `<w:bookmarkStart w:id="1" w:name="a"/>${content}<w:bookmarkEnd w:id="1"/>`;
/**
 * An item "(a)" of list 7 with a tab stop of its own. The numbering is put in front of the tabs,
 * as the schema's order wants it.
 */
const ITEM = '<w:tabs><w:tab w:val="left" w:pos="99"/></w:tabs>'.replace(
  "<w:tabs>",
  '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="7"/></w:numPr><w:tabs>',
);
/**
 * The width has no meaning beyond making the section recognisable in the output.
 */
const section = '<w:sectPr><w:pgSz w:w="1"/></w:sectPr>';
const COLUMNS_END = '<w:sectPr><w:type w:val="continuous"/><w:cols w:num="2"/></w:sectPr>';
/**
 * Each case stands between a paragraph with an id of its own and an element that the editor
 * doesn't know, and a plain paragraph behind. All of these must come back unchanged.
 */
const around = (content: string) =>
  `<w:p w14:paraId="1">${run("Before")}</w:p><w:unknown/>${content}${p(run("Behind"))}`;

// Each case has a name, the body before, the edit and the body expected after; `around` is put
// about both bodies by the test itself.
test.each<[string, string, (change: Transform) => unknown, string]>([
  [
    "typed words go on with their run",
    p(run("The Buyer pays.", "<w:smallCaps/>")),
    type("Buyer", " always"),
    p(run("The Buyer always pays.", "<w:smallCaps/>")),
  ],
  [
    "words behind a field or link stand outside of it, and look like the text",
    p(
      `${run("See ")}${field("REF x", run("4.2"))}<w:hyperlink r:id="r1">${run("here", '<w:rStyle w:val="Hyperlink"/>')}</w:hyperlink>`,
    ),
    (change) => {
      // The second place is looked up after the first insertion, since everything behind "4.2" has
      // moved by seven characters.
      type("4.2", " and 5 ")(change);
      change.insert(at(change, "here", true), text("!"));
    },
    p(
      `${run("See ")}${field("REF x", run("4.2"))}<w:r><w:t xml:space="preserve"> and 5 </w:t></w:r><w:hyperlink r:id="r1">${run("here", '<w:rStyle w:val="Hyperlink"/>')}</w:hyperlink><w:r><w:t xml:space="preserve">!</w:t></w:r>`,
    ),
  ],
  [
    "a date that was corrected is no field any more, or Word would put the old one back",
    p(`${run("On ")}${field("DATE", run("May 1"))}`),
    (change) => change.replaceWith(at(change, "1"), at(change, "1", true), text("2")),
    p(`${run("On ")}${run("May 2")}`),
  ],
  [
    "a form's answer stays in its field",
    p(field("FORMTEXT", run("name"))),
    type("na", "-"),
    p(field("FORMTEXT", run("na-me"))),
  ],
  [
    "a parted paragraph has its bookmark once, and its section ends behind both",
    p(bookmark(run("One two")), `<w:keepNext/>${section}`),
    (change) => change.split(at(change, "two")),
    `${p(`<w:bookmarkStart w:id="1" w:name="a"/>${run("One ")}`, "<w:keepNext/>")}${p(`${run("two")}<w:bookmarkEnd w:id="1"/>`, `<w:keepNext/>${section}`)}`,
  ],
  [
    "columns end once, also where somebody writes on behind them",
    p(run("One"), COLUMNS_END) + p(run("Two"), COLUMNS_END),
    (change) => {
      // The new paragraph gets no attributes from its neighbour, so it says nothing of a section.
      // What is checked is that the end of the columns stays with "One" and isn't written again.
      const [block, position] = blockOf(change, "One");
      change.insert(position + block.nodeSize, paperSchema.node("paragraph", null, text("new")));
    },
    `${p(run("One"), COLUMNS_END)}<w:p><w:r><w:t xml:space="preserve">new</w:t></w:r></w:p>${p(run("Two"), COLUMNS_END)}`,
  ],
  [
    "one emoji in the place of another stays whole, though half of it is the same",
    p(`${run("Yes ")}${run("🗑", '<w:rFonts w:eastAsia="Emoji"/>')}`),
    (change) => change.replaceWith(at(change, "🗑"), at(change, "🗑", true), text("🧑")),
    p(run("Yes 🧑")),
  ],
  [
    "both parts of a blacked-out paragraph stay black",
    p(run("Fees")) + p(run("Settled for $410,000"), '<w:shd w:val="solid" w:color="000000"/>'),
    (change) => change.split(at(change, " for")),
    p(run("Fees")) +
      `<w:p><w:pPr><w:shd w:val="solid" w:color="000000"/></w:pPr>${run("Settled")}</w:p>` +
      p(run(" for $410,000"), '<w:shd w:val="solid" w:color="000000"/>'),
  ],
  [
    "a copied name stays hidden under its black marker, also beside one on a black ground",
    p(run("Lee", '<w:highlight w:val="black"/>')) + p(run("Roe", '<w:color w:val="000000"/><w:shd w:fill="000000"/>')),
    (change) => change.insert(at(change, "Roe", true), change.doc.nodeAt(at(change, "Lee")) as Node),
    p(run("Lee", '<w:highlight w:val="black"/>')) +
      p(
        `${run("Roe", '<w:color w:val="000000"/><w:shd w:fill="000000"/>')}<w:r><w:rPr><w:highlight w:val="black"/></w:rPr><w:t xml:space="preserve">Lee</w:t></w:r>`,
      ),
  ],
  [
    "both parts of a line to be filled in keep its tab stops",
    p(run("A line")) + p(run("By: Date of the signature:"), '<w:tabs><w:tab w:val="right" w:pos="9"/></w:tabs>'),
    (change) => change.split(at(change, "Date")),
    p(run("A line")) +
      p(run("By: "), '<w:tabs><w:tab w:val="right" w:pos="9"/></w:tabs>') +
      p(run("Date of the signature:"), '<w:tabs><w:tab w:val="right" w:pos="9"/></w:tabs>'),
  ],
  [
    "new words in the place of a link stand outside of it",
    p(`${run("See ")}<w:hyperlink r:id="r1">${run("the terms")}</w:hyperlink>${run(" there.")}`),
    (change) => change.replaceWith(at(change, "See"), at(change, " there", true), text("All of it ends")),
    p(run("All of it ends.")),
  ],
  [
    "joined paragraphs keep their runs",
    p(run("One ", "<w:b/>"), "<w:keepNext/>") + p(run("two", "<w:i/>")),
    (change) => change.join(blockOf(change, "two")[1]),
    p(run("One ", "<w:b/>") + run("two", "<w:i/>"), "<w:keepNext/>"),
  ],
  [
    "a new item of a list is counted by Word",
    p(run("One"), ITEM),
    (change) => {
      // Takes over the attributes of the first item, as a split paragraph does. The numbering
      // reaches the new paragraph this way, and its tab stop is expected to come along.
      const [block, position] = blockOf(change, "One");
      change.insert(position + block.nodeSize, block.type.create(block.attrs, text("Two")));
    },
    p(run("One"), ITEM) + p('<w:r><w:t xml:space="preserve">Two</w:t></w:r>', ITEM),
  ],
  [
    "a paragraph that was moved goes along as it is",
    p(bookmark(run("One")), "<w:keepNext/>") + p(run("Two")) + p(run("Three")),
    (change) => {
      // The paragraph is taken out first, and "Three" is looked up only then, because its place
      // has moved forward by the size of the deleted one.
      const [block, position] = blockOf(change, "One");
      change.delete(position, position + block.nodeSize);
      const [next, place] = blockOf(change, "Three");
      change.insert(place + next.nodeSize, block);
    },
    p(run("Two")) + p(run("Three")) + p(bookmark(run("One")), "<w:keepNext/>"),
  ],
  [
    "one end of a bookmark outlives its paragraph",
    p(`${run("One")}<w:bookmarkStart w:id="1" w:name="a"/>`) + p(`${run("Two")}<w:bookmarkEnd w:id="1"/>`),
    (change) => {
      // The start of the bookmark goes with its paragraph, though its end stands in the next one.
      // The expected body keeps the start between the paragraphs, so that the end still has its
      // partner.
      const [block, position] = blockOf(change, "One");
      change.delete(position, position + block.nodeSize);
    },
    `<w:bookmarkStart w:id="1" w:name="a"/>${p(`${run("Two")}<w:bookmarkEnd w:id="1"/>`)}`,
  ],
  [
    "bold words keep what else their run says",
    p(run("One two", '<w:color w:val="FF0000"/>')),
    (change) => change.addMark(at(change, "two"), at(change, "two", true), paperSchema.mark("bold")),
    p(run("One ", '<w:color w:val="FF0000"/>') + run("two", '<w:b/><w:color w:val="FF0000"/>')),
  ],
  [
    "words behind a line's end look as they do in the editor",
    p(`<w:r><w:rPr><w:b/></w:rPr><w:t>One</w:t><w:br/></w:r>`),
    (change) => change.insert(at(change, "One", true) + 1, text("two")),
    p(
      '<w:r><w:rPr><w:b/></w:rPr><w:t>One</w:t><w:br/></w:r><w:r><w:rPr><w:b w:val="0"/></w:rPr><w:t xml:space="preserve">two</w:t></w:r>',
    ),
  ],
  [
    "a centred line keeps its other properties in their order",
    p(run("One"), '<w:keepNext/><w:outlineLvl w:val="1"/>'),
    (change) => change.setNodeAttribute(blockOf(change, "One")[1], "textAlign", "center"),
    p(run("One"), '<w:keepNext/><w:jc w:val="center"/><w:outlineLvl w:val="1"/>'),
  ],
  [
    "a heading gets the file's own style",
    p(run("One")),
    (change) => change.setNodeMarkup(blockOf(change, "One")[1], paperSchema.nodes.heading, { level: 1 }),
    p(run("One"), '<w:pStyle w:val="Kopf1"/>'),
  ],
  [
    "a page break that was put in stands in a paragraph of its own, and goes again",
    p(run("One")) + p('<w:r><w:br w:type="page"/></w:r>'),
    (change) => {
      // A page break has no words to search for, so its place is the sum of the sizes before it.
      // It is a single position wide, hence the one that is deleted.
      const end = change.doc.children.findIndex((node) => node.type.name === "pageBreak");
      const place = change.doc.children.slice(0, end).reduce((sum, node) => sum + node.nodeSize, 0);
      // "One" stands before the old break, so deleting that break leaves its place as it was. The
      // file ends up with the break's paragraph in front of "One" and none behind.
      change.delete(place, place + 1).insert(blockOf(change, "One")[1], paperSchema.node("pageBreak"));
    },
    p('<w:r><w:br w:type="page"/></w:r>') + p(run("One")),
  ],
])("%s", (_name, before, edit, after) => {
  const saved = save(around(before), edit);
  expect(saved.body).toBe(around(after));
  // None of these edits needs a new style or list, so no part but the document may be touched.
  expect(saved.others).toEqual([]);
});

/**
 * The shading and the `w:keepNext` are there to be copied: they show whether a new cell takes both
 * its own properties and those of its paragraph from the cell above.
 */
const cell = (words: string) => `<w:tc><w:tcPr><w:shd w:fill="AA"/></w:tcPr>${p(run(words), "<w:keepNext/>")}</w:tc>`;
const table = (...rows: string[][]) =>
  `<w:tbl><w:tblPr/><w:tblGrid><w:gridCol w:w="60"/><w:gridCol w:w="40"/></w:tblGrid>${rows.map((cells) => `<w:tr>${cells.map(cell).join("")}</w:tr>`).join("")}</w:tbl>`;

test("a table is changed in its cells, and a new row is set like the one above", () => {
  const before = table(["A", "B"], ["1", "2"]);
  const edit = (change: Transform) => {
    // The words go behind "1", which makes "10 and many more words than before". The row now
    // shares little with its old text and must still be taken for the same one.
    type("1", "0 and many more words than before")(change);
    // Counted from the document at depth 0, the table is 1 and the row 2, so `after(2)` is the
    // place right behind the row.
    const row = change.doc.resolve(at(change, "2")).node(2);
    const end = change.doc.resolve(at(change, "2")).after(2);
    change.insert(
      end,
      row.type.create(
        null,
        row.children.map((each) => each.type.create(null, paperSchema.node("paragraph", null, [text("new")]))),
      ),
    );
  };
  const { body } = save(around(before), edit);
  // The helpers give every run a `w:rsidR`, but the new row's runs have none; the replacement
  // below adds it, so that the rest can be compared whole.
  const own = table(["A", "B"], ["10 and many more words than before", "2"], ["new", "new"]);
  expect(body.replaceAll('<w:r><w:t xml:space="preserve">new', '<w:r w:rsidR="0A"><w:t xml:space="preserve">new')).toBe(
    around(own),
  );
});

test("the text of a new table stands close, however far apart the paragraphs around it are", () => {
  // Centred, with space below and an indented first line: a new table that took its look from this
  // paragraph would show all three in its cells.
  const loose = '<w:jc w:val="center"/><w:spacing w:after="200"/><w:ind w:firstLine="720"/>';
  const { body } = save(
    p(run("Text that is set apart from all the text below it, as letters are."), loose),
    (change) => {
      const line = (words: string) => paperSchema.node("paragraph", null, text(words));
      // The cell holds a plain line and a list, because the two are expected to differ in their
      // indents.
      const list = paperSchema.node("bulletList", null, paperSchema.node("listItem", null, line("Item")));
      const row = paperSchema.node("tableRow", null, paperSchema.node("tableCell", null, [line("Rent"), list]));
      change.insert(change.doc.content.size, paperSchema.node("table", { look: { grid: true } }, row));
    },
  );
  // Cuts the only cell at its paragraph ends: the first piece is the line "Rent", the second the
  // list item.
  const [rent, item] = /<w:tc>(.*)<\/w:tc>/.exec(body)?.[1]?.split("</w:p>") ?? [];
  // The zeros have to be written out, since leaving the properties away would let a style bring
  // its own distances back.
  expect(rent).toMatch(/w:after="0".*w:firstLine="0".*Rent/);
  // The list has an indent of its own.
  expect(item).toMatch(/<w:numPr>.*w:after="0"(?!.*w:ind).*Item/);
});

test("two tables without a line between them stay two", () => {
  // With the paragraph gone the tables would touch, and Word shows tables that touch as a single
  // one.
  const both = table(["A"]) + p(run("Between")) + table(["B"]);
  const { body } = save(around(both), (change) => {
    const [block, position] = blockOf(change, "Between");
    change.delete(position, position + block.nodeSize);
  });
  // An empty paragraph is expected to take the place of the deleted one and keep them apart.
  expect(body).toBe(around(`${table(["A"])}<w:p/>${table(["B"])}`));
});

test("a heading of a level that the file has no style for gets one", () => {
  // The file's styles know level 1 only, so level 2 forces a new style.
  const { body, others } = save(p(run("One")), (change) =>
    change.setNodeMarkup(blockOf(change, "One")[1], paperSchema.nodes.heading, { level: 2 }),
  );
  expect(body).toBe(p(run("One"), '<w:pStyle w:val="Heading2"/>'));
  // Exactly one other part is rewritten, and the style in it has the name by which Word knows its
  // own heading.
  expect(others).toEqual([expect.stringContaining('<w:name w:val="heading 2"/>')]);
});

test("a list that was made in the editor becomes one of Word's", () => {
  const { body, others } = save(p(run("One")) + p(run("Two")), (change) => {
    // Each paragraph is wrapped in an item of its own, and one list then takes the place of the
    // whole content.
    const items = change.doc.children.map((block) => paperSchema.node("listItem", null, [block]));
    change.replaceWith(0, change.doc.content.size, paperSchema.node("orderedList", null, items));
  });
  // The first number after the file's 6 and 7, at the outermost level.
  const number = '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="8"/></w:numPr>';
  expect(body).toBe(p(run("One"), number) + p(run("Two"), number));
  // The start is set expressly, so the new list counts from 1 whatever other lists there are.
  expect(others).toEqual([expect.stringMatching(/%1\.[\s\S]*<w:num w:numId="8">[\s\S]*startOverride w:val="1"/)]);
});

test("numbered clauses of another paper keep their numbers, whose levels each of them tells in part", () => {
  // The list is called "7" in the paper it comes from, just as one in this file is. The two must
  // not be mixed up.
  const clause = (words: string, ...levels: ({ format: string; text: string } | null)[]) =>
    paperSchema.node("paragraph", { look: { of: 0, left: 36, number: { list: "7", form: "3", levels } } }, [
      text(words),
    ]);
  const { body, others } = save(p(run("Ours")) + p(run("Item"), ITEM), (change) =>
    change.insert(change.doc.content.size, [
      clause("Fees", { format: "upperRoman", text: "ARTICLE %1" }),
      clause("Due dates", null, { format: "decimal", text: "%1.%2" }),
    ]),
  );
  // Our own item stays in list 7, and the two clauses share the new list 8 on levels 0 and 1.
  expect(body.match(/<w:numPr>.*?<\/w:numPr>/g)).toEqual(
    [
      [0, 7],
      [0, 8],
      [1, 8],
    ].map(([level, list]) => `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${list}"/></w:numPr>`),
  );
  // Both levels are expected in one definition, the outer one first, with the new list behind it.
  expect(others).toEqual([expect.stringMatching(/"ARTICLE %1"[\s\S]*"%1\.%2"[\s\S]*<w:num w:numId="8">/)]);
});

test("a list inside of another one begins with its own number, in the file's own form", () => {
  // Only the first "7" is replaced, which is the list's number, so this item belongs to the
  // decimal list 6.
  const { others } = save(p(run("One")) + p(run("Two")) + p(run("Item"), ITEM.replace("7", "6")), (change) => {
    const [one, two] = change.doc.children.map((block) => block) as [Node, Node];
    // The inner list begins at 3 and the outer one at its default, so that the two starts can be
    // told apart in the output.
    const inner = paperSchema.node("orderedList", { start: 3 }, paperSchema.node("listItem", null, two));
    const outer = paperSchema.node("orderedList", null, paperSchema.node("listItem", null, [one, inner]));
    // Covers just the first two paragraphs; the item behind them stays and is what gives the new
    // list its form.
    change.replaceWith(0, one.nodeSize + two.nodeSize, outer);
  });
  // The file has told of the outermost level only.
  expect(others[0]).toMatch(/<w:lvl w:ilvl="1"><w:start w:val="1"\/><w:numFmt w:val="decimal"\/>/);
  // Each level gets a start of its own: 1 for the outer, and 3 for the inner although its
  // definition above says 1.
  expect(others[0]?.match(/<w:lvlOverride.*?<\/w:lvlOverride>/g)).toEqual(
    [
      [0, 1],
      [1, 3],
    ].map(([level, start]) => `<w:lvlOverride w:ilvl="${level}"><w:startOverride w:val="${start}"/></w:lvlOverride>`),
  );
});

/**
 * A whole file as a function from a part's name to its text, with just one paragraph in the body.
 */
const fileOf = (words: string, properties?: string) => (name: string) =>
  name === "word/document.xml"
    ? `<w:document ${NS}><w:body>${p(run(words), properties)}</w:body></w:document>`
    : parts[name];

test("what was typed here arrives behind an emoji that somebody has put in in Word", () => {
  // The arguments are the file as it was, the file as edited here and the file as Word has left
  // it. The emoji takes two units in a string, so with the blank the words typed here have to move
  // by three.
  const saved = saveEdits(fileOf("We agree."), fileOf("We agree at last."), fileOf("😀 We agree."));
  expect(saved.ok && saved.changed.get("word/document.xml")).toContain("😀 We agree at last.");
});

test("a line that became a heading here keeps the words that were added to it in Word", () => {
  const heading = '<w:pStyle w:val="Kopf1"/>';
  // One side changes the paragraph's properties and the other its words; the result has to hold
  // both.
  const saved = saveEdits(fileOf("Renewal"), fileOf("Renewal", heading), fileOf("Renewal of the lease"));
  expect(saved.ok && saved.changed.get("word/document.xml")).toContain(p(run("Renewal of the lease"), heading));
});

test("a file that can't say what was written is left as it is", () => {
  // XML 1.0 has no way to hold U+FFFE or U+0001, so a file with them wouldn't read back as what
  // was typed. The save is refused, and `save` shows its reason as the body.
  const { body } = save(p(run("One")), type("One", "\u2028\ufffe\u0001"));
  expect(body).toMatch(/^The new file would not say what you wrote/);
});
