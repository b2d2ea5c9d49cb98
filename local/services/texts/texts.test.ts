import { createReadStream, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { mailText } from "./mail";
import { readScan } from "./scan";
import { sheetText } from "./sheet";

test("reads a message with parts, encodings and an attachment", () => {
  const source = [
    "Subject: =?utf-8?Q?M=C3=BCller_v._?= =?utf-8?B?QcOnbw==?=",
    "From: A <a@firm.example>",
    'Content-Type: multipart/mixed; boundary="x"',
    "",
    "--x",
    "Content-Type: text/html; charset=utf-8",
    "",
    "<p>never shown</p>",
    "--x",
    "Content-Type: text/plain; charset=iso-8859-1",
    "Content-Transfer-Encoding: quoted-printable",
    "",
    "The caf=E9 is =",
    "open.",
    "--x",
    "Content-Type: text/plain",
    "Content-Disposition: attachment",
    "",
    "an attachment",
    "--x--",
  ].join("\r\n");
  expect(mailText(Buffer.from(source, "latin1")).trim()).toBe(
    "From: A <a@firm.example>\nSubject: Müller v. Aço\n\nThe café is open.",
  );
});

test("reads a sheet as rows, empty cells kept", () => {
  const file = join(import.meta.dirname, "../seed/files/hartwell/Rent ledger 2026.xlsx");
  const [sheet = ""] = sheetText(readFileSync(file));
  expect(sheet).toContain("Rent 2026\nMonth,Base rent,Operating costs,Patio,Paid on,Note");
  expect(sheet).toContain('September,10073.3,640,425,2026-09-01,"Plus $1,612.60 for 2025, under reservation"');
});

test("reads the words off pictures of pages", { timeout: 30_000 }, async () => {
  const letter = join(import.meta.dirname, "../seed/files/meridian/Rejection letter 2026-05-22.pdf");
  const [page] = await readScan(createReadStream(letter), "pdf");
  expect(page).toContain("We reject your delivery of 41,200 pounds of almonds");
});
