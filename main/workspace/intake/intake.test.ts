/*
 * Runs the intake code mostly against real files. Before each test `root` becomes a new temporary
 * directory, `put` fills it, and the assertions compare what the readers return with what was
 * written. Where a choice or a pick expires, the clock is passed in as a function, so a test moves
 * a variable instead of waiting. Failures that the code reports rather than throws show up in the
 * shared `reportCaught` mock.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join, parse, resolve } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { shellScript } from "../../../local/shell/script";
import { isJunkName } from "../../../shared/file-names";
import { clipboardPaths, parseFilenamesPlist, parseHdrop, parseUriList } from "./clipboard-paths";
import { handleNumber, startDialogCloser } from "./dialog-closer";
import { folderIdentity } from "./folder-fingerprint";
import { createLastFolders, pickFiles } from "./native-pick";
import { createPickedFiles, matterOfUploadUrl, PICK_LIFETIME_MS } from "./picked-files";
import { createCaseImport } from "./read-chosen-case-folder";
import { listPicked } from "./read-folders";
import { readPasted } from "./read-pasted";
import { createSteadyUploads } from "./refuse-changed-upload";
import { walkFolder } from "./walk-folder";

let root: string;
const reportCaught = vi.fn();

/**
 * The content is ASCII, so `bytes` is the exact size on disk that the assertions on sizes count
 * on. The returned path is absolute, and tests take its `dirname` when they need the folder.
 */
function put(path: string, bytes = 1): string {
  const file = join(root, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, "x".repeat(bytes));
  return file;
}

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "intake-"));
  // The mock outlives a single test, and one test compares its whole list of calls, so calls left
  // over from another would break it.
  reportCaught.mockClear();
});

// Capitals do not matter for `DESKTOP.INI`, but they do for `__MACOSX`; a junk name with something
// appended is an ordinary file.
test.each([
  ...[".DS_Store", "~$memo.docx", "__MACOSX", "Thumbs.db", "DESKTOP.INI", "node_modules"].map((name) => [name, true]),
  ...["Thumbs.db.bak", "memo.docx", "__macosx"].map((name) => [name, false]),
] as [string, boolean][])("%s is junk: %s", (name, isJunk) => expect(isJunkName(name)).toBe(isJunk));

test("a folder is known by its 32 oldest files, whatever else changes", () => {
  // Age serves as size and time alike, so files 0 to 31 are the 32 oldest.
  const files = Array.from({ length: 40 }, (_, age) => ({ relativePath: `${age}.pdf`, size: age, mtimeMs: age }));
  const identity = folderIdentity(files);
  expect(identity?.anchors).toHaveLength(32);
  // Neither the order of listing nor a 41st, newer file may alter the identity.
  expect(folderIdentity([...files.toReversed(), { relativePath: "new.pdf", size: 1, mtimeMs: 99 }])).toEqual(identity);
  // File 3 is among the oldest, so its new size changes the fingerprint and one anchor; the other
  // 31 still match.
  const changed = folderIdentity(files.map((file) => (file.size === 3 ? { ...file, size: 4 } : file)));
  expect(changed?.fingerprint).not.toBe(identity?.fingerprint);
  expect(changed?.anchors.filter((anchor) => identity?.anchors.includes(anchor))).toHaveLength(31);
  expect(folderIdentity([])).toBeUndefined();
});

