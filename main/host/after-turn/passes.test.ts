/*
 * Runs the passes that follow a turn over drafts in a temporary matter folder, with scripted
 * models and stubbed sources of law in place of the real ones, and tests the checklist functions
 * by themselves. A test gives `runOver` its drafts and the replies for each role; `runOver` writes
 * the drafts, builds the services, runs both passes and hands back the notes, remarks and model
 * calls. What was written is then read from disk: the paper, its build files and the audit lines.
 * The tests share `root`, a folder made before each test and removed after it, so `write`,
 * `auditOf` and `runOver` work only inside a test.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { getFunctionName } from "convex/server";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { GeneratedFileEntry } from "../../../bridge/records";
import { silentTransport } from "../../../shared/legal/verifier/testing";
import type { CitationTransport } from "../../../shared/legal/verifier/transport";
import { createScriptedModel, type ScriptedReply } from "../../agent/testing/script";
import { scanFile } from "../../legal/paper-checks/scan/scan-file";
import { createPaperRecord } from "../../tools/paper-record";
import type { ReviewCall } from "../talking-and-reviewing-models";
import { applicableItems, createToldGaps, parseChecklist, runAutoChecks } from "./checklist";
import { clipForCoverage, gapsIn } from "./checklist-pass";
import type { PassServices } from "./pass-services";
import { runPostTurnPasses } from "./passes";

/**
 * The odd lines are deliberate: an item that runs over two lines, a pattern that doesn't compile
 * in an item and in a heading, and a heading whose condition lacks its slashes. Items below either
 * of those two headings must never be asked.
 */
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
  // The title is empty, so a condition such as `/motion to compel/i` has to find its words in the
  // text here.
  const check = (text: string) => runAutoChecks(applicableItems(sections, { title: "", text }), { text, filing: text });
  expect(check("A Motion to Compel. CERTIFICATE OF SERVICE")).toEqual({
    missing: [],
    review: ["Broken pattern", "Good-faith conference"],
  });
  // No condition fits this text, so the good-faith item drops out. The item with the broken
  // pattern stays, but with the reviewer, since no pattern can decide it. The missing item shows
  // its two lines joined by one space.
  expect(check("An answer")).toEqual({
    missing: ["Certificate of service of every paper"],
    review: ["Broken pattern"],
  });
  // The list holds two patterns that don't compile. The count is taken after both checks, so
  // applying the sections again must not report them a second time.
  expect(faults).toHaveLength(2);
});

/**
 * Both sentences must match the items of the shipped checklist word for word, because the test
 * compares the whole list of missing items. Rewording an item there means changing it here.
 */
const SERVED = "A certificate of service closes the paper, unless the court serves it.";
const SWORN = "It is made under penalty of perjury or under oath.";

// All these titles speak of a motion, yet only the first two papers are motions themselves. The
// others support, oppose or decide one, and must not be asked for a certificate of service.
test.each([
  ["PLAINTIFF'S MOTION TO COMPEL", [SERVED]],
  ["NOTICE OF MOTION AND MOTION FOR ORDER TO COMPEL", [SERVED]],
  ["MEMORANDUM OF LAW IN SUPPORT OF MOTION TO COMPEL", []],
  ["DECLARATION OF JUNE CALLOWAY IN SUPPORT OF MOTION TO COMPEL", [SWORN]],
  ["[PROPOSED] ORDER GRANTING MOTION TO COMPEL", []],
  ["DEFENDANT'S RESPONSE IN OPPOSITION TO MOTION TO COMPEL", []],
])("the title decides what %s needs", (title, expected) => {
  // The path is relative to the working directory, so the tests have to start from the folder that
  // holds `resources`. A shipped pattern that doesn't compile throws here and fails the test.
  const sections = parseChecklist(readFileSync("resources/skills/court-filing/CHECKLIST.md", "utf8"), (error) => {
    throw error;
  });
  // The body names a motion and an order in every row, so a condition that went by these words
  // instead of the title would ask the wrong papers.
  const text = `${title}\nThe MOTION asks for an ORDER. IT IS ORDERED.`;
  const items = applicableItems(sections, { title, text });
  expect(runAutoChecks(items, { text, filing: text }).missing).toEqual(expected);
  // The certificate now stands in `filing` but not in `text`, and that is enough to close the
  // item. For titles that never needed one this holds anyway.
  expect(runAutoChecks(items, { text, filing: `${text} Certificate of Service` }).missing).not.toContain(SERVED);
});

