/*
 * Follows documents from a flat list to the rows on screen. openCaseFile sorts and filters them
 * into a tree, a list and an archive; searchIn narrows the list; layOutRows turns the result into
 * visible rows according to what is open. The remaining tests cover the marks that a row carries
 * for its status and type.
 */
import { expect, test } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import type { LiteDoc } from "../../platform/matter/lite-docs";
import { hasTwin, layOutRows, openCaseFile, searchIn } from "./case-file";
import { mediaNote, statusNote, typeStamp } from "./document-rules";

const id = (name: string) => name as Id<"documents">;
/**
 * The path serves as id, so row keys read like paths. A path without a slash gives lastIndexOf -1,
 * and the slice from 0 keeps the whole name. Values in `more` win over the defaults.
 */
const paper = (relativePath: string, more: Partial<LiteDoc> = {}): LiteDoc =>
  ({
    _id: id(relativePath),
    filename: relativePath.slice(relativePath.lastIndexOf("/") + 1),
    relativePath,
    fileType: "pdf",
    status: "ready",
    source: "upload",
    createdAt: 0,
    updatedAt: 0,
    sizeBytes: 1,
    ...more,
  }) as LiteDoc;

/**
 * Each paper stands for one rule: titled evidence, generated, the firm's own work, a nested
 * folder, undesignated, and three archived at different moments. All have the same createdAt.
 */
const rows = [
  paper("Pleadings/Complaint.pdf", { title: "Complaint of Elena Reyes", evidenceStatus: "evidence" }),
  paper("Memo.docx", { source: "generated" }),
  paper("Our draft.docx", { provenance: "firm_work_product" }),
  paper("Pleadings/Old/Answer.pdf", { evidenceStatus: "not_usable" }),
  paper("Photo.jpg"),
  paper("Copy.pdf", { archivedAt: 5 }),
  paper("Copy 2.pdf", { archivedAt: 9 }),
  paper("Old draft.docx", { provenance: "firm_work_product", archivedAt: 2 }),
];
const all = { designation: "all" } as const;
/**
 * Writes each row as its key, indented two spaces per level, so the expected lists show the
 * nesting. The archive row has no depth and counts as 0.
 */
const shown = (view: Parameters<typeof layOutRows>[0]) =>
  layOutRows(view).map((row) => `${"  ".repeat(row.kind === "archive" ? 0 : row.depth)}${row.rowKey}`);
/**
 * Spread last, or overridden by what a test opens.
 */
const closed = { openFolders: new Set<string>(), isArchiveOpen: false };

test("the case file is what the firm received, newest first, with the archive at its end", () => {
  const file = openCaseFile(rows, all);
  expect(file.listed.map((row) => row.filename)).toEqual(["Photo.jpg", "Answer.pdf", "Complaint.pdf"]);
  expect(shown({ ...file, ...closed })).toEqual(["folder Pleadings", "Photo.jpg", "archive"]);
  // Only "Pleadings" is open, so "Old" shows as a row but its Answer.pdf does not. The archive
  // runs by moment of archiving, 9, 5, 2, and includes the firm's own draft that the list above
  // leaves out.
  expect(shown({ ...file, openFolders: new Set(["Pleadings"]), isArchiveOpen: true })).toEqual([
    "folder Pleadings",
    "  folder Pleadings/Old",
    "  Pleadings/Complaint.pdf",
    "Photo.jpg",
    "archive",
    "Copy 2.pdf",
    "Copy.pdf",
    "Old draft.docx",
  ]);
});

test("papers stand in a folder as people count them, whenever each arrived", () => {
  const file = openCaseFile(
    ["Exhibit 2.pdf", "Exhibit 10.pdf", "Exhibit 1.pdf"].map((name) => paper(name)),
    all,
  );
  // Compared as plain text, "Exhibit 10" would come before "Exhibit 2". The order must hold in a
  // folder and in a search result alike.
  const inOrder = ["Exhibit 1.pdf", "Exhibit 2.pdf", "Exhibit 10.pdf"];
  expect(shown({ ...file, ...closed })).toEqual(inOrder);
  expect(shown({ ...file, ...closed, found: searchIn(file.listed, "exhibit") })).toEqual(inOrder);
});

