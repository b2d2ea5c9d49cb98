/*
 * Runs the saving, naming and opening functions against real files in a temporary folder, while
 * `shellScript` supplies the answers of the system's dialogs and records what the shell was asked
 * to do. Tests that save point `app.getPath` at that folder, queue the dialog's answers and then
 * read the result back from disk. The module keeps one save location once it is made, so its store
 * file stays in the folder of whichever test saved first.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { app } from "electron";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { shellScript } from "../../local/shell/script";
import { openWordFile } from "../legal/word/docx-parts";
import { documentXml, makeDocx } from "../legal/word/testing";
import { openOrReveal, printLocalFile, saveBytesWithDialog, writeTemp } from "./save-and-open";
import { createSaveLocation } from "./save-location";
import { offeredFilename, pathWithExtension, sanitizeFilename, saveFiltersFor } from "./saved-file-names";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tolvo-files-"));
  shellScript.reset();
});
afterEach(() => vi.restoreAllMocks());

// Unsafe runs become one underscore before leading dots and spaces go, so "../../etc/passwd" turns
// into ".._.._etc_passwd" and then "_.._etc_passwd". A device name counts only as the whole stem:
// "con.tar" is none. A long name keeps its extension within 200 characters, 196 + 4 for ".pdf".
// Where the cut itself would leave ".exe" at the end, the dot must go, or the name would gain a
// type it never had.
test.each([
  ["  ..report?.pdf", "report_.pdf"],
  ["Müller v. 山田\t(final).docx", "Müller v. 山田_final_.docx"],
  ["../../etc/passwd", "_.._etc_passwd"],
  ["???", "document"],
  ["Pen\u0303a v. Mun\u0303oz.pdf", "Peña v. Muñoz.pdf"], // as Macs write it
  ["हिन्दी पत्र.pdf", "हिन्दी पत्र.pdf"],
  ["CON.docx", "_CON.docx"],
  ["lpt0.txt", "_lpt0.txt"],
  ["con.tar.gz", "con.tar.gz"],
  ["a".repeat(300), "a".repeat(200)],
  [`${"a".repeat(300)}.pdf`, `${"a".repeat(196)}.pdf`],
  [`${"a".repeat(196)}.exe, signed by both`, `${"a".repeat(196)}_exe`],
  // Disks count bytes.
  [`${"令".repeat(100)}.pdf`, `${"令".repeat(78)}.pdf`],
])("%j is written as %j", (name, safe) => expect(sanitizeFilename(name)).toBe(safe));

test("an earlier version is offered under a name that tells its number", () =>
  expect(["Motion (v3).docx", "../Call — Transcript?.pdf"].map(offeredFilename)).toEqual([
    "Motion (v3).docx",
    "_Call — Transcript_.pdf",
  ]));

// The extension is taken from the suggested name in lower case. With "Brief.docx" and "Brief
// (2).docx" there, the count goes on to 3. A choice that already ends in the extension, in
// whatever case, is kept even if the file exists. "longextension" exceeds eight characters, so
// nothing is appended.
test.each([
  ["Brief", "brief.DOCX", [], "Brief.docx"],
  ["Brief", "brief.DOCX", ["Brief.docx", "Brief (2).docx"], "Brief (3).docx"],
  ["Brief.DOCX", "brief.docx", ["Brief.DOCX"], "Brief.DOCX"],
  ["Brief", "brief.longextension", [], "Brief"],
])("%s chosen for %s beside %j becomes %s", (chosen, name, there, path) => {
  expect(pathWithExtension(chosen, name, (each) => (there as string[]).includes(each))).toBe(path);
});

test("the dialog offers the file's own type first", () => {
  expect(saveFiltersFor("a.PDF")?.[0]).toEqual({ name: "PDF Document", extensions: ["pdf"] });
  // A type without a name of its own is called after its letters.
  expect(saveFiltersFor("a.rtf")?.map(({ name }) => name)).toEqual(["RTF File", "All Files"]);
  expect(saveFiltersFor("a")).toBeUndefined();
});

test("each save opens where the last one went, while that folder is there", async () => {
  const storeFile = join(folder, "save-last-dir.json");
  const create = () => createSaveLocation({ storeFile, fallbackDir: "/downloads", onError: () => {} });
  const first = create();
  expect(await first.defaultPathFor("a.pdf")).toBe("/downloads/a.pdf");
  first.remember(join(folder, "b.pdf"));
  // A relative path is ignored, so the store must still hold the folder from the call before.
  first.remember("relative/b.pdf");
  expect(readFileSync(storeFile, "utf8")).toBe(JSON.stringify({ dir: folder }));
  // A new instance has nothing in memory, which proves that the folder came from the store file.
  expect(await create().defaultPathFor("a.pdf")).toBe(join(folder, "a.pdf"));
  writeFileSync(storeFile, JSON.stringify({ dir: join(folder, "gone") }));
  expect(await create().defaultPathFor("a.pdf")).toBe("/downloads/a.pdf");
});

test("a save writes the whole file or leaves the earlier one", async () => {
  vi.spyOn(app, "getPath").mockReturnValue(folder);
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const save = (text: string) => saveBytesWithDialog(undefined, Buffer.from(text), "Brief?.pdf");
  expect(await save("x")).toEqual({ canceled: true });

  const path = join(folder, "Chosen.pdf");
  // One answer for each save. The first lacks its extension and gets it; the second names the file
  // in full, since "Chosen" again would lead to "Chosen (2).pdf".
  shellScript.answer("showSaveDialog", join(folder, "Chosen"), path);
  expect(await save("first")).toEqual({ savedPath: path });
  await save("second");
  expect(readFileSync(path, "utf8")).toBe("second");
  // No part file may be left beside the saved one.
  expect(readdirSync(folder).sort()).toEqual(["Chosen.pdf", "save-last-dir.json"]);

  // A folder whose name merely begins with "taken.pdf". The path chosen below runs through a plain
  // file in it, so writing fails with ENOTDIR, which isn't among the blocked codes and reaches the
  // caller unchanged.
  const taken = mkdtempSync(join(folder, "taken.pdf"));
  writeFileSync(join(taken, "file"), "");
  shellScript.answer("showSaveDialog", `${taken}/file/x.pdf`);
  await expect(save("third")).rejects.toThrow("ENOTDIR");
});

test("a paper leaves without the model that still has the words taken out of it", async () => {
  const model = (name: string) => ({ [name]: "<tolvoStructure>b3VyIGxpbWl0</tolvoStructure>" });
  const others = { "word/document.xml": documentXml(""), "customXml/item2.xml": "<theirs/>" };
  // As it was built, and as Word saves it.
  const paper = makeDocx({ ...others, ...model("customXml/tolvoStructure.xml"), ...model("customXml/item1.xml") });
  const given = openWordFile(readFileSync(await writeTemp(paper, "Letter.docx")));
  // If the file couldn't be opened, this would be undefined and fail too, not pass as empty.
  expect(given?.names.filter((name) => given.text(name)?.includes("b3VyIGxpbWl0"))).toEqual([]);
  expect(Object.keys(others).map((name) => given?.text(name))).toEqual(Object.values(others));

  vi.spyOn(app, "getPath").mockReturnValue(folder);
  const path = join(folder, "Letter.docx");
  shellScript.answer("showSaveDialog", path, path);
  await saveBytesWithDialog(undefined, paper, "Letter.docx");
  // The part stays in the package, emptied.
  expect(openWordFile(readFileSync(path))?.text("customXml/item1.xml")).toBe("<tolvoStructure/>");
  // A signature covers every part.
  const signed = makeDocx({ ...model("customXml/item1.xml"), "_xmlsignatures/sig1.xml": "" });
  await saveBytesWithDialog(undefined, signed, "Letter.docx");
  // Byte for byte the same, model included, as any change would break the signature.
  expect(readFileSync(path)).toEqual(signed);
});

test("documents are opened, whatever else might run is only shown", async () => {
  const document = await writeTemp(Buffer.from("x"), "a:b.PDF");
  const mail = await writeTemp(Buffer.from("x"), "mail.eml");
  expect(existsSync(document) && document.endsWith("/a_b.PDF")).toBe(true);
  const program = join(folder, "Memo.pdf");
  // The link's name ends in an openable extension, so the link check alone decides that it is only
  // shown.
  symlinkSync("run.command", program);
  shellScript.takeAsked();
  await openOrReveal(document);
  await openOrReveal(program);
  expect(await printLocalFile(mail)).toEqual({ printedVia: "revealed" });
  expect(shellScript.takeAsked().map(({ kind }) => kind)).toEqual(["openPath", "showItemInFolder", "showItemInFolder"]);
  // The name passes as a document, so the error stems from the text that `openPath` gives back.
  await expect(openOrReveal(join(folder, "missing.pdf"))).rejects.toThrow("Could not open the file: ");
});
