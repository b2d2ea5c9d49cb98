/*
 * Checks that withNumbers tells apart files whose names clash within one folder, and leaves a list
 * without clashes as it is.
 */
import { expect, test } from "vitest";
import type { LiteDoc } from "./lite-docs";
import { withNumbers } from "./numbered-names";

const paper = (relativePath: string, createdAt: number, archivedAt?: number) =>
  ({
    _id: `${relativePath} ${createdAt}`,
    filename: relativePath.slice(relativePath.lastIndexOf("/") + 1),
    relativePath,
    source: "upload",
    createdAt,
    archivedAt,
  }) as LiteDoc;

test("of papers with one name in one folder, the later have the number that the assistant gives them", () => {
  // The second is archived and takes no number, so the third, equal but for case, becomes (2) and
  // not (3).
  const given = [paper("NDA.docx", 1), paper("NDA.docx", 2, 9), paper("nda.docx", 3), paper("Signed/NDA.docx", 4)];
  expect(withNumbers(given).map(({ filename }) => filename)).toEqual([
    "NDA.docx",
    "NDA.docx",
    "nda (2).docx",
    "NDA.docx",
  ]);
  const single = given.slice(1);
  expect(withNumbers(single)).toBe(single);
});
