/** Word files as law firms have them, changed in the editor: nothing differs but what was changed, also not on the page. */
import { execFileSync } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import type { Node } from "@tiptap/pm/model";
import { Transform } from "@tiptap/pm/transform";
import { expect, test } from "vitest";
import { makeOfficeProfile } from "../local/services/texts/conversion/office-profile";
import { openWordFile, withTexts } from "../main/legal/word/docx-parts";
import { fromStored } from "../shared/editor/compact";
import { differences } from "../shared/editor/difference";
import { docToPaper, type PaperSpec, paperToDoc } from "../shared/editor/paper";
import { saveInWord } from "../shared/editor/word-save";
import { wordToPaper } from "../shared/editor/word-to-paper";
import { readParagraphs } from "../shared/word/paragraphs";

const OUT = resolve("out/documents/word-drafts");
// Saved files left from an earlier run would otherwise be listed below and become cases of their
// own.
rmSync(OUT, { recursive: true, force: true });
mkdirSync(OUT, { recursive: true });
const PROFILE = await makeOfficeProfile(`${OUT}/profile`);
// This writes the sample papers into OUT and has to run before the directory is listed.
execFileSync("/usr/bin/python3", ["documents/firm-papers.py", OUT]);
const SEED = "local/services/seed/files";
/**
 * The list is made while the module loads, so the files that the last test saves into OUT aren't
 * in it.
 */
const files = [
  ...readdirSync(OUT).map((name) => join(OUT, name)),
  ...readdirSync(SEED, { recursive: true, encoding: "utf8" }).map((name) => join(SEED, name)),
].filter((name) => name.endsWith(".docx"));

const SENTENCE = " This sentence was typed here.";

/** Each takes the block in the middle that it can change, and says how many paragraphs become how many. */
const EDITS: Record<
  string,
  {
    /**
     * `next` is null for the last block of the document.
     */
    fits: (block: Node, next: Node | null) => boolean;
    /**
     * `at` is the position just before the block, so `at + 1` is the start of its content.
     */
    edit: (change: Transform, at: number, block: Node) => unknown;
    /**
     * The first number counts paragraphs of the old file, the second those that take their place.
     * [0, 1] is a pure insertion.
     */
    becomes: [number, number];
  }
> = {
  "a sentence is typed": {
    fits: (block) => block.isTextblock && block.textContent !== "",
    edit(change, at, { content }) {
      // With content of size 10 this is `at + 6`, five positions into the text.
      const place = at + 1 + Math.floor(content.size / 2);
      // The new text takes the marks in force at that place, so a sentence typed within bold words
      // is bold too.
      change.insert(place, change.doc.type.schema.text(SENTENCE, change.doc.resolve(place).marks()));
    },
    becomes: [1, 1],
  },
  "a paragraph is parted": {
    fits: (block) => block.isTextblock && block.textContent.length > 30,
    edit: (change, at, { content }) => change.split(at + 1 + Math.floor(content.size / 2)),
    becomes: [1, 2],
  },
  "two are joined": {
    // Only neighbours of the same type are taken, and both must have text.
    fits: (block, next) =>
      block.isTextblock && block.textContent !== "" && next?.type === block.type && next.textContent !== "",
    // The position behind the first block is the border between the two, which is where `join`
    // expects it.
    edit: (change, at, { nodeSize }) => change.join(at + nodeSize),
    becomes: [2, 1],
  },
  "a list gets an item": {
    fits: (block) => block.attrs.look?.number !== undefined,
    // The new block copies the attributes of the item before it, and with them its place in the
    // list.
    edit: (change, at, block) =>
      change.insert(at + block.nodeSize, block.type.create(block.attrs, change.doc.type.schema.text("One more."))),
    becomes: [0, 1],
  },
};

