/*
 * Spies on TextEncoder to see how much text splitPages encodes while it cuts one endless page.
 */
import { afterEach, expect, test, vi } from "vitest";
import { splitPages } from "./readingService";

afterEach(() => void vi.restoreAllMocks());

test("a text without an end is cut into pages that fit, without measuring it again for each", () => {
  const encode = vi.spyOn(TextEncoder.prototype, "encode");
  const text = "日本 ".repeat(1_000_000);
  const pages = splitPages({ pages: [text], pageCount: 1 });
  const measured = encode.mock.calls.reduce((sum, [piece = ""]) => sum + piece.length, 0);
  // Only the rests of 900,000 and 600,000 code units are encoded: 1,500,000 of 3,000,000 in all.
  expect(measured).toBeLessThan(text.length);
  expect(pages.join("")).toBe(text);
  expect(Math.max(...pages.map((page) => Buffer.byteLength(page ?? "")))).toBeLessThanOrEqual(900_000);
});
