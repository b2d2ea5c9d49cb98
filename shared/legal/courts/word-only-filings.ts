/** The courts whose clerks take some papers only as Word files that can be edited. */
import type { FileFormatEntry } from "./file-format-entry";
import { REGISTRY_FILE_FORMATS } from "./file-format-rows";

/** Papers that a court may want as editable Word, in the order in which they are named. */
const KIND_ORDER = ["proposed-order", "brief", "memorandum"] as const;
export type FilingKind = (typeof KIND_ORDER)[number];

const KIND_PLURAL: Record<FilingKind, string> = {
  "proposed-order": "proposed orders",
  brief: "briefs",
  memorandum: "memoranda",
};
const KIND_SINGULAR: Record<FilingKind, string> = {
  "proposed-order": "proposed order",
  brief: "brief",
  memorandum: "memorandum",
};

const FORMAT_LABEL: Partial<Record<string, string>> = { word: "Word", pdf: "PDF", tiff: "TIFF" };

/** How a court is told by an id, by a typed name and by a caption. */
export type CourtMatcher = {
  id: string;
  jurisdiction: string;
  shortName: string;
  /** Who turns a paper in the wrong format away. */
  rejectedBy: string;
  /** For the assistant, when the court's typography could not be read. */
  typographyCaution?: string;
  idPattern: RegExp;
  /** Says nothing of the state, which `statePattern` or the jurisdiction has to tell. */
  courtNamePattern: RegExp;
  captionPattern: RegExp;
  statePattern: RegExp;
};

export const COURT_MATCHERS: readonly CourtMatcher[] = [
  {
    id: "de-chancery",
    jurisdiction: "de",
    shortName: "The Court of Chancery",
    rejectedBy: "the Register in Chancery",
    typographyCaution:
      'The format registry\'s record for this court could not be read, and the Register in Chancery also rejects a paper in the wrong font — its guide lists "Document is in correct font per Amended Court of Chancery Rule 10" (§ (6)(ix)). Tell the user the font must be checked against Court of Chancery Rule 10 before filing; do not certify a font rule you have not received.',
    idPattern: /^de-(?:ch|(?:[a-z0-9-]*-)?chancery(?:-[a-z0-9-]+)?)$/,
    courtNamePattern: /\bchancery\b|\bdel\.?\s*ch\.?(?=\s|$)/i,
    captionPattern: /\bcourt\s+of\s+chancery\b/i,
    statePattern: /\bdelaware\b|\bdel\.(?=\s|$)/i,
  },
];

export type FilingFileFormatRule = Omit<CourtMatcher, "statePattern"> & {
  court: string;
  editableWord: FilingKind[];
  /** A sentence on every other paper, or the empty text. */
  otherPapers: string;
  basis: { kind?: FilingKind; sourceUrl?: string; cite: string; quote: string }[];
  source: { title: string; url: string; updated?: string; verifiedAt: string };
};

export const FILING_FILE_FORMAT_RULES: readonly FilingFileFormatRule[] = COURT_MATCHERS.flatMap((matcher) => {
  const snapshot = REGISTRY_FILE_FORMATS.get(matcher.id);
  const wordOnly = snapshot?.entries.filter(isWordOnly) ?? [];
  const editableWord = kindsOf(wordOnly);
  const lead = leadEntry(wordOnly);
  if (!snapshot || !lead || editableWord.length === 0) return [];
  const { statePattern: _, ...court } = matcher;
  return {
    ...court,
    court: snapshot.court,
    editableWord,
    otherPapers: otherPapersSentence(generalEntry(snapshot.entries)),
    basis: wordOnly.map((entry) => {
      const kind = kindOfRegistryDocument(entry.document);
      const sourceUrl = entry.rule?.sourceUrl;
      return { ...(kind && { kind }), ...(sourceUrl && { sourceUrl }), cite: citationOf(entry), quote: entry.quote };
    }),
    source: {
      title: citationOf(lead),
      url: lead.rule?.sourceUrl ?? "",
      ...(lead.rule?.effectiveFrom && { updated: lead.rule.effectiveFrom }),
      verifiedAt: snapshot.readAt,
    },
  };
});

export function filingKindLabel(kind: FilingKind, plural = true): string {
  return (plural ? KIND_PLURAL : KIND_SINGULAR)[kind];
}

export function kindOfRegistryDocument(document: string): FilingKind | undefined {
  const name = document.trim().toLowerCase();
  return KIND_ORDER.find((kind) => name === KIND_SINGULAR[kind] || name === KIND_PLURAL[kind]);
}

export function isWordOnly({ editable, formats }: FileFormatEntry): boolean {
  return editable && formats.length === 1 && formats[0] === "word";
}

/** The kinds of paper that entries name, each once and in their fixed order. */
export function kindsOf(entries: readonly FileFormatEntry[]): FilingKind[] {
  const kinds = entries.map(({ document }) => kindOfRegistryDocument(document));
  return KIND_ORDER.filter((kind) => kinds.includes(kind));
}

/** The rule for all papers that no other names. */
export function generalEntry(entries: readonly FileFormatEntry[]): FileFormatEntry | undefined {
  return entries.find(({ document }) => {
    const [, ...afterAll] = document.split(/\ball\b/i);
    return /^any\b/i.test(document) || /\bdocuments?\b/i.test(afterAll.join(" "));
  });
}

/** The first entry whose rule can be looked up. */
export function leadEntry(entries: readonly FileFormatEntry[]): FileFormatEntry | undefined {
  return entries.find(({ rule }) => rule?.sourceUrl) ?? entries[0];
}

export function citationOf({ rule, ruleKey }: FileFormatEntry): string {
  return rule?.display ?? ruleKey;
}

/** "Word, TIFF or PDF (size limit 10 MB)". */
export function generalTerms({ formats, textSearchable, maxFileSizeMb }: FileFormatEntry): string {
  const notes = [
    textSearchable && formats.includes("pdf") && "PDFs must be text-searchable",
    maxFileSizeMb !== undefined && `size limit ${maxFileSizeMb} MB`,
  ].filter(Boolean);
  const labels = orList(formats.map((format) => FORMAT_LABEL[format] ?? format));
  return notes.length > 0 ? `${labels} (${notes.join("; ")})` : labels;
}

export function otherPapersSentence(general: FileFormatEntry | undefined): string {
  return general?.formats.length ? `Every other paper may be filed as ${generalTerms(general)}.` : "";
}

function orList(items: readonly string[]): string {
  return joinWith("or", items);
}

export function andList(items: readonly string[]): string {
  return joinWith("and", items);
}

function joinWith(word: string, items: readonly string[]): string {
  if (items.length < 2) return items.join();
  return `${items.slice(0, -1).join(", ")} ${word} ${items.at(-1)}`;
}
