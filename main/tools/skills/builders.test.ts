/** The skills that ship with the application, as the assistant uses them: in the jail, by their own examples. */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { docToPaper, paperToDoc, readPaper } from "../../../shared/editor/paper";
import { wordToPaper } from "../../../shared/editor/word-to-paper";
import { toBuilderRecord } from "../../../shared/legal/court-rules/builder-record";
import { PRESET_COURT_IDS, presetCourtFormat } from "../../../shared/legal/court-rules/presets";
import type { CourtFormatRecord } from "../../../shared/legal/court-rules/record";
import { courtRecord } from "../../../shared/legal/court-rules/testing";
import { checkAgainstFilingForm } from "../../host/prompts/filing-form";
import { courtFormatGate } from "../../legal/court/docx/court-format-gate";
import { parseFiling } from "../../legal/paper-checks/filing-set/read-filing-head";
import { scanFile } from "../../legal/paper-checks/scan/scan-file";
import { isChangedInWord } from "../../legal/word/built-paper";
import { withTexts } from "../../legal/word/docx-parts";
import { docxParagraphs } from "../../legal/word/docx-text";
import {
  courtOfPaper,
  currentEditorStructure,
  docxEditorStructure,
  withPresentModel,
} from "../../legal/word/editor-structure";
import { readZipEntry } from "../../legal/word/zip";
import { runInSandbox } from "../jail/run";
import { makeWorkspace, runTool, toolContext } from "../testing";
import { loadSkills } from "./load";
import { createUseSkillTool } from "./use-skill";

const skills = loadSkills({ bundled: join(import.meta.dirname, "../../../resources/skills") });
/**
 * One workspace serves all the tests, and they run in order. What one leaves in Generated
 * Documents or .tolvo is there for the next, so a test that spoils a file under a shared name has
 * to clear it away.
 */
const root = makeWorkspace({});
/**
 * Opening a skill also puts its files under .tolvo/skills/<name> in the workspace, where the
 * commands of its instructions look for them.
 */
const open = (name: string) => runTool(createUseSkillTool(skills), { name }, toolContext(root));

/**
 * The courts that count as resolved, written as <id>.json before the first test. The table of
 * refusals near the end relies on "fl-dca" not being among them.
 */
const courts: Record<string, CourtFormatRecord> = {
  "fl-trial": courtRecord({ id: "fl-trial" }),
  "us-district-flsd": courtRecord({
    id: "us-district-flsd",
    margins: { all: 1, firstPageTop: 2 },
    minSizePt: 14,
    lineSpacing: "double",
    typeface: { allowed: ["Century Schoolbook"] },
  }),
};

beforeAll(async () => {
  process.env.TOLVO_SKILL_PYTHON = "/usr/bin/python3";
  mkdirSync(join(root, ".tolvo/court-formats"), { recursive: true });
  for (const [id, record] of Object.entries(courts)) {
    writeFileSync(join(root, `.tolvo/court-formats/${id}.json`), JSON.stringify(toBuilderRecord(record)));
  }
  // Each PDF page bears its file's name and its own number. After the loop, paper is still the
  // seven-page scan, whose first page becomes the schedule's picture. The file program.jpg is
  // PostScript under a picture's name, for the test that expects its refusal.
  const pages = `import fitz, os
os.makedirs("sources", exist_ok=True)
for name, count in (("moreno", 60), ("agreement", 2), ("scan", 7)):
    paper = fitz.open()
    for number in range(count): paper.new_page().insert_text((72, 72), f"{name} {number + 1}")
    paper.save(f"sources/{name}.pdf")
paper[0].get_pixmap().save("sources/schedule.jpg")
open("sources/program.jpg", "w").write("%!PS-Adobe-3.0 EPSF-3.0\\n%%BoundingBox: 0 0 9 9\\n%%EndComments\\nshowpage")`;
  makeEvidence(pages);
});

/** The jail lets no program write evidence, so it comes from outside. */
const makeEvidence = (script: string) => execFileSync("/usr/bin/python3", ["-c", script], { cwd: root });

/**
 * Gives back one string for success and failure alike, so that a test can look for a complaint as
 * it looks for "Wrote". A failure is never empty, for it yields at least "exit" and the code; a
 * result of "" therefore proves that a silent script succeeded.
 */
async function run(command: string, args: string[]): Promise<string> {
  const { code, stdout, stderr } = await runInSandbox({ root, command, args });
  return code === 0 ? stdout : stderr || `exit ${code}`;
}

