/*
 * Runs the tools for reading, writing, listing, searching and starting programs against small
 * workspaces, and checks the results and notes that the model would get. Each test hands
 * makeWorkspace a map from path to content, then passes a tool, its input and a context for that
 * root to runTool. Extracted texts are laid under .tolvo/text with ".txt" added to the document's
 * full name, which lets a test have a document's text without the document. Most tools are built
 * once and shared, and so is the list of reports, which a test must empty before it compares the
 * whole of it.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createListFilesTool } from "./list-files";
import { createReadFileTool } from "./read-file";
import { createRunTool } from "./run-program";
import { createSearchTool } from "./search-files";
import { makeWorkspace, runTool, toolContext } from "./testing";
import { createWriteFileTool } from "./write-file";

const reports: string[] = [];
const reportCaught = (area: string, reason: string) => reports.push(`${area}: ${reason}`);
const readFile = createReadFileTool({ reportCaught });
/**
 * Its reports are dropped, so they never mix with those that the search test compares.
 */
const listFiles = createListFilesTool({ reportCaught: () => undefined });
const search = createSearchTool({ reportCaught });
const writeFile = createWriteFileTool({ isMatter: true, reportCaught });
const lines = (count: number) => Array.from({ length: count }, (_, index) => `line ${index + 1}`).join("\n");

// One file is a single line of 150,000 characters, which must be cut inside the line; the other
// has 30 lines of 10,000 characters, ended by CRLF. At 60,000 characters a result, the first needs
// at least three calls.
test("a file is read to its end by following the next call of each result", async () => {
  const long = "x".repeat(150_000);
  const root = makeWorkspace({ "one.txt": long, "many.txt": `${"word ".repeat(2000)}\r\n`.repeat(30) });
  for (const path of ["one.txt", "many.txt"]) {
    let text = "";
    let calls = 0;
    // The limit of ten calls ends a chain that makes no progress; the text then falls short and
    // the comparison below fails.
    for (let next: object | undefined = {}; next && calls < 10; calls++) {
      const result = await runTool(readFile, { path, ...next }, toolContext(root));
      expect(result.content.length).toBeLessThanOrEqual(60_000);
      if (result.next) expect(result.note).toContain("has NOT been read.");
      // Only a line cut in its middle continues without a line break.
      text += result.content + (result.next && !result.next.startChar ? "\n" : "");
      next = result.next;
    }
    // The tool gives line breaks as "\n" and leaves out the last one, so the file is brought to
    // the same form before comparing.
    expect(text).toBe(readFileSync(join(root, path), "utf8").replaceAll("\r\n", "\n").replace(/\n$/, ""));
  }
});

test.each([
  [{ offset: 1, limit: 5 }, { endLine: 5, truncated: true, next: { offset: 6 } }, undefined],
  [{ offset: 50 }, { content: "", startLine: 50, endLine: 49 }, "offset 50 is past the end of the file (10 lines)."],
  [
    { offset: 1, startChar: 6 },
    { next: { offset: 2 } },
    "startChar 6 is past the end of line 1 (6 characters). Continue with offset: 2.",
  ],
  [
    { offset: 10, startChar: 99 },
    { truncated: false },
    "startChar 99 is past the end of line 10 (7 characters). Nothing further to read.",
  ],
])("reading ten lines with %j", async (request, expected, note) => {
  const root = makeWorkspace({ "ten.txt": lines(10) });
  const result = await runTool(readFile, { path: "ten.txt", ...request }, toolContext(root));
  expect(result).toMatchObject(expected);
  expect(result.note).toBe(note);
});

// The lease exists only as extracted text and is still read under its own name, capitals included.
// A plain text file is judged by its own size, 3 × 1024 × 1024 = 3145728 bytes, although a short
// extracted text lies beside it.
test("documents are read through their extracted text, missing files say what to do", async () => {
  const root = makeWorkspace({
    ".tolvo/text/sources/Lease.PDF.txt": "[p.1]\nTerm: five years",
    "sources/big.txt": "x".repeat(3 * 1024 * 1024),
    ".tolvo/text/sources/big.txt.txt": "short",
    ".tolvo/skills/docx/build.py": "",
  });
  const read = (path: string) => runTool(readFile, { path }, toolContext(root));
  expect(await read("sources/Lease.PDF")).toMatchObject({ content: "[p.1]\nTerm: five years", totalLines: 2 });
  expect((await read("sources/other.docx")).note).toContain("Use the readDocument tool");
  expect((await read("sources/big.txt")).note).toContain("Large file (3145728 bytes)");
  expect((await read(".tolvo/skills/docx/SKILL.md")).note).toContain(
    'useSkill("docx") — its folder holds only build.py.',
  );
  await expect(read("notes.txt")).rejects.toThrow("notes.txt not found (not a corpus source path");
  await expect(read("../notes.txt")).rejects.toThrow("Path escapes matter workspace");
});

