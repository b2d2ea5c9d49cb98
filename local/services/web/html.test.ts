/*
 * Pins down how html prints absent values, zero, typed text and nested markup.
 */
import { expect, test } from "vitest";
import { html } from "./html";

test("what is absent leaves no word on a page, and everything else is escaped", () => {
  expect(html`<p>${null}${undefined}${false}${0}${"<b>"}${html`<i>ok</i>`}</p>`.text).toBe(
    "<p>0&#60;b&#62;<i>ok</i></p>",
  );
});
