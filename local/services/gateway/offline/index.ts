/*
 * Decides the next step of a matter's chat from the messages alone: readTurn yields the question
 * and what the tools have found so far, and answerOffline derives from these whether to call tools
 * again or to answer in words. No state is kept between calls, so the findings are the only record
 * of progress. An ordinary question passes through listing, searching and reading before passages
 * are quoted, while interviews and demonstration papers branch off earlier. Whoever calls must run
 * the tools and send the longer conversation back until a reply holds text alone.
 */
import { baseName } from "../../../../shared/file-names";
import { isRecord } from "../../../../shared/is-record";
import { counted } from "../../../../shared/text/counted";
import { escapeRegExp } from "../../../../shared/text/escape-regexp";
import type { ModelCall } from "../call";
import type { Step } from "../scripted-steps";
import { type Finding, readTurn } from "./conversation";
import {
  continueDemonstration,
  DEMONSTRATION_LIST,
  findDemonstration,
  letterheadIn,
  paperAskedFor,
  papersOf,
} from "./demonstrations";
import { asksForInterview, interview } from "./interview";
import { findPassages, type Passage, termsOf } from "./passages";

/**
 * All are read in one round. Once the reader has a finding no more documents are asked for, so
 * this also limits what the answer can draw on.
 */
const MAX_DOCUMENTS_READ = 3;

const WHO_ANSWERS =
  "*This is the offline model of a local start: it finds and quotes passages by their words and gives no legal opinion.*";

const WHO_DRAFTED =
  "*This is the offline model of a local start. It drafts this one paper for the example firm, with the tools that a real model uses.*";

const NO_DRAFT = "Without a real model I can draft only the papers of a demonstration. Ask for them in their matters:";

const NO_FILES = "I see no documents here yet. Add some, or wait until they have been read, then ask again.";

/**
 * A reply whose steps name no tool is the final answer. The reasoning comes only with calls that
 * list, search or read.
 */
export type OfflineReply = { steps: Step[]; reasoning?: string };

/**
 * The model of a start without a real one. It works as an assistant does, by listing, searching and reading
 * the matter's documents, and says plainly that all it can do is quote from them.
 */
export function answerOffline(call: ModelCall): OfflineReply {
  const { question, findings, remark } = readTurn(call);
  const tools = new Set(call.tools?.map((tool) => tool.name));
  const terms = termsOf(question);
  const reader = tools.has("readDocument") ? "readDocument" : "readFile";
  // A tool that isn't offered counts as done, so its stage is skipped instead of asked for. With
  // no tools at all, a question runs straight through to an answer in words.
  const did = (tool: string) => !tools.has(tool) || findings.some((finding) => finding.tool === tool);

  // A remark goes before everything else. The comparison is with undefined, so an empty remark is
  // still answered as one.
  if (remark !== undefined) return say(answerToRemark(remark));
  if (asksForInterview(question, tools)) {
    const steps = interview(findings);
    // The notice closes only the last reply; while a tool is still to run, the text is just a line
    // on the way.
    return { steps: steps.some((step) => "tool" in step) ? steps : [...steps, { text: `\n\n${WHO_ANSWERS}` }] };
  }
  // "Hello!" leaves no terms and gets the greeting. "Which documents are there?" leaves none
  // either, for all its words are idle, but it names documents and so goes on to the listing.
  if (terms.length === 0 && !/\b(files?|documents?|list|summar)/i.test(question)) return say(greeting(tools));
  if (!did("listFiles")) {
    return {
      steps: [{ text: "I'll look at what the matter holds.\n\n" }, { tool: "listFiles", input: {} }],
      reasoning: "First I need to know which documents there are.",
    };
  }
  // Needed before the paper is looked at, because a demonstration is chosen by a document that
  // must be in the listing.
  const files = filesOf(findings);
  const paper = tools.has("run") ? paperAskedFor(question) : undefined;
  if (paper) {
    const demonstration = findDemonstration(paper, files);
    if (!demonstration) return say(`${NO_DRAFT}\n\n${DEMONSTRATION_LIST}\n\n${WHO_ANSWERS}`);
    // The files are those of the first listing among the findings, so a paper that the
    // demonstration writes after it doesn't stop the demonstration halfway.
    const written = papersOf(demonstration).filter((file) => files.includes(file));
    if (written.length > 0) return say(alreadyThere(written));
    const steps = continueDemonstration(
      demonstration,
      findings.filter(isSinceListing),
      new Date(),
      letterheadIn(call.system),
    );
    return { steps: steps.some((step) => "tool" in step) ? steps : [...steps, { text: `\n\n${WHO_DRAFTED}` }] };
  }
  // "How much notice do we need to terminate the lease?" gives the query \b(notic|terminat|lease).
  // It has no closing boundary, since the terms are shortened and must match the beginnings of
  // longer words such as "termination".
  if (terms.length > 0 && files.length > 0 && !did("search")) {
    return {
      steps: [{ tool: "search", input: { query: `\\b(${terms.map(escapeRegExp).join("|")})`, ignoreCase: true } }],
      reasoning: `Searching the documents for ${terms.join(", ")}.`,
    };
  }
  const toRead = did(reader) ? [] : documentsToRead(findings, files, terms);
  if (toRead.length > 0) {
    return {
      steps: toRead.map((path) => ({ tool: reader, input: { path } })),
      reasoning: `Reading ${toRead.map(baseName).join(", ")}.`,
    };
  }
  // readDocument gives its words as text and readFile as content. A reading that gave neither
  // becomes an empty text, from which no passage comes.
  const documents = findings
    .filter((finding) => finding.tool === reader)
    .map(({ input, result }) => ({ path: String(input.path), text: String(result?.text ?? result?.content ?? "") }));
  const passages = findPassages(documents, terms);
  return say(passages.length > 0 ? quoteAnswer(passages) : fileAnswer(files, terms.length > 0));
}

