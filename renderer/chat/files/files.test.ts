/*
 * Checks how a file name or path, as a reply writes it, leads to one badge, one local file or one
 * document id. The first tests call plain functions on small lists. The later ones build a map
 * from loosely written names to ids and read it as it stands or through asOf, for the names at a
 * given time. Times are small numbers there, and the doc helper uses the id as the creation time,
 * so 2 is older than 15.
 */
import { expect, test } from "vitest";
import { fileTypeBadge } from "../../kit/file-type-icon";
import { documentMap, findPaper, withDeleted } from "./document-map";
import { findLocalGenerated, localDocState } from "./local-docs";

// With no type, or with "other", the ending decides, cut to TIF for "tiff"; what follows the dot
// in "Smith v. Jones" isn't taken for an ending.
test.each([
  [undefined, "Brief.DOCX", "DOC", "--file-doc"],
  [undefined, "scan.tiff", "TIF", "--file-other"],
  ["other", "notes.markdown", "MD", "--file-markdown"],
  ["image", "photo.heic", "IMG", "--file-mail"],
  ["other", "Notes", "FILE", "--file-other"],
  [undefined, "Smith v. Jones", "FILE", "--file-other"],
])("a file of type %s named %j shows %s", (type, name, label, color) => {
  expect(fileTypeBadge(type, name)).toEqual({ label, color: `var(${color})` });
});

test("a paper is found by its path, else by its name, the newest first", () => {
  const file = (relativePath: string, modified: string) => {
    return { relativePath, modified, fileName: relativePath.split("/").at(-1) ?? "", fileSize: 1 };
  };
  const files = [
    file("Generated Documents/a/Memo.docx", "2026-01"),
    file("Generated Documents/b/Memo.docx", "2026-02"),
  ];
  const find = (path: string | undefined, filename: string) => findLocalGenerated(files, { path, filename });
  // Backslashes and the leading "./" are evened out first, then the exact path wins, though the
  // other memo is newer.
  expect(find("./Generated Documents\\a\\Memo.docx", "x")).toBe(files[0]);
  // No file has this path, so its last part is looked up as a name; both memos match, and
  // "2026-02" beats "2026-01" as text.
  expect(find("elsewhere/memo.docx", "x")).toBe(files[1]);
  expect(find("gone.docx", "MEMO.docx")).toBe(files[1]);
  expect(find(undefined, "gone.docx")).toBeUndefined();
});

test.each([
  [{ available: false }, "desktop-only"],
  [{ found: true, loaded: false }, "ready"],
  [{ settling: true }, "saving"],
  [{}, "elsewhere"],
])("with %j a paper is %s", (facts, state) => {
  // Each row overrides these defaults. Being found is tested before loaded, so a paper already
  // listed is ready at once.
  expect(localDocState({ available: true, found: false, loaded: true, settling: false, ...facts })).toBe(state);
});

const doc = (_id: string, filename: string, more = {}) => ({
  _id: _id as never,
  filename,
  createdAt: Number(_id),
  source: "uploaded" as never,
  ...more,
});