/** Runs the command that the instructions give, on the example that they show. */
async function buildExample(name: string, change: (spec: string) => string = (spec) => spec): Promise<string> {
  // What an earlier skill has left there must not help this one.
  rmSync(join(root, ".tolvo/skills"), { recursive: true, force: true });
  // Opening must come after the folder was removed and before the command runs, as it puts the
  // scripts back. Tests that call a docx script directly rely on a buildExample("docx") before
  // them for the same reason.
  const { instructions } = await open(name);
  // Takes the first command in backquotes that begins with python3, and below it the first JSON
  // block. Instructions that show another one earlier would change what is tested here.
  const [, command = ""] = /`python3 ([^`]+)`/.exec(instructions) ?? [];
  const [, example = ""] = /```json\n([\s\S]+?)\n```/.exec(instructions) ?? [];
  // The example stays here after the build, so a later test can pass .tolvo/build/docx.json to the
  // builder itself.
  const file = `.tolvo/build/${name}.json`;
  mkdirSync(join(root, dirname(file)), { recursive: true });
  writeFileSync(join(root, file), change(example));
  // Splits the command as a shell would: a quoted part stays one argument despite its spaces, as
  // in "Generated Documents/<Title>.docx", and loses its quotes.
  const args = command.match(/"[^"]+"|\S+/g)?.map((arg) => arg.replaceAll('"', "")) ?? [];
  // Whatever folder the instructions write before <name>.json, the whole argument becomes the file
  // written above. The title is the skill's name, which is why the docx example ends up as
  // docx.docx.
  return run(
    "python3",
    args.map((arg) => arg.replace(/.*<name>\.json/, file).replace("<Title>", name)),
  );
}

const documents = () => readdirSync(join(root, "Generated Documents"));

// The second column is a file that the build must leave. The court skills name their papers by the
// titles in the example, and not by the skill's name.
test.each([
  ["docx", "docx.docx"],
  ["legal-memo", "legal-memo.docx"],
  ["reference-table", "reference-table.docx"],
  ["xlsx", "xlsx.xlsx"],
  ["pdf", "pdf.pdf"],
  ["evidence-packet", "evidence-packet.pdf"],
  ["court-filing", "Proposed Order.docx"],
  ["court-notice", "Notice of Hearing.docx"],
  ["fl-motion", "Motion to Compel.docx"],
])("the example of %s builds", async (name, file) => {
  expect(await buildExample(name)).toMatch(/^Wrote Generated Documents\//);
  expect(documents()).toContain(file);
});

test("every paper of a filing keeps its court's format and opens for editing", async () => {
  await buildExample("court-filing");
  const record = courts["us-district-flsd"];
  for (const title of ["Motion to Compel", "Declaration of Elena Alvarez", "Proposed Order"]) {
    const bytes = readFileSync(join(root, `Generated Documents/${title}.docx`));
    // The gate is the application's own check of a court paper, applied here to what the Python
    // builder wrote. Both have to read the same record in the same way.
    const gate = courtFormatGate(bytes, { title, isFiling: true, record, preferredFaces: [] });
    // The title is compared along with the results only so that a failure tells which of the three
    // papers it was.
    expect([title, gate.defect, gate.hits]).toEqual([title, undefined, []]);
    const { spec, court } = docxEditorStructure(bytes) ?? {};
    // These values come from the court's record above: its only allowed typeface, 14 points, and
    // "double" as the number 2.
    expect(court).toMatchObject({ id: "us-district-flsd", font: "Century Schoolbook", fontSizePt: 14, lineSpacing: 2 });
    const [first, ...rest] = JSON.parse(spec ?? "").sections;
    expect(first).toMatchObject({ caption: { first: { names: ["ELENA ALVAREZ"] } }, headingLevel: 1 });
    // A paper with a single section has no rest, so its first section is also its last. The motion
    // ends with its certificate of service, the other two with a signature.
    expect(rest.at(-1) ?? first).toHaveProperty(title === "Motion to Compel" ? "certificateOfService" : "signature");
  }
});

test("whoever signs a paper at its margin signs its certificate there too", async () => {
  // Replaces only the first filer in the example, the one who signs the motion. The certificate is
  // given no indent of its own, so the 0 found there must have been carried over.
  await buildExample("court-filing", (spec) => spec.replace('"kind": "filer",', '"kind": "filer", "indentIn": 0,'));
  const { spec = "" } =
    docxEditorStructure(readFileSync(join(root, "Generated Documents/Motion to Compel.docx"))) ?? {};
  expect(JSON.parse(spec).sections.at(-1)).toMatchObject({ certificateOfService: { signature: { indentIn: 0 } } });
});

// The count is made up of "Motion" (1), "Plaintiff moves." (2), the footnote (5) and "Respectfully
// submitted," (2), which is 10. The mark [^1] is no word, and the name in the signature block is
// left out, as the record's excludes says.
test("the number of words that a paper states takes in its footnotes, as its check does", async () => {
  const record = courtRecord({
    id: "xx-stated",
    limits: [{ document: "motion", basis: "words", pages: null, words: 500, lines: null, excludes: "signature block" }],
    certificateOfCompliance: { required: true, rule: null, contents: "", form: "signature-block" },
  });
  writeFileSync(join(root, ".tolvo/court-formats/xx-stated.json"), JSON.stringify(toBuilderRecord(record)));
  const spec = {
    court_format: "xx-stated",
    wordLimit: 500,
    footnotes: { 1: "Five more words in here." },
    blocks: [
      { type: "heading", text: "Motion" },
      { type: "paragraph", text: "Plaintiff moves.[^1]" },
      { type: "paragraph", text: "Respectfully submitted," },
      { type: "signature", kind: "filer", lines: ["Maria Lopez"] },
    ],
  };
  expect(await buildExample("docx", () => JSON.stringify(spec))).toContain("(10 words)");
  const file = readFileSync(join(root, "Generated Documents/docx.docx"));
  expect(docxParagraphs(file)).toContain("Words in this filing: 10");
  const { violation } = courtFormatGate(file, {
    title: "Motion to Compel",
    isFiling: true,
    record,
    preferredFaces: [],
  });
  // Only complaints about words matter here. This short paper may well break other rules of a
  // filing, and those are let pass.
  expect(violation?.violations.filter(({ message }) => /word/i.test(message)) ?? []).toEqual([]);
});

test.each(PRESET_COURT_IDS)("a brief with tables and short quotations keeps the rules of %s", async (id) => {
  const record = presetCourtFormat(id);
  if (!record) throw new Error("There is no such court.");
  // Each court's record is written over the one before under the same file name. The record keeps
  // its own id inside, and that id is what the paper is asked for at the end.
  writeFileSync(join(root, ".tolvo/court-formats/xx-brief.json"), JSON.stringify(toBuilderRecord(record)));
  const cite = "*Lujan v. Defenders of Wildlife*, 504 U.S. 555 (1992)";
  const spec = {
    court_format: "xx-brief",
    blocks: [
      { type: "heading", text: "Brief", level: 1 },
      { type: "table_of_contents" },
      { type: "table_of_authorities", groups: [{ heading: "Cases", items: [{ cite }] }] },
      { type: "heading", text: "Argument" },
      { type: "paragraph", text: `${cite}, says so:` },
      { type: "quote", text: "A short one." },
      { type: "table", headers: ["Date", "What happened"], rows: [["May 18, 2026", "The landlord signed."]] },
    ],
  };
  await buildExample("docx", () => JSON.stringify(spec));
  const file = readFileSync(join(root, "Generated Documents/docx.docx"));
  const styles = readZipEntry(file, "word/styles.xml")?.toString();
  // The pattern can't run past the end of the TableText style, so the spacing it finds belongs to
  // that style. A value of 240 is single spacing in Word, also where the court wants its text
  // double.
  expect(styles).toMatch(/w:styleId="TableText">(?:(?!<\/w:style>).)*w:line="240"/);
  const found = courtFormatGate(file, { title: "Notice", isFiling: true, record, preferredFaces: [] });
  expect(found.violation?.violations ?? []).toEqual([]);
  // It can't be edited here, and is held to its court's rules all the same.
  expect([docxEditorStructure(file), courtOfPaper(file)?.id]).toEqual([undefined, record.id]);
});

test("a case number that takes two lines has a parenthesis beside each, and is read whole", async () => {
  writeFileSync(join(root, ".tolvo/court-formats/xx-trial.json"), JSON.stringify(toBuilderRecord(courtRecord())));
  const caption = {
    type: "caption",
    layout: "parenthesis",
    court: ["UNITED STATES DISTRICT COURT"],
    first: { names: ["OSSABAW COATINGS, INC."], label: "Plaintiff" },
    // With the marks that the caption would set by itself.
    second: { names: ["MARLON J. TEAGUE,"], label: "Defendant." },
    caseLines: ["CIVIL ACTION NO. 1:26-cv-02817-TWC"],
  };
  const blocks = [caption, { type: "heading", text: "Motion", level: 1 }, { type: "paragraph", text: "It moves." }];
  await buildExample("docx", () => JSON.stringify({ court_format: "xx-trial", blocks }));
  const file = readFileSync(join(root, "Generated Documents/docx.docx"));
  const paragraphs = docxParagraphs(file) ?? [];
  // The caption is a table, whose cells are read one after the other. The cell before the case
  // number is therefore the column of parentheses, which holds two of them when the number beside
  // it takes two lines.
  const place = paragraphs.findIndex((text) => text.startsWith("CIVIL"));
  expect(paragraphs[place - 1]).toMatch(/^\)\s\)$/);
  // The names were given with their comma and full stop already. Had the caption added its own
  // again, the text would read "TEAGUE,," and not be found.
  expect(paragraphs).toEqual(expect.arrayContaining(["MARLON J. TEAGUE,", "Defendant."]));
  expect(parseFiling({ name: "Motion.docx", paragraphs }).caseNumber).toBe("1:26-cv-02817-TWC");
  const xml = readZipEntry(file, "word/document.xml")?.toString() ?? "";
  // Changes the words in the XML directly, as an edit in Word would, and leaves the stored
  // structure alone. If nothing could be replaced, the old file is used and the last check fails.
  const revised = withTexts(file, new Map([["word/document.xml", xml.replace("It moves", "It asks")]])) ?? file;
  expect(currentEditorStructure(revised)?.spec).toContain("It asks");
});

test("in broad type a table keeps its words and dates whole, and two marks lead to one footnote", async () => {
  const record = courtRecord({ id: "xx-broad", typeface: { allowed: ["Arial"] }, minSizePt: 14 });
  writeFileSync(join(root, ".tolvo/court-formats/xx-broad.json"), JSON.stringify(toBuilderRecord(record)));
  const spec = {
    court_format: "xx-broad",
    footnotes: { 1: "By courier." },
    blocks: [
      { type: "paragraph", text: "Notice was given.[^1] Nobody answered it.[^1]" },
      {
        type: "table",
        headers: ["Date", "What happened", "Source"],
        rows: [["May 18, 2026", "The landlord signed for a letter that had been sent to him by courier.", "Letter"]],
      },
    ],
  };
  await buildExample("docx", () => JSON.stringify(spec));
  const xml = readZipEntry(readFileSync(join(root, "Generated Documents/docx.docx")), "word/document.xml")?.toString();
  // Word gives these widths in twentieths of a point, 1440 to the inch, so 1913 is about 1.33
  // inches. A narrower column would break the date over two lines.
  const widths = Array.from(xml?.matchAll(/<w:gridCol w:w="(\d+)"/g) ?? [], ([, width]) => Number(width));
  // As wide as "May 18, 2026" and a bold "Source" are in 14-point Arial, with the padding of their cells.
  expect(widths[0]).toBeGreaterThan(1913);
  expect(widths[2]).toBeGreaterThan(1166);
  // Word wants one reference for each footnote. The second mark is therefore a cross-reference to
  // the bookmark at the first, and the note is printed once under one number.
  expect(xml?.match(/<w:footnoteReference /g)).toHaveLength(1);
  expect(xml).toContain("NOTEREF _Note1");
});

test("a paper that people have changed is not built again from an older build file", async () => {
  const paragraphs = (...texts: string[]) => ({ blocks: texts.map((text) => ({ type: "paragraph", text })) });
  const [first, second, third] = [
    "Calloway moves for summary judgment on its claim for the price.",
    "The rejection came four business days late and named no defect.",
    "A hearing is requested, and counsel expects it to take one hour.",
  ] as const;
  // Calls the builder directly, since buildExample would give the paper the skill's name and clear
  // the scripts away first.
  const build = (texts: string[], file: string, ...more: string[]) => {
    writeFileSync(join(root, ".tolvo/build/edited.json"), JSON.stringify(paragraphs(...texts)));
    const output = `Generated Documents/${file}.docx`;
    return run("python3", [".tolvo/skills/docx/make_docx.py", ".tolvo/build/edited.json", output, ...more]);
  };
  await buildExample("docx");
  await build([first, second, third], "Edited");
  const changed = second.replace("four", "five");
  const added = "Exhibit C is the report of the laboratory itself.";
  // Built under another name and then copied over the first paper, this plays the part of people
  // who changed the second paragraph, dropped the third and added one.
  await build([first, changed, added], "Saved by people");
  const saved = readFileSync(join(root, "Generated Documents/Saved by people.docx"));
  writeFileSync(join(root, "Generated Documents/Edited.docx"), saved);

  // The build file is older than the people's changes but has a new word of its own, "asks". The
  // refusal must list only what the people did, and leave the paper as it was, byte for byte.
  const answer = await build([first.replace("moves", "asks"), second, third], "Edited");
  for (const line of [`changed to: ${changed}`, `added: ${added}`, `removed: ${third}`]) expect(answer).toContain(line);
  expect(readFileSync(join(root, "Generated Documents/Edited.docx")).equals(saved)).toBe(true);
  // Once the build file takes in the people's changes, it may go further than they did, here with
  // "stated" for "named", and is written without a question.
  expect(await build([first, changed.replace("named", "stated"), added], "Edited")).toMatch(/^Wrote/);
  // The build before has just replaced the file, so the people's version is put back. Now the old
  // words win only because of --over-edits.
  writeFileSync(join(root, "Generated Documents/Edited.docx"), saved);
  expect(await build([first, second, third], "Edited", "--over-edits")).toMatch(/^Wrote/);
});

test("a paper that is built again with the same words stays the same file, also at another time", async () => {
  const build = async () => {
    await buildExample("docx");
    return readFileSync(join(root, "Generated Documents/docx.docx"));
  };
  const first = await build();
  // Waits for more than a second, so that a time written into the file to the second would make
  // the two builds differ.
  await new Promise((done) => setTimeout(done, 1001));
  expect((await build()).equals(first)).toBe(true);
});

test("of papers filed together only those that have changed are said to be written", async () => {
  await buildExample("court-filing");
  // The replaced words stand in the motion alone. The other two papers are built again as well,
  // but come out the same and are reported so.
  const said = await buildExample("court-filing", (spec) => spec.replace("an allegation", "another allegation"));
  // Takes each line up to the first " (", which leaves out the details in parentheses after the
  // file's name.
  expect(said.match(/^.*?(?= \()/gm)).toEqual([
    "Wrote Generated Documents/Motion to Compel.docx",
    "Unchanged: Declaration of Elena Alvarez.docx",
    "Unchanged: Proposed Order.docx",
  ]);
});

// The sentence is split over three runs, with the date highlighted, and has curly quotation marks.
// So a change has to work across runs without disturbing the format of any.
test("words are changed where they stand in a file that somebody has set in Word, and it is never built over", async () => {
  const make = `import docx