test("a gap is told once, and again when it had been closed", () => {
  const { findNews } = createToldGaps();
  const items = [{ kind: "review" as const, text: "Relief" }];
  // Plays one review: what `findNews` returns counts as told only after `noteTold`, which is left
  // out when the note could not be saved.
  const tell = (gaps: string[], { isSaved = true, unjudged = [] as string[] } = {}) => {
    const { news, noteTold } = findNews("Motion", gaps, items, unjudged);
    if (isSaved) noteTold();
    return news;
  };
  // This note wasn't saved, so the same gap is still news on the next line.
  expect(tell(["Relief — none"], { isSaved: false })).toEqual(["Relief — none"]);
  expect(tell(["Relief — none"])).toEqual(["Relief — none"]);
  // The reviewer's new wording for Relief is no news, because the gap is known by its item and not
  // by its remark. Service matches no item in the list and is told all the same.
  expect(tell(["Relief — unclear", "Service"])).toEqual(["Service"]);
  // Relief is absent from the gaps only because it was not judged. That must not count as closed,
  // or the next line would tell it again.
  expect(tell(["Service"], { unjudged: ["Relief"] })).toEqual([]);
  expect(tell(["Relief — none"])).toEqual([]);
  // Here Relief was judged and had no gap, so it is forgotten, and its return on the next line is
  // news.
  expect(tell([])).toEqual([]);
  expect(tell(["Relief — none"])).toEqual(["Relief — none"]);
});

test("the reviewer's answer is read line by line, a long document from both ends", () => {
  // Space before the mark is allowed; a mark in small letters or one with nothing behind it gives
  // no gap.
  expect(gapsIn("COVERED: x\n  GAP: y — missing\ngap: z\nGAP:")).toEqual(["y — missing"]);
  // An answer without any line of the expected form gives undefined and not an empty list, so it
  // can't pass for a paper without gaps.
  expect(gapsIn('[{"item": 1, "covered": false}]')).toBeUndefined();
  // The text has 1 + 49,998 + 1 = 50,000 characters. The first 31,500 and the last 13,500 stay,
  // and a remark stands for the 5,000 between them.
  const clipped = clipForCoverage(`a${"x".repeat(49_998)}b`);
  expect(clipped).toMatch(/^ax{31499}\n\n\[… middle .* …\]\n\nx{13499}b$/);
});

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "matter-"));
  // The passes write to the console, which would clutter the test output.
  for (const name of ["log", "warn"] as const) vi.spyOn(console, name).mockReturnValue();
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

function write(path: string, text: string): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text);
}

/** Knows one case. */
const lookupCaseCitations = async (citations: string[]) =>
  citations.map((citation) => {
    // Cluster 7 is also the one that `readOpinion` gives below, so the case found and the opinion
    // read belong together.
    const isKnown = citation.includes("123 So. 2d 456");
    const candidates = isKnown ? [{ clusterId: 7, caseName: "Roe v. Doe" }] : [];
    return {
      citation,
      status: isKnown ? 200 : 404,
      ...(isKnown && { caseName: "Roe v. Doe", year: 1999 }),
      candidates,
    };
  });

const SECTIONS = {
  "83.51": "The landlord shall maintain the roofs, windows and doors in good repair.",
  "83.56": "The tenant may terminate the rental agreement after seven days.",
};

/**
 * A section that `SECTIONS` lacks is reported as unreachable and not as absent. The test of a
 * source that was down rests on this difference.
 */
const probe: CitationTransport["probe"] = async (_connector, key) => {
  const bodyText = SECTIONS[key.replace("fl:statutes:", "") as keyof typeof SECTIONS];
  return bodyText ? { status: 200, body: JSON.stringify({ result: { bodyText } }) } : { error: "unreachable" };
};