test("of documents of one name each is found by its path, and no archived one in place of another", () => {
  const map = documentMap([
    doc("1", "Letter.pdf"),
    doc("2", "letter.pdf"),
    doc("3", "Letter.pdf", { relativePath: "Roof/Letter.pdf" }),
    doc("4", "Letter.pdf", { source: "generated", sourcePath: "Generated Documents/Letter.pdf" }),
    doc("5", "Letter.pdf", { archivedAt: 9 }),
    doc("6", "Lease.pdf"),
    doc("7", "Plan.pdf"),
    doc("8", "Plan (2).pdf"),
    doc("9", "Plan.pdf"),
    // Of those sent from outside the firm none takes the name of a file that answers have cited.
    doc("10", "Lease.pdf", { relativePath: "New/Lease.pdf", byGuest: true }),
    doc("11", "Lease.pdf", { relativePath: "Sent/Lease.pdf", source: "file_request" }),
    // Once the firm has put its own aside, answers cite the one that is left.
    doc("12", "Deed.pdf", { archivedAt: 14 }),
    doc("13", "Deed.pdf", { source: "file_request" }),
  ]);
  // "Plan (2).pdf" holds "sourcesplan2.pdf" by its own name, so the second Plan.pdf, 9, is
  // numbered 3. Lease 6 keeps the bare name though 10 and 11 are newer, and the archived 5 and 12
  // stand under no key.
  expect(Object.fromEntries(map)).toEqual({
    "letter.pdf": "4",
    "sourcesletter.pdf": "1",
    "sourcesletter2.pdf": "2",
    "letter2.pdf": "2",
    "sourcesroofletter.pdf": "3",
    "roofletter.pdf": "3",
    "generateddocumentsletter.pdf": "4",
    "lease.pdf": "6",
    "sourceslease.pdf": "6",
    "sourcesnewlease.pdf": "10",
    "newlease.pdf": "10",
    "sourcessentlease.pdf": "11",
    "sentlease.pdf": "11",
    "deed.pdf": "13",
    "sourcesdeed.pdf": "13",
    "plan.pdf": "9",
    "sourcesplan.pdf": "7",
    "plan2.pdf": "8",
    "sourcesplan2.pdf": "8",
    "sourcesplan3.pdf": "9",
    "plan3.pdf": "9",
  });
});

test("a reply means the documents that had the names when it was written", () => {
  const signed = doc("1", "Amendment.docx", { archivedAt: 20 });
  const names = documentMap([signed, doc("2", "Amendment.docx"), doc("15", "Amendment.docx", { archivedAt: 18 })]);
  const cited = ["amendment.docx", "sourcesamendment.docx", "sourcesamendment2.docx"];
  const meant = (time: number) => cited.map((name) => names.asOf?.(time).get(name));
  // At 10 the signed one, archived at 20, still had its name, and 15 didn't exist yet. At 30 both
  // are archived, so 2 moves up and the numbered name is free.
  expect(meant(10)).toEqual(["1", "1", "2"]);
  expect(meant(30)).toEqual(["2", "2", undefined]);
  // Replies are drawn again only with other names.
  expect(names.asOf?.(10)).toBe(names.asOf?.(11));
  expect(names.asOf?.(30)).toBe(names);
});

test("a reply that cites a deleted file opens no other of its name, only the same one that came back", () => {
  const file = (_id: string, filename: string, contentHash: string) => doc(_id, filename, { contentHash }) as never;
  const gone = (deletedId: string, filename: string, contentHash: string) => ({
    deletedId,
    filename,
    contentHash,
    source: "upload" as const,
    createdAt: Number(deletedId),
    deletedAt: 20,
  });
  const names = documentMap(
    withDeleted(
      [file("2", "Report.pdf", "b"), file("25", "Lease.pdf", "new"), file("26", "Deed.pdf", "same")],
      [
        gone("1", "Report.pdf", "a"),
        gone("3", "Lease.pdf", "old"),
        gone("4", "Deed.pdf", "same"),
        gone("5", "Will.pdf", "w"),
      ],
    ),
  );
  const cited = ["sourcesreport.pdf", "sourcesreport2.pdf", "lease.pdf", "deed.pdf", "will.pdf"];
  const meant = (time: number) => cited.map((name) => (names.asOf?.(time) ?? names).get(name));
  // Deleted at 20, these files still had their names at 10. Lease means the lost 3, since 25 has
  // another hash, while Deed leads to 26, whose hash is the same.
  expect(meant(10)).toEqual(["1", "2", "3", "26", "5"]);
  // By now the names have passed to the live 2 and 25. Will keeps the deleted id 5, as no live
  // file has its name.
  expect(meant(30)).toEqual(["2", undefined, "25", "26", "5"]);
  // A paper's card says by itself that the paper isn't there any more.
  expect(findPaper({ filename: "Will.pdf" }, names)).toBeUndefined();
});