paper = docx.Document()
line = paper.add_paragraph("Due on ")
line.add_run("January 6").font.highlight_color = 7
line.add_run(", 2027, as “agreed”.")
paper.add_paragraph("One of “two”", "List Number")
paper.add_paragraph("The end")
paper.save("Generated Documents/Set.docx")`;
  expect(await run("python3", ["-c", make])).toBe("");
  const path = "Generated Documents/Set.docx";
  const before = readFileSync(join(root, path));
  const change = (changes: object[]) => {
    writeFileSync(join(root, ".tolvo/build/changes.json"), JSON.stringify(changes));
    return run("python3", [".tolvo/skills/docx/change_words.py", ".tolvo/build/changes.json", path]);
  };
  await buildExample("docx");
  // The builder has the right scripts and a valid build file here. It refuses because the paper at
  // this path is not its own work, and names the other script as the way to go.
  expect(await run("python3", [".tolvo/skills/docx/make_docx.py", ".tolvo/build/docx.json", path])).toContain(
    "change_words.py",
  );
  expect(await change([{ find: "nowhere", replace: "" }])).toContain("stands in no paragraph");
  // A single "e" stands in several places, and without all the script won't choose one. After both
  // failed changes the file must still be the same bytes.
  expect(await change([{ find: "e", replace: "" }])).toContain("Name more words");
  expect(readFileSync(join(root, path)).equals(before)).toBe(true);

  const answer = await change([
    { find: 'January 6, 2027, as "agreed"', replace: "January 7, 2027, as “agreed”" },
    { find: "One of", add_below: ["Another & more"] },
    { find: "The end", remove_paragraph: true },
  ]);
  expect(answer).toMatch(/^Wrote/);
  // The expected XML is made from the old one by three replacements and compared as a whole. Any
  // other difference in the document, however small, fails the test.
  const xml = (bytes: Buffer) => readZipEntry(bytes, "word/document.xml")?.toString() ?? "";
  // Starts at the last paragraph opening before the words, so that the item is this paragraph
  // alone. The added one is a copy of it with other text, and so it keeps the list style.
  const item = /<w:p>(?:(?!<w:p>).)*One of “two”.*?<\/w:p>/.exec(xml(before))?.[0] ?? "";
  const added = item.replace(/<w:t.*<\/w:t>/, '<w:t xml:space="preserve">Another &amp; more</w:t>');
  expect(xml(readFileSync(join(root, path)))).toBe(
    xml(before)
      .replace("<w:t>January 6</w:t>", '<w:t xml:space="preserve">January 7</w:t>')
      .replace(item, item + added)
      .replace(/<w:p>(?:(?!<w:p>).)*The end.*?<\/w:p>/, ""),
  );
});

// Two rules meet here. After change_words the paper still counts as the builder's, so it can be
// edited here, but a build from the older file must not silently undo the new words.
test("words changed where they stand leave a built paper its builder's, who asks for them the next time", async () => {
  const path = "Generated Documents/Built.docx";
  const build = () => run("python3", [".tolvo/skills/docx/make_docx.py", ".tolvo/build/built.json", path]);
  await buildExample("docx");
  const blocks = [{ type: "paragraph", text: "Fall Line produces the documents within fourteen days." }];
  writeFileSync(join(root, ".tolvo/build/built.json"), JSON.stringify({ footer_title: "Reply to Smith", blocks }));
  expect(await build()).toMatch(/^Wrote/);
  // The first pair changes the body and the second the footer. The build file keeps "fourteen" and
  // "Smith", which makes it out of date for the last step.
  const changes = [
    { find: "fourteen", replace: "ten" },
    { find: "Smith", replace: "Jones" },
  ];
  writeFileSync(join(root, ".tolvo/build/changes.json"), JSON.stringify(changes));
  await run("python3", [".tolvo/skills/docx/change_words.py", ".tolvo/build/changes.json", path]);
  // Else the next edit here would bring the old footer back.
  expect(currentEditorStructure(readFileSync(join(root, path)))?.spec).toContain('"footer_title":"Reply to Jones"');
  expect(isChangedInWord(readFileSync(join(root, path)))).toBe(false);
  expect(await build()).toContain("changed to: Fall Line produces the documents within ten days.");
});

test("what is taken out of a court paper is nowhere else in its file, which can still be edited", async () => {
  await buildExample("court-filing");
  const path = "Generated Documents/Motion to Compel.docx";
  const built = readFileSync(join(root, path));
  const words = "an allegation";
  writeFileSync(join(root, ".tolvo/build/changes.json"), JSON.stringify([{ find: words, replace: "New words" }]));
  const copy = "Generated Documents/Changed motion.docx";
  // With a second path the changed paper goes to a copy, so that the built one can be compared
  // with it below.
  await run("python3", [".tolvo/skills/docx/change_words.py", ".tolvo/build/changes.json", path, copy]);
  const changed = readFileSync(join(root, copy));
  const present = withPresentModel(changed) ?? Buffer.of();
  // The structure lies in the file as base64, so a search through its parts would not show old
  // words left in it. It has to be decoded first.
  const model = (file: Uint8Array) => {
    const part = readZipEntry(Buffer.from(file), "customXml/tolvoStructure.xml")?.toString() ?? "";
    return Buffer.from(/>([^<]+)<\/tolvoStructure>/.exec(part)?.[1] ?? "", "base64").toString();
  };
  // The change script replaces the words on the page but leaves the stored structure, which still
  // has the old ones. Only withPresentModel brings it up to date.
  expect([built, changed, present].map((file) => model(file).includes(words))).toEqual([true, true, false]);
  // A second pass has nothing left to replace and says so with undefined.
  expect(withPresentModel(present)).toBeUndefined();
  expect(isChangedInWord(present)).toBe(false);
  expect(currentEditorStructure(present)).toEqual(currentEditorStructure(changed));
  expect(currentEditorStructure(present)?.spec).toContain("New words");
  // Word keeps for ever what is linked as custom XML, and leaves out what it doesn't know.
  expect(readZipEntry(built, "word/_rels/document.xml.rels")?.toString()).not.toContain("relationships/customXml");
});

test("words that stand twice in a paragraph are one place to add below, or to take away", async () => {
  const make = `import docx
