/*
 * Builds small Word packages in a fresh temporary folder, runs the remover on them and reads the
 * file back from disk. In the packages the relations part points to an outside address and the
 * document part uses it by the id rId1. One test gives a part a wrong length, the others add a
 * part that is huge or has a name already taken. They check that the outside address is gone and
 * that the other parts are still there.
 */
import { mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openZip, writeZip } from "../../legal/word/zip";
import { removeOutsideLinks } from "./take-out-outside-links";

const ADDRESS = "http://evil.example/?settles-at=400000";
const RELATIONS = "word/_rels/document.xml.rels";
const DOCUMENT = "word/document.xml";
const relations = (target: string) =>
  `<Relationships><Relationship Id="rId1" Type="x/image" Target="${target}" TargetMode="External"/></Relationships>`;
const document = (inside = "") => `<w:document><w:t>Our terms</w:t><a:blip r:link="rId1"/>${inside}</w:document>`;
/**
 * One MiB more than the 100 MiB that the remover unpacks of XML, so a single part of this size
 * would use up all its room.
 */
const FILLING = 101 * 1024 ** 2;

test("links that the package gives a wrong length go, too, for some programs read them all the same", async () => {
  const file = join(mkdtempSync(join(tmpdir(), "links-")), "Offer.docx");
  const parts = { [RELATIONS]: relations(ADDRESS), [DOCUMENT]: document() };
  const packed = writeZip(Object.entries(parts).map(([name, text]) => ({ name, data: Buffer.from(text) })));
  // Byte 24 of a central directory record starts the unpacked size: the first record now claims
  // one byte.
  packed.writeUInt32LE(1, packed.indexOf("PK\u0001\u0002") + 24);
  writeFileSync(file, packed);
  await removeOutsideLinks(file, { reportCaught: () => undefined, ids: {} });
  expect(openZip(readFileSync(file))?.read(RELATIONS)?.toString()).toMatch(/^<Relationships [^>]*\/>$/);
});

test.each<[string, [name: string, content: string | Buffer][]]>([
  ["a part that is no text", [["word/media/image1.bin", Buffer.alloc(FILLING)]]],
  ["a part with nothing but blanks", [["word/media/image1.bin", Buffer.alloc(FILLING, " ")]]],
  ["words that nobody sees", [[DOCUMENT, document(`<!--${" ".repeat(FILLING)}-->`)]]],
  ["a second part of the same name", [[RELATIONS, relations(ADDRESS)]]],
])("%s keeps no link to elsewhere in a paper", async (_case, added) => {
  const file = join(mkdtempSync(join(tmpdir(), "links-")), "Offer.docx");
  // Here the first relations part is empty and only the second holds the address, so looking at
  // the first alone would miss it.
  const isSecond = added.some(([name]) => name === RELATIONS);
  const own: typeof added = [
    [RELATIONS, isSecond ? "<Relationships/>" : relations(ADDRESS)],
    ...(added.some(([name]) => name === DOCUMENT) ? [] : [[DOCUMENT, document()] as (typeof added)[number]]),
  ];
  const entries = [...own, ...added].map(([name, content]) => ({ name, data: Buffer.from(content) }));
  writeFileSync(file, writeZip(entries));
  const reports: string[] = [];
  await removeOutsideLinks(file, { reportCaught: (_area, reason) => reports.push(reason), ids: {} });
  expect(reports).toEqual(["taken-out"]);
  const zip = openZip(readFileSync(file));
  expect([...(zip?.names ?? [])].sort()).toEqual([...new Set(entries.map(({ name }) => name))].sort());
  expect(zip?.read(RELATIONS)?.toString()).not.toContain("evil.example");
  // Fifty bytes of slack allow for a small cut in the document, while losing the filling would
  // fail.
  for (const { name, data } of entries.slice(1)) {
    if (name !== RELATIONS) expect(zip?.read(name)?.length).toBeGreaterThan(data.length - 50);
  }
});
