/*
 * Compares the screen names written in prompts, tools and skills with the labels that the renderer
 * really shows. It joins the text of those source files, test files excepted, picks out page names
 * by pattern and looks each one up among the tabs. Renaming a tab therefore fails here until the
 * texts follow. The paths are relative, so the tests must run from the root of the repository.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { SECTIONS as ADMIN_SECTIONS } from "../../../renderer/firm/admin/sections";
import { SECTION_PAGES } from "../../../renderer/matter/sections";
import { TABS } from "../../../renderer/settings/tabs";

/** Whatever the model is told, it may tell its user: he looks for these names on his screen. */
const told = ["main/host/prompts", "main/tools", "resources/skills"]
  .flatMap((folder) => readdirSync(folder, { recursive: true, encoding: "utf8" }).map((name) => join(folder, name)))
  .filter((file) => /\.(?:txt|ts|md)$/.test(file) && !file.endsWith(".test.ts"))
  .map((file) => readFileSync(file, "utf8"))
  .join("\n");
/**
 * Collects one or two names per match, without duplicates: "Firm admin → Alpha and Beta" gives
 * both. The second group is undefined where the pattern has none or it did not match.
 */
const named = (pattern: RegExp) => [
  ...new Set([...told.matchAll(pattern)].flatMap(([, first = "", second]) => (second ? [first, second] : [first]))),
];

test.each([
  ["settings", /\bSettings(?: →|,) ([A-Z][a-z]+(?: [A-Z][a-z]+)*)/g, TABS.map(({ label }) => label)],
  ["firm admin", /\bFirm admin(?: →| under) ([A-Z]\w+)(?: and ([A-Z]\w+))?/g, ADMIN_SECTIONS.map(({ label }) => label)],
  ["a matter", /\b(?:the|matter's) ([A-Z][a-z]+) (?:page|tab)\b/g, Object.values(SECTION_PAGES).map(({ tab }) => tab)],
])("the pages of %s are called what their tabs say", (_, pattern, labels) => {
  const names = named(pattern);
  // A pattern that finds nothing would otherwise pass the next check.
  expect(names.length).toBeGreaterThan(0);
  // Compares the leftovers with an empty list, so that a failure prints the wrong names
  // themselves.
  expect(names.filter((name) => !labels.includes(name as never))).toEqual([]);
});

test("a chat is moved to a matter by the button that says so", () => {
  expect(readFileSync("main/host/prompts/personal-desk.txt", "utf8")).toContain('use "Move to matter"');
  expect(readFileSync("renderer/home/desk/desk-center.tsx", "utf8")).toContain("Move to matter");
});