paper = docx.Document()
for text in ("Fee and fee", "Rent", "The fee", "Cost, cost"): paper.add_paragraph(text)
paper.save("Generated Documents/Twice.docx")`;
  expect(await run("python3", ["-c", make])).toBe("");
  const path = "Generated Documents/Twice.docx";
  const changes = [
    { find: "ee", add_below: ["New"], all: true },
    { find: "ost", remove_paragraph: true },
  ];
  writeFileSync(join(root, ".tolvo/build/changes.json"), JSON.stringify(changes));
  expect(await run("python3", [".tolvo/skills/docx/change_words.py", ".tolvo/build/changes.json", path])).toMatch(
    /^Wrote/,
  );
  const xml = readZipEntry(readFileSync(join(root, path)), "word/document.xml")?.toString() ?? "";
  // "Fee and fee" gets a single new paragraph for its two places, and "The fee" gets one because
  // of all. The paragraph with the costs is gone.
  expect([...xml.matchAll(/<w:t[^>]*>([^<]*)/g)].map(([, text]) => text)).toEqual([
    "Fee and fee",
    "New",
    "Rent",
    "The fee",
    "New",
  ]);
});

// Word stores a text box once for newer programs and once as a fallback for older ones. If only
// one copy were changed, the paper would show different words depending on the program that opens
// it.
test("words in a text box, which a file holds twice, are changed in both places, and no field loses its half", async () => {
  const make = `import docx
from docx.oxml import parse_xml
space = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"'
box = "<w:txbxContent><w:p><w:r><w:t>By courier</w:t></w:r></w:p></w:txbxContent>"
paper = docx.Document()
run = paper.add_paragraph("Dear Ms. Lee:").add_run()._r
run.append(parse_xml(f'<mc:AlternateContent {space}><mc:Choice Requires="wps">{box}</mc:Choice><mc:Fallback>{box}</mc:Fallback></mc:AlternateContent>'))
run = paper.add_paragraph("Contents").add_run()._r
run.append(parse_xml(f'<w:fldChar {space} w:fldCharType="begin"/>'))
paper.save("Generated Documents/Box.docx")`;
  expect(await run("python3", ["-c", make])).toBe("");
  const path = "Generated Documents/Box.docx";
  const change = (changes: object) => {
    writeFileSync(join(root, ".tolvo/build/changes.json"), JSON.stringify(changes));
    return run("python3", [".tolvo/skills/docx/change_words.py", ".tolvo/build/changes.json", path]);
  };
  const boxes = () =>
    readZipEntry(readFileSync(join(root, path)), "word/document.xml")
      ?.toString()
      .match(/By \w+/g);
  // The words stand twice in the file but count as one place, so the change is not refused as
  // ambiguous. A single change may also be given without a list around it.
  expect(await change({ find: "By courier", replace: "By mail" })).toMatch(/^Wrote/);
  expect(boxes()).toEqual(["By mail", "By mail"]);
  // This paragraph holds the beginning of a field and not its end. Taking it out would cut the
  // field in two, so the script refuses.
  expect(await change({ find: "Contents", remove_paragraph: true })).toContain("field begins or ends");
});

// A field is a chain of runs: begin, instruction, separate, the words shown, end. Here the begin
// mark has content of its own instead of closing itself, a form that a simple search for the mark
// would miss.
test("a field goes whole with its old words, however its marks are written, and into no new paragraph", async () => {
  const make = `import docx
