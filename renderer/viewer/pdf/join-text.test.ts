/*
 * Feeds made-up PDF text items to `joinPdfTextItems` and checks the joined text, then the spans
 * that lead back to each piece.
 */
import { expect, test } from "vitest";
import { joinPdfTextItems } from "./join-text";

type Options = { width?: number; hasEOL?: boolean; turned?: boolean };
/**
 * At size 10 a gap above 1.5 parts words: "Rent" ends at 20 and "due" begins at 22, while "Re"
 * ends at 10 and "nt" begins at 11.
 */
const item = (str: string, x: number, y: number, { width = str.length * 5, hasEOL = false, turned }: Options = {}) => ({
  str,
  transform: turned ? [0, 10, -10, 0, x, y] : [10, 0, 0, 10, x, y],
  width,
  height: 10,
  hasEOL,
});

test.each([
  ["apart by a gap", [item("Rent", 0, 0), item("due", 22, 0)], "Rent due"],
  ["close together", [item("Re", 0, 0), item("nt", 11, 0)], "Rent"],
  ["turned, whose gaps say nothing", [item("Re", 0, 0, { turned: true }), item("nt", 90, 0, { turned: true })], "Rent"],
  ["on lines", [item("One ", 0, 20, { hasEOL: true }), item(" two", 0, 0, { hasEOL: true })], "One\ntwo"],
  ["with ligatures", [item("of\uFB01ce", 0, 0)], "office"],
])("pieces %s", (_, items, text) => expect(joinPdfTextItems(items).text).toBe(text));

test("every piece knows its stretch of the text", () => {
  // The ligature is one character here and two in the text; the item without `str` gets an empty
  // stretch.
  const items = [item("\uFB01rst", 0, 0), { type: "beginMarkedContent", id: "1" }, item("word", 40, 0)];
  const { text, spans } = joinPdfTextItems(items);
  expect(spans.map(({ start, end }) => text.slice(start, end))).toEqual(["first", "", "word"]);
});
