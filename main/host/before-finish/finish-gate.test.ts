/*
 * Checks the small helpers of the finish gate with tables first, then the whole gate on a
 * temporary matter folder. There, write() saves a paper and records it as the assistant's change,
 * while save() only puts a file on disk. setUp() builds a gate from stubbed checks and a scripted
 * reviewer, and its run() stands for one attempt to finish, answered with feedback or undefined.
 * Several tests run the same gate twice, because it remembers what it has already said.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { ReviewHit } from "../../../bridge/records";
import type { CitationTransport } from "../../../shared/legal/verifier/transport";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import { ModelCallError } from "../../agent/model";
import { createScriptedModel, type ScriptedReply } from "../../agent/testing/script";
import { readCitedSources } from "../../legal/paper-checks/record/cited-sources";
import type { DeliverableChecks, DeliverableScan } from "../../legal/paper-checks/types";
import type { PaperChange } from "../../tools/paper-record";
import { buildCriticPrompt } from "../after-turn/critic";
import { parseCriticReply } from "../after-turn/critic-reply";
import type { GatedSession } from "../session";
import type { ReviewCall } from "../talking-and-reviewing-models";
import { contentCheckPlan, createFinishGate, finishGateInputs, withEarlierRequests } from "./finish-gate";
import { nearTwinName, workingCopyMarker } from "./near-twins";

// A twin must lie in the same folder, have the same file type and be the one candidate. A
// different version number is no slip: "Brief v3" is a new version, not a mistyped "Brief v2".
test.each([
  ["Motion to Dismss.docx", "Motion to Dismiss.docx"], // a letter is missing
  ["Motion to Dimsiss.docx", "Motion to Dismiss.docx"], // two are swapped
  ["Brief v2.docx", undefined],
  ["Brief v3.docx", undefined], // beside "Brief v2.docx"
  ["sub/Motion to Dismss.docx", undefined],
  ["Motion to Dismss.pdf", undefined],
  ["Letter to Jon.docx", undefined], // one keystroke from two
])("%s is taken for %s", (name, twin) => {
  const older = ["Motion to Dismiss.docx", "Brief v2.docx", "Letter to Joan.docx", "Letter to John.docx"];
  expect(nearTwinName(name, older)).toBe(twin);
});

// The marker stands at the end of a name and needs something before it, so a file called just
// "final" or "(2)" has none.
test.each([
  ["Brief v2.docx", "v2"],
  ["Memo_FINAL.md", "FINAL"],
  ["a/Memo copy 3.docx", "copy 3"],
  ["Memo (2).docx", "(2)"],
  ["final.docx", undefined],
  ["(2).docx", undefined],
  ["Renewal.docx", undefined],
])("%s is marked as a working copy by %s", (name, marker) => expect(workingCopyMarker(name)).toBe(marker));

test("the reviewer is told what the user asked for", () => {
  const turn = { modelMessage: "<reminder> Draft it", message: "Draft it", effort: "turbo" as const };
  // The message that the model got equals the turn's own, so the request is what the user typed,
  // without the reminder put before it.
  expect(finishGateInputs({ userMessage: "<reminder> Draft it" }, turn).request).toBe("Draft it");
  const messages = ["<system-reminder>x</system-reminder>\n\nDraft a lease", "[System: Go on.]", "Are you sure?"];
  // The reminder is cut from the earlier message, the bracketed system line is left out, and the
  // current request isn't repeated among the earlier ones.
  expect(withEarlierRequests("Are you sure?", messages)).toMatch(/^Are you sure\?\n\nEarlier .*:\n- Draft a lease$/);
  // Any other message is taken as it stands, while the effort still comes from the turn.
  expect(finishGateInputs({ userMessage: "And sign it" }, turn)).toEqual({ request: "And sign it", effort: "turbo" });
});

test.each([
  [{ scanned: true, units: ["a"] }, true, undefined],
  [{ scanned: false }, false, "the file could not be opened"],
  [{ scanned: true, emptyBody: true as const, units: [] }, false, "it has no text"],
  [{ scanned: true, units: [] }, false, "it has no readable text"],
])("the scan %j is checked: %s", (scan, isChecked, why) => {
  const plan = contentCheckPlan(scan, true);
  expect([plan.isChecked, plan.note?.split("because ")[1]]).toEqual([isChecked, why]);
  // With false as the second argument, even a scan that could not be checked leaves no note.
  expect(contentCheckPlan(scan, false).note).toBeUndefined();
});

// JSON is found inside prose and code fences. An empty finding is dropped beside a usable one but
// makes the answer unparseable when it stands alone, and of ten findings eight are kept.
test.each([
  ['Here: ```{"findings": [{"deliverable": "a.docx", "issue": " No date. "}, {}]}```', ["a.docx: No date."]],
  ['{"findings": []}', []],
  [`{"findings": [${Array(10).fill('{"issue":"x"}').join()}]}`, Array(8).fill("x")],
  [" ", "empty-reply"],
  ['{"findings": [{"issue": "cut', "no-json"],
  ['{"findings": [{"issue": {}}', "unparseable"],
  ['{"findings": [{}]}', "unparseable"],
  ["{}", "no-findings-array"],
])("the reviewer's answer %s reads as %j", (answer, expected) => {
  const outcome = parseCriticReply(answer);
  expect(outcome.reviewed ? outcome.findings : outcome.reason).toEqual(expected);
});

test("the reviewer gets as much text as fits, in order", () => {
  const sources = { cited: [], withoutText: 0, names: [], areNamesCut: false };
  // 70,000, 50,000 and 10,000 characters. The first is cut to 60,000, the second to the 39,986
  // that are left, and the third gets none but keeps its heading, so the reviewer knows that it
  // exists.
  const deliverables = [7, 5, 1].map((size) => ({ name: `${size}`, text: "x".repeat(size * 10_000) }));
  const prompt = buildCriticPrompt({ request: " ", deliverables, replies: ["No case says so."], sources });
  const sizes = [...prompt.matchAll(/^x*$/gm)].map(([line]) => line.length).filter(Boolean);
  expect(sizes).toEqual([60_000, 39_986]);
  expect(prompt).toContain("(no request text available)");
  expect(prompt).toContain("## WHAT THE DRAFTER HAS TOLD THE USER\nNo case says so.");
  expect(prompt).toContain("### DELIVERABLE: 1\n\n[…truncated…]");
});

/**
 * The gate reads this state through functions when it runs, so a test may change it before or
 * after setUp().
 */