from docx.oxml import parse_xml
space = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
paper = docx.Document()
paragraph = paper.add_paragraph()._p
for part in (
    '<w:fldChar w:fldCharType="begin"><w:ffData><w:enabled/></w:ffData></w:fldChar>',
    '<w:instrText> FILLIN </w:instrText>',
    '<w:fldChar w:fldCharType="separate"/>',
    '<w:t>Harbor Lines</w:t>',
    '<w:fldChar w:fldCharType="end"/>',
): paragraph.append(parse_xml(f'<w:r {space}><w:rPr><w:b/></w:rPr>{part}</w:r>'))
paper.save("Generated Documents/Fields.docx")`;
  expect(await run("python3", ["-c", make])).toBe("");
  const path = "Generated Documents/Fields.docx";
  const changes = [
    { find: "Harbor", add_below: ["New"] },
    { find: "Lines", replace: "Freight" },
  ];
  writeFileSync(join(root, ".tolvo/build/changes.json"), JSON.stringify(changes));
  expect(await run("python3", [".tolvo/skills/docx/change_words.py", ".tolvo/build/changes.json", path])).toMatch(
    /^Wrote/,
  );
  // Builds the five runs as they should be. The field's four marks are emptied but their runs
  // stay, the words become plain text, and the new paragraph takes over the bold type without any
  // part of the field.
  const bold = (content: string) => `<w:r><w:rPr><w:b/></w:rPr>${content}</w:r>`;
  const empty = bold("");
  const words = (text: string) => bold(`<w:t xml:space="preserve">${text}</w:t>`);
  expect(readZipEntry(readFileSync(join(root, path)), "word/document.xml")?.toString()).toContain(
    `<w:p>${empty}${empty}${empty}${words("Harbor Freight")}${empty}</w:p><w:p>${words("New")}</w:p>`,
  );
});

test("what the builder adds by itself is kept with the paper, so that the editor shows it", async () => {
  const caption = {
    court: ["IN THE COURT"],
    first: { names: ["A"], label: "P" },
    second: { names: ["B"], label: "D" },
  };
  const build = async (spec: object) => {
    await buildExample("docx", () => JSON.stringify(spec));
    const bytes = readFileSync(join(root, "Generated Documents/docx.docx"));
    return JSON.parse(docxEditorStructure(bytes)?.spec ?? "").sections;
  };
  const heading = { type: "heading", text: "Facts" };
  expect(await build({ blocks: [heading] })).toMatchObject([{ heading: "Facts", headingLevel: 1 }]);
  const filed = { court_format: "fl-trial", blocks: [{ type: "caption", ...caption, caseLines: ["1"] }, heading] };
  // Unlike the check before it, this one allows no further keys. The connector "v." was in no part
  // of the input, so it can only come from the builder, and the heading has no level of its own
  // here.
  expect(await build(filed)).toEqual([
    { heading: "Facts", content: [], caption: expect.objectContaining({ connector: "v." }) },
  ]);
});

// Saving a file again from another program rewrites it without changing a word, and that must not
// cost the paper its structure. One added paragraph must, or the editor would show a text that
// lacks it.
test("a paper whose words were changed in Word is not opened with the old ones", async () => {
  await buildExample("docx");
  const built = readFileSync(join(root, "Generated Documents/docx.docx"));
  expect(currentEditorStructure(built)).toEqual(docxEditorStructure(built));
  const change = `import docx
paper = docx.Document("Generated Documents/docx.docx")
paper.save("Generated Documents/saved.docx")
paper.add_paragraph("One more")
paper.save("Generated Documents/changed.docx")`;
  expect(await run("python3", ["-c", change])).toBe("");
  const read = (name: string) => currentEditorStructure(readFileSync(join(root, `Generated Documents/${name}.docx`)));
  expect([read("saved"), read("changed")]).toEqual([docxEditorStructure(built), undefined]);
});

test("the lines between a paper's title and its text come back from Word as they were written", async () => {
  // The first line has emphasis and commas, and the labels are of one and of two words, so that a
  // loose way of splitting label from text would show.
  const lines = [
    ["Re", "*Alvarez v. Harbor*, the lease"],
    ["Title company", "Catoctin Title, Inc."],
  ];
  const blocks = [{ type: "paragraph", text: "The closing is on Friday." }];
  await buildExample("docx", () => JSON.stringify({ title_block: { title: "Closing", lines }, blocks }));
  const built = readFileSync(join(root, "Generated Documents/docx.docx"));
  const spec = readPaper(docxEditorStructure(built)?.spec ?? "");
  // Reads the paper from Word's own text, with the stored structure only as what is known of it.
  // The title block must come out equal in both ways.
  const read = wordToPaper(built.slice().buffer, spec && { spec, records: [] });
  expect(spec?.title_block?.lines).toEqual(lines);
  expect(read.ok && read.paper.title_block).toEqual(spec?.title_block);
});

test("a court paper comes back from Word with its new words, unless its caption or signature was changed", async () => {
  await buildExample("court-filing");
  const title = "Generated Documents/Motion to Compel.docx";
  const built = docxEditorStructure(readFileSync(join(root, title)));
  // The words are a Python statement that is run on the built motion. Each call starts from the
  // original again and saves to another file, so the changes don't add up.
  const change = (words: string) => `import docx
