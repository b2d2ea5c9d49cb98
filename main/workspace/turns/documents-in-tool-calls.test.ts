/*
 * Checks which document paths are recognised in single strings, running text, shell inputs and
 * search results, all with plain values and no disk.
 */
import { expect, test } from "vitest";
import {
  corpusPathsInSearchResult,
  corpusPathsInShellInput,
  corpusPathsInText,
  normalizeCorpusPath,
} from "./documents-in-tool-calls";

test.each([
  ["./sources/Ex 1.pdf", "sources/Ex 1.pdf"],
  [".tolvo/text/sources/Ex 1.pdf.txt", "sources/Ex 1.pdf"],
  ["sources/notes.txt", "sources/notes.txt"],
  ["sources/a.pdf:,", "sources/a.pdf"],
  ["sources/*.pdf", undefined],
  ["sources/", undefined],
  ["Client Files/a.pdf", undefined],
])("%j names %j", (text, path) => expect(normalizeCorpusPath(text)).toBe(path));

// Quoted names come first in the result and repeats are dropped; the apostrophe at the end has no
// partner, so it opens no quotation.
test("a text names each document once, quoted names with their blanks", () => {
  expect(
    corpusPathsInText(`see 'sources/Ex 1.pdf', sources/a.pdf, and "sources/Ex 1.pdf" (sources/b.pdf); don't`),
  ).toEqual(["sources/Ex 1.pdf", "sources/a.pdf", "sources/b.pdf"]);
});

test("a program names documents in its command, its arguments and what is typed into it", () => {
  // The number among the arguments is skipped, and the quoted argument is taken whole, with its
  // blank.
  const input = {
    command: "python3 .tolvo/skills/memo/build.py 'sources/Ex 1.pdf'",
    args: ["--in", '"sources/Two words.pdf"', 3],
    input: "open('sources/c.csv')",
  };
  expect(corpusPathsInShellInput(input)).toEqual(["sources/Ex 1.pdf", "sources/Two words.pdf", "sources/c.csv"]);
  expect(corpusPathsInShellInput(null)).toEqual([]);
  expect(corpusPathsInSearchResult({ matches: [{ file: "sources/a.pdf" }, { file: "notes.md" }, null] })).toEqual([
    "sources/a.pdf",
  ]);
});
