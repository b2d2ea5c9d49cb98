/*
 * Pins the HTML of copied PDF text: escaped markup, an empty line, an untouched apostrophe.
 */
import { expect, test } from "vitest";
import { pdfSelectionHtml } from "./copied-text";

test("a copied selection keeps its lines and carries no markup", () => {
  expect(pdfSelectionHtml(`<b>"R&D"</b>\n\nO'Neil`)).toBe(
    "<div>&lt;b&gt;&quot;R&amp;D&quot;&lt;/b&gt;</div><div><br></div><div>O'Neil</div>",
  );
});
