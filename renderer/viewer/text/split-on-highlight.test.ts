/*
 * Checks which stretches of a text are marked for a quotation, and that the segments together
 * still give the whole text.
 */
import { expect, test } from "vitest";
import { splitOnHighlight } from "./split-on-highlight";

// "xx" is found in "xxxx" at 0 and 2, not at 1, as the search resumes behind each match.
test.each([
  ["The Rent\n is  due. RENT rises.", "rent", ["Rent", "RENT"]],
  ["The Rent\n is  due  now.", "rent is due", ["Rent\n is  due"]],
  ["xxxx", "xx", ["xx", "xx"]],
  ["a b", "a  b", []], // too short to be sought without its blanks
  ["İİ said İzmir is near", "IS NEAR", ["is near"]],
  ["any text", "  ", []],
])("in %j the quotation %j marks %j", (text, quote, marked) => {
  const segments = splitOnHighlight(text, quote);
  expect(segments.map((segment) => segment.text).join("")).toBe(text);
  expect(segments.filter((segment) => segment.match).map((segment) => segment.text)).toEqual(marked);
});
