/*
 * Runs the checks of finished papers from end to end, with a scripted assistant, a local gateway
 * for citations and a small matter on disk. `openMatter` sets up the matter, the checks and the
 * delivery gate. The first test writes papers with planted faults, reads what comes back to the
 * assistant and has it write them again; the second asks for the citation review alone. Both use
 * the one gateway, which must be up before either begins.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { startGateway } from "../../../local/services/gateway";
import { courtRecord } from "../../../shared/legal/court-rules/testing";
import { transportTo } from "../../../shared/legal/verifier/testing";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import { createConversation } from "../../agent/testing/conversation";
import { createScriptedModel, createTestClock, type ScriptedReply } from "../../agent/testing/script";
import { createFinishGate } from "../../host/before-finish/finish-gate";
import { deliveryChecks } from "../../workspace/generated/delivery-checks";
import { createDeliveryGate } from "../../workspace/generated/delivery-gate";
import { courtPaper, paragraph, run } from "../court/docx/testing";
import { createDeliverableChecks } from ".";
import { recordOf } from "./testing";

let gateway: Awaited<ReturnType<typeof startGateway>>;
beforeAll(async () => {
  gateway = await startGateway({ verifyToken: async () => "invalid", serviceKey: "test" });
  for (const name of ["log", "warn"] as const) vi.spyOn(console, name).mockReturnValue();
});
afterAll(() => gateway.stop());

const COURT = courtRecord();
/**
 * Read as a court, a case number and two party lines. The number is the same in both papers, which
 * puts them in one set even when a party's name differs.
 */
const CAPTION = ["IN THE DISTRICT COURT", "CASE NO. 24-1234", "JOHN DOE, Plaintiff,", "RICHARD ROE, Defendant."];

/**
 * Word gives `w:sz` in half points, hence the doubling: 9 pt is written as 18.
 */
const paperIn = (sizePt: number, ...lines: string[]) =>
  courtPaper(lines.map((line) => paragraph(run(line, `<w:sz w:val="${sizePt * 2}"/>`))).join(""));

function openMatter() {
  // The record that the papers are held against: Lee did lock the door, and there is a police
  // report. The planted quotation and the claim of absence deny just that.
  const root = recordOf({
    "sources/Lee Deposition.pdf": "[p.7]\nA. I locked the door at nine.",
    "sources/Production/0012.pdf": "[p.3]\nPOLICE REPORT\nThis police report was taken by Officer Alvarez.",
  });
  mkdirSync(join(root, ".tolvo/court-formats"));
  writeFileSync(join(root, ".tolvo/court-formats/xx-trial.json"), "{}");
  mkdirSync(join(root, "Generated Documents"));
  const courtFormats = () => [COURT];
  const checks = createDeliverableChecks({
    matterRoot: () => root,
    courtFormats,
    resolveInWorkspace: (_, path) => join(root, path),
    // With `null`, `filingSetCheckForFile` answers `undefined` for each file, so the mismatch of
    // captions has to come from the comparison at the end of the turn.
    turnSiblingsOf: async () => null,
  });
  const gate = createDeliveryGate({
    checks: deliveryChecks(checks, {
      citationDeps: () => ({ transport: transportTo(gateway.url, "test") }),
      publishCiteChecks: () => undefined,
      courtFormats,
    }),
    matterRoot: () => root,
    reportError: vi.fn(),
  });
  /** What the attorney is told of a paper. */
  const flagsOf = (path: string) => gate.run("m1", path, join(root, path));
  return { root, checks, courtFormats, flagsOf };
}

