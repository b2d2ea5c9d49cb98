/**
 * The local selection of public law that research works with when no outside source is switched on: statutes, rules,
 * opinions, notices.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { normalCitation } from "../../../../shared/legal/citations/normal-citation";
import { projectFolder } from "../../files";

export type Section = {
  jurisdiction: string;
  corpus: string;
  key: string;
  citation: string;
  heading: string;
  text: string;
  history?: string;
  status?: string;
  asOf?: string;
  version?: string;
};

export type Case = {
  clusterId: number;
  /** Path of the opinion at the public case-law service, where it is known. */
  path?: string;
  caseName: string;
  citations: string[];
  court: string;
  dateFiled: string;
  docketNumber?: string;
  /** Missing where only the index knows the case. */
  text?: string;
};

export type Notice = {
  documentNumber: string;
  publicationDate: string;
  citation: string;
  type: string;
  title: string;
  agencies: string[];
  abstract: string;
  text: string;
};

type OpinionRow = Omit<Case, "clusterId" | "path"> & { absoluteUrl?: string; year?: number };
type IndexRow = { citation: string; caseName: string; court: string; year: number; absoluteUrl?: string };

/** Far above the numbers of the public service, for cases whose number there is not known: no address has them. */
const OWN_IDS_FROM = 90_000_000;

export type Corpus = ReturnType<typeof loadCorpus>;

let loaded: Corpus | undefined;

/** The law of `local/services/corpus`, read when it is first asked for. */
export function openCorpus(): Corpus {
  loaded ??= loadCorpus();
  return loaded;
}

function loadCorpus() {
  const sections = ["us-statutes", "us-rules", "us-regulations", "state-statutes"].flatMap((name) =>
    readRows<Section>(name),
  );
  return {
    sections: new Map(sections.map((section) => [sectionKey(section), section])),
    cases: loadCases(),
    notices: readRows<Notice>("federal-register"),
  };
}

export function sectionKey({ jurisdiction, corpus, key }: Pick<Section, "jurisdiction" | "corpus" | "key">): string {
  return `${jurisdiction}:${corpus}:${key}`;
}

function loadCases(): Case[] {
  const opinions = readRows<OpinionRow>("opinions").map((row) => ({
    ...row,
    dateFiled: row.dateFiled ?? `${row.year}`,
  }));
  const known = new Set(opinions.flatMap((row) => row.citations.map(normalCitation)));
  const indexed = readRows<IndexRow>("case-index")
    .filter((row) => !known.has(normalCitation(row.citation)))
    .map(({ citation, year, ...row }) => ({ ...row, citations: [citation], dateFiled: `${year}` }));
  return [...opinions, ...indexed].map(({ absoluteUrl: path, ...row }: OpinionRow & { dateFiled: string }, i) =>
    path ? { ...row, path, clusterId: Number(path.split("/")[2]) } : { ...row, clusterId: OWN_IDS_FROM + i },
  );
}

function readRows<Row>(name: string): Row[] {
  const text = readFileSync(join(projectFolder, "local/services/corpus", `${name}.jsonl`), "utf8");
  return text
    .split("\n")
    .filter(Boolean)
    .map((line) => JSON.parse(line) as Row);
}
