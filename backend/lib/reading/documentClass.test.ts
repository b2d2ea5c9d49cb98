/*
 * Checks the kind found for each sample paper against the one noted.
 */
import { expect, test } from "vitest";
import { documentClassOf } from "./documentClass";
import { PAPERS } from "./papers.fixture";

test("a paper is what its heading and form say, whatever else it speaks of", () => {
  // With the file name, a failure shows which paper it was.
  const found = PAPERS.map(({ filename, text }) => `${filename}: ${documentClassOf(filename, text)}`);
  expect(found).toEqual(PAPERS.map(({ filename, kind }) => `${filename}: ${kind}`));
});
