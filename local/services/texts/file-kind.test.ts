/*
 * Checks how a file's type is found from the type its name gives, its first bytes and its last
 * ones, over cases where these disagree or say too little.
 */
import { expect, test } from "vitest";
import type { FileType } from "../../../backend/lib/documents/fileTypes";
import { typeByContent } from "./file-kind";

// Each row gives a title, the type by name, head, tail and the expected type. In the slides' tail
// the last end record says that the list of names takes `\x14`, so 20 bytes: just
// `ppt/presentation.xml`. The workbook's name before it is left out, which would otherwise match
// first.
test.each<[string, FileType, string, string, FileType]>([
  ["a paper of Word under the name of a PDF", "pdf", "PK\x03\x04..", "..word/document.xml..", "docx"],
  [
    "slides with the workbook of a chart",
    "pptx",
    "PK\x03\x04..",
    `xl/workbook.xml..PK\x05\x06..ppt/presentation.xmlPK\x05\x06${"\0".repeat(8)}\x14\0\0\0`,
    "pptx",
  ],
  ["a PDF without an ending", "other", "%PDF-1.7\n", "", "pdf"],
  ["a PDF after a printer's own words", "other", "\x1b%-12345X@PJL\n%PDF-1.7\n", "", "pdf"],
  ["an archive whose papers are not compressed", "other", "PK\x03\x04..lease.pdf%PDF-1.7", "..lease.pdf..", "other"],
  ["a photograph of a telephone that was renamed", "pdf", "\0\0\0\x18ftypheic", "", "image"],
  ["sound in a box for films", "audio", "\0\0\0\x18ftypisom", "", "audio"],
  ["a message that was saved as a paper", "docx", "Received: by x\r\nFrom: a@x.example\r\n", "", "eml"],
  ["notes under the name of a PDF", "pdf", "We met on Monday.", "", "other"],
  ["a message printed into a text file", "other", "From: a@x.example\n", "", "other"],
  ["a paper that was cut off", "docx", "PK", "PK", "docx"],
  ["a locked paper of Word", "docx", "\xd0\xcf\x11\xe0", "", "docx"],
  ["noise", "pdf", "\x01\x02\x03", "", "pdf"],
])("%s", (_case, named, head, tail, type) =>
  expect(typeByContent(named, Buffer.from(head, "latin1"), Buffer.from(tail, "latin1"))).toBe(type),
);