test("papers of one name in one folder are told apart", () => {
  // Ids of their own, as both would otherwise get the same one from their path.
  const twins = ["a", "b"].map((key) => paper("NDA.docx", { _id: id(key) }));
  // The third NDA lies in another folder and must not count as a twin.
  const file = openCaseFile([...twins, paper("Lease.docx"), paper("Signed/NDA.docx")], all);
  const rows = layOutRows({ ...file, ...closed, openFolders: new Set(["Signed"]) });
  expect(rows.map((row, index) => [row.rowKey, hasTwin(rows, index)])).toEqual([
    ["folder Signed", false],
    ["Signed/NDA.docx", false],
    ["Lease.docx", false],
    ["b", true],
    ["a", true],
  ]);
});

test("designation and set narrow the list together", () => {
  // Of the two papers under "Pleadings" only the complaint is evidence, hence a total of 1.
  expect(openCaseFile(rows, { designation: "evidence" }).tree.subfolders).toMatchObject([{ total: 1 }]);
  // The answer belongs to the set but is marked not usable, so "unreviewed" leaves only the photo.
  const members = new Set([id("Photo.jpg"), id("Pleadings/Old/Answer.pdf")]);
  expect(openCaseFile(rows, { designation: "unreviewed", members }).listed).toMatchObject([{ filename: "Photo.jpg" }]);
});

test("a search finds every word in name, title or folder", () => {
  const { listed, ...file } = openCaseFile(rows, all);
  // Case and extra spaces do not matter, and the words may match in different places: "reyes" in
  // the title, "pleadings" in the folder. "reyes photo" finds nothing, since no single paper has
  // both.
  const found = searchIn(listed, " REYES  pleadings ");
  // Results stand flat, without their folder row, even while that folder is closed.
  expect(shown({ ...file, archived: [], found, ...closed })).toEqual(["Pleadings/Complaint.pdf"]);
  expect(searchIn(listed, "reyes photo")).toEqual([]);
});

// The pairs mark the limits: the stored wording is matched with its capital letter, "no speech"
// counts for audio but not for a PDF, and a file still processing gets no mark even if it is
// locked.
test.each([
  [{ passwordLocked: true, fileType: "video" }, "LOCKED"],
  [{ statusDetail: "Stored — password-protected" }, "LOCKED"],
  [{ statusDetail: "stored — password-protected" }, undefined],
  [{ fileType: "audio", statusDetail: "no speech detected in 3 minutes" }, "NO SPEECH"],
  [{ fileType: "pdf", statusDetail: "No speech detected" }, undefined],
  [{ status: "processing", passwordLocked: true }, undefined],
  [
    {
      fileType: "other",
      statusDetail: "Stored — files of this kind are not read. Unpack an archive to have its papers read.",
    },
    "NO TEXT",
  ],
  [{ fileType: "image", statusDetail: "Stored — small image, not described" }, "NO TEXT"],
  [{ fileType: "other", statusDetail: "Raw text only — its messages are not taken apart" }, "RAW TEXT"],
] as [Partial<LiteDoc>, string | undefined][])("%o is marked %s", (facts, tag) =>
  expect(mediaNote(paper("a", facts))?.tag).toBe(tag),
);

test("what happens to a file comes before what is known of it, and an e-mail is an e-mail", () => {
  expect(statusNote(paper("a", { status: "processing_ocr" }), "Reading page 3")?.tag).toBe("READING PAGE 3");
  expect(statusNote(paper("a", { status: "needs_ocr" }), undefined)).toMatchObject({ tag: "NEEDS OCR", isBad: true });
  expect(typeStamp({ fileType: "eml" }, "correspondence")?.label).toBe("email");
  // "constructor" is a property every plain object inherits, so a careless lookup by class name
  // would find something. An unknown class must give no stamp.
  expect(typeStamp({ fileType: "pdf" }, "constructor")).toBeUndefined();
});
