/** A paper of our own that somebody has changed in Word is saved in that file, and built anew only as long as nobody has. */
import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { buildPaper } from "../../../../backend/lib/reading/readingService";
import { readAsPaper } from "../../../../backend/lib/word/wordService";
import { openWordFile, withTexts } from "../../../../main/legal/word/docx-parts";
import { currentEditorStructure } from "../../../../main/legal/word/editor-structure";
import { docToPaper, paperToDoc, readPaper } from "../../../../shared/editor/paper";
import { wordToPaper } from "../../../../shared/editor/word-to-paper";
import { AS_PRINTED, readLines } from "../../../../shared/word/paragraphs";
import { createClock } from "../../clock";
import { type Storage, startStorage } from "../../storage";

/**
 * Shared by all tests here: it holds the storage's data and the letter files, and is the home
 * folder of the letter script.
 */
const folder = mkdtempSync(join(tmpdir(), "paper-"));
let storage: Storage;
beforeAll(async () => {
  storage = await startStorage({ data: join(folder, "storage"), clock: createClock() });
  vi.stubGlobal("tolvoServices", { storage: storage.url });
});
// The storage stops first, because its data lies in the folder that is deleted next.
afterAll(async () => {
  await storage.stop();
  rmSync(folder, { recursive: true, force: true });
});
const DOCUMENT = "word/document.xml";

const caption = {
  court: ["IN THE CIRCUIT COURT"],
  first: { names: ["ELENA ALVAREZ"], label: "Plaintiff" },
  second: { names: ["HARBOR FREIGHT"], label: "Defendant" },
  caseLines: ["CASE NO. 1"],
};
/**
 * The tests find their places by these very words, such as "Rent", "The tenant" and "never", so a
 * change here has to be made in their patterns too.
 */
const content = ["Rent is due on [DATE]. The tenant **never** paid."];
const SPEC = {
  court_format: "fl-trial",
  sections: [
    { heading: "Facts", content, caption, numbered: ["first fact", "second fact"] },
    { heading: "", content: [], signature: { lines: ["Ada Marlow"] } },
  ],
};

/** What a lawyer sees of a saved file, and the structure that the next edit begins with. */
async function edit(bytes: Uint8Array, change: (text: string) => string) {
  // A structure inside the file wins. Only a file without one is read from its Word text, and then
  // buildPaper gets an empty earlierSpec as well.
  const earlierSpec = currentEditorStructure(bytes)?.spec ?? "";
  const read = earlierSpec ? undefined : wordToPaper(bytes.slice().buffer);
  const paper = read?.ok ? read.paper : readPaper(earlierSpec);
  const doc = paper && paperToDoc(paper);
  if (!doc) throw new Error("The editor can't open this paper.");
  // Every call overwrites "earlier" and "saved", so calls must not overlap; a result stays usable
  // later because its bytes are returned.
  await storage.objects.put("earlier", [bytes], "docx");
  // The change works on JSON text after a round trip through the editor's document, so a
  // replacement has to keep the JSON valid.
  const spec = change(JSON.stringify(docToPaper(doc, paper)));
  const answer = await buildPaper({
    spec,
    title: "Motion",
    targetKey: "saved",
    earlierKey: "earlier",
    earlierSpec,
  });
  expect(answer.refusal).toBe(undefined);
  const saved = await buffer(storage.objects.read("saved"));
  return { saved, spec, told: answer.spec, xml: openWordFile(saved)?.text(DOCUMENT) ?? "" };
}

