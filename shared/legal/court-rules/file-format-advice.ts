/** Tells the assistant in which file formats a court takes its papers. */
import type { FileFormatEntry, FileFormatsCoverage } from "../courts/file-format-entry";
import { REGISTRY_FILE_FORMATS } from "../courts/file-format-rows";
import {
  andList,
  COURT_MATCHERS,
  type CourtMatcher,
  citationOf,
  FILING_FILE_FORMAT_RULES,
  type FilingFileFormatRule,
  filingKindLabel,
  generalEntry,
  generalTerms,
  isWordOnly,
  kindOfRegistryDocument,
  kindsOf,
  leadEntry,
  otherPapersSentence,
} from "../courts/word-only-filings";

export type CourtFileFormats = {
  court: string;
  /**
   * "registry" means that the live entries passed in were used, "snapshot" that those carried with
   * the program were.
   */
  from: "registry" | "snapshot";
  coverage: FileFormatsCoverage;
  /** The papers to be filed only as Word files that can be edited. */
  wordRequired: string[];
  pdfRequired: { document: string; requirements: string[] }[];
  notDocketed: { document: string; unless?: string }[];
  otherPapers?: string;
  /**
   * Has a row for each entry of the source, even one that adds no sentence to the instruction.
   */
  basis: { document: string; cite: string; quote: string; sourceUrl?: string }[];
  sourceUrl: string;
  readAt?: string;
  /** What the assistant has to do and say. */
  instruction: string;
  typographyCaution?: string;
};

type LiveFileFormats = { entries: FileFormatEntry[]; coverage: FileFormatsCoverage };

/** What the court's live record says, or else what was read of its published rules. */
export function toolFileFormatsForCourt(
  courtId: string,
  courtName?: string,
  live?: LiveFileFormats,
): CourtFileFormats | undefined {
  // The matcher folds the variants of an id into one, so "de-court-of-chancery" finds the snapshot
  // kept under "de-chancery". An id without a matcher is only trimmed and put in lower case.
  const matcher = matcherForCourtId(courtId);
  const id = matcher?.id ?? courtId.trim().toLowerCase();
  const snapshot = REGISTRY_FILE_FORMATS.get(id);
  // A live record without entries doesn't count, so it can't hide a snapshot that has some.
  const isLive = Boolean(live?.entries.length);
  const source = isLive ? live : snapshot;
  if (!source) return undefined;

  const { entries, coverage } = source;
  const court = courtName ?? snapshot?.court ?? id;
  const papers = sortPapers(entries);
  // In the sentences the matcher's short name goes before the caller's name, while the `court`
  // field of the result keeps the caller's. A leading "the" is cut off first so that it isn't
  // doubled.
  const instruction = instructionFor(papers, coverage, {
    court: matcher?.shortName ?? `The ${court.replace(/^the /i, "")}`,
    clerk: matcher?.rejectedBy ?? "the clerk",
  });
  // An empty text means that no entry gives the assistant anything to say, so the caller gets
  // nothing at all instead of a result without advice.
  if (!instruction) return undefined;
  const otherPapers = otherPapersSentence(papers.general);
  return {
    court,
    from: isLive ? "registry" : "snapshot",
    coverage,
    wordRequired: papers.wordRequired,
    pdfRequired: papers.pdfOnly.map((entry) => ({ document: entry.document, requirements: pdfRequirements(entry) })),
    notDocketed: papers.notDocketed.map(({ document, unless }) => ({ document, ...(unless && { unless }) })),
    ...(otherPapers && { otherPapers }),
    basis: entries.map((entry) => {
      const sourceUrl = entry.rule?.sourceUrl;
      return { document: entry.document, cite: citationOf(entry), quote: entry.quote, ...(sourceUrl && { sourceUrl }) };
    }),
    sourceUrl: leadEntry(entries)?.rule?.sourceUrl ?? "",
    ...(snapshot && { readAt: snapshot.readAt }),
    instruction,
    ...(matcher?.typographyCaution && { typographyCaution: matcher.typographyCaution }),
  };
}

type Papers = {
  wordRequired: string[];
  general: FileFormatEntry | undefined;
  notDocketed: FileFormatEntry[];
  pdfOnly: FileFormatEntry[];
};

/**
 * The filters each run over the full list, so one entry can fall into several groups and lead to
 * several sentences. A paper counts as undocketed only on an explicit false; a missing `docketed`
 * says nothing.
 */
