/**
 * Clauses of several papers are pasted, moved and cut by chance, and the paper is saved again and again: in Word they have
 * the numbers that the editor showed. A longer run:
 * `RUNS=5000 FIRST_SEED=1 npx vitest run --project unit renderer/editor/page/random-pastes`
 */
import { Fragment, type Node } from "@tiptap/pm/model";
import { canSplit, Transform } from "@tiptap/pm/transform";
import { expect, test } from "vitest";
import { paperSchema } from "../../../shared/editor/schema";
import type { EditorNode } from "../../../shared/editor/to-sections";
import { type PartText, readWordFile, shownBlocks } from "../../../shared/editor/word-file";
import { countNumbers } from "../../../shared/editor/word-numbering";
import { saveInWord } from "../../../shared/editor/word-save";
import { type Random, randomFrom } from "../sync/random-edits.fixture";
import { withAllLevels, withOwnNames } from "./pasted-numbers";
import { numbersIn } from "./word-numbers";

const RUNS = Number(process.env.RUNS ?? 40);
const FIRST_SEED = Number(process.env.FIRST_SEED ?? 1);

/**
 * `more` is raw XML that goes in front of the level's other elements, such as a start value or a
 * restart rule.
 */
type Level = [format: string, text: string, more?: string];
/** Every file names its lists 1, 2, 3 and their forms 0, 1, 2. `clauses`: list and level of each. */
function paper(forms: Level[][], clauses: [list: number, level: number][], lists = ""): Map<string, string> {
  // The place in `forms` becomes the form's id, and the place in `levels` the depth, so the order
  // of both arrays matters.
  const abstract = forms.map((levels, form) => {
    const all = levels.map(
      ([format, text, more = ""], at) =>
        `<w:lvl w:ilvl="${at}">${more}<w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`,
    );
    return `<w:abstractNum w:abstractNumId="${form}">${all.join("")}</w:abstractNum>`;
  });
  // List n takes form n - 1: list 1 has form 0. Further lists on the same forms come in through
  // `lists`.
  const own = forms.map((_, form) => `<w:num w:numId="${form + 1}"><w:abstractNumId w:val="${form}"/></w:num>`);
  const text = "The parties have agreed upon all of this at length, and sign it in two counterparts.";
  // List 0 stands for a plain paragraph without a number. The index in front of the text tells the
  // clauses of one paper apart, so a clause in the wrong place fails the comparison.
  const body = clauses.map(([list, level], at) => {
    const number = `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${list}"/></w:numPr>`;
    return `<w:p><w:pPr>${list > 0 ? number : ""}</w:pPr><w:r><w:t>${at} ${text}</w:t></w:r></w:p>`;
  });
  return new Map([
    ["word/document.xml", `<w:document><w:body>${body.join("")}<w:sectPr/></w:body></w:document>`],
    ["word/styles.xml", "<w:styles></w:styles>"],
    ["word/numbering.xml", `<w:numbering>${abstract.join("")}${own.join("")}${lists}</w:numbering>`],
  ]);
}

const DECIMAL: Level[] = [
  ["decimal", "%1."],
  ["decimal", "%1.%2"],
];
const ARTICLES: Level[] = [
  ["upperRoman", "ARTICLE %1"],
  ["decimal", "Section %1.%2"],
  ["lowerLetter", "(%3)"],
];
/**
 * The first level starts at 3, so its clauses run 3), 4), 5). The third begins again only after a
 * clause of the first level, not after one of the second.
 */
const LETTERS: Level[] = [
  ["decimal", "%1)", '<w:start w:val="3"/>'],
  ["lowerLetter", "%2."],
  ["lowerRoman", "(%3)", '<w:lvlRestart w:val="1"/>'],
];
/** Begins the articles anew. */
const SECOND_LIST = `<w:num w:numId="2"><w:abstractNumId w:val="0"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride></w:num>`;
// biome-ignore format: a clause each
const OTHERS = [
  paper([ARTICLES], [[1, 0], [1, 1], [1, 2], [1, 2], [1, 1], [1, 0], [1, 1], [2, 0], [2, 1]], SECOND_LIST),
  paper([LETTERS, [["bullet", "o"]]], [[1, 0], [1, 1], [1, 0], [1, 2], [2, 0], [1, 0]]),
  paper([DECIMAL, [...DECIMAL, ["decimal", "%1.%2.%3"]]], [[2, 0], [2, 1], [2, 2], [1, 0], [1, 1], [2, 0]]),
];