let root: string;
let changed: PaperChange[];
let atStart: string[];
let notWritten: string[];
beforeEach(() => {
  changed = [];
  atStart = [];
  notWritten = [];
  root = mkdtempSync(join(tmpdir(), "matter-"));
  for (const name of ["log", "warn"] as const) vi.spyOn(console, name).mockReturnValue();
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

function save(path: string, text = ""): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text);
}

/** As a tool of the assistant does it. */
function write(path: string, text = "", at = 1): void {
  save(path, text);
  changed.push({ path, at });
}

/**
 * Scans by bare file name. A file not listed here is read from disk and counts as scanned, with
 * its lines as units.
 */
const SCANS: Record<string, DeliverableScan> = {
  "Broken.docx": {
    scanned: true,
    hits: [],
    units: ["x"],
    unitKind: "paragraph",
    renderDefect: { code: "dangling_picture", detail: "A picture is missing." } as never,
  },
  "Empty.md": { scanned: true, hits: [], emptyBody: true, units: [] },
  "Record.pdf": {
    scanned: false,
    hits: [],
    renderDefect: { code: "stand_in_record", detail: "These pages were drawn." } as never,
  },
  "Photo.png": { scanned: false, hits: [] },
};

const TBD: ReviewHit = { pattern: "tbd", match: "TBD", unit: 1, unitKind: "paragraph", snippet: "TBD" };

/**
 * `reply` is what the reviewer answers. With `citations` but no `verdicts`, the citation check
 * never comes to an end.
 */