test("each fault of a turn's papers reaches the assistant in full, and mended papers go through", async () => {
  const { root, checks, courtFormats, flagsOf } = openMatter();
  const changed = new Map<string, number>();
  const write = (name: string, file: Buffer) => {
    writeFileSync(join(root, "Generated Documents", name), file);
    // A name starting with ".." lands beside the folder and is not listed as changed, so the
    // finish gate isn't told of it; `flagsOf` looks at that copy later.
    if (!name.startsWith("..")) changed.set(`Generated Documents/${name}`, Date.now());
  };
  const replies: ScriptedReply[] = [
    {
      steps: [
        {
          act() {
            const title = "MOTION TO DISMISS";
            const quote = "Lee testified that “I never locked the door” that night.";
            const absence = "The police report by Alvarez was never produced.";
            const authority = "See Zezi v. Rudazer, 999 U.S. 12 (1987); [AUTHORITY NEEDED: notice], {{client_name}}.";
            const lines = [title, quote, absence, "See Fed. R. Civ. P. 999.", authority];
            // The same faults go into both copies: Motion.docx is mended in the next reply, while
            // the draft keeps them for the check of a single file.
            for (const path of ["Motion.docx", "../First draft.docx"]) write(path, paperIn(9, ...CAPTION, ...lines));
            // `with` returns a copy. "JON" for "JOHN" changes the party key but not the case key,
            // so the two papers are still compared, and found to differ.
            const caption = CAPTION.with(2, "JON DOE, Plaintiff,");
            write("Declaration.docx", paperIn(12, ...caption, "DECLARATION OF A. LEE", "I locked it."));
          },
        },
        { text: "Both papers are ready." },
      ],
    },
    {
      steps: [
        {
          act() {
            const quote = "Lee testified that “I locked the door at nine” that night.";
            write("Motion.docx", paperIn(12, ...CAPTION, "MOTION TO DISMISS", quote, "See Fed. R. Civ. P. 12(b)(6)."));
            write("Declaration.docx", paperIn(12, ...CAPTION, "DECLARATION OF A. LEE", "I locked it."));
          },
        },
        { text: "Both are mended." },
      ],
    },
  ];
  // The papers are stamped with `Date.now`, so the conversation has to tell the time by the same
  // clock.
  const clock = { ...createTestClock(), now: Date.now };
  const model = createScriptedModel(replies, clock);
  const finishGate = createFinishGate(
    {
      matterId: "m1",
      root,
      chatId: "c1",
      stop: new AbortController().signal,
      papers: {
        list: () => Array.from(changed, ([path, at]) => ({ path, at })),
        atStart: () => [],
        documentsRead: () => [],
        notWritten: () => [],
      },
      userMessages: () => [],
      userAnswers: () => [],
      gateTurn: { current: { modelMessage: "Draft", message: "Draft", effort: "normal" } },
      citations: { transport: transportTo(gateway.url, "test"), cache: new Map() },
    },
    {
      models: {
        reviewModel: () => createScriptedModel([{ steps: [{ text: '{"findings": []}' }] }], clock),
      },
      checks,
      courtFormats,
      filingFormOf: async () => undefined,
      draftExclusions: () => [],
      reportCaught: vi.fn(),
      reportError: vi.fn(),
    },
  );
  const { say, engine } = createConversation(model, clock, { finishGate });
  await say("Go on.");

  // The last message of the second request is what the gate sent back. `stringify` puts a
  // backslash before each double quote; these are taken out so that the findings below can be
  // written plainly.
  const feedback = JSON.stringify(model.requests[1]?.messages.at(-1)).replaceAll('\\"', '"');
  for (const finding of [
    "“I never locked the door” is in quotation marks and attributed to a source, but those words appear in no document",
    '(“The police report by Alvarez was never produced.”), but these pages mention it: "sources/Production/0012.pdf" p.3.',
    "- Motion.docx: 999 U.S. 12 — No matching opinion — likely fabricated or mis-cited: See Zezi v. Rudazer",
    '- Motion.docx: "{{client_name}}" was left to be filled in (',
    "- Motion.docx: it does NOT meet the court's rules — It breaks Trial R. 1: ",
    "- Motion.docx: Fed. R. Civ. P. 999 — court rule not confirmed",
    '- Filing set: The captions don\'t match across the papers filed together: "Declaration.docx" use',
  ]) {
    expect(feedback).toContain(finding);
  }
  // One request for each reply: the gate sent the assistant back once and let the mended papers
  // pass.
  expect(model.requests).toHaveLength(2);
  expect(JSON.stringify(engine.getMessages().at(-1))).toContain("Both are mended.");

  const { hits } = await flagsOf("First draft.docx");
  // A `Set` keeps the order of first appearance, so this also pins the order in which the kinds of
  // hit are reported.
  expect([...new Set(hits.map(({ pattern }) => pattern))]).toEqual([
    "authority_needed",
    "template_field",
    "court_format",
    "quote_not_in_record",
    "absence_claim_has_leads",
    "citation_not_found",
    "court_rule_unverified",
  ]);
  for (const name of ["Motion.docx", "Declaration.docx"]) {
    expect(await flagsOf(`Generated Documents/${name}`)).toMatchObject({ hits: [], citationsSwept: true });
  }
});

test("an attorney sees which citations to look at, and the matter gets every verdict", async () => {
  const { checks } = openMatter();
  let all: CitationVerdict[] = [];
  const units = [
    "Standing needs an injury. Lujan v. Defenders of Wildlife, 504 U.S. 555 (1992).",
    "The contrary view of Zezi v. Rudazer, 999 U.S. 12 (1987), fails.",
    'Section 1332 reads: "The district courts shall have exclusive jurisdiction of every civil action." 28 U.S.C. § 1332.',
  ];
  const hits = await checks.citationReviewItems(units, "paragraph", {
    transport: transportTo(gateway.url, "test"),
    onVerdicts(verdicts) {
      all = verdicts;
      // A listener that throws must not cost the caller the hits.
      throw new Error("nobody listens");
    },
  });
  // Units are counted from one here, and the misquotation in the third comes before the missing
  // case in the second.
  expect(hits.map(({ pattern, match, unit }) => [pattern, match, unit])).toEqual([
    ["citation_misquoted", "28 U.S.C. § 1332", 3],
    ["citation_not_found", "999 U.S. 12", 2],
  ]);
  expect(hits[0]?.snippet).toMatch(/^quoted text does not match the authority — .*: Section 1332 reads/);
  // The first citation stands up and gives no hit, yet its verdict is handed over with the others.
  expect(all.map(({ verdict }) => verdict).sort()).toEqual(["misquoted", "not_found", "verified"]);
});
