/*
 * Runs the statute tools through runTool, and the manifest parser directly, and checks what the
 * model would be told. Some cases go to a gateway that is started once for the file, while others
 * get a canned answer that also records the keys asked for. The assertions lean on the note of a
 * result, since it says whether and how a section may be cited. The gateway has to be up before
 * corpus is assigned, so corpus is read while a test runs and not while the module loads.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startGateway } from "../../../local/services/gateway";
import { transportTo } from "../../../shared/legal/verifier/testing";
import { runTool, toolContext } from "../testing";
import { parseCorpusManifest } from "./statute-corpora";
import {
  createLookupStatuteTool,
  createSearchStatutesTool,
  createStatuteCoverageTool,
  type StatuteDeps,
} from "./statute-tools";

let gateway: Awaited<ReturnType<typeof startGateway>>;
let corpus: StatuteDeps;
beforeAll(async () => {
  // verifyToken answers "invalid" whatever the token, so these tests lean on the service key; the
  // transport below is given the same "test" string.
  gateway = await startGateway({ verifyToken: async () => "invalid", serviceKey: "test" });
  corpus = transportTo(gateway.url, "test");
});
// Returning the result of stop lets vitest wait for it if it is a promise.
afterAll(() => gateway.stop());

const context = toolContext("/matter");
/**
 * The default for deps is evaluated at the call, so it picks up the corpus that beforeAll has
 * assigned.
 */
const look = (input: object, deps = corpus) => runTool(createLookupStatuteTool(deps), input, context);
/**
 * Gives the same status and body to whatever is asked. The body is turned into text because the
 * tools parse it themselves, and asked is the live array, so a test can read it after its calls.
 */
const answering = (status: number, body: unknown): StatuteDeps & { asked: string[] } => {
  const asked: string[] = [];
  const probe = async (_connector: string, key: string) => {
    asked.push(key);
    return { status, body: JSON.stringify(body) };
  };
  return { probe, asked };
};

test("a section comes with its text, its date and how to cite it", async () => {
  // The upper-case code passes because the schema lowercases it before the probe key is built.
  const found = await look({ jurisdiction: "US", citation: "28-1331" });
  expect(found).toMatchObject({
    found: true,
    catchline: "Federal question",
    bodyText: expect.stringContaining("original jurisdiction"),
  });
  // The pattern is anchored at the start: a warning, an as-of remark or a caveat would stand
  // before "Cite as", so this also shows that there was none.
  expect(found.note).toMatch(/^Cite as \[verified: stattera\]\. Text basis: as-observed \(2025-12-29\)/);
  // The corpus is rules, so the tool passes the date on; the remark can then come only from an
  // answer with asOfApplied false.
  const older = await look({ jurisdiction: "us", citation: "frcp-12", corpus: "rules", asOf: "2001-01-01" });
  expect(older.note).toMatch(/^stattera served CURRENT text/);
});

test("misses are answers: a gap, a near key, or could-not-verify", async () => {
  expect(await look({ jurisdiction: "zz", citation: "1" })).toMatchObject({
    found: false,
    code: "not_carried",
    note: expect.stringContaining("STATED GAP"),
  });
  // This miss is neither "not_carried" nor accompanied by candidates, so it reaches the last
  // branch of missedLookup.
  expect((await look({ jurisdiction: "us", citation: "28-99999" })).note).toContain("COULD-NOT-VERIFY");
  // The empty second suggestion has no citationKey and must be filtered out. With no message in
  // the error, the note opens with the tool's own "No exact match".
  const near = { error: { didYouMean: [{ citationKey: "fl-sji-civil-401.14" }, {}] } };
  expect(await look({ jurisdiction: "fl", citation: "401.14" }, answering(404, near))).toMatchObject({
    candidates: [{ citationKey: "fl-sji-civil-401.14" }],
    note: expect.stringMatching(/^No exact match/),
  });
});

test("repealed law is never offered for citing, and long law is cut", async () => {
  const repealed = answering(200, {
    result: { status: "repealed", bodyText: "x".repeat(30_000), note: "Renumbered." },
  });
  const { note, bodyText } = await look({ jurisdiction: "nj", citation: "2C:11-3" }, repealed);
  expect(note).toMatch(
    /^NOT IN FORCE: this section is marked repealed on the checked date — confirm currency before citing\. Do NOT/,
  );
  expect(note).toContain("CAVEAT from the source on this record: Renumbered.");
  expect(note).not.toContain("Cite as");
  // The marker comes on top of the cap: 24,000 characters kept of 30,000, plus 12 for the marker,
  // make 24,012.
  expect(bodyText).toHaveLength(24_000 + "…[truncated]".length);
  // The corpus was left out, so "statutes" fills its place, and the colon inside the citation goes
  // into the key as it is.
  expect(repealed.asked).toEqual(["nj:statutes:2C:11-3"]);
});