function sortPapers(entries: FileFormatEntry[]): Papers {
  const wordOnly = entries.filter(isWordOnly);
  // Papers of no known kind have no label, so they are listed in their own words after the
  // labelled kinds.
  const named = wordOnly.filter(({ document }) => !kindOfRegistryDocument(document));
  return {
    wordRequired: [...kindsOf(wordOnly).map((kind) => filingKindLabel(kind)), ...named.map(({ document }) => document)],
    general: generalEntry(entries),
    notDocketed: entries.filter(({ docketed }) => docketed === false),
    pdfOnly: entries.filter(({ editable, formats }) => !editable && formats.length === 1 && formats[0] === "pdf"),
  };
}

/**
 * The order of the sentences is fixed: accepted formats, undocketed papers, PDF-only papers, then
 * the caution about partial coverage. When none applies the text is empty, which
 * toolFileFormatsForCourt takes as no advice.
 */
function instructionFor(
  { wordRequired, general, notDocketed, pdfOnly }: Papers,
  coverage: FileFormatsCoverage,
  { court, clerk }: { court: string; clerk: string },
): string {
  const sentences: string[] = [];
  // The two branches must exclude each other: the general sentence explains how to save a PDF from
  // Word, which would contradict the order not to convert a Word-only paper.
  if (wordRequired.length > 0) {
    const others = otherPapersSentence(general);
    sentences.push(
      `${court} accepts ${andList(wordRequired)} ONLY as editable Word files. Build and deliver them as .docx. In your reply, name each delivered paper that must be filed in Word and tell the user to file that .docx exactly as delivered — do NOT convert, export or print it to PDF (${clerk} rejects it).`,
      ...(others ? [others] : []),
    );
  } else if (general?.formats.length) {
    sentences.push(
      `${court} accepts e-filed papers as ${generalTerms(general)} (${citationOf(general)}). If the user will file a PDF instead of the .docx, tell them to save it from Word as a PDF — a scanned copy is not searchable.`,
    );
  }
  for (const entry of notDocketed) {
    const { document, unless } = entry;
    sentences.push(
      `${court}: a ${document} e-filed with the clerk is not docketed${unless ? ` unless ${unless}` : ""} (${citationOf(entry)}). When you deliver a ${document} for this court, tell the user exactly that — do not tell them where to submit it instead unless the user or the matter's own papers say so.`,
    );
  }
  for (const entry of pdfOnly) {
    const requirements = andList(pdfRequirements(entry));
    sentences.push(
      `${court} takes the ${entry.document} only as a PDF${requirements && ` — ${requirements}`} (${citationOf(entry)}). If you prepare one, tell the user in your reply how it must be filed.`,
    );
  }
  // This caution alone makes an instruction, so a partly read court gets an answer even when no
  // other sentence applies.
  if (coverage === "partial") {
    sentences.push(
      "These are the only file-format rules read for this court — its general e-filing requirements (accepted file types, size limits) were not checked. Tell the user to confirm them before filing.",
    );
  }
  return sentences.join(" ");
}

/**
 * The phrases appear in the instruction in this order. A flag that is false or missing leaves a
 * value that isn't a string, and the filter drops it.
 */
function pdfRequirements(entry: FileFormatEntry): string[] {
  return [
    entry.singleFile && "filed as one document",
    entry.separateUpload && "uploaded separately",
    entry.textSearchable && "text-searchable",
    entry.paginatedToIndex && "paginated so the PDF page numbers match its index",
    entry.bookmarked && "bookmarked",
  ].filter((requirement) => typeof requirement === "string");
}

export function matcherForCourtId(courtId: string): CourtMatcher | undefined {
  return COURT_MATCHERS.find(isCourt(courtId));
}

export function fileFormatRuleForCourtId(courtId: string): FilingFileFormatRule | undefined {
  return FILING_FILE_FORMAT_RULES.find(isCourt(courtId));
}

/**
 * The jurisdiction has to match in full once trimmed and lowered; unlike a court id it has no
 * pattern for variants.
 */
export function fileFormatRulesForJurisdiction(jurisdiction: string): FilingFileFormatRule[] {
  const wanted = jurisdiction.trim().toLowerCase();
  return FILING_FILE_FORMAT_RULES.filter((rule) => rule.jurisdiction === wanted);
}

/**
 * Normalises the id once and returns the test that the lookups above hand to `find`. Patterns
 * therefore see the id in lower case and without outer blanks.
 */
function isCourt(courtId: string): (court: Pick<CourtMatcher, "id" | "idPattern">) => boolean {
  const wanted = courtId.trim().toLowerCase();
  return ({ id, idPattern }) => id === wanted || idPattern.test(wanted);
}
