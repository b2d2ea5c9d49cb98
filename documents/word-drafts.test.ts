/** Word files from outside, through the editor and back into a Word file: every word is still there. */
import { execFileSync, spawnSync } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { strToU8, zipSync } from "fflate";
import { expect, test } from "vitest";
import { docxParagraphs } from "../main/legal/word/docx-text";
import { docToPaper, type PaperSpec, paperToDoc } from "../shared/editor/paper";
import { wordToPaper } from "../shared/editor/word-to-paper";

const OUT = resolve("out/documents/word-drafts");
mkdirSync(OUT, { recursive: true });
const SEED = "local/services/seed/files";
const files = readdirSync(SEED, { recursive: true, encoding: "utf8" }).filter((name) => name.endsWith(".docx"));

test.each(files)("%s", (name) => {
  const bytes = readFileSync(join(SEED, name));
  const read = wordToPaper(new Uint8Array(bytes).buffer);
  if (!read.ok) return expect(read.reasons).not.toEqual([]);
  buildAgain(read.paper, join(SEED, name));
  expect(lettersOf(readFileSync(`${OUT}/built.docx`))).toBe(lettersOf(bytes));
});

function buildAgain(paper: PaperSpec, earlier: string): void {
  const doc = paperToDoc(paper);
  const built = spawnSync(
    "/usr/bin/python3",
    ["-I", "local/services/texts/build-paper.py", "resources/skills/docx", OUT, `${OUT}/built.docx`, earlier],
    { input: JSON.stringify(doc && docToPaper(doc, paper)), encoding: "utf8" },
  );
  expect(built.stderr).toBe("");
}

const MAIN = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
const PACKAGE = "http://schemas.openxmlformats.org/package/2006";
const OFFICE = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
const WORD = "application/vnd.openxmlformats-officedocument.wordprocessingml";

const level = (at: number, format: string, text: string) =>
  `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`;
const form = (id: number, ...levels: string[]) =>
  `<w:abstractNum w:abstractNumId="${id}"><w:multiLevelType w:val="multilevel"/>${levels.join("")}</w:abstractNum>`;
const list = (id: number, formId: number, more = "") =>
  `<w:num w:numId="${id}"><w:abstractNumId w:val="${formId}"/>${more}</w:num>`;
const numbers = [
  form(1, level(0, "upperRoman", "%1."), level(1, "decimal", "%1.%2"), level(2, "lowerLetter", "(%3)")),
  form(2, level(0, "decimal", "%1."), level(1, "lowerRoman", "(%2)")),
  form(3, level(0, "upperLetter", "%1)")),
  list(1, 1),
  list(2, 2),
  list(3, 2, '<w:lvlOverride w:ilvl="0"><w:startOverride w:val="4"/></w:lvlOverride>'),
  list(4, 3),
];
/** List, level and words of each paragraph; the first list counts headings. */
const PARAGRAPHS: [number, number, string][] = [
  [1, 0, "Parties"],
  [1, 1, "The landlord"],
  [2, 0, "Rent"],
  [2, 1, "monthly"],
  [2, 1, "in advance"],
  [2, 0, "Notice"],
  [0, 0, "A line between them"],
  [2, 0, "Repairs"],
  [1, 0, "Remedies"],
  [1, 1, "Damages"],
  [1, 2, "direct ones"],
  [1, 2, "others"],
  [3, 0, "Begins at four"],
  [4, 0, "Exhibit"],
  [4, 0, "Another"],
];

test("the numbers that Word draws are printed as before", () => {
  const paragraphs = PARAGRAPHS.map(([id, at, text]) => {
    const heading = id === 1 && at < 2 ? `<w:pStyle w:val="Heading${at + 1}"/>` : "";
    const place = id > 0 ? `<w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="${id}"/></w:numPr>` : "";
    return `<w:p><w:pPr>${heading}${place}</w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;
  });
  const relations = (...parts: [type: string, target: string][]) => {
    const links = parts.map(
      ([type, target], at) => `<Relationship Id="r${at}" Type="${OFFICE}/${type}" Target="${target}"/>`,
    );
    return `<Relationships xmlns="${PACKAGE}/relationships">${links.join("")}</Relationships>`;
  };
  const styles = [1, 2].map(
    (at) => `<w:style w:type="paragraph" w:styleId="Heading${at}"><w:name w:val="heading ${at}"/></w:style>`,
  );
  const files = {
    "[Content_Types].xml": `<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/word/document.xml" ContentType="${WORD}.document.main+xml"/><Override PartName="/word/numbering.xml" ContentType="${WORD}.numbering+xml"/><Override PartName="/word/styles.xml" ContentType="${WORD}.styles+xml"/></Types>`,
    "_rels/.rels": relations(["officeDocument", "word/document.xml"]),
    "word/_rels/document.xml.rels": relations(["numbering", "numbering.xml"], ["styles", "styles.xml"]),
    "word/styles.xml": `<w:styles ${MAIN}>${styles.join("")}</w:styles>`,
    "word/numbering.xml": `<w:numbering ${MAIN}>${numbers.join("")}</w:numbering>`,
    "word/document.xml": `<w:document ${MAIN}><w:body>${paragraphs.join("")}</w:body></w:document>`,
  };
  const bytes = zipSync(Object.fromEntries(Object.entries(files).map(([name, xml]) => [name, strToU8(xml)])));
  writeFileSync(`${OUT}/numbered.docx`, bytes);
  const read = wordToPaper(bytes.slice().buffer);
  if (!read.ok) throw new Error(read.reasons.join(" "));
  buildAgain(read.paper, `${OUT}/numbered.docx`);
  expect(printed("built")).toEqual(printed("numbered"));
});

/** The lines that an office program prints, without the page's own number. */
function printed(name: string): string[] {
  const profile = `-env:UserInstallation=${pathToFileURL(`${OUT}/profile`)}`;
  execFileSync("soffice", [profile, "--headless", "--convert-to", "pdf", "--outdir", OUT, `${OUT}/${name}.docx`]);
  const text = execFileSync("pdftotext", ["-layout", `${OUT}/${name}.pdf`, "-"], { encoding: "utf8" });
  const lines = text.split(/[\n\f]/).map((line) => line.trim().replace(/\s+/g, " "));
  return lines.filter((line) => line && !/^Page \d/.test(line));
}

const lettersOf = (bytes: Uint8Array) => (docxParagraphs(bytes) ?? []).join("").replace(/[^\p{L}\p{N}]/gu, "");