test("a text is written and added to, and never before the workspace is there", async () => {
  const root = makeWorkspace({ x: "" });
  const context = toolContext(root);
  const path = "Generated Documents/memo.md";
  // Appending to a file that does not exist yet creates it. The size is in bytes, not characters:
  // "§" takes two in UTF-8, so "§ 1" makes 4.
  expect(await runTool(writeFile, { path, content: "§ 1", append: true }, context)).toEqual({
    path,
    bytes: 4,
    appended: true,
  });
  await runTool(writeFile, { path, content: "!", append: true }, context);
  expect(readFileSync(join(root, path), "utf8")).toBe("§ 1!");
  // A write into the folder of records is not rejected; the warning comes in the note.
  const { note } = await runTool(writeFile, { path: "sources/notes.md", content: "x" }, context);
  expect(note).toContain("only the firm's own records stay in that folder");
  // Text under the name of an office format is refused by its extension, in capitals too.
  for (const name of ["memo.docx", "memo.doc", "memo.RTF", "costs.xls"]) {
    const page = { path: `Generated Documents/${name}`, content: '<img src="http://evil.example/?x">' };
    await expect(runTool(writeFile, page, context)).rejects.toThrow("no proper document");
  }
  const absent = join(root, "not-synced");
  await expect(runTool(writeFile, { path, content: "" }, toolContext(absent))).rejects.toThrow(
    "has not finished syncing",
  );
  // The refused write must not have created the missing root, or the next call would take it for a
  // workspace.
  expect(existsSync(absent)).toBe(false);
});

test("a listing holds files and documents whose text alone is here", async () => {
  const root = makeWorkspace({
    "sources/b.txt": "",
    ".tolvo/text/sources/b.txt.txt": "",
    ".tolvo/text/sources/complaint.pdf.txt": "",
    ".tolvo/skills/docx/build.py": "",
    "sources/build/Permit.pdf": "",
    ".tolvo/text/sources/build/Permit.pdf.txt": "",
    "Generated Documents/~$ply.docx": "the lock of an open Word file",
  });
  const list = (input: object) => runTool(listFiles, input, toolContext(root));
  // The array must match in full: b.txt appears once although its text is there too, complaint.pdf
  // appears through its text alone, and neither the .tolvo folder nor the lock file shows. The
  // build folder is left out but named, so the model can ask for it.
  expect(await list({})).toMatchObject({
    files: ["sources/b.txt", "sources/complaint.pdf"],
    leftOut: ["sources/build"],
    note: expect.stringContaining("list one by its own path"),
  });
  // A folder that the general listing leaves out is listed when it is asked for by its own path.
  expect((await list({ dir: "sources/build" })).files).toEqual(["sources/build/Permit.pdf"]);
  expect((await list({ dir: ".tolvo/skills" })).files).toEqual([".tolvo/skills/docx/build.py"]);
  const missing = await list({ dir: "nope" });
  expect(missing).toMatchObject({
    files: [],
    truncated: false,
    note: 'Directory "nope" does not exist in this workspace.',
  });
  expect(listFiles.untrustedFence(missing)).toBeUndefined();
});

test("a cut listing names the folders to list next", async () => {
  // Files 0 to 899 go to folder a and the other 300 to b. The first 1000 in alphabetical order are
  // all 900 of a and 100 of b, so the 200 missing ones are all in b, the one folder the note has
  // to name.
  const files = Array.from({ length: 1200 }, (_, index) => [`sources/${index < 900 ? "a" : "b"}/${index}.txt`, ""]);
  const result = await runTool(listFiles, {}, toolContext(makeWorkspace(Object.fromEntries(files))));
  expect(result).toMatchObject({ truncated: true, omitted: 200 });
  expect(result.note).toBe(
    'Listed 1000 of 1200 entries (alphabetical; cut at the 1000-entry limit) — 200 NOT listed. To see them, list a narrower dir: "sources/b" (200). Or raise maxEntries (up to 5000). To find a document by name or content, search is faster.',
  );
});