paper = docx.Document("${title}")
${words}
paper.save("Generated Documents/changed.docx")`;
  const read = async (words: string) => {
    expect(await run("python3", ["-c", change(words)])).toBe("");
    return currentEditorStructure(readFileSync(join(root, "Generated Documents/changed.docx")));
  };
  const changed = await read(
    'next(p for p in paper.paragraphs if p.style.name == "Body Text" and p.text).runs[0].text += " New words."',
  );
  const [before, after] = [built, changed].map((structure) => JSON.parse(structure?.spec ?? "{}"));
  expect(changed?.court).toEqual(built?.court);
  expect(JSON.stringify(after.sections)).toContain("New words.");
  const withoutNew = JSON.parse(JSON.stringify(after).replace(" New words.", ""));
  // The structure read back wraps each entry of the service list as an object with lines, while
  // the built one has bare lists. This brings the old one into the new shape, so that any other
  // difference still fails.
  const asEdited = JSON.parse(JSON.stringify(before), (key, value) =>
    key === "serviceList" ? value.map((lines: string[]) => ({ lines })) : value,
  );
  expect(withoutNew).toEqual(asEdited);
  // A changed signature can't be fitted back into its block, so there is no structure at all
  // rather than one with the old signature.
  expect(await read('next(p for p in paper.paragraphs if p.style.name == "Signature Block").runs[0].text += "!"')).toBe(
    undefined,
  );
});

test("a paper built in the form that the firm has filed before passes the comparison with it", async () => {
  const [left, right] = [
    [{ text: "ELENA ALVAREZ," }, { text: "Plaintiff,", indentIn: 1, bold: true }, { text: "" }, { text: "vs." }],
    [{ text: "" }, { text: "CASE NO. 2025-CA-014882" }],
  ];
  const signature = { kind: "filer", indentIn: 3, closing: "Respectfully submitted,", dateLine: "Dated: [DATE]" };
  const block = { esign: true, esignName: "M. Whitfield", lines: ["Margaret Whitfield", "Florida Bar No. 184420"] };
  const counsel = ["Margaret Whitfield (State Bar No. 184420)", "WHITFIELD & LANE LLP"];
  const inForm = (spec: string) => {
    const filing = JSON.parse(spec);
    // The right column mixes a bare string with an object. At the end of the test both come back
    // as objects with text, which is the form that left and right are written in.
    filing.caption = { court: ["IN THE CIRCUIT COURT"], layout: "parenthesis", rows: { left, right: ["", right[1]] } };
    Object.assign(filing.papers[0], { signature: { ...signature, ...block } });
    return JSON.stringify({ ...filing, footerTitle: true, banner: "RESEARCH NOTES", counsel });
  };
  expect(await buildExample("court-notice", inForm)).toMatch(/^Wrote/);
  const bytes = readFileSync(join(root, "Generated Documents/Notice of Hearing.docx"));
  // What a filing of the firm looks like, as the comparison expects it. The line "/s/ M.
  // Whitfield" is not in the input; the builder makes it from esign and esignName.
  const form = {
    captionLeft: left,
    captionRight: right,
    signatureLines: ["Respectfully submitted,", "/s/ M. Whitfield", "Margaret Whitfield", "Florida Bar No. 184420"],
  };
  const paragraphs = docxParagraphs(bytes) ?? [];
  // The order at the top of the first page: the banner, then the two lines of counsel in one
  // paragraph, and only then the court.
  expect(paragraphs.slice(0, 3)).toEqual(["RESEARCH NOTES", counsel.join(" "), "IN THE CIRCUIT COURT"]);
  expect(checkAgainstFilingForm(paragraphs, form)).toEqual([]);
  expect(readZipEntry(bytes, "word/footer1.xml")?.toString()).toContain("NOTICE OF HEARING");
  expect(JSON.parse(docxEditorStructure(bytes)?.spec ?? "").sections[1].caption.rows).toEqual({ left, right });
});

test("a letter goes out on the firm's letterhead, with its placeholders filled and its model letter left behind", async () => {
  // Nothing has made a letterhead yet, so the unchanged example must fail and name the file that
  // it looked for.
  expect(await buildExample("demand-letter")).toContain("there is no file .tolvo/letterhead/letterhead.docx");
  // The first placeholder is split over two runs, as often happens in Word. A search run by run
  // would never see "[Recipient Name]" whole.
  const template = `import docx, os
paper = docx.Document()
head = paper.sections[0].header.paragraphs[0]
for piece in ("To [Recip", "ient Name], ", "[Month D, YYYY], [Matter Name]"): head.add_run(piece)
paper.add_paragraph("The model letter")
paper.save("letterhead.docx")`;
  expect(await run("python3", ["-c", template])).toBe("");
  const onLetterhead = (spec: string) => spec.replace(".tolvo/letterhead/letterhead.docx", "letterhead.docx");
  // With its key renamed, the value for [Matter Name] is missing. The letter must not go out with
  // an open placeholder, so the build stops and names it.
  expect(
    await buildExample("demand-letter", (spec) => onLetterhead(spec).replace("[Matter Name]", "[Other]")),
  ).toContain("the letterhead asks for [Matter Name]");
  expect(await buildExample("demand-letter", onLetterhead)).toContain("Wrote");
  const read = `import docx; print(docx.Document("Generated Documents/demand-letter.docx").sections[0].header.paragraphs[0].text)`;
  expect(await run("python3", ["-c", read])).toBe("To Thomas Reyes, Esq., March 9, 2026, Alvarez v. Harbor\n");
  const text = docxParagraphs(readFileSync(join(root, "Generated Documents/demand-letter.docx")))?.join("\n");
  expect(text).toContain("We represent Elena Alvarez.");
  // Only the letterhead's frame is wanted. The text that stands in its body must not get into the
  // letter.
  expect(text).not.toContain("The model letter");
});

test.each([
  [
    "on a letterhead",
    "[Client Name] at Whitfield & Lane",
    { template: "letterhead.docx", values: { "[Client Name]": "E. A." } },
  ],
  ["without one", undefined, null],
])("an edited letter %s keeps its header, and its lines stay together", async (_name, head, letterhead) => {
  if (head) {
    const template = `import docx
