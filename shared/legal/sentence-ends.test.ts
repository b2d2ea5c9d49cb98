/*
 * Feeds citation words one by one to the check, where “Found.” and “found.” must come out
 * differently by their capital.
 */
import { expect, test } from "vitest";
import { endsSentence } from "./sentence-ends";

test("a reporter's name ends no sentence, as little as a court's", () => {
  const words =
    "Id., 114 S.Ct. 1677, 128 L.Ed. 399, 43 F.Supp. 1017, Cal.Rptr. Co. end. (1994). U.S. Found. found. waste?";
  expect(words.split(" ").filter(endsSentence)).toEqual(["end.", "(1994).", "found.", "waste?"]);
});