function setUp(reply: ScriptedReply, citations?: GatedSession["citations"], verdicts?: CitationVerdict[]) {
  const calls: ReviewCall[] = [];
  const stop = new AbortController();
  const reports: string[] = [];
  const filingSets: unknown[] = [];
  const checks: Partial<DeliverableChecks> = {
    scanDeliverableFile: async (path) =>
      SCANS[path.split("/").at(-1) ?? ""] ?? {
        scanned: true,
        hits: readFileSync(path, "utf8") === "TBD" ? [TBD] : [],
        units: readFileSync(path, "utf8").split("\n"),
        unitKind: path.endsWith(".docx") ? "paragraph" : "line",
      },
    courtFormatCheckForFile: async () => ({ hits: [] }),
    evaluateRequirements: async (text) => (text.includes("TODO") ? [{ message: "It has a TODO." } as never] : []),
    // A line that reads just "crash" makes this check fail, which shows what becomes of the file's
    // other results.
    proseQuoteReviewItems: async (units) => {
      if (units.includes("crash")) throw new Error("crash");
      return [];
    },
    absenceClaimReviewItems: async () => [],
    async citationReviewItems(_units, _unitKind, { onVerdicts }) {
      // Stays pending for good, like a source that never answers.
      if (!verdicts) await new Promise(() => undefined);
      onVerdicts?.(verdicts ?? []);
      return [];
    },
    readCitedSources,
    filingSetGateForRun: async ({ files }) => {
      // Records which papers are looked at together, run by run.
      filingSets.push(files.map((file) => file.name));
      return { defects: [], review: files.length > 1 ? ["- The dates differ."] : [] };
    },
    filingSetCheckForFile: async (_matterId, path) =>
      path === "Generated Documents/Declaration.docx"
        ? { defect: { detail: "It calls itself the motion.", rules: [] }, hits: [], members: {} }
        : undefined,
  };
  // `after` takes no notice of what it is given, so nothing scheduled on this clock ever fires.
  const clock = { now: Date.now, after: () => () => undefined };
  const gate = createFinishGate(
    {
      matterId: "m1",
      root,
      chatId: "c1",
      stop: stop.signal,
      citations,
      papers: {
        list: () => changed,
        notWritten: () => notWritten,
        atStart: () => atStart,
        documentsRead: () => ["sources/Ledger.xlsx"],
      },
      userMessages: () => [],
      // The second answer contains a citation on purpose: an authority that the user has named is
      // not questioned later.
      userAnswers: () => ["For whom? The client", "Which case? 9 Ohio St.3d 1"],
      gateTurn: { current: { modelMessage: "Draft", message: "Draft", effort: "normal" } },
    },
    {
      checks: checks as DeliverableChecks,
      models: {
        reviewModel(call) {
          calls.push(call);
          // A new model for each call, so a second run gets the scripted reply from its beginning.
          return createScriptedModel([reply], clock);
        },
      },
      courtFormats: () => [],
      filingFormOf: async () => undefined,
      draftExclusions: () => ["abc123"],
      reportCaught: (area, reason) => reports.push(`${area} ${reason}`),
      reportError: (area) => reports.push(area),
    },
  );
  // `changedSince` is the moment from which changes count as new for this look; `said` is the
  // reply that the assistant wants to end with.
  const run = (changedSince = 0, said = "Ready.") =>
    gate({ runStartedAt: 0, changedSince, pass: 1, userMessage: "Draft", reply: said });
  return { run, calls, reports, stop, filingSets };
}

const READY: ScriptedReply = { steps: [{ text: '{"findings": []}' }] };
/**
 * One JSON object a line. It throws when no review was recorded, which the test of Stop relies on.
 */
const audits = () =>
  readFileSync(join(root, ".tolvo/critic-passes.jsonl"), "utf8")
    .trim()
    .split("\n")
    .map((line) => JSON.parse(line));

test("what others save while an answer is written is none of the assistant's business", async () => {
  const { run, calls } = setUp(READY);
  save("Generated Documents/My own note.md", "TODO");
  expect(await run()).toBeUndefined();
  expect(calls).toEqual([]);
});

test("a reply comes back once when what it speaks of could not be written", async () => {
  notWritten = ["Generated Documents/Brief.docx"];
  const { run } = setUp(READY);
  expect(await run(0, "The summary is in.")).toContain("- Brief.docx: it is as it was before");
  // The paper is still listed as not written, yet the same gate lets this reply through.
  expect(await run(0, "Nothing was changed in the brief.")).toBeUndefined();
});

