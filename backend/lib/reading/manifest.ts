import type { Doc } from "../../_generated/dataModel";
import { speaksToMachines } from "../machineTalk";
import { privilegeIn } from "../privilege";

type Document = Doc<"documents">;

export type Manifest = { summary: string; documentClass?: string; dates: string[] };

const MAX_SUMMARY_LENGTH = 400;

/** The kinds of paper, by words of its name or its beginning; the first that fits counts. */
const CLASSES: [string, RegExp][] = [
  ["transcript", /\b(?:transcript of|reporter's transcript)\b/i],
  ["deposition", /\bdeposition\b/i],
  ["discovery", /\b(?:interrogator(?:y|ies)|requests? for (?:production|admission)|subpoena)\b/i],
  // A court's opinion tells early which motion it decides.
  ["order", /\(slip opinion\)|\bdelivered the opinion of the court\b/i],
  ["motion", /\bmotion (?:to|for|in)\b/i],
  ["order", /\b(?:it is (?:hereby )?ordered|order (?:granting|denying|on))\b/i],
  ["pleading", /\b(?:complaint|answer and affirmative defenses|petition for)\b/i],
  ["agreement", /\b(?:agreement|lease)\b/i],
  ["contract", /\bcontract\b/i],
  ["financial", /\b(?:invoice|balance sheet|bank statement|receipt|ledger)\b/i],
  ["memo", /\b(?:memorandum|memo)\b/i],
  ["correspondence", /^(?:from|to|subject):|\b(?:dear (?:mr|ms|mrs|dr|sir|counsel)|sincerely|via e-?mail)\b/im],
  ["report", /\breport\b/i],
  ["exhibit", /\bexhibit [a-z0-9]+\b/i],
];

const MONTHS = "january february march april may june july august september october november december".split(" ");
const DATES = new RegExp(
  `\\b(?:(\\d{4})-(\\d\\d)-(\\d\\d)|(\\d{1,2})/(\\d{1,2})/(\\d{4})|(${MONTHS.join("|")}) (\\d{1,2}), (\\d{4}))\\b`,
  "gi",
);

/** What a paper is about, from its own first words. */
export function describeText(filename: string, pages: readonly string[]): Manifest {
  const start = pages.slice(0, 3).join("\n").slice(0, 12_000);
  const words = filename.replace(/[_.-]+/g, " ");
  const documentClass = [words, start.slice(0, 3000)]
    .map((text) => CLASSES.find(([, pattern]) => pattern.test(text))?.[0])
    .find((found) => found !== undefined);
  return { summary: beginningOf(start), documentClass, dates: datesIn(start).slice(0, 10) };
}

function beginningOf(text: string): string {
  const plain = text.replace(/\s+/g, " ").trim();
  if (plain.length <= MAX_SUMMARY_LENGTH) return plain;
  const cut = plain.slice(0, MAX_SUMMARY_LENGTH);
  const sentence = cut.lastIndexOf(". ");
  return sentence > MAX_SUMMARY_LENGTH / 3 ? cut.slice(0, sentence + 1) : `${cut.slice(0, cut.lastIndexOf(" "))}…`;
}

export function datesIn(text: string): string[] {
  const found = [...text.matchAll(DATES)].map((match) => {
    const [, isoYear, isoMonth, isoDay, month, day, year, monthName, nameDay, nameYear] = match;
    const named = monthName && MONTHS.indexOf(monthName.toLowerCase()) + 1;
    return [isoYear ?? year ?? nameYear, isoMonth ?? month ?? named, isoDay ?? day ?? nameDay]
      .map((part) => String(part).padStart(2, "0"))
      .join("-");
  });
  return [...new Set(found)].filter((date) => !Number.isNaN(Date.parse(`${date}T00:00:00Z`)));
}

const COURT_PAPER = /\b(?:in the|united states) [\w\s,]{0,80}court\b[\s\S]{0,600}\b(?:case|civil action|docket) no/i;

/** What the words of a paper suggest about it. Somebody of the firm confirms privilege and origin. */
export function proposalsFor(document: Document, pages: readonly string[]): Partial<Document> {
  const start = pages.slice(0, 2).join("\n").slice(0, 8000);
  const privilege = privilegeIn(start);
  const isCourtPaper = !document.provenance && !document.proposedProvenance && COURT_PAPER.test(start);
  const origin = isCourtPaper ? "court_filing" : document.proposedProvenance;
  // Who wrote a paper is asked along with its privilege. What a court has is public; a firm's own paper may not be.
  const flag = privilege ?? (origin && (origin === "court_filing" ? "none" : "maybe"));
  const title = isNameless(document.filename) ? headingOf(pages[0] ?? "") : undefined;
  return {
    injectionFlag: pages.some(speaksToMachines) || undefined,
    ...(flag &&
      !document.privilegeState && {
        privilegeFlag: flag,
        privilegeConfidence: privilege && 0.9,
        privilegeState: "proposed",
      }),
    ...(isCourtPaper && { proposedProvenance: "court_filing", provenanceConfidence: 0.7 }),
    ...(title && { suggestedTitle: title }),
  };
}

/** Names that scanners, phones and mail programs give. */
const isNameless = (filename: string) =>
  /^(?:scan|img|image|doc(?:ument)?|untitled|attachment)?[\s_\d()-]*\.\w+$/i.test(filename);

function headingOf(page: string): string | undefined {
  const line = page.split("\n").find((text) => /[a-z]{3}/i.test(text));
  return line && line.trim().length <= 120 ? line.trim() : undefined;
}
