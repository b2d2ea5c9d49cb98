import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { getFunctionName } from "convex/server";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { GeneratedFileEntry } from "../../../bridge/records";
import { createScriptedModel, type ScriptedReply } from "../../agent/testing/script";
import { scanFile } from "../../legal/paper-checks/scan/scan-file";
import { createPaperRecord } from "../../tools/paper-record";
import type { ReviewCall } from "../talking-and-reviewing-models";
import { applicableItems, createToldGaps, parseChecklist, runAutoChecks } from "./checklist";
import { clipForCoverage, gapsIn } from "./checklist-pass";
import type { PassServices } from "./pass-services";
import { runPostTurnPasses } from "./passes";

const CHECKLIST = `# Motions
- [auto:/certificate of service/gi] Certificate of service
  of every paper
- [auto:/(/] Broken pattern
## When: /motion to compel/i
- [review] Good-faith conference
## When: /(/
- [review] Never asked
## When: compel
  ignored
- [review] After a heading that is no condition
`;

test("a checklist asks a document only for what its kind needs", () => {
  const faults: unknown[] = [];
  const sections = parseChecklist(CHECKLIST, (error) => faults.push(error));
  const check = (text: string) => runAutoChecks(applicableItems(sections, { title: "", text }), { text, filing: text });
  expect(check("A Motion to Compel. CERTIFICATE OF SERVICE")).toEqual({
    missing: [],
    review: ["Broken pattern", "Good-faith conference"],
  });
  expect(check("An answer")).toEqual({
    missing: ["Certificate of service of every paper"],
    review: ["Broken pattern"],
  });
  expect(faults).toHaveLength(2);
});

const SERVED = "A certificate of service closes the paper, unless the court serves it.";
const SWORN = "It is made under penalty of perjury or under oath.";

test.each([
  ["PLAINTIFF'S MOTION TO COMPEL", [SERVED]],
  ["NOTICE OF MOTION AND MOTION FOR ORDER TO COMPEL", [SERVED]],
  ["MEMORANDUM OF LAW IN SUPPORT OF MOTION TO COMPEL", []],
  ["DECLARATION OF JUNE CALLOWAY IN SUPPORT OF MOTION TO COMPEL", [SWORN]],
  ["[PROPOSED] ORDER GRANTING MOTION TO COMPEL", []],
  ["DEFENDANT'S RESPONSE IN OPPOSITION TO MOTION TO COMPEL", []],
])("the title decides what %s needs", (title, expected) => {
  const sections = parseChecklist(readFileSync("resources/skills/court-filing/CHECKLIST.md", "utf8"), (error) => {
    throw error;
  });
  const text = `${title}\nThe MOTION asks for an ORDER. IT IS ORDERED.`;
  const items = applicableItems(sections, { title, text });
  expect(runAutoChecks(items, { text, filing: text }).missing).toEqual(expected);
  expect(runAutoChecks(items, { text, filing: `${text} Certificate of Service` }).missing).not.toContain(SERVED);
});

test("a gap is told once, and again when it had been closed", () => {
  const { findNews } = createToldGaps();
  const items = [{ kind: "review" as const, text: "Relief" }];
  const told = [["Relief — none"], ["Relief — unclear", "Service"], [], ["Relief — none"]];
  expect(told.map((gaps) => findNews("Motion", gaps, items))).toEqual([
    ["Relief — none"],
    ["Service"],
    [],
    ["Relief — none"],
  ]);
});

test("the reviewer's answer is read line by line, a long document from both ends", () => {
  expect(gapsIn("COVERED: x\n  GAP: y — missing\ngap: z\nGAP:")).toEqual(["y — missing"]);
  const clipped = clipForCoverage(`a${"x".repeat(49_998)}b`);
  expect(clipped).toMatch(/^ax{31499}\n\n\[… middle .* …\]\n\nx{13499}b$/);
});

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "matter-"));
  for (const name of ["log", "warn"] as const) vi.spyOn(console, name).mockReturnValue();
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

function write(path: string, text: string): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text);
}

