/*
 * Checks that a long paper's summary stops after a real sentence, not at an initial or a
 * paragraph's number.
 */
import { expect, test } from "vitest";
import { describeText } from "./manifest";

/**
 * Its 275 characters exceed a third of the 400 allowed, so the cut at a sentence is accepted.
 */
const caption = "IN THE COURT OF COMMON PLEAS OF FRANKLIN COUNTY, OHIO. ".repeat(5);

test.each([
  ["It is heard by Magistrate Peter J. Orwig.", "It is heard by Magistrate Peter J. Orwig."],
  ["The wife keeps the house. 4. Retirement", "The wife keeps the house."],
])("a summary ends with a sentence of its paper: %s", (words, last) => {
  const { summary } = describeText("Order.pdf", [`${caption}${words} ${"and so on ".repeat(40)}`]);
  expect(summary).toBe(caption + last);
});
