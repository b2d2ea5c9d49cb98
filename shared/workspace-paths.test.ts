/*
 * Pins down the names and places that documents get in a workspace folder, and which paths count
 * as protected or generated. Tables feed single paths to pure functions; the other tests hand
 * whole sets of documents or matters to the naming functions and compare complete results. Ids and
 * creation times matter as much as names there, since they decide who keeps the plain name.
 */
import { expect, test } from "vitest";
import { sanitizePathSegment } from "./disk-file-names";
import { matchProtectedPath } from "./protected-paths";
import {
  isGeneratedDocPath,
  relatedCorpusRelPaths,
  relatedMatterFolders,
  uniqueSourceRelPaths,
} from "./workspace-paths";

// The long rows keep to 240 UTF-8 bytes: 118 two-byte letters plus ".pdf" make exactly 240, and an
// 80th three-byte letter after "x" would make 241. In the last row the cut falls right behind
// ".exe", so the dot becomes "_" and the shortened name gains no extension it didn't have.
test.each([
  ["a:b?.pdf", "a_b_.pdf"],
  [" Lease. ", "Lease"],
  ["...", "_"],
  ["", "_"],
  ["aux", "_aux"],
  ["Aux.Notes.txt", "_Aux.Notes.txt"],
  ["auxiliary.txt", "auxiliary.txt"],
  ["COM0", "COM0"],
  ["a\tb", "a_b"],
  ["nul .txt", "_nul .txt"],
  [`${"é".repeat(200)}.pdf`, `${"é".repeat(118)}.pdf`],
  [`x${"報".repeat(90)}`, `x${"報".repeat(79)}`],
  [`${"a".repeat(236)}.exe, signed by both`, `${"a".repeat(236)}_exe`],
])("segment %j becomes %j", (segment, clean) => expect(sanitizePathSegment(segment)).toBe(clean));

const doc = (id: string, filename: string, createdAt = 0, relativePath?: string) => ({
  id,
  filename,
  createdAt,
  ...(relativePath && { relativePath }),
});

test("documents never share a path, whatever their names are", () => {
  const docs = [
    doc("d", "lease.PDF", 4),
    doc("b", "Lease.pdf", 1),
    doc("a", "Lease.pdf", 1),
    doc("c", "Lease (2).pdf", 2),
    doc("e", "notes", 5, "1.2/notes"),
    doc("f", "notes", 6, "1.2\\notes"),
    doc("g", "x.pdf", 7, "../../x.pdf"),
    doc("h", "Leaſe.pdf", 8),
    doc("j", ".pdf", 8, ".Signed/.pdf"),
    doc("i", "deep.pdf", 9, `${`${"€".repeat(50)}/`.repeat(4)}deep.pdf`),
  ];
  // Equal times fall back to the id, so "a" goes before "b". The name "c" asks for is by then held
  // by "b", and "d" gets 3 because 2 is gone. The folders of "i" alone take 4 × 151 = 604 bytes,
  // over the limit of 600, so only its filename is used.
  expect(Object.fromEntries(uniqueSourceRelPaths(docs))).toEqual({
    a: "sources/Lease.pdf",
    b: "sources/Lease (2).pdf",
    c: "sources/Lease (2) (2).pdf",
    d: "sources/lease (3).PDF",
    e: "sources/1.2/notes",
    f: "sources/1.2/notes (2)",
    g: "sources/_/_/x.pdf",
    h: "sources/Leaſe (4).pdf",
    j: "sources/_.Signed/_.pdf",
    i: "sources/deep.pdf",
  });
});

