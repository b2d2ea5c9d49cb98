/*
 * Guards the corpus data rather than code: it groups all citations by case, year and reporter, and
 * allows several pages only for the pairs listed.
 */
import { expect, test } from "vitest";
import { openCorpus } from "./corpus";

test("a case stands at one page of a reporter, for opinions misprint each other's pages", () => {
  const places = new Map<string, string[]>();
  for (const { caseName, citations, dateFiled } of openCorpus().cases) {
    for (const citation of citations) {
      // Volume and page are cut off, so "935 F. Supp. 772" and "935 F. Supp. 779" both become "F.
      // Supp." and meet under one name and year.
      const id = `${caseName} (${dateFiled.slice(0, 4)}) ${citation.replace(/^\d+ | \d+$/g, "")}`;
      places.set(id, [...(places.get(id) ?? []), citation]);
    }
  }
  // Courts did decide these twice within a year.
  expect([...places.values()].filter((pages) => pages.length > 1).map((pages) => pages.join())).toEqual([
    "935 F. Supp. 772,935 F. Supp. 779",
    "705 F.3d 479,740 F.3d 604",
    "787 F.3d 733,809 F.3d 134",
    "23 F.R.D. 237,24 F.R.D. 416",
    "216 F.R.D. 280,217 F.R.D. 309,220 F.R.D. 212",
    "343 U.S. 154,343 U.S. 214",
    "507 U.S. 197,508 U.S. 223",
    "529 U.S. 362,529 U.S. 420",
    "541 U.S. 913,542 U.S. 367",
    "552 U.S. 491,554 U.S. 759",
    "574 U.S. 1069,576 U.S. 591",
  ]);
});
