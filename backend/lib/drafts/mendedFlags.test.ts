/*
 * Follows one set of warnings through `flagsOf`: an edit that removes a placeholder moves its
 * warning to `mended`, and bringing the words back, or having no texts to compare, makes it count
 * again.
 */
import { expect, test } from "vitest";
import { flagsOf } from "./mendedFlags";

test("an edit mends what it took out of the text, and nothing that was told in other words", () => {
  const item = (match: string, unit: number) => ({
    pattern: "p",
    match,
    unit,
    unitKind: "paragraph" as const,
    snippet: "",
  });
  // The quotes in the first match are escaped in the spec's JSON, so it is found only if escaped
  // alike. The last two never stood in the text, so no edit settles them.
  const items = [
    item('[AUTHORITY NEEDED: the "default" rule]', 3),
    item("[RETURN OF SERVICE: date]", 4),
    item("The quoted words, as the check read them", 5),
    item("The layout was checked, the court's own rules weren't.", 0),
  ];
  const spec = (text: string) => JSON.stringify({ sections: [{ content: [text] }] });
  const before = spec('A default. [AUTHORITY NEEDED: the "default" rule] [RETURN OF SERVICE: date]');
  const flags = { scanned: true, scannedAt: 1, citationsSwept: true, count: 4, items };
  const after = flagsOf(flags, before, spec("A default. Tex. R. Civ. P. 239 [RETURN OF SERVICE: date]"));
  expect(after).toEqual({ ...flags, count: 3, items: items.slice(1), mended: items.slice(0, 1) });
  // The returned warning is appended, hence the changed order: 3 + 4 - 3 gives 4.
  const restored = flagsOf(after, spec("A default. Tex. R. Civ. P. 239"), before);
  expect(restored).toMatchObject({ count: 4, items: [...items.slice(1), ...items.slice(0, 1)] });
  expect(restored.mended).toBeUndefined();
  expect(flagsOf(after).count).toBe(4);
});