test("no document lies where another one has its folder, or its text", () => {
  const docs = [
    doc("a", "Lease.pdf", 1),
    doc("b", "1.pdf", 2, "Exhibits/A/1.pdf"),
    // Sent by somebody else, who may give them any name.
    doc("c", "x.pdf", 3, "lease.pdf/x.pdf"),
    doc("d", "y.pdf", 4, "Lease.pdf/y.pdf"),
    doc("e", "exhibits", 5),
    doc("f", "2.pdf", 6, "EXHIBITS/A/2.pdf"),
    doc("g", "z.pdf", 7, "Notes.txt/z.pdf"),
  ];
  // "d" shares the number found for "c", because their folders differ only in case. "Notes.txt"
  // gets its "_" without any clash, as the extracted text of a document "Notes" would lie there.
  expect(Object.fromEntries(uniqueSourceRelPaths(docs))).toEqual({
    a: "sources/Lease.pdf",
    b: "sources/Exhibits/A/1.pdf",
    c: "sources/lease.pdf (2)/x.pdf",
    d: "sources/Lease.pdf (2)/y.pdf",
    e: "sources/exhibits (2)",
    f: "sources/EXHIBITS/A/2.pdf",
    g: "sources/Notes.txt_/z.pdf",
  });
});

test("thousands of documents of one name are numbered without counting anew for each", () => {
  const docs = Array.from({ length: 30_000 }, (_, index) => doc(`d${index}`, "image001.png", index));
  // Trying every number from 2 for each document would take some 450 million attempts.
  expect([...uniqueSourceRelPaths(docs)].at(-1)).toEqual(["d29999", "sources/image001 (30000).png"]);
});

test("related matters keep their own folders, their drafts lie flat in one", () => {
  const matters = [
    { id: "m2", name: "smith" },
    { id: "m1", name: "Smith" },
    { id: "m3", name: "Smith (2)" },
  ];
  // Numbers follow the ids, not the order given: m1 comes first.
  expect([...relatedMatterFolders(matters).values()]).toEqual([
    "Related Matters/Smith",
    "Related Matters/smith (2)",
    "Related Matters/Smith (2) (2)",
  ]);
  const docs = [
    doc("a", "a.pdf", 0, "in/a.pdf"),
    { ...doc("b", "b.docx", 0, "Generated/b.docx"), generated: true },
    doc("c", "b.docx", 0, "work product/b.docx"),
  ];
  // "b" loses its own folder as a draft; "c" must avoid the reserved one even in other letters.
  expect(Object.fromEntries(relatedCorpusRelPaths([{ id: "m1", name: "Smith", docs }]))).toEqual({
    a: "Related Matters/Smith/in/a.pdf",
    b: "Related Matters/Smith/Work Product/b.docx",
    c: "Related Matters/Smith/work product (2)/b.docx",
  });
});

test.each([
  [".TOLVO/Text/a.txt", ".tolvo/text"],
  ["client files", "Client Files"],
  ["Related Matters/x/y.pdf", "Related Matters"],
  ["x/../.tolvo/approved-skills.json", ".tolvo/approved-skills.json"],
  [".tolvo/approved-skills.json/x", undefined],
  [".tolvo/render/p.png", undefined],
  ["../.tolvo/text", undefined],
])("%j is protected by %j", (path, entry) => expect(matchProtectedPath(path)?.entry).toBe(entry));

test("page renders are closed to write tools only", () => {
  expect(matchProtectedPath(".tolvo/render/p.png", { includeWriteToolOnly: true })?.set).toBe("write-tool-only");
});

// A slash at either end refuses a path even when two pieces remain.
test.each([
  ["Generated Documents/brief.docx", true],
  ["./Generated Documents//brief.docx", true],
  ["Generated Documents\\brief.docx", true],
  ["Generated Documents", false],
  ["Generated Documents/", false],
  ["Generated Documents/drafts/", false],
  ["Generated Documents/../sources/a.pdf", false],
  ["../Generated Documents/a.docx", false],
  ["/Generated Documents/a.docx", false],
  ["sources/a.pdf", false],
  ["Generated Documents/a\0.docx", false],
])("%j is a generated document: %s", (path, expected) => expect(isGeneratedDocPath(path)).toBe(expected));