test("a new paper with a slip in its name is asked about, a revised one is not", async () => {
  // Both names existed when the turn began. The revised brief is among them, the misspelt motion
  // is not.
  atStart = ["Generated Documents/Motion to Dismiss.md", "Generated Documents/Brief v2.md"];
  write("Generated Documents/Brief v2.md", "Anew.");
  write("Generated Documents/Motion to Dismss.md", "Anew.");
  const { run } = setUp(READY);
  const feedback = await run();
  expect(feedback).toContain('one letter away from an existing one, "Motion to Dismiss.md"');
  expect(feedback).not.toContain("Brief v2");
});

test("each kind of broken file is sent back with its way out, and a sound one is reviewed", async () => {
  for (const name of Object.keys(SCANS)) write(`Generated Documents/${name}`);
  // Two sources reach the review by different ways: Lease.pdf because the memo names it,
  // Ledger.xlsx because it is on the list of documents read.
  write("Generated Documents/Memo.md", "Lease.pdf says so.\nTODO");
  save("sources/Lease.pdf");
  save(".tolvo/text/sources/Lease.pdf.txt", "[p.1]\nSixty days.");
  save(".tolvo/text/sources/Ledger.xlsx.txt", "May: 800");
  const { run, calls } = setUp({
    steps: [{ text: '{"findings": [{"deliverable": "Memo.md", "issue": "No date."}]}' }],
  });
  const feedback = (await run()) ?? "";
  // Splits the feedback into sections and lines and cuts each line to 60 characters, so the test
  // fixes the order and the openings but not the full wording.
  expect(feedback.split("\n\n").map((section) => section.split("\n").map((line) => line.slice(0, 60)))).toEqual([
    [
      expect.stringContaining("[Delivery gate] Before finishing"),
      "- Broken.docx: the document is BROKEN — A picture is missing.",
      "- Empty.md: the document body is EMPTY (no text at all). The ",
      "- Memo.md: It has a TODO.",
      "- Record.pdf: These pages were drawn. Rebuild it with the evi",
    ].map((line) => (typeof line === "string" ? line.slice(0, 60) : line)),
    [
      expect.stringContaining("[Some checks did not run]"),
      "- Empty.md: its content was not checked, because it has no t",
      expect.any(String),
    ],
    [expect.stringContaining("[Reviewing attorney"), "- Memo.md: No date."],
    [expect.stringContaining("Your reply above stays")],
  ]);
  expect(calls).toMatchObject([{ role: "deliverable_critic", matterId: "m1" }]);
  expect(calls[0]?.reviewExclude?.()).toEqual(["abc123"]);
  // The broken document still has text and goes to the reviewer. The empty one and those that
  // could not be scanned do not.
  expect(audits()).toMatchObject([
    { deliverables: ["Broken.docx", "Memo.md"], citedSources: ["Ledger.xlsx", "Lease.pdf"], outcome: "reviewed" },
  ]);
});

test("sources that don't answer hold up no turn", async () => {
  write("Generated Documents/Memo.md", "It is settled.");
  // Only these two are faked, so the reading and writing of files goes on in real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const { run } = setUp(READY, { transport: {} as CitationTransport, cache: new Map() });
  let feedback: string | undefined;
  // Not awaited here: the run ends only once the faked time below has moved on.
  void run().then((text) => {
    feedback = text;
  });
  // Tried repeatedly, since a time limit may be set only after real file work has finished, and an
  // earlier advance would have missed it.
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(60_000);
    expect(feedback).toContain("- Memo.md: its citations could not be checked");
  });
});

test("a blank that no reply has named is asked about, and no other bracket", async () => {
  // Of the four brackets one remains to be asked about: the bar number is named in the reply, and
  // [PROPOSED] and [SIC] are not blanks.
  write("Generated Documents/Motion.md", "[PROPOSED] ORDER\nOhio Bar No. [BAR NUMBER]\nWire to [BANK DETAILS]. [SIC]");
  const { run } = setUp(READY);
  const feedback = await run(0, "Your bar number is still open.");
  expect(feedback?.split("\n").filter((line) => line.startsWith("- "))).toEqual([
    expect.stringContaining('"[BANK DETAILS]" was left to be filled in'),
  ]);
  expect(await run(0, "The bank details are open, too.")).toBeUndefined();
});