// biome-ignore format: a clause each
const OURS = paper([DECIMAL], [[0, 0], [1, 0], [1, 1], [0, 0], [1, 0], [0, 0]]);

const shownIn = (textOf: PartText): Node => {
  const file = readWordFile(textOf);
  return paperSchema.nodeFromJSON({ type: "doc", content: file && shownBlocks(file) });
};

/**
 * The position right before a top-level block: a paragraph of ten letters has size 12, so block 1
 * stands at 12. An index equal to the number of blocks gives the end of the paper.
 */
const placeOf = (doc: Node, index: number) =>
  doc.children.slice(0, index).reduce((sum, { nodeSize }) => sum + nodeSize, 0);

function edit(change: Transform, random: Random): void {
  const { doc } = change;
  // These draws are made for every edit, needed or not. Another draw, or another order, would give
  // each seed a different case.
  const index = random.below(doc.childCount);
  const [top, gap] = [placeOf(doc, index), placeOf(doc, random.below(doc.childCount + 1))];
  const paste = () => {
    const file = random.pick(OTHERS);
    const other = shownIn((name) => file.get(name));
    // At least one clause and at most all up to the end: from index 6 of nine, one to three.
    const from = random.below(other.childCount);
    const cut = Fragment.from(other.children.slice(from, from + 1 + random.below(other.childCount - from)));
    // Both papers call their lists 1, 2, 3, so the cut is given names that don't clash with the
    // paper's. Its levels are filled in from the whole other paper, as the cut may lack the
    // clauses that show them.
    change.insert(gap, withOwnNames(withAllLevels(cut, numbersIn(other)), numbersIn(doc)));
  };
  // A change whose condition fails does nothing. Deleting needs more than four blocks, so the
  // paper is never emptied and there is always a block to draw.
  random.pick([
    paste,
    paste,
    () => doc.childCount > 4 && change.delete(top, top + doc.child(index).nodeSize),
    () => change.insert(gap, doc.child(index)),
    () => doc.child(index).content.size > 9 && canSplit(doc, top + 9) && change.split(top + 9),
    () => change.insert(top + 1, paperSchema.text("New words. ")),
  ])();
}

function makeList(change: Transform, random: Random): void {
  const items = [1, 2].map(() => {
    const word = paperSchema.text(random.below(1e12).toString(36));
    return paperSchema.node("listItem", null, paperSchema.node("paragraph", null, word));
  });
  const list = paperSchema.node("orderedList", { start: 1 + random.below(3) }, items);
  change.insert(placeOf(change.doc, random.below(change.doc.childCount + 1)), list);
}

/** `before`: what the paper told of its lists before paragraphs were deleted. */
function labelsIn(doc: Node, before: Node): string[] {
  // The counter is asked block by block in the order of the paper, since a clause's number depends
  // on those before it.
  const count = countNumbers([...numbersIn(doc), ...numbersIn(before)]);
  return doc.children.flatMap((block) => {
    if (block.type.name === "orderedList") {
      // A list that starts at 2 gives "2. …" and "3. …", one entry for each item, in the same form
      // as a numbered paragraph, so that either can be compared with the other.
      return block.children.map((item, at) => `${block.attrs.start + at}. ${item.textContent}`);
    }
    const number = block.attrs.look?.number;
    return `${(number && count(number)?.label) ?? ""} ${block.textContent}`;
  });
}

test("clauses of other papers have the same numbers in Word as in the editor", () => {
  for (let seed = FIRST_SEED; seed < FIRST_SEED + RUNS; seed++) {
    const random = randomFrom(seed);
    // A copy, because each save writes its parts into it and all seeds begin with the same paper.
    const parts = new Map(OURS);
    const textOf = (name: string) => parts.get(name);
    let doc = shownIn(textOf);
    for (let save = 1; save <= 4; save++) {
      const change = new Transform(doc);
      // One to four edits, as the draw of 0 still makes one.
      for (let edits = random.below(4); edits >= 0; edits--) edit(change, random);
      if (random.chance(0.3)) makeList(change, random);
      const saved = saveInWord(textOf, change.doc.toJSON() as EditorNode);
      const name = `seed ${seed}, save ${save}`;
      expect(saved, name).toMatchObject({ ok: true });
      if (saved.ok) for (const [part, xml] of saved.changed) parts.set(part, xml);
      const shown = shownIn(textOf);
      expect(labelsIn(shown, shown), name).toEqual(labelsIn(change.doc, doc));
      // The next round edits what was read back from the file, so later saves work on lists that
      // earlier ones have written.
      doc = shown;
    }
  }
});
