/*
 * Fills placeholders in Word XML with fillPlaceholders and compares the lines that readLines finds
 * afterwards. Each row of the table also goes through the Python function fill_placeholders, which
 * has to give the same lines. The last test compares the XML itself, because lines say nothing
 * about bold or italic.
 */
import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { fillPlaceholders } from "./fill-placeholders";
import { AS_PRINTED, readLines } from "./paragraphs";
import { run } from "./testing";

/**
 * Used as a pattern's replacement, "$$" would shrink to "$"; the "&" has to be escaped on its way
 * into the XML.
 */
const VALUES = { "[Month D, YYYY]": "May 2, 2027", "[Client Name]": "Cash$$ & Co." };
const DATE = run("[Month D, YYYY]");
const TABS = '<w:pPr><w:tabs><w:tab w:val="center" w:pos="4680"/><w:tab w:val="right" w:pos="9360"/></w:tabs></w:pPr>';

/**
 * Each row has a name, the inside of a paragraph and the expected lines. The text box gives an
 * empty line first, for the paragraph that holds it.
 */
const FILLED: [string, string, string[]][] = [
  [
    "beside a hyphen that doesn't break",
    `${run("Tel. 555")}<w:r><w:noBreakHyphen/></w:r>${run("0100 · [Month D, YYYY]")}`,
    ["Tel. 555-0100 · May 2, 2027"],
  ],
  ["behind tab stops", `${TABS}${DATE}<w:r><w:tab/></w:r>${DATE}`, ["May 2, 2027\tMay 2, 2027"]],
  [
    "in several pieces, with a value that looks like a pattern",
    `${run("Re: [Cli")}${run("ent Na", "<w:b/>")}${run("me], [Month D, YYYY] &amp;")}`,
    ["Re: Cash$$ & Co., May 2, 2027 &"],
  ],
  [
    "in a text box",
    `<w:r><w:pict><w:txbxContent><w:p>${DATE}</w:p></w:txbxContent></w:pict></w:r>`,
    ["", "May 2, 2027"],
  ],
];

test.each(FILLED)("a placeholder is filled %s", (_name, inner, lines) => {
  const xml = `<w:hdr><w:p>${inner}</w:p></w:hdr>`;
  expect(readLines(fillPlaceholders(xml, VALUES), AS_PRINTED)).toEqual(lines);
  // The assistant's letters are written by a program of their own.
  const script = `import sys, json; sys.path.insert(0, "resources/skills/docx")
from letterhead import fill_placeholders
xml, values = json.load(sys.stdin)
sys.stdout.write(fill_placeholders(xml, values))`;
  // The script takes values that are escaped already, while fillPlaceholders escapes them itself.
  const escaped = Object.fromEntries(
    Object.entries(VALUES).map(([name, value]) => [name, value.replace("&", "&amp;")]),
  );
  const input = JSON.stringify([xml, escaped]);
  // The script's module path is relative, so this depends on the working directory.
  const filled = execFileSync("/usr/bin/python3", ["-B", "-c", script], { input, encoding: "utf8" });
  expect(readLines(filled, AS_PRINTED)).toEqual(lines);
});

test("what stands beside a placeholder keeps its look, and the value takes the placeholder's", () => {
  const filled = fillPlaceholders(`<w:p>${run("Re: ", "<w:b/>")}${run("[Client Name]", "<w:i/>")}</w:p>`, {
    "[Client Name]": "Roe",
  });
  expect(filled).toBe(`<w:p>${run("Re: ", "<w:b/>")}${run("Roe", "<w:i/>")}</w:p>`);
});
