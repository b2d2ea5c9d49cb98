/*
 * Checks how a loosely written path is matched to one of five documents, and what a miss says
 * about itself. The index is filled once at load and then only read, so the rows do not depend on
 * each other.
 */
import { expect, test } from "vitest";
import { createPathIndex } from "./imprecise-paths";

const index = createPathIndex();
for (const [id, path] of [
  ["a", "sources/Ex 1.pdf"],
  ["b", "sources/Smith deposition.pdf"],
  ["c", "sources/Jones deposition.pdf"],
  ["d", "sources/Letter.docx"],
  ["e", "Client Files/letter.docx"],
] as const)
  index.add(id, path);

// Case settles a tie between namesakes: "Letter.docx" fits d alone, while "LETTER.docx" fits d and
// e only once case is ignored, so it names neither.
test.each([
  ["sources/Ex 1.pdf", "a"],
  ["Ex 1.pdf", "a"],
  ["./sources/Ex 1.pdf", "a"],
  ["sources\\Ex 1.pdf", "a"],
  ["sources/ex 1.PDF", "a"],
  ["Discovery/Ex 1.pdf", "a"],
  ["Letter.docx", "d"],
  ["LETTER.docx", undefined],
])("%j names document %s", (path, id) => expect(index.find(path)).toBe(id));

test.each([
  [
    "LETTER.docx",
    '2 documents are named "letter.docx" — give the full path: sources/Letter.docx; Client Files/letter.docx',
  ],
  [
    "sources/Smith Deposition Transcript.pdf",
    "no document in this matter has that path — closest: sources/Smith deposition.pdf; sources/Jones deposition.pdf",
  ],
  ["zzz.pdf", "no document in this matter has that path — list the files to find the exact path"],
])("a miss on %j explains itself", async (path, reason) => expect((await index.explainMiss(path)).reason).toBe(reason));