test("what somebody highlights in Word outlives the edits here, also those of the caption", async () => {
  const earlier = { earlierKey: "", earlierSpec: "" };
  await buildPaper({ spec: JSON.stringify(SPEC), title: "Motion", targetKey: "built", ...earlier });
  const built = await buffer(storage.objects.read("built"));
  // Swaps the document part alone: the structure in the file still has the old words, as after an
  // edit in Word.
  const as = (xml: string) => withTexts(built, new Map([[DOCUMENT, xml]])) as Uint8Array;
  const original = openWordFile(built)?.text(DOCUMENT) ?? "";
  const marked = original
    .replace(/<w:r>(?=<w:t[^>]*>Rent)/, '<w:r><w:rPr><w:highlight w:val="yellow"/></w:rPr>')
    .replace(/(<w:t[^>]*>)second fact/, "$1second fact, as Word has it");
  // A replace that matches nothing returns its input silently, so this tells a pattern that no
  // longer fits from a highlight that an edit lost.
  expect(marked).toContain("w:highlight");

  // The last replacement closes one JSON string and opens another: the list of "first fact" and
  // "second fact" gets "one more" between them.
  const change = (spec: string) =>
    spec
      .replace("The tenant", "The late tenant")
      .replace("HARBOR FREIGHT", "HARBOR LINES")
      .replace("first fact", 'first fact","one more');
  const once = await edit(as(marked), change);
  const words = ["highlight", "The late tenant", "HARBOR LINES", "one more", "second fact, as Word has it"];
  // Comparing the missing words with an empty list makes a failure name them.
  expect(words.filter((each) => !once.xml.includes(each))).toEqual([]);
  expect(once.xml).not.toContain("HARBOR FREIGHT");
  // The file tells its new words, and is changed in place again.
  expect(JSON.parse(currentEditorStructure(once.saved)?.spec ?? "")).toEqual(JSON.parse(once.spec));
  // Starts from the saved result, so the highlight has to survive a second round as well.
  const twice = await edit(once.saved, (spec) => spec.replace("late tenant", "tenant"));
  expect(twice.xml).toContain("w:highlight");
  expect(twice.xml).toContain(" The tenant ");

  // An edit that changes nothing must give back the document part character for character.
  const untouched = await edit(built, (spec) => spec);
  expect(untouched.xml).toBe(original);
});

test("a court paper comes back from Word, which leaves out how it was built, and keeps what was done there", async () => {
  const { objects } = storage;
  const first = { spec: JSON.stringify(SPEC), earlierKey: "", earlierSpec: "" };
  await buildPaper({ ...first, title: "Motion", targetKey: "built" });
  const built = await buffer(objects.read("built"));
  // Drops the part with the structure and zips the rest again, so the paper can only be recognised
  // with the help of an earlier copy.
  const inWord = async (key: string, bytes: Uint8Array, change: (xml: string) => string) => {
    const { "customXml/tolvoStructure.xml": _, ...parts } = unzipSync(bytes);
    const xml = strToU8(change(strFromU8(parts[DOCUMENT] ?? new Uint8Array())));
    await objects.put(key, [zipSync({ ...parts, [DOCUMENT]: xml })], "docx");
  };
  // The earlier copy and its spec serve only to read the file that came from Word. The build then
  // starts from that file itself and the paper just read from it, so both describe the same state,
  // and what was done in Word is not taken for an edit made here.
  const editAgain = async (key: string, earlierKey: string, earlierSpec: string, change: (spec: string) => string) => {
    const read = await readAsPaper({ storageKey: key, earlierKey, earlierSpec });
    if (!read.ok) throw new Error(read.reasons.join());
    const [before, targetKey] = [JSON.stringify(read.paper), `${key} saved`];
    const spec = change(before);
    const request = { spec, title: "Motion", targetKey, earlierKey: key, earlierSpec: before };
    expect((await buildPaper(request)).refusal).toBeUndefined();
    const bytes = await buffer(objects.read(targetKey));
    return { bytes, spec, targetKey, xml: openWordFile(bytes)?.text(DOCUMENT) ?? "" };
  };
  // Only the opening tag of the run is replaced, since the pattern merely looks ahead at its text.
  const marked = '<w:r><w:rPr><w:highlight w:val="yellow"/></w:rPr>';
  await inWord("word", built, (xml) => xml.replace(/<w:r>(?=<w:t[^>]*>Rent)/, marked).replace("never", "hardly ever"));
  // Without an earlier copy to compare with, the same file is refused.
  expect(await readAsPaper({ storageKey: "word", earlierKey: "", earlierSpec: "" })).toMatchObject({ ok: false });
  const spec = currentEditorStructure(built)?.spec ?? "";
  const once = await editAgain("word", "built", spec, (text) => text.replace("HARBOR FREIGHT", "HARBOR LINES"));
  for (const words of ["w:highlight", "hardly ever", "HARBOR LINES"]) expect(once.xml).toContain(words);
  // The second round builds on the first: its earlier copy is "word saved", with the spec that was
  // built into it. "HARBOR LINES" must therefore last although only the first round wrote it.
  await inWord("word again", once.bytes, (xml) => xml.replace("second fact", "last fact"));
  const twice = await editAgain("word again", once.targetKey, once.spec, (text) => text.replace("ELENA", "ELLEN"));
  for (const words of ["w:highlight", "HARBOR LINES", "last fact", "ELLEN"]) expect(twice.xml).toContain(words);
});