test("a constitution gets no date, until the corpus says what it dates", async () => {
  const request = { jurisdiction: "fl", citation: "art-VII-5", corpus: "constitutions", asOf: "2020-01-01" };
  const plain = answering(200, { result: { bodyText: "Text" } });
  expect((await look(request, plain)).note).toContain("could not be applied");
  // entry is a const declared further down; that works because a test body runs after the whole
  // module has been evaluated.
  const manifest = () => parseCorpusManifest({ corpora: [entry("constitutions")] });
  // The spread copies the reference to asked, so this second key lands in the same array as the
  // first.
  await look(request, { ...plain, manifest });
  expect(plain.asked).toEqual(["fl:constitutions:art-VII-5", "fl:constitutions:art-VII-5:2020-01-01"]);
});

test("statutes are searched, and coverage told", async () => {
  const search = (input: object) => runTool(createSearchStatutesTool(corpus), input, context);
  const { resultsJson } = await search({ jurisdiction: "DC", query: "notice to quit tenant" });
  expect(resultsJson).toContain("42-3206");
  // A stated gap keeps the shape of a search result, with "[]" as text, instead of throwing.
  expect(await search({ jurisdiction: "zz", query: "tenant" })).toMatchObject({
    resultsJson: "[]",
    code: "not_carried",
  });

  const cover = (input: object, deps = corpus) => runTool(createStatuteCoverageTool(deps), input, context);
  expect(await cover({})).toMatchObject({ served: true, jurisdictions: expect.arrayContaining(["us", "dc", "fl"]) });
  expect((await cover({ jurisdiction: "zz" })).note).toBe(
    'The corpus serves nothing for "zz". Cite it only with [AUTHORITY NEEDED: verify manually].',
  );
  const paused = { coverage: [{ jurisdiction: "al", corpus: "rules" }], paused: [{ jurisdiction: "al" }] };
  // With paused holdings but no gaps, the paused remark has to be the very end of the note.
  expect((await cover({}, answering(200, paused))).note).toMatch(
    /frozen at their last retrieval — say so when currency matters\.$/,
  );
  await expect(cover({ jurisdiction: "Florida" })).rejects.toThrow("Jurisdiction is a two-letter code");
});

/**
 * more is spread last, so a test can override the label, authority or dating given here.
 */
const entry = (corpus: string, more = {}) => ({
  corpus,
  label: "Label",
  authority: "binding",
  dating: "effective",
  ...more,
});

test("only short plain texts of the manifest reach the model", () => {
  const example = { printed: "Fla. Stat. § 768.28", jurisdiction: "fl", key: "768.28" };
  // Two entries survive. The second "statutes", the label with backticks, the label of 41
  // characters, the name with a blank and the null are dropped. Bad examples don't cost an entry
  // its place: the "fla" example goes while its corpus stays, and "none" in place of a list leaves
  // manuals without examples.
  const manifest = parseCorpusManifest({
    corpora: [
      entry("statutes", { keyFormat: "<title>-<section>. ", examples: [example, { ...example, jurisdiction: "fla" }] }),
      entry("statutes", { label: "Twice" }),
      entry("rules", { label: "`run this`" }),
      entry("guidance", { label: "x".repeat(41) }),
      entry("Bad Name"),
      null,
      entry("manuals", { authority: "non_binding", dating: "observed", examples: "none" }),
    ],
  });
  expect(manifest?.map(({ corpus }) => corpus)).toEqual(["statutes", "manuals"]);
  expect(createLookupStatuteTool({ ...corpus, manifest: () => manifest }).getPrompt()).toContain(
    `- corpus=statutes — Label. Keys: <title>-<section>. e.g. "Fla. Stat. § 768.28" → fl "768.28"
- corpus=manuals — Label (NON-BINDING — flag it as guidance, never as law) (current text only; no per-section effective dates)`,
  );
  // An empty manifest counts as no manifest, so a constitution's date is still withheld then.
  expect(parseCorpusManifest({ corpora: [] })).toBeUndefined();
});
