/*
 * Runs the tools for legal research and web search as the assistant would call them, and checks
 * what they answer and when they fail. Some tests go through a gateway that is started once for
 * all of them; others replace one dependency with a function that gives a fixed answer. Several of
 * those functions write down what they were asked, which shows what was sent, how often, or that
 * nothing was.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startGateway } from "../../../local/services/gateway";
import { transportTo } from "../../../shared/legal/verifier/testing";
import type { CaseNameQuery } from "../../../shared/legal/verifier/transport";
import { runTool, toolContext } from "../testing";
import { createWebSearchTool, type ScreenWords } from "../web/web-search";
import { federalRegisterPassages, federalRegisterPlainText } from "./federal-register-text";
import { createFindCaseTool } from "./find-case";
import { createLegalResearchTool } from "./legal-research";
import { createReadFederalRegisterTool } from "./read-federal-register";
import { createReadOpinionTool } from "./read-opinion";
import type { ResearchDeps, Search } from "./source-answers";

let gateway: Awaited<ReturnType<typeof startGateway>>;
let research: ResearchDeps;
beforeAll(async () => {
  gateway = await startGateway({ verifyToken: async () => "invalid", serviceKey: "test" });
  const transport = transportTo(gateway.url, "test");
  research = { ...transport, search: transport.probe };
});
afterAll(() => gateway.stop());

const context = toolContext("/matter");

test("a search in case law also looks up the citations typed into it, and survives on them alone", async () => {
  const found = await runTool(
    createLegalResearchTool(research),
    { connector: "courtlistener", query: "commerce clause milk 504 U.S. 555" },
    context,
  );
  expect(found.citationLookup).toEqual([
    expect.objectContaining({
      status: 200,
      caseName: "Lujan v. Defenders of Wildlife",
      meaning: expect.stringMatching(/^found/),
    }),
  ]);
  expect(JSON.parse(found.resultsJson)).toHaveProperty("results");

  // The failure comes as a returned value, not as a throw, so the tool decides whether it ends the
  // call.
  const down: Search = async () => ({ error: "Research failed (503)." });
  const query = { connector: "courtlistener", query: "999 U.S. 1 and 123 F.3d 456" };
  const alone = await runTool(createLegalResearchTool({ ...research, search: down }), query, context);
  expect(alone.note).toMatch(/^Free-text search failed \(Research failed \(503\)\.\)/);
  // Only the verdict before the dash is compared, in the order in which the citations were typed.
  expect(alone.citationLookup.map(({ meaning }: { meaning: string }) => meaning.split(" — ")[0])).toEqual([
    "not found",
    "not indexed by reporter citation for this court/year (measured by stattera)",
  ]);
  // The same words sent to the Federal Register bring no lookup of citations to fall back on, so
  // here the failed search fails the call.
  const register = { ...query, connector: "federalregister" };
  await expect(runTool(createLegalResearchTool({ ...research, search: down }), register, context)).rejects.toThrow(
    "503",
  );
});

test("a citation inside a case is told as a page of it", async () => {
  // Page 560 lies inside the case that begins at 555: the lookup finds it, but the candidate's own
  // citation differs from the one asked for.
  const lookupCaseCitations = async () => [
    {
      citation: "504 U.S. 560",
      status: 200,
      candidates: [{ clusterId: 1, caseName: "Lujan v. Defenders of Wildlife", citations: ["504 U.S. 555"] }],
    },
  ];
  const query = { connector: "courtlistener", query: "504 U.S. 560" };
  const found = await runTool(createLegalResearchTool({ ...research, lookupCaseCitations }), query, context);
  expect(found.citationLookup[0].meaning).toContain("begins at 504 U.S. 555");
});

test("long results are compacted, then cut; what is no JSON is told as such", async () => {
  const answering = (body: string) =>
    runTool(
      createLegalResearchTool({ search: async () => ({ status: 200, body }) }),
      { connector: "federalregister", query: "rules" },
      context,
    );
  // Without its indentation the text still has 30,004 characters: 30,000 letters, two quotes and
  // two brackets. So it is cut at 20,000 and gets the mark.
  const { resultsJson } = await answering(JSON.stringify(["x".repeat(30_000)], undefined, 4));
  expect(resultsJson).toHaveLength(20_000 + "…[truncated]".length);
  await expect(answering("<html>")).rejects.toThrow("federalregister returned an unreadable (non-JSON) response");
});

test("a case is sought in its court, then in all courts of its state", async () => {
  const asked: string[] = [];
  const smith = { clusterId: 1, caseName: "John Smith v. Mary Jones" };
  const find = (court: string, rows: Record<string, (typeof smith)[] | { error: string; code: string }>) => {
    // Emptied for each search, so `asked` tells only of the last one.
    asked.length = 0;
    const resolveCaseByName = async (query: CaseNameQuery) => {
      asked.push(query.court);
      return rows[query.court] ?? [];
    };
    return runTool(createFindCaseTool({ resolveCaseByName }), { name: "Smith v. Jones", court }, context);
  };
  const other = { clusterId: 2, caseName: "Smith v. Brown" };
  // The tool asks for "Fla. 2nd DCA" though the user wrote "2d". The case found there has another
  // name, so the search widens to "fl", and the match from there replaces it.
  expect(await find("Fla. 2d DCA", { "Fla. 2nd DCA": [other], fl: [smith] })).toMatchObject({
    searched: "Fla. 2d DCA → all FL courts",
    matches: [{ clusterId: 1, nameMatches: true }],
  });
  // With nothing in the state either, the court's near miss is kept and marked as such, and
  // `searched` names the court alone.
  expect(await find("Fla. 2d DCA", { "Fla. 2nd DCA": [other] })).toMatchObject({
    searched: "Fla. 2d DCA",
    matches: [{ clusterId: 2, nameMatches: false }],
  });
  const refused = { error: "No such court.", code: "unsupported_key" };
  // An unsupported court of a state still leads on to the state's courts. A federal circuit has no
  // state to fall back on, so its error ends the call.
  expect((await find("Fla. Zezi Ct.", { "Fla. Zezi Ct.": refused, fl: [smith] })).matches).toHaveLength(1);
  await expect(find("11th Cir.", { "11th Cir.": refused })).rejects.toThrow("No such court.");
  expect((await find("fl", {})).note).toMatch(/^No case by that name/);
  // "fl" already means the whole state, so it isn't asked a second time.
  expect(asked).toEqual(["fl"]);
});

test("an opinion that does not resolve is an answer, and an unreachable one a failure", async () => {
  const nothing = { caseName: null, url: null, clusterId: null, text: null };
  const read = (answer: object) =>
    runTool(
      createReadOpinionTool({ readOpinion: async () => ({ ...nothing, ...answer }) }),
      { citation: "1 U.S. 2" },
      context,
    );
  expect(await read({ unresolved: true })).toMatchObject({
    found: false,
    reason: expect.stringContaining("did not resolve"),
  });
  expect(await read({ caseName: "A v. B", text: "We affirm." })).toMatchObject({ opinionText: "We affirm." });
  await expect(read({ error: "Opinion fetch unreachable." })).rejects.toThrow("unreachable");
  // An answer with no text, no error and no `unresolved` is a failure as well, not an empty
  // opinion.
  await expect(read({})).rejects.toThrow("Could not fetch");
});

// A mark like *560 stands where that page begins. The first text has no marks at all; the second
// goes from 560 to 562, so 561 can't be located.
test.each([
  ["We affirm.", 561, "no page marks"],
  ["*560 We affirm. *562 So ordered.", 561, "Page 561 is not marked"],
  ["*560 We affirm. *561 So ordered.", 561, "A page begins at its mark"],
])("of the opinion %j, asked for page %i, it is said: %s", async (text, pinpoint, expected) => {
  const readOpinion = async () => ({ caseName: "A v. B", url: null, clusterId: 1, text });
  const { pages } = await runTool(createReadOpinionTool({ readOpinion }), { citation: "1 U.S. 2", pinpoint }, context);
  expect(pages).toContain(expected);
});

test("a Federal Register document is read by part and by passage, and fetched once", async () => {
  const asked: string[] = [];
  const search: Search = (connector, query) => {
    asked.push(query);
    return research.search(connector, query);
  };
  const tool = createReadFederalRegisterTool({ search });
  const document = { documentNumber: "2012-360", publicationDate: "2012-02-15" };
  const opening = await runTool(tool, document, context);
  expect(opening).toMatchObject({ part: 1, text: expect.stringContaining("Home Mortgage Disclosure") });
  const { passages } = await runTool(tool, { ...document, focus: "asset-size exemption threshold" }, context);
  expect(passages[0].text.toLowerCase()).toContain("threshold");
  expect(await runTool(tool, { ...document, focus: "the and rule" }, context)).toMatchObject({
    passages: [],
    note: expect.stringMatching(/^None of the focus words/),
  });
  await expect(runTool(tool, { ...document, part: 99 }, context)).rejects.toThrow(
    /This document has \d+ parts?; there is no part 99/,
  );
  // Four calls so far, the failed one among them, and one fetch. The other date comes after this
  // count, which a further fetch would raise.
  expect(asked).toHaveLength(1);
  expect(await runTool(tool, { ...document, publicationDate: "2012-02-16" }, context)).toMatchObject({ found: false });
});

test("a document's markup goes, its words and pages stay", () => {
  // Codes 0 and 0x110000, one past the last of Unicode, vanish, while the eight-digit one stays as
  // written. `x<y` goes with its script, and five line ends shrink to three.
  const html =
    "<html><pre>\r\n<b>A &amp; B</b> &#167; 5 &#0;&#x110000;&#99999999;<script>x<y</script>\n\n\n\n\nend</pre></html>";
  expect(federalRegisterPlainText(html)).toBe("A & B § 5 &#99999999;\n\n\nend");
  // Openings without an end: looking for the end anew from each of them would take time that grows
  // with the square of their number.
  expect(federalRegisterPlainText("<script>".repeat(50_000))).toBe("");

  // "zezi" stands at about 8,500 and 43,500 characters, far enough apart to fall into two parts.
  // Both follow the one page mark, so both are told as page 51234.
  const text = `${"word ".repeat(1000)}[[Page 51234]] ${"filler ".repeat(500)}zezi rule ${"filler ".repeat(5000)} zezi`;
  const passages = federalRegisterPassages(text, "What does the Zezi rule say");
  expect(passages.map(({ page, part }) => [page, part])).toEqual([
    [51234, 1],
    [51234, 2],
  ]);
});

test("nothing goes to the web that the firm doesn't let out", async () => {
  const sent: string[] = [];
  const search = async (_connector: string, query: string) => {
    sent.push(query);
    return { status: 200, body: "{}" };
  };
  const ask = (screening: Awaited<ReturnType<ScreenWords>>) =>
    runTool(createWebSearchTool({ search, screen: async () => screening }), { query: "Harlow Freight" }, context);
  // A firm's ban is an answer that the model can read, while a query held back or a failed
  // screening rejects the call.
  expect(await ask({ off: "Your firm has turned web search off." })).toMatchObject({ searched: false });
  await expect(ask({ isHeldBack: true })).rejects.toThrow("leave the search with suggestWebSearch");
  await expect(ask({ error: "Not signed in." })).rejects.toThrow("Not signed in.");
  expect(sent).toEqual([]);
});

test("the web answers with ten results at most", async () => {
  const search = (body: unknown) =>
    runTool(
      createWebSearchTool({
        screen: async () => ({}),
        search: async () => ({ status: 200, body: JSON.stringify(body) }),
      }),
      { query: "opening hours" },
      context,
    );
  const result = { title: "T", url: "https://example.com" };
  const { results } = await search({ web: { results: Array(25).fill(result) } });
  expect(results).toEqual(Array(10).fill({ ...result, snippet: "" }));
  // A reply without a `web` part means no results; null, or results that are no list, mean a
  // broken reply.
  expect((await search({})).results).toEqual([]);
  await expect(search(null)).rejects.toThrow("unreadable response");
  await expect(search({ web: { results: "none" } })).rejects.toThrow("unreadable response");
});
