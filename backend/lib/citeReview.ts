import { parseCitations } from "../../shared/legal/parse-citations";
import { AUTHORITY_NEEDED } from "../../shared/work-product";
import type { Doc, Id } from "../_generated/dataModel";

type Report = Doc<"citationReports">;
export type RecordCite = Report["recordCites"][number];
export type LegalCite = Report["legalCites"][number];
export type NamedCite = { raw: string; filename: string; page?: number; quote?: string };

const RECORD_CITE =
  /\[([^\]\n"]+?\.\w{2,5})(?:,? *(?:at )?p(?:p|gs?|ages?)?\.? *(\d+)[^\]:"\n]*)?(?: *: *"([^"\n]+)")?\](?!\()/g;
const PLACEHOLDER = new RegExp(`\\[${AUTHORITY_NEEDED}[^\\]]*\\]`, "gi");
const CASE_SITE = "https://www.courtlistener.com";

export const countPlaceholders = (text: string): number => text.match(PLACEHOLDER)?.length ?? 0;

/** The places of the matter's own documents that a draft cites, each once. */
export function findRecordCites(text: string): NamedCite[] {
  const cites = [...text.matchAll(RECORD_CITE)].map(([raw, path = "", page, quote]) => ({
    raw,
    filename: path.slice(path.lastIndexOf("/") + 1),
    ...(page && { page: Number(page) }),
    ...(quote && { quote }),
  }));
  return [...new Map(cites.map((cite) => [cite.raw, cite])).values()];
}

/** Holds a cite against the document's own pages. */
export function checkRecordCite(
  cite: NamedCite,
  document: { id: Id<"documents">; pages: readonly string[] } | undefined,
): RecordCite {
  if (!document) return { ...cite, status: "unresolvable", detail: "No document of this matter has that name." };
  const found = { ...cite, citedDocumentId: document.id };
  if (document.pages.length === 0)
    return { ...found, status: "unresolvable", detail: "The document's text can't be read." };
  const { page, quote } = cite;
  if (page && page > document.pages.length)
    return { ...found, status: "fabricated", detail: `The document has no page ${page}.` };
  if (!quote) return { ...found, status: "verified" };
  const wanted = plain(quote);
  if (plain(page ? (document.pages[page - 1] ?? "") : document.pages.join(" ")).includes(wanted)) {
    return { ...found, status: "verified" };
  }
  const elsewhere = document.pages.findIndex((text) => plain(text).includes(wanted));
  const detail = elsewhere >= 0 ? `These words stand on page ${elsewhere + 1}.` : "These words aren't in the document.";
  return { ...found, status: "misquoted", detail };
}

const plain = (text: string) =>
  text
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/[“”]/g, '"')
    .replace(/-\s*\n\s*/g, "")
    .replace(/\s+/g, " ")
    .trim();

export const findCaseCites = (text: string): string[] =>
  parseCitations(text)
    .filter((citation) => citation.kind === "case" && !citation.incomplete && !citation.databaseCite)
    .map((citation) => citation.raw);

type LookupRow = { citation?: unknown; status?: unknown; clusters?: { absolute_url?: unknown; case_name?: unknown }[] };

/** What the index of court opinions knows of a citation. That it lacks one is no proof that there is none. */
export function toLegalCite(raw: string, rows: readonly LookupRow[] | undefined): LegalCite {
  const row = rows?.find((each) => each.citation === raw);
  if (!row) return { raw, status: "unverifiable", detail: "The case-law source couldn't be reached." };
  const [cluster] = row.clusters ?? [];
  const path = typeof cluster?.absolute_url === "string" ? cluster.absolute_url : undefined;
  const known = {
    raw,
    ...(typeof cluster?.case_name === "string" && { caseName: cluster.case_name }),
    ...(path && { url: new URL(path, CASE_SITE).href }),
  };
  if (row.status === 200) return { ...known, status: "verified" };
  if (row.status === 300) return { ...known, status: "ambiguous", detail: "Several opinions share this citation." };
  if (row.status === 400) return { raw, status: "unverifiable", detail: "The case-law source doesn't know this form." };
  return "reason" in row
    ? { raw, status: "unverifiable", detail: "The case-law source doesn't hold this reporter." }
    : { raw, status: "not_found", detail: "No opinion has this citation." };
}