test("authorities that no source could confirm, and the user has not given, are named once", async () => {
  write("Generated Documents/Memo.md", "It is settled.");
  const cite = { source: "none" as const, occurrences: [], verdict: "unverifiable" as const };
  // Two of the five are left to report. The first stands in the user's answers, the rule is not a
  // case, and the last is verified.
  const verdicts: CitationVerdict[] = [
    { ...cite, kind: "case", raw: "9 Ohio St.3d 1" },
    { ...cite, kind: "case", raw: "12 Ohio St.3d 3" },
    { ...cite, kind: "case", raw: "75 Ohio St.3d 280" },
    { ...cite, kind: "court_rule", raw: "Civ.R. 56" },
    { ...cite, kind: "case", raw: "477 U.S. 317", verdict: "verified" },
  ];
  const { run } = setUp(READY, { transport: {} as CitationTransport, cache: new Map() }, verdicts);
  expect(await run()).toContain("- Memo.md: no source at hand could confirm 12 Ohio St.3d 3; 75 Ohio St.3d 280. What");
  // The assistant has taken one of them out.
  verdicts.splice(1, 1);
  expect(await run()).toBeUndefined();
});

test("papers that an earlier look has passed still count for the filing", async () => {
  write("Generated Documents/Motion.docx", "a", 1000);
  write("Generated Documents/Order.docx", "b", 5000);
  const { run, filingSets } = setUp(READY);
  // Only the order is newer than 3000, yet the motion from 1000 is compared with it. At 9000
  // nothing is new, and the set handed over is empty.
  expect(await run(3000)).toMatch(/^\[Filing set review\].*\n- The dates differ\.\n\nYour reply above stays/);
  expect(await run(9000)).toBeUndefined();
  expect(filingSets).toEqual([["Order.docx", "Motion.docx"], []]);
});

test("what the saving will refuse is sent back in the same turn", async () => {
  write("Generated Documents/Declaration.docx", "This motion is supported by the lease.");
  expect(await setUp(READY).run()).toContain(
    "- Declaration.docx: It calls itself the motion. It will NOT be saved to the matter until it is mended.",
  );
});

test("a check that fails is named, and the file's other results stand", async () => {
  // The two lines are two units: one gives a finding, the other makes a check throw.
  write("Generated Documents/Memo.md", "TODO\ncrash");
  const { run, reports } = setUp(READY);
  const feedback = await run();
  expect(feedback).toContain("- Memo.md: It has a TODO.");
  expect(feedback).toContain("- Memo.md: its content checks could not run");
  expect(reports).toEqual(["delivery-gate"]);
});

test.each([
  [
    new ModelCallError("refused", { responseBody: '{"code":"review_unavailable"}' }),
    "no model independent of the one that drafted",
  ],
  [new Error("no such server"), "the reviewing model could not be reached"],
])("a delivery without its review says so: %s", async (fail, why) => {
  write("Generated Documents/Memo.md", "Fine.");
  const { run, reports } = setUp({ steps: [{ fail }] });
  expect(await run()).toMatch(new RegExp(`^\\[Pre-delivery review did not run\\].*${why}`));
  expect(reports).toHaveLength(2);
});

test("that nobody else can review is said once in a chat", async () => {
  write("Generated Documents/Memo.md", "Fine.");
  const { run } = setUp({ steps: [{ fail: new ModelCallError("refused", { responseBody: "review_unavailable" }) }] });
  expect(await run()).toContain("did not run");
  // The reviewer refuses again, but the gate has already said so and lets the turn end.
  expect(await run()).toBeUndefined();
});

test("what may stay open is sent back once, though the paper is built again", async () => {
  write("Generated Documents/Form.docx", "TBD");
  const { run } = setUp(READY);
  expect(await run()).toContain('- Form.docx: "TBD" was left to be filled in');
  // "TBD" is still in the file and found again; having been asked about once, it no longer holds
  // the turn.
  expect(await run()).toBeUndefined();
});

test("Stop ends the review, and nothing is sent back", async () => {
  write("Generated Documents/Memo.md", "TODO");
  const { run, stop } = setUp({ steps: [{ act: () => stop.abort() }, { text: "{}" }] });
  expect(await run()).toBeUndefined();
  expect(() => audits()).toThrow("ENOENT");
});