/** Runs the passes over the matter's drafts with a model that plays the replies of each role. */
async function runOver(
  drafts: Record<string, string>,
  replies: Partial<Record<ReviewCall["role"], ScriptedReply[]>>,
  changed = Object.keys(drafts).map((name) => `Generated Documents/${name}`),
  isTakenInHand = false,
) {
  for (const [name, text] of Object.entries(drafts)) write(`Generated Documents/${name}`, text);
  const notes: [string, object][] = [];
  const told: string[] = [];
  const calls: ReviewCall[] = [];
  const models: ReturnType<typeof createScriptedModel>[] = [];
  const stop = new AbortController();
  const services: PassServices = {
    checks: { scanDeliverableFile: scanFile } as never,
    models: {
      // A role without replies gets an empty script. The call is recorded before that, so `calls`
      // shows who was asked even where nothing was answered.
      reviewModel(call) {
        calls.push(call);
        const model = createScriptedModel(replies[call.role] ?? [], { now: Date.now, after: () => () => undefined });
        models.push(model);
        return model;
      },
    },
    reportCaught: () => undefined,
    // `runPostTurnPasses` catches what a pass throws and hands it over here. Throwing it again
    // lets it reach the test, which would otherwise go on as if the pass had worked.
    reportError: (_area: string, error: unknown) => {
      throw error;
    },
    matterRoot: () => root,
    // The files are scanned anew at each call, so a second run sees the paper as the first one
    // left it. Without paths the list is empty.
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
    // Undefined means that a person has changed the paper, and the tool then refuses to write.
    // Otherwise it gets a function that it calls when its change is over.
    beginCompletion: async () => (isTakenInHand ? undefined : async () => undefined),
    skillFor: async () => "motion",
    skillFolders: (matter) => [join(matter, ".tolvo/skills")],
    soughtAuthorities: new Set(),
    tellAssistant: (_chatId, news) => told.push(news),
    toolDeps: async () => ({
      papers: createPaperRecord({ root, reportCaught: () => undefined }),
      reportCaught: () => undefined,
      citations: { transport: { ...silentTransport, probe, lookupCaseCitations }, cache: new Map() },
      readOpinion: {
        // Any citation gets this opinion, even one for an unknown case, so such a case has to be
        // refused on the strength of the lookup.
        readOpinion: async () => ({ caseName: "Roe v. Doe", url: null, clusterId: 7, text: OPINION }),
      },
    }),
    asUser: async (job) =>
      job({
        // Notes are kept by the function's name and arguments instead of being sent. The job gets
        // nothing but `mutation`; a pass that needed more of the backend would fail here.
        mutation: async (reference: never, args: object) => void notes.push([getFunctionName(reference), args]),
      } as never),
  };
  const turn = {
    matterId: "m1",
    chatId: "c1",
    effort: "normal" as const,
    changed,
    anchorMs: 9,
    reviewExclude: ["abc123"],
  };
  await runPostTurnPasses({ ...turn, stop: stop.signal }, services);
  /** What the model of the first pass is asked to do. */
  const order = JSON.stringify(models[0]?.requests[0]?.messages);
  // Uses the same services again, so what was sought or told in the first run is still remembered.
  // Returns the new calls only.
  const runAgain = async () => {
    const known = calls.length;
    await runPostTurnPasses({ ...turn, stop: stop.signal }, services);
    return calls.slice(known);
  };
  return { notes, told, calls, order, runAgain };
}

/**
 * Parses the whole file as one JSON value, so it fails once a second line has been appended, for
 * instance after `runAgain`.
 */
const auditOf = (name: string) => JSON.parse(readFileSync(join(root, ".tolvo", name), "utf8").trim());

const PAPER = "Generated Documents/Memo.md";
const fill = (placeholder: string, citation: string, support: string) => ({
  steps: [{ tool: "fillPlaceholder", input: { placeholder, citation, support } }],
});
/**
 * The model claims two whatever happened. The first test fills one placeholder and expects
 * `resolved: 1` in the audit line, so the count can't come from this sentence.
 */
const DONE = { steps: [{ text: "Resolved 2 of 2" }] };
const WORDS = "A landlord owes the tenant a duty of reasonable care in the common areas.";
/** A new page of the reporter begins within the words. */
const OPINION = `*456 ${WORDS.replace("duty", "*457 duty")}`;

