// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { buildPrintHtml } from "./print-html";

test.each([
  [{ width: "595.3pt", height: "841.9pt", top: "1in", bottom: "2cm" }, "size: 595.3pt 841.9pt; margin: 1in 0 2cm 0;"],
  [{ width: "80%", height: "841.9pt", top: "1pt; } body { color: red" }, "size: letter; margin: 72pt 0 72pt 0;"],
])("pages of %o are printed with %s", (page, rule) => expect(buildPrintHtml("", "", page)).toContain(rule));
