/*
 * Replaces a marked place in small Word files and reads the result back, both as paragraphs and as
 * raw XML. `find` plays the caller's search, and `paper` puts the runs under test into the second
 * paragraph, so the search has to pass the first. Built papers also carry a hash of their
 * document, which must follow the replacement.
 */
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { asRepaired, isChangedInWord } from "./built-paper";
import { openWordFile, withTexts } from "./docx-parts";
import { docxParagraphs } from "./docx-text";
import { replaceInWordFile } from "./replace-words";
import { documentXml, makeDocx } from "./testing";

const run = (text: string, look = "") => `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`;
const paper = (...runs: string[]) =>
  makeDocx({ "word/document.xml": documentXml(`<w:p>${run("First.")}</w:p><w:p>${runs.join("")}</w:p>`) });
const CASE = [{ text: "Roe v. Doe", italic: true }, { text: ", 1 So. 2d 3" }];
/**
 * The end is exclusive: in "So held in [cite]" the range is 11 to 17.
 */
const find = (text: string) => {
  const start = text.indexOf("[cite");
  return start < 0 ? undefined : { start, end: text.indexOf("]", start) + 1, news: CASE };
};

test.each([
  ["in one run", [run("So held in [cite] &amp; since.", "<w:b/>")]],
  [
    "over several runs",
    [run("So held in [ci", "<w:b/>"), run("te", '<w:highlight w:val="yellow"/>'), run("] &amp; since.")],
  ],
])("words that stand %s are replaced, and all others stay", (_, runs) => {
  // In both cases the old words begin in the bold run, so the new ones are bold too, whichever
  // runs they reach into.
  const news = replaceInWordFile(paper(...runs), find);
  expect(docxParagraphs(news ?? Buffer.from(""))).toEqual(["First.", "So held in Roe v. Doe, 1 So. 2d 3 & since."]);
  const xml = openWordFile(news ?? Buffer.from(""))?.text("word/document.xml") ?? "";
  expect(xml).toContain('<w:rPr><w:b/><w:i/></w:rPr><w:t xml:space="preserve">Roe v. Doe</w:t>');
});

test("a built paper doesn't pass for one that somebody has set in Word", () => {
  const document = documentXml(`<w:p>${run("So held in [cite].")}</w:p>`);
  const payload = { v: 1, body: createHash("sha256").update(document).digest("hex") };
  const built = makeDocx({
    "word/document.xml": document,
    "customXml/tolvoStructure.xml": `<tolvoStructure>${Buffer.from(JSON.stringify(payload)).toString("base64")}</tolvoStructure>`,
  });
  const filled = replaceInWordFile(built, find) ?? built;
  expect(docxParagraphs(filled)).toEqual(["So held in Roe v. Doe, 1 So. 2d 3."]);
  expect(isChangedInWord(filled)).toBe(false);
  // `withTexts` changes the document but not the stored hash, so the paper counts as changed until
  // `asRepaired` has dealt with it.
  const plain = withTexts(built, new Map([["word/document.xml", document.replace("[cite]", "them")]])) ?? built;
  expect([plain, asRepaired(built, plain)].map(isChangedInWord)).toEqual([true, false]);
});

test("a file without these words is left alone", () => {
  expect(replaceInWordFile(paper(run("Settled.")), find)).toBeUndefined();
});
