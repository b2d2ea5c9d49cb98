import { expect, test } from "vitest";
import { silentTransport as transport } from "../legal/citations/testing";
import { LAW_TOOLS } from "./law-tools";
import { buildMatterToolRegistry, type MatterToolDeps } from "./registry";

const reportCaught = () => undefined;
const search = async () => ({ error: "Research source unreachable." });
const everything: MatterToolDeps = {
  reportCaught,
  research: { ...transport, search },
  readOpinion: { readOpinion: async () => ({ caseName: null, url: null, clusterId: null, text: null }) },
  webLookup: { search, fetchPage: search },
  quarantine: { scan: async () => ({ text: "" }) },
  citations: { transport, cache: { get: () => undefined, set: () => undefined } },
  statutes: transport,
  courtFormat: { ...transport, reportCaught, store: { get: () => undefined, put: () => undefined, all: () => [] } },
};
const namesOf = (deps: MatterToolDeps) =>
  buildMatterToolRegistry(deps)
    .listTools()
    .map(({ name }) => name);

test("every registered tool stands in the list of known tools with the same right to change things", () => {
  const known = new Map<string, boolean>(LAW_TOOLS.map(({ name, readOnly }) => [name, readOnly]));
  for (const tool of buildMatterToolRegistry(everything).listTools()) {
    expect([tool.name, known.get(tool.name)]).toEqual([tool.name, tool.isReadOnly]);
  }
});

test("a tool is there only when the host hands in what it needs", () => {
  const always = namesOf({ reportCaught });
  expect(namesOf(everything).filter((name) => !always.includes(name))).toEqual([
    ...["legalResearch", "readFederalRegister", "readOpinion", "findCase", "webSearch", "readWebPage"],
    ...["verifyCitations", "lookupStatute", "searchStatutes", "statuteCoverage", "courtFormat"],
  ]);
  const { webLookup, readOpinion } = everything;
  expect(namesOf({ reportCaught, readOpinion, webLookup, research: { search } }).slice(always.length)).toEqual([
    ...["legalResearch", "readFederalRegister", "readOpinion", "webSearch"],
  ]);
});
