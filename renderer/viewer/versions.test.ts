/*
 * Pins down, by tables of inputs and expected texts, how a version is attributed and how its
 * number enters the filename.
 */
import { expect, test } from "vitest";
import { attribution, versionFilename } from "./version-texts";

// Only the last extension moves behind the number: x.tar.gz keeps .tar in its stem.
test.each([
  ["brief", 2, "brief (v2)"],
  ["scan.final.PDF", 4, "scan.final (v4).PDF"],
  ["x.tar.gz", 1, "x.tar (v1).gz"],
])("version %s of %s", (name, number, saved) => expect(versionFilename(name, number)).toBe(saved));

// Both names are passed every time, so each row also shows which one is left out.
test.each([
  ["editor", false, "Edited by Priya Raman"],
  ["assistant_edit", true, "Revised by Tolvo for Dana"],
  ["generated", true, "Rendered by Tolvo for Dana"],
  ["generated", false, "Saved by Priya Raman"],
  ["restore", false, "Restored"],
  ["elsewhere", false, "Updated by Priya Raman"],
] as const)("%s reads %s", (source, byAgent, text) =>
  expect(attribution({ source: source as "editor", byAgent, actor: "Priya Raman", requestedBy: "Dana" })).toBe(text),
);