test("an authority comes in once its own words were read and bear out the sentence, and the next turn knows of it", async () => {
  const spec = (before: string) => JSON.stringify({ text: `${before} [AUTHORITY NEEDED: the "duty"].` });
  // Build files kept under the path of the paper they made: one for the memo, one for another
  // paper.
  const [own, other] = ["Memo.md", "Other.md"].map((name) => `.tolvo/build/as-built/Generated Documents/${name}.json`);
  // Four build files hold the same placeholder. The first two belong to the memo, one of them with
  // bold marks around the sentence. The letter has other words before the placeholder, and the
  // last has the memo's very words but belongs to Other.md; neither may change.
  write(".tolvo/build/memo.json", spec("**Owed**"));
  write(String(own), spec("Owed"));
  write(".tolvo/build/a-letter.json", spec("Nothing is owed, but see"));
  write(String(other), spec("Owed"));
  const { notes, order, told } = await runOver(
    { "Memo.md": 'Owed [AUTHORITY NEEDED: the "duty"].\nAnd [cite].', "Clean.md": "Done." },
    {
      citation_resolution: [
        fill('[AUTHORITY NEEDED: the "duty"]', "*Roe v. Doe*, 123 So. 2d 456 (Fla. 1999)", WORDS),
        DONE,
      ],
      coverage_check: [{ steps: [{ text: "SUPPORTS" }] }],
    },
  );
  // Turning the messages into JSON escapes their line breaks, so `.*` can reach from one
  // placeholder to the next.
  expect(order).toMatch(/- line 1: \[AUTHORITY NEEDED: .*- line 2: \[cite\]/);
  // No full stop is added to the citation, because "Owed" before the placeholder ends no sentence
  // and the paper's own stop still follows. The second placeholder, which the model never tried,
  // stays.
  expect(readFileSync(join(root, PAPER), "utf8")).toBe("Owed *Roe v. Doe*, 123 So. 2d 456 (Fla. 1999).\nAnd [cite].");
  const builds = [".tolvo/build/memo.json", String(own), ".tolvo/build/a-letter.json", String(other)];
  expect(builds.map((path) => JSON.parse(readFileSync(join(root, path), "utf8")).text)).toEqual([
    "**Owed** *Roe v. Doe*, 123 So. 2d 456 (Fla. 1999).",
    "Owed Roe v. Doe, 123 So. 2d 456 (Fla. 1999).",
    'Nothing is owed, but see [AUTHORITY NEEDED: the "duty"].',
    'Owed [AUTHORITY NEEDED: the "duty"].',
  ]);
  expect(auditOf("citation-passes.jsonl")).toMatchObject({ placeholdersBefore: 2, placeholdersAfter: 1, resolved: 1 });
  const filled = ["Roe v. Doe, 123 So. 2d 456 (Fla. 1999)"];
  // The one note is for the memo; Clean.md had nothing to fill and gets none. The citation is
  // reported without the asterisks that it has in the paper.
  expect(notes).toEqual([
    [
      "chats:appendCitationResolutionNote",
      { matterId: "m1", filename: "Memo.md", before: 2, remaining: ["line 2: [cite]"], filled, anchorMs: 9 },
    ],
  ]);
  expect(told).toEqual([expect.stringContaining('[AUTHORITY NEEDED: the "duty"] became: Roe v. Doe')]);
});

// Each row fails at one point while the rest would pass: the lookup, the words of support, the
// reviewer's judgment, the section's own text, and a citation that names two authorities at once.
test.each([
  ["a case that nobody knows", "*Poe v. Doe*, 999 So. 2d 1 (Fla. 1999)", WORDS, "SUPPORTS"],
  ["words that the opinion doesn't hold", "*Roe v. Doe*, 123 So. 2d 456 (Fla. 1999)", `Never ${WORDS}`, "SUPPORTS"],
  ["a case on another question", "*Roe v. Doe*, 123 So. 2d 456 (Fla. 1999)", WORDS, "NO: it speaks of a crime"],
  ["a section that says something else", "Fla. Stat. § 83.56", SECTIONS["83.51"], "SUPPORTS"],
  ["a case beside another one", "*Roe v. Doe*, 123 So. 2d 456 (Fla. 1999); Fla. Stat. § 83.51", WORDS, "SUPPORTS"],
])("%s leaves the placeholder, and it is not sought again", async (_, citation, support, judgment) => {
  const text = "Owed [AUTHORITY NEEDED: duty].";
  const replies = {
    citation_resolution: [fill("[AUTHORITY NEEDED: duty]", citation, support), DONE],
    coverage_check: [{ steps: [{ text: judgment }] }],
  };
  const { notes, told, runAgain } = await runOver({ "Memo.md": text }, replies);
  expect([readFileSync(join(root, PAPER), "utf8"), notes, told]).toEqual([text, [], []]);
  // The same services remember that nothing was found for this placeholder, so no model is asked
  // again.
  expect(await runAgain()).toEqual([]);
});

test("a section of law comes in with its own words", async () => {
  const replies = {
    citation_resolution: [fill("[cite]", "Fla. Stat. § 83.51", SECTIONS["83.51"]), DONE],
    coverage_check: [{ steps: [{ text: "SUPPORTS" }] }],
  };
  await runOver({ "Memo.md": "Repairs are due [cite]." }, replies);
  expect(readFileSync(join(root, PAPER), "utf8")).toBe("Repairs are due Fla. Stat. § 83.51.");
});

test("what a source that was down may know is sought again", async () => {
  const replies = { citation_resolution: [fill("[cite]", "Fla. Stat. § 99.99", WORDS), DONE] };
  const { runAgain } = await runOver({ "Memo.md": "Repairs are due [cite]." }, replies);
  // Section 99.99 could not be reached, which proves nothing about it. The placeholder is
  // therefore not marked as sought, and the second run asks the model once more.
  expect(await runAgain()).toHaveLength(1);
});

test("a paper that a lawyer has corrected since its turn is left to the lawyer", async () => {
  const text = "Owed [AUTHORITY NEEDED: duty]. My own words.";
  // The case is known, the words are in the opinion and the reviewer agrees, so nothing but the
  // refusal of `beginCompletion` keeps the citation out.
  const replies = {
    citation_resolution: [fill("[AUTHORITY NEEDED: duty]", "*Roe v. Doe*, 123 So. 2d 456 (Fla. 1999)", WORDS), DONE],
    coverage_check: [{ steps: [{ text: "SUPPORTS" }] }],
  };
  expect((await runOver({ "Memo.md": text }, replies, [PAPER], true)).notes).toEqual([]);
  expect(readFileSync(join(root, PAPER), "utf8")).toBe(text);
});

test("a note of the lawyer's own keeps its placeholders", async () => {
  // The empty list says that the turn changed no file. The note lies in the same folder and has a
  // placeholder, yet no model is called for it.
  const { calls, notes } = await runOver({ "My note.md": "See [AUTHORITY NEEDED: notice]." }, {}, []);
  expect([calls, notes]).toEqual([[], []]);
});

test("what a document lacks of its kind is noted, and judged by another family than its author's", async () => {
  // `skillFor` names the skill "motion" and `skillFolders` points to this folder, so the pass
  // finds the checklist here.
  write(".tolvo/skills/motion/CHECKLIST.md", CHECKLIST);
  const answer = { steps: [{ text: "GAP: Good-faith conference — nothing on it" }] };
  const { notes, calls } = await runOver({ "Motion.md": "MOTION TO COMPEL" }, { coverage_check: [answer] });
  // The first gap comes from the item's pattern without a model, the second from the reviewer's
  // line. The item with the broken pattern was asked too, which makes three items checked, but the
  // answer reports no gap for it.
  const gaps = ["Certificate of service of every paper", "Good-faith conference — nothing on it"];
  expect(notes).toEqual([
    ["chats:appendCoverageGapNote", { matterId: "m1", filename: "Motion.md", gaps, anchorMs: 9 }],
  ]);
  expect(calls[0]?.reviewExclude?.()).toEqual(["abc123"]);
  expect(auditOf("coverage-passes.jsonl")).toMatchObject({ skill: "motion", itemsChecked: 3, gaps });
});
