/*
 * Runs the court format tool against a scripted registry, with a real store in a temporary folder
 * and a real workspace on disk. Each test opens its own court, whose registry answer and clock can
 * be changed between requests, and then looks at the tool's result, the keys that were asked for,
 * the reports and the files left behind. The cases run from a record that is served, through
 * copies, presets and courts that are not carried, to fonts, sizes and listings.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { DAY_MS } from "../../../shared/day-ms";
import type { SourceAnswer, TransportFailure } from "../../../shared/legal/verifier/transport";
import { makeWorkspace, runTool, toolContext } from "../../tools/testing";
import { createCourtFormatTool } from "./court-format-tool";
import { createCourtFormatStore } from "./kept-court-formats";

/**
 * The start of every test's clock, which reappears as resolved_at in the builders' copy and as the
 * date in the notes.
 */
const NOW = Date.parse("2026-09-30T12:00:00Z");
const UNREACHABLE = { error: "Research source unreachable.", code: "unreachable" };
const NOTHING = { status: 404, body: JSON.stringify({ error: { message: "No such court." } }) };

/**
 * Made to exceed the tool's caps: 15 limits against 12, 10 open questions against 8, and a note of
 * 20,000 characters against 12,000. The second rule has no key.
 */
const RAW = {
  id: "xx-trial",
  court: "Trial Court of Xanadu",
  typeface: { allowed: ["Bookman Old Style", "Arial"] },
  minSizePt: 12,
  maxSizePt: 14,
  lineSpacing: "double",
  margins: { all: 1 },
  paperSize: "Letter",
  governingRuleKey: "r-1",
  rules: [{ key: "r-1", display: "Xan. R. 1" }, { display: "no key" }],
  pageRules: { complete: true, missing: [], blockedBy: [] },
  limits: Array.from({ length: 15 }, (_, place) => ({ document: `paper ${place}`, basis: "pages", pages: 20 })),
  unresolved: Array.from({ length: 10 }, (_, place) => `question ${place}`),
  note: "n".repeat(20_000),
};
const serving = (...result: object[]) => ({ status: 200, body: JSON.stringify({ result }) });

/**
 * Holds everything that one test can change or inspect. The answer and the clock are plain
 * variables that the host reads at each call, so answerWith and pass take effect from the next
 * request on.
 */
function openCourt(answer: SourceAnswer | TransportFailure, preferredFont?: () => Promise<string | null>) {
  const folder = mkdtempSync(join(tmpdir(), "courts-"));
  const reports: string[] = [];
  const asked: string[] = [];
  const reportCaught = (area: string, reason: string) => reports.push(`${area}: ${reason}`);
  let now = NOW;
  const host = {
    // Only the key is kept, since the tests tell requests apart by it.
    probe: async (_connector: string, key: string) => {
      asked.push(key);
      return answer;
    },
    store: createCourtFormatStore(folder, reportCaught),
    reportCaught,
    now: () => now,
  };
  const root = makeWorkspace({ x: "" });
  // Without a look-up the property is absent, which is the case of a host that knows no firm
  // typeface.
  const tool = createCourtFormatTool({ ...host, ...(preferredFont && { preferredFont }) });
  return {
    root,
    folder,
    reports,
    asked,
    // Days add up over a test: 6 and then 2 leave the clock eight days on.
    pass: (days: number) => (now += days * DAY_MS),
    answerWith: (next: SourceAnswer | TransportFailure) => (answer = next),
    ask: (input: object) => runTool(tool, input, toolContext(root)),
  };
}

test("a court's rules come from the registry, and a copy of them goes to the builders", async () => {
  // Another court stands first, so the record must be chosen by its id and not by its place.
  const court = openCourt(serving({ id: "xx-other", court: "Other" }, RAW));
  const result = await court.ask({ court: "xx-trial" });
  // No jurisdiction was given, so the "xx" before the colon comes from the court's id.
  expect(court.asked).toEqual(["xx:xx-trial"]);
  expect(result).toMatchObject({
    court_format: "xx-trial",
    source: "registry",
    render: { font: "Arial", sizePt: 12, lineSpacing: 2 },
    fontChoice: { applied: null, from: "default" },
    limitsCarried: true,
    builderRecord: ".tolvo/court-formats/xx-trial.json",
    newCourt: { validated: false },
  });
  // Each list and the note are cut to their caps.
  expect([result.limits.length, result.unresolved.length, result.courtNote.length]).toEqual([12, 8, 12_000]);
  expect(result.next).toContain("Certify only what render says (Arial 12-point) and cite Xan. R. 1 exactly.");
  // The copy is compared whole, so a field added to it or dropped from it fails here. The single
  // margin has become four, and "double" has become 2.
  expect(JSON.parse(readFileSync(join(court.root, result.builderRecord), "utf8"))).toEqual({
    id: "xx-trial",
    court: "Trial Court of Xanadu",
    font: "Arial",
    font_size: 12,
    line_spacing: 2,
    margins: { top: 1, bottom: 1, left: 1, right: 1 },
    single_spaced: [],
    word_statement: null,
    rule: "Xan. R. 1",
    to_check: expect.arrayContaining(["Page or word limits"]),
    source: "registry",
    resolved_at: "2026-09-30T12:00:00.000Z",
  });
});