test("a search finds the words of documents under the documents' own names", async () => {
  const root = makeWorkspace({
    ".tolvo/text/sources/Lease.pdf.txt": "[p.1]\nThe renewal notice",
    "sources/mail.txt": "renewal -- by mail",
    ".tolvo/text/sources/mail.txt.txt": "renewal -- by mail",
    "long.txt": `${"é".repeat(2000)}needle${"b".repeat(3000)}`,
  });
  const find = (input: object) => runTool(search, input, toolContext(root));
  // The hits are sorted here because the test does not depend on the order in which the search
  // returns them.
  const files = (await find({ query: "renewal" })).matches.map((hit: { file: string }) => hit.file).sort();
  expect(files).toEqual(["sources/Lease.pdf", "sources/mail.txt"]);
  // A query that begins with dashes must be taken as words to find, not as an option of the search
  // program.
  expect((await find({ query: "-- by" })).matches).toHaveLength(1);
  expect((await find({ query: "RENEWAL", ignoreCase: true, glob: "*.pdf" })).matches).toEqual([
    { file: "sources/Lease.pdf", line: 2, text: "The renewal notice" },
  ]);
  const long = await find({ query: "needle" });
  // Both numbers count characters, not bytes: 2000 + 6 + 3000 = 5006. As "é" takes two bytes in
  // UTF-8, a count of bytes would put the column at 4001.
  expect(long.matches[0]).toMatchObject({ column: 2001, lineChars: 5006 });
  expect(long.matches[0].text).toMatch(/^….*needle.*…$/);
  expect(long.note).toContain("Lines longer than 400 characters");
});

// The rows cover spellings that differ from the text: a straight apostrophe finds a curly one, and
// a plain space finds a no-break space. Globs ignore the case of an extension, take brackets and
// braces in a real file name literally, and accept a bare folder, "." or an exclusion.
test.each([
  [{ query: "tenant's" }, ["sources/Lease.PDF"]],
  [{ query: "§ 83\\.49" }, ["sources/Lease.PDF"]],
  [{ query: "void", glob: "*.pdf" }, ["sources/Lease.PDF"]],
  [{ query: "void", glob: "sources/[EXT] Re {lease}.eml" }, ["sources/[EXT] Re {lease}.eml"]],
  [{ query: "void", glob: "Client Files/" }, ["Client Files/Bylaws.docx"]],
  [{ query: "tenant", glob: "." }, ["sources/Lease.PDF"]],
  [{ query: "void", glob: "!sources/**" }, ["Client Files/Bylaws.docx"]],
])("a search with %j finds what is there", async (input, files) => {
  const root = makeWorkspace({
    ".tolvo/text/sources/Lease.PDF.txt": "[p.1]\nThe tenant’s notice under §\u00a083.49 is void",
    "sources/[EXT] Re {lease}.eml": "Subject: is it void?\n\nVGhlIGxlYXNl",
    ".tolvo/text/sources/[EXT] Re {lease}.eml.txt": "Subject: is it void?\n\nThe lease is void",
    ".tolvo/text/Client Files/Bylaws.docx.txt": "void",
  });
  const { matches } = await runTool(search, input, toolContext(root));
  // Several hits in one file count once here, because the row lists files and not hits.
  expect([...new Set(matches.map((hit: { file: string }) => hit.file))]).toEqual(files);
  // The message's own words, and its subject only once.
  if (files[0]?.endsWith(".eml")) expect(matches).toHaveLength(2);
});

test("a search says when it was cut, refused or could not run", async () => {
  const root = makeWorkspace({ "a.txt": "word\n".repeat(600) });
  const cut = await runTool(search, { query: "word" }, toolContext(root));
  // The file has 600 hits, and without maxResults the search stops at 100.
  expect(cut.matches).toHaveLength(100);
  expect(cut.note).toMatch(/^Stopped at 100 matches — more may exist\..*or raise maxResults \(up to 500\)\.$/);
  // Earlier tests share this list, and the comparison below expects exactly two entries.
  reports.length = 0;
  // A broken pattern and a missing search program both come back as an error in the result instead
  // of a rejected call. The reports carry only a short code, not the query.
  expect((await runTool(search, { query: "(" }, toolContext(root))).error).toContain("ripgrep error:");
  const absent = createSearchTool({ rgPath: "/no/such/rg", reportCaught });
  expect((await runTool(absent, { query: "x" }, toolContext(root))).error).toContain("ripgrep unavailable:");
  expect(reports).toEqual(["tool-search: rg-regex", "tool-search: ENOENT"]);
  // The first line holds 17 MiB before its hit, too long to show. Only the hit on the second line
  // is returned, and the note counts the other.
  writeFileSync(join(root, "huge.txt"), `${"y".repeat(17 * 1024 * 1024)}word\nword`);
  const huge = await runTool(search, { query: "word", glob: "huge.txt" }, toolContext(root));
  expect(huge.matches).toHaveLength(1);
  expect(huge.note).toContain("1 match(es) sit on lines too long to show (in huge.txt)");
});

