/*
 * Checks how a Markdown reply turns into Word paragraphs, first as data and then through a real
 * file that is written and read back. A second case covers text that is too deeply nested to
 * parse.
 */
import { expect, test } from "vitest";
import { ACCEPTED, readLines } from "../../../shared/word/paragraphs";
import { markdownParagraphs } from "./markdownPaper";
import { readWordParts, writeWord } from "./wordFile";

test("a reply reads on paper as on the screen", () => {
  const reply = [
    "## Held\n\nSee *Poe v. Doe*, 1 F.3d 2 [verified: courtlistener], and [the rule](https://law.test) <b><br>[sources/a.pdf p. 1]",
    "3. First\n\n   More\n   - [x] done\n\n> Quoted\n\n| a | **b** |\n|---|---|\n| 1 | 2 |",
    "```text\n*a*\n  b\n```\n\n```next-steps\nDraft it\n```",
  ].join("\n\n");
  // `toMatchObject` lets paragraphs carry properties that aren't listed, such as an `indent` of 0,
  // but the number of paragraphs and runs must agree. So the `next-steps` block must leave nothing
  // behind, and the verification mark must be gone from the citation.
  expect(markdownParagraphs(reply)).toMatchObject([
    { text: [{ text: "Held" }], style: "heading" },
    {
      text: [
        { text: "See " },
        { text: "Poe v. Doe", isItalic: true },
        { text: ", 1 F.3d 2, and " },
        { text: "the rule" },
        { text: " (https://law.test)" },
        { text: " " },
        { text: "<b>" },
        { text: "\n" },
        { text: "[a.pdf p. 1]" },
      ],
    },
    { text: [{ text: "First" }], mark: "3.", indent: 1 },
    { text: [{ text: "More" }], indent: 1 },
    { text: [{ text: "done" }], mark: "☑", indent: 2 },
    { text: [{ text: "Quoted" }], indent: 1 },
    {
      rows: [
        [[{ text: "a", isBold: true }], [{ text: "b", isBold: true }]],
        [[{ text: "1" }], [{ text: "2" }]],
      ],
    },
    { text: [{ text: "*a*\n  b", isCode: true }] },
  ]);
  // The list number is a run of its own that ends in a tab, hence "3.\tFirst" when the file is
  // read back.
  const [body] = readWordParts(writeWord(markdownParagraphs(reply))) ?? [];
  expect(readLines(body?.xml ?? "", ACCEPTED)).toContain("3.\tFirst");
});

test("a text that no one can read stays as it is written", () => {
  const text = `${">".repeat(20_000)} a`;
  // `toEqual` is strict here: one paragraph with the whole text as a plain string, without style
  // or indent.
  expect(markdownParagraphs(text)).toEqual([{ text }]);
});
