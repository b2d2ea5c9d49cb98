/*
 * Checks which tools the registry builds from what a host hands in, without running any of them.
 * One set of dependencies offers everything and is held against the list of known tools; smaller
 * sets are compared with the tools that are there without any optional dependency. The functions
 * handed in do no real work, since the tests only build the tools and read their names, prompts
 * and schemas.
 */
import { expect, test } from "vitest";
import { silentTransport as transport } from "../../shared/legal/verifier/testing";
import { LAW_TOOLS } from "./known-tools";
import { createPaperRecord } from "./paper-record";
import { buildMatterToolRegistry, type MatterToolDeps } from "./registry";

const reportCaught = () => undefined;
const papers = createPaperRecord({ root: "", reportCaught });
/**
 * Fits many of the dependencies at once, because a refusal is among the answers they may give.
 */
const refuse = async () => ({ error: "Not now." });
const everything: MatterToolDeps = {
  papers,
  reportCaught,
  hydrate: async () => ({ ok: true }),
  skills: [],
  askUser: async () => null,
  memory: { actor: { isFirmMember: true }, save: refuse, forget: refuse },
  playbook: { canWriteFirm: true, save: refuse },
  renameChat: { rename: async () => undefined },
  contactCard: { save: refuse },
  webSearchSuggestion: { suggest: refuse },
  deviation: { log: refuse },
  research: { ...transport, search: refuse },
  readOpinion: { readOpinion: async () => ({ caseName: null, url: null, clusterId: null, text: null }) },
  relatedMatters: { list: async () => [], listDocuments: refuse, readDocument: refuse },
  webLookup: { search: refuse, screen: refuse, fetchPage: refuse },
  quarantine: { scan: async () => ({ text: "", turnCount: 1 }) },
  citations: { transport, cache: { get: () => undefined, set: () => undefined } },
  statutes: transport,
  courtFormat: { ...transport, reportCaught, store: { get: () => undefined, put: () => undefined, all: () => [] } },
  proposeCalendarEvents: refuse,
  proposeSignerDetails: refuse,
  proposeFilingForm: refuse,
};
/**
 * Adds the two dependencies that the type requires, so each test names only the optional ones it
 * is about.
 */
const namesOf = (deps: Partial<MatterToolDeps>) =>
  buildMatterToolRegistry({ papers, reportCaught, ...deps })
    .listTools()
    .map(({ name }) => name);

test("every registered tool stands in the list of known tools with the same right to change things", () => {
  const known = new Map<string, boolean>(LAW_TOOLS.map(({ name, readOnly }) => [name, readOnly]));
  for (const tool of buildMatterToolRegistry(everything).listTools()) {
    // The name stands on both sides so that a failed comparison shows which tool it was. A tool
    // missing from the list gives `undefined` and fails here as well.
    expect([tool.name, known.get(tool.name)]).toEqual([tool.name, tool.isReadOnly]);
    expect(tool.getPrompt()).not.toBe("");
    expect(tool.getJsonSchema()).toMatchObject({ type: "object" });
  }
});

test("a tool is there only when the host hands in what it needs", () => {
  const always = namesOf({});
  // Takes away the tools that are there anyway and keeps the order of the rest, so the
  // expectations below also fix the order of registration.
  const added = (deps: Partial<MatterToolDeps>) => namesOf(deps).filter((name) => !always.includes(name));
  const { research, readOpinion, webLookup, quarantine } = everything;
  // This research has `search` but no `resolveCaseByName`, so "findCase" is absent.
  expect(added({ readOpinion, research: { search: refuse } })).toEqual([
    "legalResearch",
    "readFederalRegister",
    "readOpinion",
    "businessLookup",
  ]);
  expect(added({ research })).toContain("findCase");
  // An opinion can be read only beside research; handed in alone, it adds nothing.
  expect(added({ readOpinion })).toEqual([]);
  expect(added({ webLookup })).toEqual(["webSearch"]);
  expect(added({ quarantine })).toEqual(["corpusScan"]);
  // "readWebPage" needs the page fetcher of one and the scan of the other, so it appears in
  // neither of the two lines above.
  expect(added({ webLookup, quarantine })).toEqual(["webSearch", "readWebPage", "corpusScan"]);
});