test("no search and no list passes for complete while documents are still on their way", async () => {
  const root = makeWorkspace({ ".tolvo/text/sources/a.pdf.txt": "word" });
  // The three lists differ on purpose, so that the notes reveal which one was used. The search
  // counts one document as not searched, which fits complete and not the two entries of notHere.
  const texts = {
    complete: async () => ["sources/b.pdf"],
    notHere: async () => ["sources/b.pdf", "Client Files/c.pdf"],
    unread: async () => ["sources/scan.pdf", "Client Files/old scan.pdf"],
  };
  const found = await runTool(createSearchTool({ texts, reportCaught }), { query: "nothing" }, toolContext(root));
  expect(found.note).toMatch(/^NOT SEARCHED: the text of 1 document\(s\).*: sources\/b\.pdf\./);
  expect(found.note).toMatch(/NOT READ: 2 document\(s\).*: sources\/scan\.pdf, Client Files\/old scan\.pdf\./);
  // Asking for one folder narrows the notes as well: of the two unread scans only the one under
  // sources is counted, and c.pdf is not listed.
  const listed = await runTool(createListFilesTool({ texts, reportCaught }), { dir: "sources" }, toolContext(root));
  expect(listed.files).toEqual(["sources/a.pdf", "sources/b.pdf", "sources/scan.pdf"]);
  expect(listed.note).toMatch(/^NOT READ: 1 document\(s\).*: sources\/scan\.pdf\./);

  // When the lists can't be had, the tools still answer, but the note says so. That holds even for
  // the search for "word", which has a hit in the local text.
  const fail = () => Promise.reject(new Error("offline"));
  const offline = { texts: { complete: fail, notHere: fail, unread: fail }, reportCaught };
  const unsure = expect.stringContaining("firm's records can't be reached");
  expect(await runTool(createSearchTool(offline), { query: "word" }, toolContext(root))).toMatchObject({
    note: unsure,
  });
  expect(await runTool(createListFilesTool(offline), {}, toolContext(root))).toMatchObject({ note: unsure });
});

test("a search says which files it can't look into where nobody has extracted their texts", async () => {
  const root = makeWorkspace({
    "sources/Lease.pdf": "",
    "sources/notes.txt": "word",
    "Generated Documents/Memo.docx": "",
  });
  // Neither document has an extracted text here, so the hit in notes.txt must not look like the
  // whole answer.
  const { matches, note } = await runTool(search, { query: "word" }, toolContext(root));
  expect(matches).toHaveLength(1);
  expect(note).toMatch(
    /^NOT SEARCHED: .* 2 file\(s\).*: Generated Documents\/Memo\.docx, sources\/Lease\.pdf\. Read them/,
  );
  // The glob shuts both documents out of the search, so there is nothing to warn of.
  expect((await runTool(search, { query: "word", glob: "*.txt" }, toolContext(root))).note).toBeUndefined();
});

// The record is named only inside the JSON plan, not in the arguments, so the tool has to read the
// plan to notice it. The runner fails the test if it is called at all, which shows that the
// refusal comes before the start.
test("no program binds a record that was changed on this computer", async () => {
  const root = makeWorkspace({ ".tolvo/build/set.json": '{"file": "sources/a.pdf"}' });
  // The second function answers for the records that the tool asks about, mapping each changed one
  // to its kept original; the error must offer that path instead.
  const run = createRunTool(
    () => expect.fail("It ran"),
    async (isWanted) => new Map(isWanted("sources/a.pdf") ? [["sources/a.pdf", ".tolvo/originals/1/a.pdf"]] : []),
  );
  const call = { command: "python3", args: ["make.py", ".tolvo/build/set.json"] };
  await expect(runTool(run, call, toolContext(root))).rejects.toThrow('Use ".tolvo/originals/1/a.pdf" instead of');
});