test.each(files)("%s", (path) => {
  const original = readFileSync(path);
  const read = wordToPaper(original.slice().buffer);
  // A file that can't be opened for editing passes if at least one reason is given, and no edit is
  // tried on it.
  if (!read.ok) return expect(read.reasons).not.toEqual([]);
  for (const [name, { fits, edit, becomes }] of Object.entries(EDITS)) {
    // Each kind of edit starts from the original file; only its second round builds on what its
    // first has saved.
    let [bytes, paper]: [Uint8Array, PaperSpec] = [original, read.paper];
    // In the saved file again: its own changes must not stand in the way.
    for (let round = 0; round < 2; round++) {
      const doc = paperToDoc(paper) as Node;
      const places = doc.children.flatMap((block, index) => (fits(block, doc.maybeChild(index + 1)) ? [index] : []));
      // Of five fitting blocks this takes the third. When none fits, the index finds nothing and
      // the edit is skipped for this file.
      const index = places[Math.floor(places.length / 2)];
      if (index === undefined) break;
      const change = new Transform(doc);
      // The position before a block is the sum of the sizes of those in front of it: after blocks
      // of size 5 and 7 it is 12.
      edit(
        change,
        doc.children.slice(0, index).reduce((sum, { nodeSize }) => sum + nodeSize, 0),
        doc.child(index),
      );
      const saved = saveAgain(bytes, docToPaper(change.doc, paper));
      const [before, after] = [bytes, saved].map(paragraphsOf) as [string[], string[]];
      // Each stretch that differs becomes a pair: paragraphs gone, paragraphs come. Parting a
      // paragraph must give exactly [[1, 2]]; a second pair would mean that something else in the
      // file changed as well.
      const hunks = differences(before, after).map(({ from, to, start, end }) => [to - from, end - start]);
      // The name is compared along with the pairs so that a failure says which edit it was.
      expect([name, hunks]).toEqual([name, [becomes]]);
      const again = wordToPaper(saved.slice().buffer);
      if (!again.ok) throw new Error(again.reasons.join(" "));
      // The second round takes the saved bytes together with the paper read from them, since the
      // two must describe the same file.
      [bytes, paper] = [saved, again.paper];
    }
  }
});

function saveAgain(bytes: Uint8Array, { document }: PaperSpec): Uint8Array {
  const file = openWordFile(bytes);
  const saved = file && document && saveInWord(file.text, fromStored(document));
  if (!saved?.ok) throw new Error(saved?.reason);
  // Only the main text may change. Styles, numbering, notes and headers are separate parts of a
  // Word file and must not be among the changed ones.
  expect([...saved.changed.keys()]).toEqual(["word/document.xml"]);
  return withTexts(bytes, saved.changed) as Uint8Array;
}

/** The XML of each, with what stands before it. */
function paragraphsOf(bytes: Uint8Array): string[] {
  const xml = openWordFile(bytes)?.text("word/document.xml") ?? "";
  let last = 0;
  // Each piece runs from the end of the paragraph before to the end of this one, so a change in
  // the markup between two paragraphs shows too. What follows the last paragraph isn't covered.
  return readParagraphs(xml).map(({ element: { end } }) => {
    const text = xml.slice(last, end);
    last = end;
    return text;
  });
}

test("the pages look as before, with the new sentence in its place", () => {
  const names = ["contract-1", "letter-4", "brief-9"];
  for (const name of names) {
    const bytes = readFileSync(join(OUT, `${name}.docx`));
    const read = wordToPaper(bytes.slice().buffer);
    const doc = read.ok && paperToDoc(read.paper);
    if (!doc) throw new Error("It can't be opened.");
    const last = doc.children.findLast((block) => block.isTextblock && block.textContent !== "") as Node;
    // This is the position behind the last block with text; one less is still inside it, at the
    // end of its content.
    const end = doc.children.slice(0, doc.children.indexOf(last) + 1).reduce((sum, { nodeSize }) => sum + nodeSize, 0);
    const change = new Transform(doc).insert(end - 1, doc.type.schema.text(SENTENCE));
    writeFileSync(join(OUT, `${name}-saved.docx`), saveAgain(bytes, docToPaper(change.doc, read.paper)));
  }
  const papers = names.flatMap((name) => [`${OUT}/${name}.docx`, `${OUT}/${name}-saved.docx`]);
  // Originals and saved files are converted in the same call, with the same profile, so their
  // pages can be compared.
  execFileSync("soffice", [PROFILE, "--headless", "--convert-to", "pdf", "--outdir", OUT, ...papers]);
  /** Page by page, and as the words stand there. */
  const printed = (name: string) =>
    execFileSync("pdftotext", ["-layout", `${OUT}/${name}.pdf`, "-"], { encoding: "utf8" }).replace(/[^\S\f]+/g, " ");
  // Runs of white space are single spaces by now, so the sentence is found even where a line broke
  // within it. Form feeds were kept, so a word that moved to another page makes the texts differ.
  for (const name of names) expect(printed(`${name}-saved`).replace(SENTENCE, "")).toBe(printed(name));
});
