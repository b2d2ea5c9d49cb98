/*
 * Writes archives with `writeZip`, reads them back, and has Python's zipfile confirm them. Damaged
 * ones are made by overwriting header fields at fixed offsets in a copy. A broken container loses
 * its whole listing, whereas a broken entry stays listed and only its reading fails.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { deflateRawSync } from "node:zlib";
import { expect, test } from "vitest";
import { listZipEntries, openZip, readZipEntry, writeZip } from "./zip";

/**
 * The ü takes two bytes, so name lengths have to be counted in bytes. A folder loses its data, and
 * an empty file must come back as an empty buffer, not as missing.
 */
const ENTRIES = [
  { name: "[Content_Types].xml", data: Buffer.from("<Types/>") },
  { name: "word/", data: Buffer.from("dropped") },
  { name: "word/Prüfung.xml", data: Buffer.from("word ".repeat(500)) },
  { name: "empty.bin", data: Buffer.alloc(0) },
];

test("what is written is read again, here and by another program", () => {
  const bytes = writeZip(ENTRIES);
  expect(writeZip(ENTRIES)).toEqual(bytes);
  expect(listZipEntries(bytes)).toEqual(ENTRIES.map(({ name }) => name));
  expect(readZipEntry(bytes, "word/Prüfung.xml")?.toString()).toBe("word ".repeat(500));
  expect(readZipEntry(bytes, "word/")).toHaveLength(0);
  expect(readZipEntry(bytes, "empty.bin")).toHaveLength(0);
  expect(readZipEntry(bytes, "Word/Prüfung.xml")).toBeUndefined();

  const file = join(mkdtempSync(join(tmpdir(), "zip-")), "a.zip");
  writeFileSync(file, bytes);
  // `testzip` gives None when all checksums match. The date is the fixed one that makes two writes
  // identical.
  const script = "import sys, zipfile; z = zipfile.ZipFile(sys.argv[1]); print(z.testzip(), z.infolist()[0].date_time)";
  expect(execFileSync("python3", ["-c", script, file], { encoding: "utf8" }).trim()).toBe("None (1980, 1, 1, 0, 0, 0)");
});

test("an archive's comment may hold the mark of the end record", () => {
  const bytes = writeZip(ENTRIES);
  // Signature plus 18 zero bytes form a complete end record of 22 bytes that counts no entries.
  const comment = Buffer.concat([bytes.subarray(-22, -18), Buffer.alloc(18)]);
  // The mark nearest the end counts, which here tells of an archive without entries.
  expect(listZipEntries(Buffer.concat([bytes, comment]))).toEqual([]);
  // The search goes back 65,535 bytes, the longest comment a ZIP can have; one byte more puts the
  // record out of reach.
  expect(listZipEntries(Buffer.concat([bytes, Buffer.alloc(65_535)]))).toHaveLength(4);
  expect(listZipEntries(Buffer.concat([bytes, Buffer.alloc(65_536)]))).toBeUndefined();
});

test("of two entries with one name the first is read", () => {
  const twice = ["first", "second"].map((text) => ({ name: "a", data: Buffer.from(text) }));
  expect(readZipEntry(writeZip(twice), "a")?.toString()).toBe("first");
});

// Six bytes before the end, the end record keeps the directory's offset. One value points past the
// file, the other into the first local header, where no directory signature stands.
test.each<[string, (bytes: Buffer) => Buffer]>([
  ["no archive", () => Buffer.from("PK")],
  ["an old Word file, as an encrypted one is kept", () => Buffer.from("d0cf11e0a1b11ae1".repeat(100), "hex")],
  ["a directory past the end", (bytes) => edited(bytes, (copy) => copy.writeUInt32LE(0xfffffff0, copy.length - 6))],
  ["a broken directory", (bytes) => edited(bytes, (copy) => copy.writeUInt32LE(7, copy.length - 6))],
  ["a name that leaves the folder", () => writeZip([{ name: "word/../../.bashrc", data: Buffer.alloc(1) }])],
])("%s has no entries", (_, make) => expect(listZipEntries(make(writeZip(ENTRIES)))).toBeUndefined());

// The listing doesn't look at these fields, only reading does. 0x0801 keeps the UTF-8 name flag
// and adds the encryption bit.
test.each<[string, (copy: Buffer, directory: number) => void]>([
  ["an unknown method", (copy, directory) => copy.writeUInt16LE(12, directory + 10)],
  ["encrypted data", (copy, directory) => copy.writeUInt16LE(0x0801, directory + 8)],
  ["a local header elsewhere", (copy, directory) => copy.writeUInt32LE(3, directory + 42)],
])("an entry with %s is not read", (_, edit) => {
  const bytes = edited(writeZip([{ name: "a", data: Buffer.from("text") }]), (copy) =>
    edit(copy, copy.indexOf("PK\x01\x02")),
  );
  expect(listZipEntries(bytes)).toEqual(["a"]);
  expect(readZipEntry(bytes, "a")).toBeUndefined();
});

test("cut data is told to the caller", () => {
  const bytes = edited(writeZip([{ name: "a", data: Buffer.from("text ".repeat(99)) }]), (copy) =>
    copy.writeUInt32LE(5, copy.indexOf("PK\x01\x02") + 20),
  );
  const errors: unknown[] = [];
  expect(readZipEntry(bytes, "a", (error) => errors.push(error))).toBeUndefined();
  expect(errors).toHaveLength(1);
});

test("an entry that inflates without end is given up", () => {
  // The 20 million bytes stay below the default limit, so it is the caller's limit of 1,000,000
  // that stops the inflating.
  const bomb = writeZip([{ name: "a", data: Buffer.alloc(20_000_000) }]);
  expect(bomb.length).toBeLessThan(30_000);
  const errors: unknown[] = [];
  expect(openZip(bomb)?.read("a", (error) => errors.push(error), 1_000_000)).toBeUndefined();
  expect(errors).toHaveLength(1);
});

test("stored data comes back as a copy", () => {
  // Marked as stored, the entry gives back its deflated bytes unopened. Zeroing them must not
  // reach the archive, which the second read proves.
  const bytes = edited(writeZip([{ name: "a", data: Buffer.from("text") }]), (copy) => {
    copy.writeUInt16LE(0, copy.indexOf("PK\x01\x02") + 10);
  });
  const packed = deflateRawSync("text");
  const data = readZipEntry(bytes, "a");
  expect(data).toEqual(packed);
  data?.fill(0);
  expect(readZipEntry(bytes, "a")).toEqual(packed);
});

/**
 * Edits a copy in place, so the length and all other offsets stay as they were.
 */
function edited(bytes: Buffer, edit: (copy: Buffer) => void): Buffer {
  const copy = Buffer.from(bytes);
  edit(copy);
  return copy;
}
