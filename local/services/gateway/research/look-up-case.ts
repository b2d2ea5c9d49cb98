/**
 * Answers from the local selection whether a cited case exists, searches cases by name or words, and reads out
 * opinions.
 */
import { normalCitation } from "../../../../shared/legal/citations/normal-citation";
import { HttpError } from "../../http";
import type { Case, Corpus } from "./corpus";
import { searchTexts } from "./search";

/** The last volume of reporters that are complete or slow: a higher number names nothing. */
const LAST_VOLUMES: Record<string, number> = { "u.s.": 610, "f.": 300, "f.2d": 999, "f.3d": 999 };
const REPORTER_CITATION = /^(\d{1,4}) (\D.*?) (\d{1,5})$/;

const NAME_NOISE = new Set(["inc", "corp", "co", "llc", "ltd", "the", "of", "and", "v", "vs", "in", "re", "et", "al"]);

/** One row a citation: found, shared by several opinions, missing, or not a citation that anybody knows. */
export function lookUpCitation(corpus: Corpus, citation: string) {
  const { cases } = corpus;
  const wanted = normalCitation(citation);
  const found = cases.filter((each) => each.citations.some((own) => normalCitation(own) === wanted));
  if (found.length > 0) {
    return {
      citation,
      status: found.length === 1 ? 200 : 300,
      normalized_citations: found.flatMap((each) => each.citations.slice(0, 1)),
      clusters: found.map((each) => ({
        id: each.clusterId,
        ...(each.path && { absolute_url: each.path }),
        case_name: each.caseName,
        court: courtName(each.court),
        ...(each.dateFiled && { date_filed: each.dateFiled }),
      })),
      ...nextCaseBehind(corpus, citation),
      source: "courtlistener",
    };
  }
  const [, volume = "", reporter = ""] = REPORTER_CITATION.exec(citation.trim().replace(/\s+/g, " ")) ?? [];
  const row = { citation, normalized_citations: [], clusters: [] };
  if (!reporter) return { ...row, status: 400 };
  const lastVolume = LAST_VOLUMES[reporter.toLowerCase().replaceAll(" ", "")];
  // The local index is a small selection: what it lacks may well exist, unless no such volume was ever printed.
  if (lastVolume && Number(volume) > lastVolume) return { ...row, status: 404, source: "stattera" };
  return { ...row, status: 404, source: "stattera", reason: "reporter_not_indexed" };
}

const firstPages = new WeakMap<Corpus, ReadonlyMap<string, readonly number[]>>();

/** Where the next case begins that is known in the volume: what is cited from there on is no page of this one. */
export function nextCaseBehind(corpus: Corpus, citation: string): { next_case_at?: number } {
  const known = firstPages.get(corpus) ?? readFirstPages(corpus);
  firstPages.set(corpus, known);
  const { volume, page } = placeOf(citation);
  const next = known.get(volume)?.find((first) => first > page);
  return next ? { next_case_at: next } : {};
}

function readFirstPages({ cases }: Corpus): ReadonlyMap<string, readonly number[]> {
  const pages = new Map<string, number[]>();
  for (const { volume, page } of cases.flatMap(({ citations }) => citations.map(placeOf))) {
    pages.set(
      volume,
      [...(pages.get(volume) ?? []), page].sort((a, b) => a - b),
    );
  }
  return pages;
}

/** "523us" and 57 for "523 U. S. 57". */
function placeOf(citation: string): { volume: string; page: number } {
  const [, volume = "", page] = /^(.*\D)(\d+)$/.exec(citation.trim()) ?? [];
  return { volume: normalCitation(volume), page: Number(page) };
}

export function findCaseByName({ cases }: Corpus, query: { name: string; court: string; year?: number }) {
  const inCourt = courtTest(query.court);
  const wanted = nameWords(query.name);
  const results = cases
    .filter((each) => inCourt(each.court) && (!query.year || each.dateFiled.startsWith(`${query.year}`)))
    .map((each) => ({ each, hits: countShared(wanted, nameWords(each.caseName)) }))
    .filter(({ hits }) => hits > 0 && hits >= wanted.length / 2)
    .sort((a, b) => b.hits - a.hits)
    .slice(0, 10)
    .map(({ each }) => caseRow(each));
  return { results };
}

export function searchCases({ cases }: Corpus, query: string) {
  const found = searchTexts(cases, query, (each) => ({ title: each.caseName, text: each.text ?? "" }));
  const results = found.map(({ item, snippet }) => ({ ...caseRow(item), snippet }));
  return { count: results.length, results };
}

/** The whole opinion, for the backend's reader. */
export function readOpinion({ cases }: Corpus, query: { clusterId?: unknown; citation?: unknown }) {
  const wanted = normalCitation(String(query.citation ?? ""));
  const found = cases.find((each) =>
    query.clusterId ? each.clusterId === query.clusterId : each.citations.some((own) => normalCitation(own) === wanted),
  );
  if (!found) throw new HttpError(404, "No such opinion is on file.", "not_found");
  // Of most cases only their names and citations are known.
  return { ...caseRow(found), citations: found.citations, text: found.text ?? null };
}

function caseRow({ clusterId, caseName, court, dateFiled, docketNumber, path, citations }: Case) {
  return {
    id: clusterId,
    case_name: caseName,
    court: courtName(court),
    date_filed: dateFiled,
    ...(docketNumber && { docket_number: docketNumber }),
    citation: citations,
    ...(path && { absolute_url: path }),
  };
}

/** As a citation names it: "9th Cir." for "ca9". */
function courtName(id: string): string {
  const circuit = /^ca(\d+)$/.exec(id)?.[1];
  if (circuit) return `${circuit}${{ 1: "st", 2: "d", 3: "d" }[circuit] ?? "th"} Cir.`;
  return { scotus: "U.S.", cadc: "D.C. Cir.", cafc: "Fed. Cir." }[id] ?? id;
}

/** Which courts a query means: "U.S.", "9th Cir.", "us" for every federal court, or a court as it is printed. */
function courtTest(court: string): (id: string) => boolean {
  const text = court.toLowerCase().replace(/\s+/g, " ").trim();
  const circuit = /^(\d+)(?:st|nd|rd|th|d) cir\.?$/.exec(text)?.[1];
  const id = circuit ? `ca${circuit}` : { "d.c. cir.": "cadc", "fed. cir.": "cafc", "u.s.": "scotus" }[text];
  if (id || /^(scotus|ca\d+|cadc|cafc)$/.test(text)) return (own) => own === (id ?? text);
  if (text === "us") return () => true;
  const plain = (name: string) => name.toLowerCase().replace(/[^a-z\d]/g, "");
  if (/^[a-z]{2}$/.test(text)) return (own) => plain(own).startsWith(text);
  if (!/[a-z]/.test(text)) throw new HttpError(400, `The court "${court}" is not known here.`, "unsupported_key");
  return (own) => plain(own) === plain(text);
}

function nameWords(name: string): string[] {
  const words =
    name
      .toLowerCase()
      .replace(/['’]/g, "")
      .match(/[a-z\d]{2,}/g) ?? [];
  return words.filter((word) => !NAME_NOISE.has(word));
}

function countShared(wanted: string[], own: string[]): number {
  return wanted.filter((word) => own.includes(word)).length;
}
