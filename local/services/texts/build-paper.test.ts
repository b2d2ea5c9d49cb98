/** A paper of our own that somebody has changed in Word is saved in that file, and built anew only as long as nobody has. */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { strFromU8, unzipSync } from "fflate";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { buildPaper } from "../../../backend/lib/reading/readingService";
import { openWordFile, withTexts } from "../../../main/legal/word/docx-parts";
import { currentEditorStructure } from "../../../main/legal/word/editor-structure";
import { docToPaper, paperToDoc, readPaper } from "../../../shared/editor/paper";
import { createClock } from "../clock";
import { type Storage, startStorage } from "../storage";

const folder = mkdtempSync(join(tmpdir(), "paper-"));
let storage: Storage;
beforeAll(async () => {
  storage = await startStorage({ data: join(folder, "storage"), clock: createClock() });
  // The tests hand `buildPaper` only keys and no storage. It has to find this one through the
  // global, so the address is set before the first test runs.
  vi.stubGlobal("tolvoServices", { storage: storage.url });
});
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
  // The earlier words come from the file itself, so a second edit begins with what the first one
  // saved.
  const earlierSpec = currentEditorStructure(bytes)?.spec ?? "";
  const paper = readPaper(earlierSpec);
  const doc = paper && paperToDoc(paper);
  if (!doc) throw new Error("The editor can't open this paper.");
  await storage.objects.put("earlier", [bytes], "docx");
  // Even an edit that changes nothing goes from paper to editor document and back, so whatever
  // that round trip loses shows up in the saved file.
  const spec = change(JSON.stringify(docToPaper(doc, paper)));
  const answer = await buildPaper({
    spec,
    title: "Motion",
    targetKey: "saved",
    earlierKey: "earlier",
    earlierSpec,
  });
  // A refusal stores no file, and the key may still hold what an earlier call saved: without this
  // check the lines below would read that.
  expect(answer.refusal).toBe(undefined);
  const saved = await buffer(storage.objects.read("saved"));
  return { saved, spec, xml: openWordFile(saved)?.text(DOCUMENT) ?? "" };
}

test("what somebody highlights in Word outlives the edits here, also those of the caption", async () => {
  const earlier = { earlierKey: "", earlierSpec: "" };
  await buildPaper({ spec: JSON.stringify(SPEC), title: "Motion", targetKey: "built", ...earlier });
  const built = await buffer(storage.objects.read("built"));
  const as = (xml: string) => withTexts(built, new Map([[DOCUMENT, xml]])) as Uint8Array;
  const original = openWordFile(built)?.text(DOCUMENT) ?? "";
  const marked = original
    .replace(/<w:r>(?=<w:t[^>]*>Rent)/, '<w:r><w:rPr><w:highlight w:val="yellow"/></w:rPr>')
    .replace(/(<w:t[^>]*>)second fact/, "$1second fact, as Word has it");
  // A `replace` that finds nothing returns its text unchanged, so a pattern that doesn't fit the
  // built file fails here, and not as a lost highlight further down.
  expect(marked).toContain("w:highlight");

  // Edits the JSON as text: the quotes in the last replacement end one item and begin another,
  // which gives `first fact`, `one more`, `second fact`. So the item that was reworded in Word
  // moves from second to third place and must still keep its words.
  const change = (spec: string) =>
    spec
      .replace("The tenant", "The late tenant")
      .replace("HARBOR FREIGHT", "HARBOR LINES")
      .replace("first fact", 'first fact","one more');
  const once = await edit(as(marked), change);
  const words = ["highlight", "The late tenant", "HARBOR LINES", "one more", "second fact, as Word has it"];
  expect(words.filter((each) => !once.xml.includes(each))).toEqual([]);
  expect(once.xml).not.toContain("HARBOR FREIGHT");
  // The file tells its new words, and is changed in place again.
  expect(JSON.parse(currentEditorStructure(once.saved)?.spec ?? "")).toEqual(JSON.parse(once.spec));
  const twice = await edit(once.saved, (spec) => spec.replace("late tenant", "tenant"));
  expect(twice.xml).toContain("w:highlight");
  // With its blanks the text must stand unbroken in the XML, so the edit may not split it into
  // several runs.
  expect(twice.xml).toContain(" The tenant ");

  // With no change in Word and none here, the result has to match the first build letter for
  // letter.
  const untouched = await edit(built, (spec) => spec);
  expect(untouched.xml).toBe(original);
});

test("a paper is never built on a file that its structure names", async () => {
  const earlier = { earlierKey: "", earlierSpec: "" };
  const build = async (targetKey: string, more: object) => {
    await buildPaper({ spec: JSON.stringify({ ...SPEC, ...more }), title: "Motion", targetKey, ...earlier });
    return buffer(storage.objects.read(targetKey));
  };
  const closed = join(folder, "Settlement offer.docx");
  writeFileSync(closed, await build("closed", { footer_title: "At most 4,200,000" }));
  const got = unzipSync(await build("own", { letterhead: { template: closed, is_filled: true } }));
  // Looks through each part of the archive, since a Word file keeps its footers in parts of their
  // own, outside `word/document.xml`.
  expect(Object.values(got).map((part) => strFromU8(part))).not.toContainEqual(expect.stringContaining("4,200,000"));
});