test("the registry is asked again after a week, and an outage then leaves the copy", async () => {
  const court = openCourt(serving(RAW));
  await court.ask({ court: "xx-trial" });
  court.answerWith(UNREACHABLE);
  court.pass(6);
  expect((await court.ask({ court: "xx-trial" })).note).toBeUndefined();
  // Six days on, the stored copy answers without a request; two more days pass the week and bring
  // a second one.
  expect(court.asked).toHaveLength(1);
  court.pass(2);
  expect((await court.ask({ court: "xx-trial" })).note).toBe(
    "The format registry could not be refreshed (Research source unreachable.); a copy resolved 2026-09-30 was served.",
  );
  // The outage is reported once although the request itself succeeded.
  expect(court.reports).toEqual(["court-format-unreachable: unreachable"]);
  // Another start of the program finds the copy on the disk, whatever else lies there.
  writeFileSync(join(court.folder, "court-formats/broken.json"), "{}");
  const again = createCourtFormatStore(court.folder, () => undefined);
  // The unreadable neighbour is skipped without hiding the good record.
  expect(again.all().map(({ id }) => id)).toEqual(["xx-trial"]);
  // Ids must match exactly: capitals and a path are not found, and neither is the file that holds
  // no record.
  expect([again.get("XX-trial"), again.get("../xx-trial"), again.get("broken")]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

test("another court's rules are never taken for the one asked for", async () => {
  // The registry answers with status 200 but with a different court, which counts as not having
  // the court at all.
  const court = openCourt(serving({ ...RAW, id: "xx-supreme" }));
  expect(await court.ask({ court: "xx-trial" })).toMatchObject({
    notCarried: true,
    note: expect.stringContaining("(registry returned 200) and no built-in preset covers xx-trial (presets: fl-trial,"),
  });
  // This id ends up at the preset named fl-trial.
  expect(await court.ask({ court: "fl-circuit" })).toMatchObject({ court_format: "fl-trial", source: "preset" });
  expect(court.reports).toContain("court-format-bad-shape: status200-no-record");
});

test("without a registry the built-in rules are served and never count as fresh", async () => {
  const court = openCourt(UNREACHABLE);
  const first = await court.ask({ court: "fl-dca", jurisdiction: "us" });
  // A jurisdiction given in the request goes before the one that the id suggests, so the key
  // begins with "us" and not "fl".
  expect(court.asked).toEqual(["us:fl-dca"]);
  expect(first.note).toContain("the built-in preset was served.");
  expect(first).toMatchObject({
    limits: [],
    limitsCarried: false,
    limitsNote: expect.stringContaining("NOT a statement"),
  });
  expect(first.filingFileFormat.pdfRequired).toEqual([expect.objectContaining({ document: "appendix" })]);
  expect(first.next).toContain(first.limitsNote);
  expect((await court.ask({ court: "fl-dca" })).note).toContain("a copy resolved 2026-");
  // The second request asks the registry again although a copy was kept and no time has passed: a
  // preset is served but does not postpone the next attempt.
  expect(court.asked).toHaveLength(2);
});

test("a court that is not carried gets the house style, its file formats and a caution", async () => {
  const message =
    "No record for de-chancery. US records: us-district-flsd United States District Court, us-cir11 Circuit";
  const court = openCourt({ status: 404, body: JSON.stringify({ error: { message } }) });
  const result = await court.ask({ court: "de-chancery" });
  expect(result.note).toMatch(/^No record for de-chancery\. Render in the house style/);
  // The ids are picked out of the registry's message, without the court names between them.
  expect(result.known).toEqual(["us-district-flsd", "us-cir11"]);
  // The caution stays in this answer because no typography was found; for a court with a record
  // the tool takes it out.
  expect(result.filingFileFormat).toMatchObject({ from: "snapshot", typographyCaution: expect.any(String) });
  expect(result.newCourt.tellUser).toContain("aren't yet complete for the Delaware Court of Chancery.");
  expect(result.next).toMatch(
    /^Put "court_format": "custom".* The Court of Chancery accepts proposed orders, briefs and memoranda ONLY as editable/,
  );
  // The tool returns before it would write a copy, so not even the folder appears.
  expect(existsSync(join(court.root, ".tolvo"))).toBe(false);
});

// Typefaces first: a request beats the firm's setting, matches without regard to case and comes
// back in the court's spelling, while a refused one gives way to the firm's face. Then sizes: 13
// lies between the court's 12 and 14 and is taken, and 16 is brought down to 14 with a note for
// the attorney.
test.each([
  [{ font: "bookman old style" }, "Georgia", { applied: "Bookman Old Style", from: "this-request" }, 12],
  [{ font: "Comic Sans" }, "Bookman Old Style", { from: "firm-setting", notAllowed: ["Comic Sans"] }, 12],
  [{ size: 13 }, null, { from: "default" }, 13],
  [{ size: 16 }, null, { sizeNote: expect.stringMatching(/at most 14-point.*Tell the attorney\.$/) }, 14],
])("asked for %j by a firm that sets %s", async (wishes, firm, fontChoice, sizePt) => {
  const court = openCourt(serving(RAW), async () => firm);
  const result = await court.ask({ court: "xx-trial", ...wishes });
  expect(result).toMatchObject({ fontChoice, render: { sizePt } });
});

test("a failed look-up of the firm's face and a link in the copy's place are got over", async () => {
  const court = openCourt(serving(RAW), () => Promise.reject(new TypeError("no")));
  const copy = join(court.root, ".tolvo/court-formats/xx-trial.json");
  mkdirSync(dirname(copy), { recursive: true });
  // The link stands where the copy belongs and points at the workspace's own file x.
  symlinkSync(join(court.root, "x"), copy);
  const result = await court.ask({ court: "xx-trial" });
  expect(result.builderRecord).toBeNull();
  expect(result.next).toContain('pass "custom" with the render font and size instead');
  expect(court.reports).toEqual(["court-format-firm-font: TypeError", "court-format-builder-copy: SymlinkWriteError"]);
  // The file behind the link is still empty, so nothing was written through it.
  expect(readFileSync(join(court.root, "x"), "utf8")).toBe("");
});

test("ids that could name another file are refused", async () => {
  const court = openCourt(serving({ ...RAW, id: "../evil" }));
  // Both are turned away by the pattern of the input, one for its capitals and one for its path.
  for (const id of ["FL-DCA", "../evil"]) {
    await expect(court.ask({ court: id })).rejects.toThrow("A registry court id like us-district-flsd");
  }
});

test("a jurisdiction's courts are listed", async () => {
  const court = openCourt(serving({ id: "xx-trial", court: "Trial Court" }, { id: "xx-b" }, { court: "no id" }));
  const listing = await court.ask({ jurisdiction: "XX" });
  // The code was given in capitals and goes out in lower case, and a listing with no level asks
  // for trial courts.
  expect(court.asked).toEqual(["xx:level:trial"]);
  // An entry without an id is dropped; one without a name is listed under its id.
  expect(listing.records).toEqual([
    { id: "xx-trial", court: "Trial Court", level: null, coverage: "specified" },
    { id: "xx-b", court: "xx-b", level: null, coverage: "specified" },
  ]);
  expect(listing.note).toContain('2 trial record(s) for "xx".');
  expect(listing.note).toContain('pass level "intermediate-appellate" or "supreme"');

  court.answerWith(NOTHING);
  // A 404 in a listing means an empty list with a note, not a failure.
  expect(await court.ask({ jurisdiction: "de", level: "supreme" })).toMatchObject({
    records: [],
    note: expect.stringMatching(
      /no supreme records for "de"\. A file-format rule is carried for: Delaware Court of Chancery/,
    ),
    fileFormatCourts: [{ id: "de-chancery" }],
  });
  // With neither a court nor a jurisdiction the advice comes back as an ordinary result; an
  // unreadable or unreachable registry, below, makes the call reject.
  expect((await court.ask({})).error).toContain("Pass `court`");
  court.answerWith({ status: 200, body: "<html>" });
  await expect(court.ask({ jurisdiction: "xx" })).rejects.toThrow("unreadable (non-JSON) response");
  court.answerWith(UNREACHABLE);
  await expect(court.ask({ jurisdiction: "xx" })).rejects.toThrow("Research source unreachable.");
});
