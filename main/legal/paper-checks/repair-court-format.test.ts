/*
 * Runs the court format checks on real files in a temporary matter folder, from finding a
 * violation through the repair to the check afterwards. Each test lays out the papers and the
 * fetched rules as files and hands the host's records in separately, since a rules file counts by
 * its name alone. The refusals are told apart by their reason, and several tests check that the
 * paper or its folder is left as it should be. One test saves the paper in the middle of a repair,
 * which depends on the order in which the repair reads and compares.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { courtRecord } from "../../../shared/legal/court-rules/testing";
import { courtPaper, paragraph, run } from "../court/docx/testing";
import { createCourtFormatChecks } from "./repair-court-format";
import { scanFile } from "./scan/scan-file";
import { matterFolder, paper } from "./testing";

const PATH = "Generated Documents/Motion.docx";
const RULES = ".tolvo/court-formats/xx-trial.json";
const filing = (face: string) =>
  courtPaper(
    [`CASE NO. 1`, "Text."]
      .map((text) => paragraph(run(text, `<w:rFonts w:ascii="${face}" w:hAnsi="${face}"/>`)))
      .join(""),
  );

/**
 * By default the one record allows Georgia alone, so a filing in Arial breaks it and has something
 * to repair.
 */
function open(
  files: Record<string, string | Uint8Array>,
  records = [courtRecord({ typeface: { allowed: ["Georgia"] } })],
) {
  const root = matterFolder(files);
  const resolveInWorkspace = (_: string, path: string) => {
    // Throws as CourtFormatPlaces demands of a path that leaves the matter; the last test relies
    // on it.
    if (path.includes("..")) throw new Error("outside");
    return join(root, path);
  };
  return {
    root,
    ...createCourtFormatChecks({ matterRoot: () => root, resolveInWorkspace, courtFormats: () => records }),
  };
}

test("a filing in the wrong face is found, repaired in place, and then passes", async () => {
  // The rules file holds an empty object: the court is taken from its name, xx-trial.json, and the
  // rules come from the records passed to `open`.
  const { root, ...checks } = open({ [PATH]: filing("Arial"), [RULES]: "{}" });
  const violation = await checks.courtFormatViolationFor("m1", PATH);
  expect(violation).toMatchObject({ courtId: "xx-trial", remaining: [] });
  const conformed = await checks.conformCourtFormatFile("m1", PATH);
  // The repair must report just what the check had called fixable, so that a person is told the
  // same before and after.
  expect(conformed).toEqual({ ok: true, fixed: violation?.fixable, remaining: [] });
  expect(await checks.courtFormatViolationFor("m1", PATH)).toBeNull();
  // A second repair finds nothing left to change and says so instead of writing the file again.
  expect(await checks.conformCourtFormatFile("m1", PATH)).toEqual({
    ok: false,
    reason: "nothing-to-fix",
    remaining: [],
  });
  // No backup or temporary file may stay beside the paper.
  expect(readdirSync(join(root, "Generated Documents"))).toEqual(["Motion.docx"]);
});

// The path is judged first: the PDF doesn't even exist, and is refused by its ending. The letter
// has the rules of a court at hand and still isn't a filing. With two rules files neither court is
// chosen, and as the caption names none, the reason is "no-court".
test.each([
  ["a letter", { [PATH]: paper(["Dear Ann"]), [RULES]: "{}" }, PATH, "not-a-filing"],
  ["a paper elsewhere", { "sources/a.docx": filing("Arial") }, "sources/a.docx", "not-a-filing"],
  ["a PDF", {}, "Generated Documents/a.pdf", "not-a-filing"],
  ["a filing in no known court", { [PATH]: filing("Arial") }, PATH, "no-court"],
  [
    "a filing in one of two courts",
    { [PATH]: filing("Arial"), [RULES]: "", ".tolvo/court-formats/b.json": "" },
    PATH,
    "no-court",
  ],
])("%s stays as it is", async (_, files, path, reason) => {
  const checks = open(files as Record<string, string | Uint8Array>);
  expect(await checks.courtFormatViolationFor("m1", path)).toBeNull();
  expect(await checks.conformCourtFormatFile("m1", path)).toEqual({ ok: false, reason, remaining: [] });
});

// Both papers lie in one matter with one rules file. The federal paper is held to it, and breaks
// it by its type size, since the record asks for 20 points. The caption of the other names a
// Maryland court, so the fetched rules are passed over and no record is left for it.
test("a paper isn't held to the rules that were fetched for the matter's other court", async () => {
  const caption = (court: string) =>
    courtPaper([court, "CASE NO. 1", "Text."].map((text) => paragraph(run(text))).join(""));
  const removed = "Generated Documents/Notice of Removal.docx";
  const { root, ...checks } = open(
    {
      [PATH]: caption("IN THE CIRCUIT COURT FOR MONTGOMERY COUNTY, MARYLAND"),
      [removed]: caption("UNITED STATES DISTRICT COURT, SOUTHERN DISTRICT OF FLORIDA"),
      ".tolvo/court-formats/us-district-flsd.json": "{}",
    },
    [courtRecord({ id: "us-district-flsd", jurisdiction: "us", minSizePt: 20 })],
  );
  expect(await checks.courtFormatViolationFor("m1", removed)).toMatchObject({ courtId: "us-district-flsd" });
  expect(await checks.courtFormatViolationFor("m1", PATH)).toBeNull();
  expect(await checks.conformCourtFormatFile("m1", PATH)).toMatchObject({ ok: false, reason: "no-court" });
});

// Without a rules folder, and with no court in the caption, the check can't pass the filing
// silently: it gives a hit.
test("a filing whose court isn't known is for a person to check", async () => {
  const { root, courtFormatCheckForFile } = open({ [PATH]: filing("Arial") });
  const file = join(root, PATH);
  expect((await courtFormatCheckForFile("m1", file, await scanFile(file))).hits).toMatchObject([
    { pattern: "court_format_unverified" },
  ]);
});

test("what somebody saves during a repair is kept", async () => {
  const newer = filing("Courier New");
  const root = matterFolder({ [PATH]: filing("Arial"), [RULES]: "{}" });
  const checks = createCourtFormatChecks({
    matterRoot: () => root,
    resolveInWorkspace: () => join(root, PATH),
    // The repair asks for the records after it has noted the file's state and read its bytes, so a
    // save made here falls between the reading and the writing.
    courtFormats() {
      writeFileSync(join(root, PATH), newer);
      return [courtRecord({ typeface: { allowed: ["Georgia"] } })];
    },
  });
  expect(await checks.conformCourtFormatFile("m1", PATH)).toMatchObject({ ok: false, reason: "file-in-use" });
  // The newer bytes must be there unchanged, not merely a refusal returned.
  expect(readFileSync(join(root, PATH))).toEqual(newer);
});

test("a failure is told, and a path outside the matter is refused", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const checks = open({});
  // The path is a proper one but no file is there: the check answers null, while the repair says
  // that it failed.
  expect(await checks.courtFormatViolationFor("m1", PATH)).toBeNull();
  expect(await checks.conformCourtFormatFile("m1", PATH)).toEqual({ ok: false, reason: "failed", remaining: [] });
  // The path is resolved before the repair's own error handling begins, so this error reaches the
  // caller instead of becoming a refusal.
  await expect(checks.conformCourtFormatFile("m1", "../a.docx")).rejects.toThrow("outside");
});