paper = docx.Document()
paper.sections[0].header.paragraphs[0].text = "${head}"
paper.save("letterhead.docx")`;
    expect(await run("python3", ["-c", template])).toBe("");
  }
  // Without a letterhead the key is set to null and not left as it was, since the example's own
  // value would ask for a file that doesn't exist here.
  const change = (spec: string) => JSON.stringify({ ...JSON.parse(spec), letterhead });
  expect(await buildExample("demand-letter", change)).toContain("Wrote");
  const path = join(root, "Generated Documents/demand-letter.docx");
  const built = readFileSync(path);
  const paper = readPaper(docxEditorStructure(built)?.spec ?? "");
  expect(paper?.stationery?.header).toEqual(head && "E. A. at Whitfield & Lane");
  // The address is one piece of content with line breaks in it. As four paragraphs it could be
  // torn apart over two pages.
  expect(paper?.sections[0]?.content).toContain(
    "Thomas Reyes, Esq.\nReyes & Kline, P.A.\n200 South Andrews Avenue\nFort Lauderdale, Florida 33301",
  );
  // Changed in Word, it is read from the text itself.
  const read = wordToPaper(built.slice().buffer, paper && { spec: paper, records: [] });
  expect(read.ok && read.paper).toEqual(paper);

  const doc = paper && paperToDoc(paper);
  // Sends the paper through the editor's document and back before one word is changed, so the
  // input is what the editor would save.
  const input = JSON.stringify(doc && docToPaper(doc, paper)).replace("We represent", "We still represent");
  const [builder, skill] = ["local/services/texts/word/build-paper.py", "resources/skills/docx"];
  // The second round builds on the result of the first. A fault that adds something with every
  // save, such as a style, shows only when a saved file is saved again.
  for (const [earlier, saved] of [
    [path, join(root, "once.docx")],
    [join(root, "once.docx"), join(root, "twice.docx")],
  ] as const) {
    execFileSync("/usr/bin/python3", ["-I", builder, skill, root, saved, earlier], { input });
    const bytes = readFileSync(saved);
    expect(readZipEntry(bytes, "word/header1.xml")).toEqual(readZipEntry(built, "word/header1.xml"));
    expect(currentEditorStructure(bytes)?.spec).toBe(JSON.stringify(JSON.parse(input)));
    const styles =
      readZipEntry(bytes, "word/styles.xml")
        ?.toString()
        .match(/w:styleId="\w+"/g) ?? [];
    // As a set drops doubles, the two numbers agree only if no style id stands twice in the file.
    expect(new Set(styles).size).toBe(styles.length);
  }
});

test("a column of amounts stands at the right, its bold total included", async () => {
  const table = {
    type: "table",
    headers: ["Month", "Rent"],
    rows: [
      ["May", "$900"],
      ["Less: returned", "−$100"],
      ["**Total**", "**$800**"],
    ],
  };
  await buildExample("docx", (spec) => JSON.stringify({ ...JSON.parse(spec), blocks: [table] }));
  const xml = readZipEntry(readFileSync(join(root, "Generated Documents/docx.docx")), "word/document.xml")?.toString();
  // Four cells are set to the right: the heading "Rent" and the three amounts below it. Neither
  // the asterisks of the total nor the minus sign keeps a cell from counting as an amount.
  expect(xml?.match(/<w:jc w:val="right"\/>/g)).toHaveLength(4);
});

test("lists of one count are counted through, in Word and in the editor alike", async () => {
  const heading = (text: string) => ({ type: "heading", text });
  const numbered = (items: string[], more = {}) => ({ type: "numbered", items, ...more });
  // The first and the last list share the count "clauses", so the last goes on at 3 across two
  // headings. The list between them names no count and must not disturb it.
  const blocks = [
    numbered(["Rent", "Costs"], { count: "clauses" }),
    heading("Term"),
    { type: "bullets", items: ["a"] },
    numbered(["New"]),
    heading("Notes"),
    numbered(["Start", "End"], { count: "clauses" }),
  ];
  await buildExample("docx", (spec) => JSON.stringify({ ...JSON.parse(spec), footnotes: {}, blocks }));
  const file = readFileSync(join(root, "Generated Documents/docx.docx"));
  // The known structure is empty, so this reading rests on Word's own numbering. The loop below
  // holds it and the stored structure to the same result.
  const read = wordToPaper(file.slice().buffer, { spec: { sections: [] }, records: [] });
  for (const paper of [readPaper(currentEditorStructure(file)?.spec ?? ""), read.ok ? read.paper : undefined]) {
    const lists = paper?.sections.flatMap(({ numbered: items, numberedStart, numberedCount }) =>
      items ? [[items.join(), numberedStart, numberedCount !== undefined]] : [],
    );
    expect(lists).toEqual([
      ["Rent,Costs", undefined, true],
      ["New", undefined, false],
      ["Start,End", undefined, true],
    ]);
  }
});

test("a table that only sets two signatures beside each other is built without lines, and read so again", async () => {
  const table = {
    headers: ["**A, LLC**\nBy: ____", "**B, LLC**\nBy: ____"],
    rows: [["Owner", "Manager"]],
    unlined: true,
  };
  await buildExample("docx", (spec) => JSON.stringify({ ...JSON.parse(spec), blocks: [{ type: "table", ...table }] }));
  const known = { spec: { sections: [] }, records: [] };
  const read = wordToPaper(readFileSync(join(root, "Generated Documents/docx.docx")).slice().buffer, known);
  // The underscores come back with backslashes, which keep them from being read as emphasis marks.
  // The widths are taken from the file, where the builder has set them, so any numbers will do.
  expect(read.ok && read.paper.sections[0]?.table).toEqual({
    widths: [expect.any(Number), expect.any(Number)],
    ...table,
    headers: table.headers.map((text) => text.replaceAll("_", "\\_")),
  });
});

test("a paper cites the matter's documents without the folder that only the assistant knows", async () => {
  // The assistant cites with the folder, the reader of the paper should see none. The same
  // function gives both forms, so only the folder can differ.
  const cite = (folder: string) => `[${folder}Discovery/Dale.pdf p.1: "Yes."]`;
  const block = { type: "paragraph", text: `He said so ${cite("sources/")}.` };
  await buildExample("docx", (spec) => JSON.stringify({ ...JSON.parse(spec), blocks: [block] }));
  const paper = docxParagraphs(readFileSync(join(root, "Generated Documents/docx.docx")));
  expect(paper).toContain(`He said so ${cite("")}.`);
  // The citation has quotation marks inside and goes into the middle of a JSON string. Encoding it
  // and cutting off the outer marks leaves them properly escaped.
  await buildExample("xlsx", (spec) =>
    spec.replace("Time records p. 3", JSON.stringify(cite("sources/")).slice(1, -1)),
  );
  const { units } = await scanFile(join(root, "Generated Documents/xlsx.xlsx"));
  expect(units?.join()).toContain(cite(""));
});

test("a section's sign stays on one line with its number", async () => {
  const text = "See 49 U.S.C. § 14706(a), Lee Decl. ¶¶ 4–8 and [AUTHORITY NEEDED: § 5 of the Act].";
  await buildExample("docx", (spec) => JSON.stringify({ ...JSON.parse(spec), blocks: [{ type: "paragraph", text }] }));
  const paper = docxParagraphs(readFileSync(join(root, "Generated Documents/docx.docx")));
  // Only the signs that stand right before their number in running text get a space that doesn't
  // break. In the open placeholder, "§ 5" keeps its ordinary space, as the placeholder has to stay
  // as it was written.
  expect(paper).toContain(text.replace("§ 14", "§\u00a014").replace("¶ 4", "¶\u00a04"));
});

test("a workbook that somebody has worked in is not built over", async () => {
  const path = "Generated Documents/xlsx.xlsx";
  expect(await buildExample("xlsx")).toContain("Wrote");
  // Building a second time over its own untouched work is allowed. It takes a cell changed by
  // somebody to make the next build refuse.
  expect(await buildExample("xlsx")).toContain("Wrote");
  const edit = `import openpyxl; w = openpyxl.load_workbook("${path}"); w.active["A1"] = "Mine"; w.save("${path}")`;
  await runInSandbox({ root, command: "python3", args: ["-c", edit] });
  expect(await buildExample("xlsx")).toContain("Nothing was written");
  // Later tests build the same workbook and expect it to be written. The edited one would stop
  // them.
  rmSync(join(root, path));
});

test("a page break copied along with a quotation spoils no file", async () => {
  // The doubled backslash puts \f into the JSON, where it becomes a form feed. XML allows no such
  // character, so a file that contained it could not be opened.
  const inHead = (spec: string) => spec.replace('"Date"', '"**Date**\\f\\n(2025) "');
  expect(await buildExample("docx", inHead)).toContain("Wrote");
  const text = docxParagraphs(readFileSync(join(root, "Generated Documents/docx.docx")));
  expect(text).toEqual(expect.arrayContaining(["Date", "(2025)"]));
  const inCell = (spec: string) => spec.replace("Time records", "Time\\frecords");
  expect(await buildExample("xlsx", inCell)).toContain("Wrote");
});

test("an exhibit whose title names other pages than its own is told of", async () => {
  // The first two pages bear no number and the third bears 1, so page N of the file bears N − 2.
  // The "1" before "Q." is the number of a line and must not be taken for the page's.
  makeEvidence(`import fitz
paper = fitz.open()
for number in range(60):
    page = paper.new_page()
    if number > 1: page.insert_text((500, 40), str(number - 1))
    page.insert_text((72, 90), "1   Q.  And then?")
paper.save("sources/transcript.pdf")`);
  const take = (pages: string) =>
    buildExample("evidence-packet", (spec) =>
      spec.replace("sources/moreno.pdf", "sources/transcript.pdf").replace("43-49", pages),
    );
  // Pages 41 to 47 of the file bear 39 to 45, which is not what the title says. Pages 43 to 49
  // bear 41 to 47 and agree with it.
  expect(await take("41-47")).toContain('Exhibit A is called "pages 41 to 47", and its pages bear the numbers 39, 40,');
  expect(await take("43-49")).not.toContain("is called");
  const untitled = (spec: string) => spec.replace(/"title": "[^"]*pages[^"]*"/, '"title": null');
  // A title that names no pages has nothing to be compared, so the answer is the one line "Wrote"
  // without a warning.
  expect(await buildExample("evidence-packet", untitled)).toMatch(/^Wrote .*\n$/);
});

test("an exhibit that was scanned on its side stands upright, with its number at its foot", async () => {
  // The page is wide, with its text running along the short side, as when a tall sheet is scanned
  // lying down.
  makeEvidence(`import fitz