test("case folders are counted as they are, and nothing outside the chosen folder is read", async () => {
  let time = 0;
  const cases = createCaseImport(reportCaught, () => time);
  put("cases/Smith/pleadings/a.pdf", 3);
  put("cases/Smith/notes.txt", 2);
  put("cases/Smith/Thumbs.db");
  put("cases/Empty/~$x.docx");
  put("cases/loose.txt");
  const outside = dirname(put("elsewhere/secret.pdf"));
  // The link lies inside the chosen folder but leads out of it. Its directory entry is neither a
  // folder nor a file, so `scanRoot` does not list it or count it as loose.
  symlinkSync(outside, join(root, "cases/Linked"));
  expect(await cases.scanRoot()).toBeNull();

  cases.chooseRoot(join(root, "cases"));
  const scan = await cases.scanRoot();
  expect(scan).toMatchObject({ looseFiles: 1, capped: false });
  const byName = Object.fromEntries(scan?.folders.map((folder) => [folder.name, folder]) ?? []);
  expect(Object.keys(byName).sort()).toEqual(["Empty", "Smith"]);
  // `notes.txt` has 2 bytes and `a.pdf` has 3, which makes 5 in two files; `Thumbs.db` counts
  // nowhere.
  expect(byName.Smith).toMatchObject({
    fileCount: 2,
    totalBytes: 5,
    directFileCount: 1,
    fingerprint: expect.stringMatching(/^fp1:[0-9a-f]{64}$/),
    subdirs: [{ name: "pleadings", fileCount: 1, totalBytes: 3 }],
  });
  // Its one file is junk, so there is nothing to take an identity from and the key is absent.
  expect(byName.Empty).not.toHaveProperty("fingerprint");

  const smith = join(root, "cases/Smith");
  expect((await cases.scanFolder(smith))?.files.map(({ relativePath }) => relativePath).sort()).toEqual([
    "notes.txt",
    "pleadings/a.pdf",
  ]);
  // A path that climbs out of the folder and a value that is no string are left out, without
  // failing the rest of the batch.
  expect(Object.keys(await cases.hashFiles(smith, ["notes.txt", "../../elsewhere/secret.pdf", 3]))).toEqual([
    "notes.txt",
  ]);
  // Each value fails a different check: outside the root, inside it only until links are resolved,
  // not absolute, not a directory, not a string.
  for (const path of [outside, join(root, "cases/Linked"), "Smith", join(root, "cases/loose.txt"), undefined]) {
    expect(await cases.scanFolder(path)).toBeNull();
  }
  // The clock stood at 0 at the last use, so 25 hours exceed the one-day lifetime.
  time += 25 * 60 * 60_000;
  expect(await cases.scanFolder(smith)).toBeNull();
});

test("a pick allows its files for a day, and only for the matter it was made for", () => {
  let time = 0;
  const picked = createPickedFiles(() => time);
  const toMatter = (id: string) => `https://bucket.example/org_o1/matter_${id}/key/a.pdf?X-Amz-Signature=1`;
  picked.add("/x/a.pdf", "m1");
  // An empty matter id is not stored, and a pick without matters goes with an address of any
  // matter.
  picked.add("/x/free.pdf", "");
  // Picks are looked up by resolved path, so a detour through `..` finds the same file.
  expect(picked.requirePickedFor("/x/y/../a.pdf", toMatter("m1"))).toBe("/x/a.pdf");
  expect(picked.requirePickedFor("/x/a.pdf", "https://bucket.example/other")).toBe("/x/a.pdf");
  expect(picked.requirePickedFor("/x/free.pdf", toMatter("m2"))).toBe("/x/free.pdf");
  expect(() => picked.requirePickedFor("/x/a.pdf", toMatter("m2"))).toThrow("not picked for this matter");
  expect(() => picked.requirePicked("/etc/passwd")).toThrow("not a picked file");
  // The limit is inclusive: at exactly one lifetime the pick still holds, one millisecond later it
  // does not.
  time = PICK_LIFETIME_MS;
  expect(picked.requirePicked("/x/a.pdf")).toBe("/x/a.pdf");
  time += 1;
  expect(() => picked.requirePicked("/x/a.pdf")).toThrow("not a picked file");
  // Decoding gives `/org_o/1/x`, where no matter segment follows the organisation.
  expect(matterOfUploadUrl("https://b.example/org_o%2F1/x")).toBeUndefined();
});

test("a picked folder keeps its own name in its files' paths, and is where the next pick begins", async () => {
  const folder = dirname(dirname(put("Case/pleadings/a.pdf", 4)));
  put("Case/.DS_Store");
  expect(listPicked(vi.fn(), folder)).toEqual({
    files: [{ absPath: join(folder, "pleadings/a.pdf"), relativePath: "Case/pleadings/a.pdf", name: "a.pdf", size: 4 }],
    unreadable: [],
    capped: false,
  });
  const gone = join(root, "gone.pdf");
  expect(await pickFiles([put("~$a.docx"), gone, put("b.pdf")])).toMatchObject({
    files: [{ relativePath: "b.pdf" }],
    unreadable: ["gone.pdf"],
  });

  const store = join(root, "last.json");
  await createLastFolders(store, reportCaught).remember(folder, "m1");
  // The mask removes the file type bits and leaves only the permissions.
  expect(statSync(store).mode & 0o777).toBe(0o600);
  // A second instance has no map in memory yet, so its answer must come from the stored file.
  const next = createLastFolders(store, reportCaught);
  expect([await next.find("m1"), await next.find("m2")]).toEqual([folder, undefined]);
  await next.rememberParentOf(gone, "m2");
  expect(await next.find("m2")).toBeUndefined();
});

test("the files of a whole drive are known by the paths under which they are asked for later", () => {
  // Picks are looked up by `resolve(path)`, so a walked path that `resolve` would alter, such as
  // one with a doubled slash after the root, would never be found.
  const [first] = walkFolder(parse(root).root, vi.fn());
  expect(first?.absPath).toBe(resolve(first?.absPath ?? ""));
});