/**
 * continueDemonstration counts findings against the calls of its rounds. A listing left among them
 * would count as a call and could make it skip a round.
 */
const isSinceListing = ({ tool }: Finding) => tool !== "listFiles";

function say(text: string): OfflineReply {
  return { steps: [{ text }] };
}

/** It can't take over what somebody has changed in a paper, so it never writes one twice. */
function alreadyThere(papers: string[]): string {
  const names = papers.map((paper) => `**${baseName(paper)}** [${paper}]`).join(" and ");
  return `The matter has it already: ${names}. Without a real model I can't revise a paper, and I won't write over your changes.\n\n${WHO_DRAFTED}`;
}

/** The application sends back what its checks have found. Nothing here can mend a draft. */
function answerToRemark(remark: string): string {
  // This comes first because such a notice also begins with a bracket and would otherwise be
  // quoted below as a remark.
  if (/^\[(?:Pre-delivery review|Some checks) did not run/.test(remark)) {
    return "No second model has reviewed this draft, for a local start has none. Read it with extra care before it goes out.";
  }
  if (!remark.startsWith("[") || remark.startsWith("[System"))
    return "There is nothing I can add: the offline model only quotes from the documents.";
  // Runs of line breaks become one break with a new quotation mark, so "a" and "b" with an empty
  // line between them stay in a single block quote.
  return `The checks have a remark that I can't act on without a real model:\n\n> ${remark.replace(/\n+/g, "\n> ")}`;
}

function greeting(tools: Set<string | undefined>): string {
  const offer =
    tools.size > 0
      ? "Ask about the matter, for example *What notice does the lease require?*, and I'll look for the answer in its documents."
      : "I can't see any documents from here.";
  const papers = tools.has("run") ? [`I can also show how a paper is drafted:\n\n${DEMONSTRATION_LIST}`] : [];
  return [`Hello. ${offer}`, ...papers, WHO_ANSWERS].join("\n\n");
}

/**
 * Takes the first listing. One that failed or has no array of files gives an empty list, which
 * leads to the answer that there are no documents yet.
 */
function filesOf(findings: Finding[]): string[] {
  const listed = findings.find((finding) => finding.tool === "listFiles")?.result?.files;
  return Array.isArray(listed) ? listed.filter((file) => typeof file === "string") : [];
}

/** Documents that the question names come first, then those in which the most different terms were found. */
function documentsToRead(findings: Finding[], files: string[], terms: string[]): string[] {
  const scores = new Map<string, number>();
  const add = (file: string, points: number) => scores.set(file, (scores.get(file) ?? 0) + points);
  for (const file of files) {
    const name = baseName(file).toLowerCase();
    // Every file gets an entry, even with 0 points, in the order of the listing. "lease" in
    // "Lease.pdf" is worth 3.
    add(file, 3 * terms.filter((term) => name.includes(term)).length);
  }
  const matches = findings.find((finding) => finding.tool === "search")?.result?.matches;
  const seen = new Set<string>();
  for (const match of Array.isArray(matches) ? matches.filter(isRecord) : []) {
    if (!files.includes(String(match.file))) continue; // The search also finds the plans of drafted papers.
    const line = String(match.text).toLowerCase();
    for (const term of terms.filter((each) => line.includes(each))) {
      // Two terms found once each give 4 points, whereas one term on ten lines gives 2 + 9 × 0.1 =
      // 2.9. Variety thus outweighs repetition.
      const isNew = !seen.has(`${match.file}\n${term}`);
      seen.add(`${match.file}\n${term}`);
      add(String(match.file), isNew ? 2 : 0.1);
    }
  }
  // Files without points are dropped, so a search without matches, and no term in a file name,
  // means that nothing is read.
  const found = [...scores].filter(([, score]) => score > 0);
  // What the file says stands in its records, not in what was drafted from them.
  const records = found.filter(([file]) => !file.startsWith("Generated Documents/"));
  // Drafted papers are read only when no record has points. Files with equal points keep the order
  // of the listing.
  return (records.length > 0 ? records : found)
    .sort(([, a], [, b]) => b - a)
    .slice(0, MAX_DOCUMENTS_READ)
    .map(([file]) => file);
}

/**
 * Expects the passages best first, as findPassages sorts them. Their quotes hold no "|" and no
 * line break, either of which would break the table's rows.
 */
function quoteAnswer([best, ...others]: Passage[]): string {
  if (!best) return "";
  const rows = others.slice(0, 4).map((passage) => `| ${baseName(passage.path)} | ${quote(passage)} |`);
  return [
    "## What the documents say",
    `The passage closest to your question stands in **${baseName(best.path)}**:`,
    `> ${quote(best)}`,
    ...(rows.length > 0
      ? ["## Where to read on", ["| Document | Passage |", "| --- | --- |", ...rows].join("\n")]
      : []),
    WHO_ANSWERS,
  ].join("\n\n");
}

function fileAnswer(files: string[], hasSearched: boolean): string {
  if (files.length === 0) return `${NO_FILES}\n\n${WHO_ANSWERS}`;
  // Of 23 files, 20 get a row and the line below the table says "And 3 more."
  const rows = files.slice(0, 20).map((file) => `| ${baseName(file)} [${file}] | ${folderOf(file)} |`);
  const opening = hasSearched
    ? "I found no passage with the words of your question. These are the documents I looked in."
    : `The matter holds ${counted(files.length, "document")}.`;
  return [
    "## Documents of this matter",
    opening,
    ["| Document | Folder |", "| --- | --- |", ...rows].join("\n"),
    ...(files.length > rows.length ? [`And ${files.length - rows.length} more.`] : []),
    WHO_ANSWERS,
  ].join("\n\n");
}

/** Words and their place, in the form from which the application makes a link to the page. */
function quote({ path, page, quote }: Passage): string {
  // The page is left out for texts without page marks: "[sources/Lease.pdf p.2]" with one,
  // "[sources/Photo list.txt]" without.
  return `"${quote}" [${path}${page === undefined ? "" : ` p.${page}`}]`;
}

/** As the firm knows it: its own documents lie under "sources" on the disk only. */
function folderOf(path: string): string {
  // "sources/Leases/A.pdf" gives "Leases", and "sources/Lease.pdf" gives the dash. A path without
  // a slash has the index -1, which must be raised to 0, or the slice would return the name
  // without its last letter.
  return path.slice(0, Math.max(path.lastIndexOf("/"), 0)).replace(/^sources(?:\/|$)/, "") || "–";
}