test("a paper is never built on a file that its structure names", async () => {
  const earlier = { earlierKey: "", earlierSpec: "" };
  // Fields in `more` are laid over SPEC, and the empty earlier key and spec make this a first
  // build.
  const build = async (targetKey: string, more: object) => {
    await buildPaper({ spec: JSON.stringify({ ...SPEC, ...more }), title: "Motion", targetKey, ...earlier });
    return buffer(storage.objects.read(targetKey));
  };
  // A real paper on the disk, with a sum in its footer that stands nowhere else, so finding the
  // sum in another file shows where it came from.
  const closed = join(folder, "Settlement offer.docx");
  writeFileSync(closed, await build("closed", { footer_title: "At most 4,200,000" }));
  const got = unzipSync(await build("own", { letterhead: { template: closed, is_filled: true } }));
  // Looks through every part of the package, since a template's text could land in a header or
  // footer as well as in the body.
  expect(Object.values(got).map((part) => strFromU8(part))).not.toContainEqual(expect.stringContaining("4,200,000"));
});

test("the head of a letter's later pages says the date and recipient that were written on its first", async () => {
  const recipient = ["Dale O'Neil, Esq.", "Reyes & Kline", "Miami, Florida 33301"];
  // Forty paragraphs of five sentences each make the letter longer than one page.
  const blocks = Array.from({ length: 40 }, () => ({ type: "paragraph", text: "Rent is due each month. ".repeat(5) }));
  const letter = { date: "January 4, 2027", recipient, re: "Rent", salutation: "Dear Mr. O'Neil:", signer: ["Ada"] };
  // The dots in "O.Neil" accept a straight or a curly apostrophe. The group keeps what stands
  // between the name and the salutation, and the "&" in the new name has to come through XML
  // unharmed.
  const edits = (spec: string) =>
    spec
      .replace("January 4", "January 6")
      .replace(/Dale O.Neil, Esq\.(.*?)Dear Mr. O.Neil/, "Ann & Bo Poe$1Dear Ms. Poe");
  const headOf = (bytes: Uint8Array) => readLines(openWordFile(bytes)?.text("word/header1.xml") ?? "", AS_PRINTED);
  // Changes the first match in one part and leaves the structure in the file, unlike the helper of
  // the same name above.
  const inWord = (bytes: Uint8Array, part: string, from: string, to: string) =>
    withTexts(bytes, new Map([[part, openWordFile(bytes)?.text(part)?.replace(from, to) ?? ""]])) as Uint8Array;

  const built = buildLetter({ ...letter, blocks });
  expect(headOf(built)).toEqual(["Dale O'Neil, Esq.", "January 4, 2027", "Page 2", ""]);
  const once = await edit(built, edits);
  expect(headOf(once.saved)).toEqual(["Ann & Bo Poe", "January 6, 2027", "Page 2", ""]);
  // Adds "VIA EMAIL" as an item after the date and changes the recipient's city. Neither belongs
  // in the head, which takes over the new date alone.
  const again = (spec: string) => spec.replace("January 6, 2027", 'May 1, 2027","VIA EMAIL').replace("Miami", "Tampa");
  const twice = await edit(once.saved, again);
  expect(headOf(twice.saved)).toEqual(["Ann & Bo Poe", "May 1, 2027", "Page 2", ""]);
  // Also where somebody has set its text in Word, or another program has left out how it was built.
  const set = inWord(built, DOCUMENT, "<w:r><w:t", "<w:r><w:rPr><w:i/></w:rPr><w:t");
  // Here the structure is gone, while `set` keeps its own and differs in the formatting of its
  // text.
  const foreign = withTexts(built, new Map([["customXml/tolvoStructure.xml", "<none/>"]])) as Uint8Array;
  for (const bytes of [set, foreign]) {
    expect(headOf((await edit(bytes, edits)).saved)).toEqual(["Ann & Bo Poe", "January 6, 2027", "Page 2", ""]);
  }
  // Puts name and date on one line with a tab between them; both must change there and the tab
  // must stay.
  const beside = inWord(built, "word/header1.xml", "O'Neil, Esq.", "O'Neil, Esq.</w:t><w:tab/><w:t>January 4, 2027");
  expect(headOf((await edit(beside, edits)).saved)?.[0]).toBe("Ann & Bo Poe\tJanuary 6, 2027");
  // The editor shows a head that stands on the first page as well.
  const shown = await edit(inWord(built, DOCUMENT, "<w:titlePg/>", ""), (spec) => spec.replace(/"sections".*/, edits));
  expect(readPaper(shown.told ?? "")?.stationery?.header).toContain("Ann & Bo Poe\nJanuary 6, 2027");
  // What somebody wrote into the head themselves is theirs.
  const own = inWord(built, "word/header1.xml", "January 4", "Sent on January 4");
  expect(headOf((await edit(own, edits)).saved)).toEqual(["Ann & Bo Poe", "Sent on January 4, 2027", "Page 2", ""]);
});