test("copied files are read, and what stays out is named", async () => {
  const file = put("brief.pdf");
  const large = put("film.mp4");
  // Truncating to a greater length extends the file, here to one byte over the limit, without
  // writing 200 MB from the test.
  truncateSync(large, 200 * 1024 ** 2 + 1);
  utimesSync(file, 1, 1);
  expect(await readPasted([file, root, large, join(root, "gone.pdf")])).toEqual({
    files: [{ name: "brief.pdf", bytes: expect.any(Uint8Array) }],
    note: `Skipped: ${root.split("/").at(-1)} (folder — drag folders instead), film.mp4 (over 200 MB — drag it instead), gone.pdf`,
  });
  expect(await readPasted([])).toEqual({ files: [] });
});

test("every system's way to copy files is understood", async () => {
  expect(parseUriList("# copied\r\nfile:///tmp/a%20b.pdf\r\nhttps://x.example/\nFILE:///c\n")).toEqual([
    "/tmp/a b.pdf",
    "/c",
  ]);
  // The first field gives the offset at which the names start, 20, right behind the header; the
  // flag at byte 16 marks them as UTF-16.
  const header = Buffer.alloc(20);
  header.writeUInt32LE(20, 0);
  header.writeUInt32LE(1, 16);
  // Each name ends with a NUL, and one more NUL ends the list.
  const names = Buffer.from("C:\\a.pdf\0C:\\b.pdf\0\0", "utf16le");
  expect(parseHdrop(Buffer.concat([header, names]))).toEqual(["C:\\a.pdf", "C:\\b.pdf"]);
  // A header without names and a buffer one byte short of a header both yield an empty list
  // instead of an error.
  expect([parseHdrop(header), parseHdrop(header.subarray(1))]).toEqual([[], []]);
  expect(parseFilenamesPlist("<plist><array><string>/A &amp; B/&#x41;.pdf</string></array></plist>")).toEqual([
    "/A & B/A.pdf",
  ]);

  // The URI list holds only a web address, which is no file, so the path expected on Linux has to
  // come from the plain text.
  shellScript.answer("clipboardRead", { "text/uri-list": "https://x.example/" }, {}, {});
  shellScript.answer("clipboardReadText", "file:///tmp/brief.pdf");
  expect(await clipboardPaths("linux")).toEqual(["/tmp/brief.pdf"]);
  expect(await clipboardPaths("win32")).toEqual([]);
});

test("on Windows another program closes the dialogs, and one that hangs or fails holds up nobody", async () => {
  const program = join(root, "powershell.exe");
  // A shell script takes the place of PowerShell, so each call can play another behaviour of the
  // helper program.
  const play = (script: string) => {
    writeFileSync(program, `#!/bin/sh\n${script}`);
    chmodSync(program, 0o755);
    return startDialogCloser(Buffer.alloc(8, 1), reportCaught, program);
  };
  const log = join(root, "log");
  await play(`echo ready; read line; echo "$line" > ${log}; echo closed 1`)?.closeDialogs();
  expect(statSync(log).size).toBe("close\n".length);
  // This program ends before it says it is ready. `closeDialogs` must still resolve, and the exit
  // code is the only thing reported so far.
  await play("exit 5")?.closeDialogs();
  expect(reportCaught.mock.calls).toEqual([["intake-close-dialog", "exit-5"]]);
  play("sleep 20")?.stop();
  // All bytes are equal, so the expected numbers do not depend on byte order.
  expect([handleNumber(Buffer.alloc(8, 1)), handleNumber(Buffer.alloc(4, 1)), handleNumber(Buffer.alloc(0))]).toEqual([
    0x0101010101010101n,
    0x01010101n,
    undefined,
  ]);
});

test("a file that is saved while it goes up is not taken, whole or in parts", async () => {
  const steadily = createSteadyUploads();
  const file = put("growing.pdf", 4);
  // Writes five bytes where the part declares four, in the middle of the upload.
  const save = async () => writeFileSync(file, "other");
  const part = (start: number) => ({ start, fileSize: 4 });
  await expect(steadily(file, part(0), save)).rejects.toThrow("changed while it was uploading");
  // Emptied, or grown, since it was checked.
  await expect(steadily(file, part(0), async () => "sent")).rejects.toThrow("changed");
  writeFileSync(file, "four");
  expect(await steadily(file, part(0), async () => "sent")).toBe("sent");
  expect(await steadily(file, part(2), async () => "sent")).toBe("sent");
  // The size stays 4 and only the time moves, so the later part can fail only if the earlier state
  // was remembered.
  utimesSync(file, 1, 1);
  await expect(steadily(file, part(2), async () => "sent")).rejects.toThrow("changed");
});