paper = fitz.open()
paper.new_page(width=792, height=612).insert_text((700, 72), "Balance due", rotate=270)
paper.save("sources/sideways.pdf")`);
  const take = (exhibit: string) =>
    buildExample("evidence-packet", (spec) => spec.replace('"file": "sources/schedule.jpg"', exhibit));
  expect(await take('"file": "sources/sideways.pdf", "turn": 270')).toContain("Wrote");
  const read = `import fitz
packet = fitz.open("Generated Documents/evidence-packet.pdf")
page = next(page for page in packet if "Balance" in page.get_text())
places = [page.search_for(words)[0] * page.rotation_matrix for words in ("Balance due", "ALV-")]
print(*page.rect.br, places[0].width > places[0].height, places[1].width > places[1].height, places[1].y0 > 700)`;
  expect(await run("python3", ["-c", read])).toBe("612.0 792.0 True True True\n");
  // An unknown key is refused by name. Had it been passed over, the exhibit would have gone out
  // lying on its side.
  expect(await take('"file": "sources/sideways.pdf", "rotate": 270')).toContain("Unknown in an exhibit: rotate.");
});

// The form has a filled text field, a signature field of no size, and a number printed near its
// lower right corner. The copied page must keep the field's value as text that can be read.
test("a packet's pages keep what was filled into a signed form, and the number that they have already", async () => {
  const form = `from reportlab.pdfgen import canvas
page = canvas.Canvas("sources/form.pdf", pagesize=(612, 792))
page.acroForm.textfield(name="employer", value="Harbor Freight", x=72, y=600, width=200)
page.drawString(530, 16, "DEF-0012")
page.showPage()
page.save()
import fitz
paper = fitz.open("sources/form.pdf")
signature, field = paper.get_new_xref(), paper.get_new_xref()
paper.update_object(signature, "<</Type /Sig>>")
paper.update_object(field, f"<</Type /Annot /Subtype /Widget /FT /Sig /T (Unseen) /Rect [0 0 0 0] /V {signature} 0 R>>")
fields = paper.xref_get_key(paper[0].xref, "Annots")[1]
paper.xref_set_key(paper[0].xref, "Annots", f"{fields[:-1]} {field} 0 R]")
paper.saveIncr()`;
  makeEvidence(form);
  expect(await buildExample("pdf", (spec) => spec.replace("agreement", "form"))).toContain("Wrote");
  const read = `import fitz
paper = fitz.open("Generated Documents/pdf.pdf")
print(paper[0].get_text())
print(*(round(place.x0) for name in ("ALV-000101", "DEF-0012") for place in paper[0].search_for(name)))`;
  // The old number stays where it was, at 530 points from the left. The new one starts somewhere
  // in the two hundreds, so that neither covers the other.
  expect(await run("python3", ["-c", read])).toMatch(/Harbor Freight[\s\S]+\n2\d\d 530\n$/);
});

test("a colleague's comments beside the pages of an exhibit are named before the other side reads them", async () => {
  makeEvidence(`import fitz
paper = fitz.open()
page = paper.new_page()
page.insert_text((72, 72), "Rates")
page.add_text_annot((200, 200), "Our weak\\npoint")
page.add_highlight_annot(page.search_for("Rates")[0])
page.add_freetext_annot((72, 90, 200, 110), "Stands on the page")
paper.save("sources/commented.pdf")`);
  const told = await buildExample("pdf", (spec) => spec.replace("agreement", "commented"));
  // After two lines of introduction only the note is listed, with its line break turned into a
  // space. The highlight has no words, and the free text can be seen on the page anyway.
  expect(told.split("\n").slice(2)).toEqual(["- page 1: Our weak point", ""]);
  expect(await buildExample("pdf")).toMatch(/^Wrote .*\n$/);
});

test("a telephone's photo becomes an exhibit, and notes of a whole filing reach the paper that refers to them", async () => {
  makeEvidence(`import os, shutil, subprocess
shutil.copy("sources/schedule.jpg", "sources/photo.png")
subprocess.run(["heif-enc", "sources/photo.png", "-o", "sources/photo.heic"], check=True, capture_output=True)`);
  const packet = await buildExample("evidence-packet", (spec) => spec.replace("schedule.jpg", "photo.heic"));
  expect(packet).toContain("Wrote");
  const withNotes = (spec: string) => {
    const filing = JSON.parse(spec);
    filing.papers[0].blocks.push({ type: "paragraph", text: "Harbor refused.[^1]" });
    // The note is given beside the papers and not inside the motion, which alone refers to it. So
    // the builder has to hand notes of the whole filing down to its papers.
    return JSON.stringify({ ...filing, footnotes: { 1: "By letter of May 3." } });
  };
  expect(await buildExample("court-filing", withNotes)).toContain("Wrote");
  const notes = readZipEntry(
    readFileSync(join(root, "Generated Documents/Motion to Compel.docx")),
    "word/footnotes.xml",
  );
  expect(notes?.toString()).toContain("By letter of May 3.");
  // The editor can't carry notes, and the order beside the motion has none.
  const isEditable = (name: string) =>
    currentEditorStructure(readFileSync(join(root, `Generated Documents/${name}.docx`))) !== undefined;
  expect(["Motion to Compel", "Proposed Order"].map(isEditable)).toEqual([false, true]);
});

// Each row spoils one place of a working example: the skill, the words to replace, what to put
// there, and the part of the complaint that must name the fault. Every other part is known to
// build, so the complaint can come only from that change.
test.each([
  ["an unknown block", "docx", '"type": "quote"', '"type": "quotation"', "'quotation' is no type of block"],
  ["a footnote without a text", "docx", '"footnotes": {"1"', '"footnotes": {"2"', "refers to [^1]"],
  ["a row that is too short", "docx", '"May 3, 2025", ', "", "row 1 has 1 cells, the header has 2"],
  ["a court that was not resolved", "fl-motion", "fl-trial", "fl-dca", "Call courtFormat with that court first"],
  ["pages that a file does not have", "evidence-packet", "43-49", "58-61", "outside the file, which has 60 pages"],
  ["a photograph that is a program", "evidence-packet", "schedule.jpg", "program.jpg", "cannot identify image file"],
  ["text where a number belongs", "xlsx", "12.5", '"12.5 h"', "instead of a number"],
])("%s is named, and nothing is written", async (_, skill, from, to, complaint) => {
  // Compares the names in the folder before and after, so that a file begun and left behind by a
  // failed build would show.
  const before = documents();
  expect(await buildExample(skill, (spec) => spec.replace(from, to))).toContain(complaint);
  expect(documents()).toEqual(before);
});

test("the skills without a builder are whole", async () => {
  // Looks at all the loaded skills, also those with a builder. Listing names instead of counting
  // them makes a failure say which skill has concerns.
  expect(skills.filter(({ qaConcerns }) => qaConcerns).map(({ name }) => name)).toEqual([]);
  await open("app-help");
  expect(existsSync(join(root, ".tolvo/skills/app-help/user-guide.md"))).toBe(true);
});