/** As the assistant does. */
function buildLetter(letter: object): Uint8Array {
  // Each call overwrites both files, which is why the bytes are read at once and returned.
  const [source, output] = [join(folder, "letter.json"), join(folder, "letter.docx")];
  writeFileSync(source, JSON.stringify(letter));
  // The script's path is relative, so the tests have to run from the folder that holds
  // "resources". A script that fails throws here.
  execFileSync("python3", ["resources/skills/demand-letter/make_letter.py", source, output], {
    env: { ...process.env, HOME: folder },
  });
  return readFileSync(output);
}

test("a notary's certificate from before it stood in a frame is edited in its place", async () => {
  const jurat = { text: ["Sworn to before me on ____."], lines: ["Notary Public"] };
  const sections = [
    { heading: "Facts", content },
    { heading: "", content: [], signature: { lines: ["Ada"], jurat } },
  ];
  const unchanged = { earlierKey: "", earlierSpec: "" };
  await buildPaper({ spec: JSON.stringify({ sections }), title: "Affidavit", targetKey: "sworn", ...unchanged });
  const built = await buffer(storage.objects.read("sworn"));
  // Takes the table away from around the certificate and keeps the paragraphs of its cell: the
  // pattern skips to the first paragraph and captures up to the closing tags. "late" goes into the
  // file only, not into its structure.
  const unframed = openWordFile(built)
    ?.text(DOCUMENT)
    ?.replace(/<w:tbl>(?:(?!<w:p>).)*(.*?)<\/w:tc><\/w:tr><\/w:tbl>/s, "$1")
    .replace("The tenant", "The late tenant");
  expect(unframed).not.toContain("<w:tbl>");
  const earlier = withTexts(built, new Map([[DOCUMENT, unframed ?? ""]])) as Uint8Array;
  const { xml } = await edit(earlier, (spec) => spec.replace("on ____", "on May 1"));
  // One match means that the certificate was neither doubled nor lost, and "late tenant" shows
  // that the file was edited and not built anew from the spec.
  expect([xml.match(/Sworn to/g)?.length, xml.includes("on May 1."), xml.includes("late tenant")]).toEqual([
    1,
    true,
    true,
  ]);
});
