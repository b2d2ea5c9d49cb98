import type { Node } from "@tiptap/pm/model";
import { expect, test } from "vitest";
import { paperToDoc } from "./paper";
import { suggestChanges } from "./suggest-changes";
import type { SpecSection } from "./to-sections";

const docOf = (...sections: Partial<SpecSection>[]) =>
  paperToDoc({ sections: sections.map((section) => ({ heading: "", content: [], ...section })) }) as Node;

/** Each proposal with its words, and how the block is set where that is proposed. */
function proposalsOf(doc: Node): string[] {
  const found: string[] = [];
  doc.descendants((node) => {
    const { suggestion, textAlign, level, section } = node.attrs;
    const setting = [textAlign, level, section?.tight && "tight"].filter(Boolean).join(" ");
    if (suggestion) {
      found.push(`${suggestion} ${node.type.name} ${setting} ${node.textContent}`.replace("  ", " "));
      return false;
    }
    for (const { type } of node.marks)
      if (type.name.startsWith("sugg")) found.push(`${type.name.slice(10)} ${node.text}`);
    return true;
  });
  return found;
}

const facts = { heading: "Facts", content: ["One two three.", "Four."], numbered: ["First", "Second"] };
const table = {
  heading: "Sums",
  table: {
    headers: ["A", "B"],
    rows: [
      ["May 1", "two sums of 5"],
      ["May 3", "four sums of 5"],
    ],
  },
};

test.each<[string, Partial<SpecSection>[], Partial<SpecSection>[], string[]]>([
  [
    "a section in front changes nothing in the others",
    [facts, table],
    [{ content: ["New."] }, facts, table],
    ["insert paragraph New."],
  ],
  [
    "an alignment",
    [facts],
    [{ ...facts, content: ["::center:: One two three.", "Four."] }],
    ["delete paragraph One two three.", "insert paragraph center One two three."],
  ],
  ["a heading's level", [facts], [{ ...facts, headingLevel: 3 }], ["delete heading 2 Facts", "insert heading 3 Facts"]],
  [
    "a section's own settings",
    [facts],
    [{ ...facts, tight: true }],
    ["delete heading 2 Facts", "insert heading 2 tight Facts"],
  ],
  ["an item of a list", [facts], [{ ...facts, numbered: ["First", "Next", "Second"] }], ["insert listItem Next"]],
  [
    "a cell of a table",
    [table],
    [
      {
        ...table,
        table: {
          headers: ["A", "B"],
          rows: [
            ["May 1", "two sums of 5"],
            ["May 3", "four sums of 6"],
          ],
        },
      },
    ],
    ["Delete 5", "Insert 6"],
  ],
])("%s", (_name, before, after, proposals) => {
  const doc = docOf(...before);
  const request = { current: doc, before: doc, after: docOf(...after), suggestionId: "v2" };
  expect(proposalsOf(suggestChanges(request).doc)).toEqual(proposals);
});

test("a second look of the assistant leaves its undecided proposals, and takes back only its own", () => {
  const first = docOf({ content: ["One two three.", "The end of a paper."] });
  const second = docOf({ content: ["One 2 three.", "Added.", "The end of a paper."] });
  const proposed = suggestChanges({ current: first, before: first, after: second, suggestionId: "v2" }).doc;
  const third = docOf({ content: ["One 2 three.", "The end of this paper."] });
  const { doc } = suggestChanges({ current: proposed, before: second, after: third, suggestionId: "v3" });
  expect(proposalsOf(doc)).toEqual(["Delete two", "Insert 2", "Delete a", "Insert this"]);
});

test("what people have written into a removed passage is no part of its removal", () => {
  const before = docOf({ content: ["One two three four five.", "Six seven."] });
  const current = docOf({ content: ["One two three MINE four five.", "Six OWN seven."] });
  const after = docOf({ content: ["One five.", "Another text."] });
  const { doc } = suggestChanges({ current, before, after, suggestionId: "v2" });
  expect(proposalsOf(doc)).toEqual([
    "Delete two three ",
    "Delete four ",
    "delete paragraph Six OWN seven.",
    "insert paragraph Another text.",
  ]);
});

test("two new paragraphs in a long paper leave the others alone", () => {
  const texts = Array.from({ length: 2100 }, (_, at) => `The fact numbered ${at} of the many facts.`);
  const before = docOf({ content: texts });
  const after = docOf({ content: [...texts.slice(0, 1), "New.", ...texts.slice(1, -1), "Newer.", ...texts.slice(-1)] });
  expect(proposalsOf(suggestChanges({ current: before, before, after, suggestionId: "v2" }).doc)).toEqual([
    "insert paragraph New.",
    "insert paragraph Newer.",
  ]);
});