/** Runs the passes over the matter's drafts with a model that plays the replies of each role. */
async function runOver(
  drafts: Record<string, string>,
  replies: Partial<Record<ReviewCall["role"], ScriptedReply[]>>,
  changed = Object.keys(drafts).map((name) => `Generated Documents/${name}`),
  isTakenInHand = false,
) {
  for (const [name, text] of Object.entries(drafts)) write(`Generated Documents/${name}`, text);
  const notes: [string, object][] = [];
  const calls: ReviewCall[] = [];
  const models: ReturnType<typeof createScriptedModel>[] = [];
  const stop = new AbortController();
  const services: PassServices = {
    checks: { scanDeliverableFile: scanFile } as never,
    models: {
      reviewModel(call) {
        calls.push(call);
        const model = createScriptedModel(replies[call.role] ?? [], { now: Date.now, after: () => () => undefined });
        models.push(model);
        return model;
      },
    },
    reportCaught: () => undefined,
    reportError: (_area: string, error: unknown) => {
      throw error;
    },
    matterRoot: () => root,
    listGenerated: async (_matterId, { paths } = {}) =>
      Promise.all(
        [...(paths ?? [])].map(async (relativePath): Promise<GeneratedFileEntry> => {
          const fileName = relativePath.slice("Generated Documents/".length);
          const { scanned, hits } = await scanFile(join(root, relativePath));
          return {
            relativePath,
            fileName,
            fileSize: 1,
            modified: "",
            byTurn: true,
            reviewFlags: { scanned, hits, citationsSwept: false },
          };
        }),
      ),
    toldGaps: createToldGaps(),
    beginCompletion: async () => (isTakenInHand ? undefined : async () => undefined),
    skillFor: async () => "motion",
    skillFolders: (matter) => [join(matter, ".tolvo/skills")],
    toolDeps: () => ({
      papers: createPaperRecord({ root, reportCaught: () => undefined }),
      reportCaught: () => undefined,
    }),
    asUser: async (job) =>
      job({
        mutation: async (reference: never, args: object) => void notes.push([getFunctionName(reference), args]),
      } as never),
  };
  const turn = { matterId: "m1", effort: "normal" as const, changed, anchorMs: 9, reviewExclude: ["abc123"] };
  await runPostTurnPasses({ ...turn, stop: stop.signal }, services);
  /** What the model of the first pass is asked to do. */
  const order = JSON.stringify(models[0]?.requests[0]?.messages);
  return { notes, calls, order };
}

const auditOf = (name: string) => JSON.parse(readFileSync(join(root, ".tolvo", name), "utf8").trim());

test("a placeholder that is resolved in the file is noted, whatever the model says", async () => {
  const text = "See [AUTHORITY NEEDED: notice].\nAnd [cite].";
  const look = { tool: "readFile", input: { path: "Generated Documents/Memo.md" } };
  const edit = {
    tool: "writeFile",
    input: { path: "Generated Documents/Memo.md", content: "See § 83.56.\nAnd [cite]." },
  };
  const { notes, calls, order } = await runOver(
    { "Memo.md": text, "Clean.md": "Done." },
    { citation_resolution: [{ steps: [look] }, { steps: [edit] }, { steps: [{ text: "Resolved 2 of 2" }] }] },
  );
  expect(calls.map((call) => call.role)).toEqual(["citation_resolution"]);
  expect(order).toContain("- line 1: [AUTHORITY NEEDED: notice]\\n- line 2: [cite]");
  expect(auditOf("citation-passes.jsonl")).toMatchObject({ placeholdersBefore: 2, placeholdersAfter: 1, resolved: 1 });
  expect(notes).toEqual([
    [
      "chats:appendCitationResolutionNote",
      { matterId: "m1", filename: "Memo.md", before: 2, remaining: ["line 2: [cite]"], anchorMs: 9 },
    ],
  ]);
});

test("a paper that a lawyer has corrected since its turn is left to the lawyer", async () => {
  const path = "Generated Documents/Memo.md";
  const edit = { tool: "writeFile", input: { path, content: "See § 83.56." } };
  const text = "See [AUTHORITY NEEDED: notice]. My own words.";
  const replies = { citation_resolution: [{ steps: [edit] }, { steps: [{ text: "Resolved 0 of 1" }] }] };
  expect((await runOver({ "Memo.md": text }, replies, [path], true)).notes).toEqual([]);
  expect(readFileSync(join(root, path), "utf8")).toBe(text);
});

test("a note of the lawyer's own keeps its placeholders", async () => {
  const { calls, notes } = await runOver({ "My note.md": "See [AUTHORITY NEEDED: notice]." }, {}, []);
  expect([calls, notes]).toEqual([[], []]);
});

test("what a document lacks of its kind is noted, and judged by another family than its author's", async () => {
  write(".tolvo/skills/motion/CHECKLIST.md", CHECKLIST);
  const answer = { steps: [{ text: "GAP: Good-faith conference — nothing on it" }] };
  const { notes, calls } = await runOver({ "Motion.md": "MOTION TO COMPEL" }, { coverage_check: [answer] });
  const gaps = ["Certificate of service of every paper", "Good-faith conference — nothing on it"];
  expect(notes).toEqual([
    ["chats:appendCoverageGapNote", { matterId: "m1", filename: "Motion.md", gaps, anchorMs: 9 }],
  ]);
  expect(calls[0]?.reviewExclude?.()).toEqual(["abc123"]);
  expect(auditOf("coverage-passes.jsonl")).toMatchObject({ skill: "motion", itemsChecked: 3, gaps });
});
