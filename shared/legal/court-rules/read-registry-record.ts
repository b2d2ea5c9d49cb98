/** Makes a record of what the court-format registry sends; whatever is malformed is left out. */
import { isRecord } from "../../is-record";
import {
  FILE_FORMAT_KINDS,
  type FileFormatEntry,
  type FileFormatKind,
  type RuleRef,
} from "../courts/file-format-entry";
import { normalizeBriefContents } from "./brief-contents";
import { chooseRender } from "./choose-typeface";
import { filledText, flags, listOf, numberOf, numbers, type Raw, texts, textsOf } from "./raw";
import {
  type Certificate,
  COURT_ID,
  type CourtFormatRecord,
  isCertificateForm,
  isPageField,
  jurisdictionOf,
  type MarginTable,
  RECORD_SHAPE,
  type SpacingMinimum,
  type Typeface,
} from "./record";

/**
 * The listed rules by their key, so that a certificate or a file format can name a rule and get
 * its full reference.
 */
type Rules = ReadonlyMap<string, RuleRef>;

/** Nothing without a name of the court and an id that may become a file's name. */
export function normalizeRegistryRecord(
  raw: unknown,
  resolvedAt = new Date().toISOString(),
): CourtFormatRecord | undefined {
  if (!isRecord(raw)) return undefined;
  const { id } = raw;
  const court = filledText(raw.court);
  // The id is tested as sent, without trimming: 2 to 49 characters, lower-case letters, digits and
  // hyphens, with a letter first. It is refused rather than corrected, because a changed id could
  // point to another court.
  if (typeof id !== "string" || !COURT_ID.test(id) || !court) return undefined;

  const rules = listOf(raw.rules).flatMap((rule) => asRuleRef(rule) ?? []);
  // Where two rules share a key, the later one answers lookups, though both stay in `rules`.
  const byKey: Rules = new Map(rules.map((rule) => [rule.key, rule]));
  const lineSpacingMin = normalizeSpacing(raw.lineSpacingMin);
  // Zero and negative sizes mean that no largest size is set, and become null below.
  const maxSizePt = numberOf(raw.maxSizePt) ?? 0;
  const note = filledText(raw.note);
  // Held apart from the result because `chooseRender` needs these fields first. The jurisdiction
  // falls back on the id: "fl-dca" gives "fl", while "fed-appellate" has no two-letter start and
  // gives "us". Optional members are spread in only when filled, so they are absent rather than
  // undefined. A governing key that no listed rule has gives null.
  const record = {
    id,
    jurisdiction: filledText(raw.jurisdiction) ?? jurisdictionOf(id) ?? "us",
    court,
    level: filledText(raw.level) ?? null,
    source: "registry" as const,
    coverage: filledText(raw.coverage) ?? "specified",
    typeface: normalizeTypeface(raw.typeface),
    minSizePt: numberOf(raw.minSizePt) ?? null,
    maxSizePt: maxSizePt > 0 ? maxSizePt : null,
    footnoteMinSizePt: numberOf(raw.footnoteMinSizePt) ?? null,
    lineSpacing: filledText(raw.lineSpacing) ?? null,
    ...(lineSpacingMin && { lineSpacingMin }),
    margins: isRecord(raw.margins) ? numbers(raw.margins, MARGINS) : null,
    paperSize: filledText(raw.paperSize) ?? null,
    governingRule: byKey.get(filledText(raw.governingRuleKey) ?? "") ?? null,
    rules,
    basis: isRecord(raw.basis) ? texts(raw.basis, Object.keys(raw.basis)) : {},
    ...(note && { note }),
    certificateOfCompliance: normalizeCertificate(raw.certificateOfCompliance, byKey),
    limits: listOf(raw.limits).flatMap((limit) => {
      // A limit is useless without the papers it binds, so the entry is dropped. The other
      // measures may be missing and become null.
      const document = filledText(limit.document);
      return document ? [{ document, ...limitOf(limit) }] : [];
    }),
    noLengthLimit: listOf(raw.noLengthLimit).flatMap((paper) => {
      const document = filledText(paper.document);
      return document ? [{ document, ruleKey: filledText(paper.ruleKey) ?? null, ...texts(paper, ["quote"]) }] : [];
    }),
    unresolved: textsOf(raw.unresolved),
    unresolvedItems: listOf(raw.unresolvedItems).flatMap((item) => {
      // Without a text or a list of affected fields the row goes, but its question stays in
      // `unresolved`, where it still counts as open. An empty `documents` is left out, so the row
      // names no particular papers.
      const text = filledText(item.text);
      if (!text || !Array.isArray(item.affects)) return [];
      const documents = Array.isArray(item.documents) && item.documents.length > 0 && textsOf(item.documents);
      return [{ text, affects: textsOf(item.affects), ...(documents && { documents }) }];
    }),
    stale: raw.stale === true,
    staleDetail: filledText(raw.staleDetail) ?? null,
    pageRulesSilent: listOf(raw.pageRulesSilent).flatMap(({ field, ruleKeys, note: silence }) => {
      // The entry's note is renamed to keep it apart from the record's own `note`. An entry for a
      // field outside `PAGE_FIELDS` is dropped.
      const words = filledText(silence);
      return isPageField(field) ? [{ field, ruleKeys: textsOf(ruleKeys), ...(words && { note: words }) }] : [];
    }),
    pageRules: normalizePageRules(raw.pageRules),
    effectiveFrom: filledText(raw.effectiveFrom) ?? null,
    resolvedAt,
  };

  const briefContents = normalizeBriefContents(raw.briefContents);
  // A missing list and one without a usable row come to the same: neither formats nor coverage
  // appear in the record. With formats, any coverage word but "complete" is taken as "partial", so
  // an unknown word doesn't claim too much.
  const fileFormats = normalizeFileFormats(raw.fileFormats, byKey) ?? [];
  return {
    ...record,
    render: chooseRender(record),
    shape: RECORD_SHAPE,
    ...(briefContents.length > 0 && { briefContents }),
    ...(fileFormats.length > 0 && {
      fileFormats,
      fileFormatsCoverage: raw.fileFormatsCoverage === "complete" ? "complete" : "partial",
    }),
  };
}

/**
 * The margin names that are read; others in the answer are ignored. A name added to `MarginTable`
 * must be added here too, since the compiler accepts a shorter list.
 */
const MARGINS: (keyof MarginTable)[] = ["all", "top", "right", "bottom", "left", "sides", "firstPageTop"];

/**
 * A rule needs only its key, which also serves as its display name when none is sent.
 * `changedSincePinned` is kept only as a real boolean, so that its absence stays distinct from
 * false.
 */
function asRuleRef(raw: Raw): RuleRef | undefined {
  const key = filledText(raw.key);
  if (!key) return undefined;
  return {
    key,
    display: filledText(raw.display) ?? key,
    effectiveFrom: filledText(raw.effectiveFrom) ?? null,
    sourceUrl: filledText(raw.sourceUrl) ?? null,
    note: filledText(raw.note) ?? null,
    ...(typeof raw.changedSincePinned === "boolean" && { changedSincePinned: raw.changedSincePinned }),
  };
}

/**
 * An unknown word such as "serif" becomes null, meaning that the court's choice is open, and is
 * not read as a list of one face. An empty list stays a list.
 */
function normalizeTypeface(raw: unknown): Typeface {
  if (!isRecord(raw)) return { allowed: null };
  const { allowed, monospaced } = raw;
  const prohibited = textsOf(raw.prohibited);
  // A minimum without a face applies to nothing and is dropped. One without a size stays with
  // null, since it may still limit footnotes, quotations or characters per inch.
  const faceMinimums = listOf(raw.faceMinimums).flatMap((minimum) => {
    const face = filledText(minimum.face);
    if (!face) return [];
    const sizes = numbers(minimum, ["footnoteMinSizePt", "quotationMinSizePt", "maxCharsPerInch"]);
    return [{ face, minSizePt: numberOf(minimum.minSizePt) ?? null, ...sizes, ...texts(minimum, ["basis"]) }];
  });
  return {
    allowed: allowed === "any" || allowed === "any-serif" ? allowed : Array.isArray(allowed) ? textsOf(allowed) : null,
    ...(prohibited.length > 0 && { prohibited }),
    ...(isRecord(monospaced) && {
      monospaced: {
        allowed: monospaced.allowed === true,
        ...numbers(monospaced, ["maxCharsPerInch", "minSizePt", "footnoteMinSizePt"]),
      },
    }),
    ...(faceMinimums.length > 0 && { faceMinimums }),
  };
}

/**
 * Everything hangs on the body's spacing: without a number above zero the exceptions and the rows
 * for single papers go as well.
 */
function normalizeSpacing(raw: unknown): SpacingMinimum | undefined {
  const body = isRecord(raw) ? numberOf(raw.body) : undefined;
  if (!isRecord(raw) || body === undefined || body <= 0) return undefined;
  // A row needs both its list of documents and its own number. It doesn't borrow the general
  // `body`.
  const papers = listOf(raw.papers).flatMap((paper) => {
    const least = numberOf(paper.body);
    if (!Array.isArray(paper.documents) || least === undefined) return [];
    return [{ documents: textsOf(paper.documents), body: least, ...numbers(paper, ["max"]) }];
  });
  return {
    body,
    exceptions: listOf(raw.exceptions).flatMap((exception) => {
      const what = filledText(exception.what);
      return what ? [{ what, ...texts(exception, ["note"]) }] : [];
    }),
    ...numbers(raw, ["max"]),
    ...(papers.length > 0 && { papers }),
  };
}

/**
 * A rule that is not listed is kept under its bare key, unlike the governing rule: "app-9.045"
 * becomes both key and display. `required` is null when the registry neither says so nor names a
 * rule.
 */
function normalizeCertificate(raw: unknown, rules: Rules): Certificate | null {
  if (!isRecord(raw)) return null;
  const key = filledText(raw.ruleKey);
  return {
    // Whoever names the rule wants the certificate.
    required: typeof raw.required === "boolean" ? raw.required : key ? true : null,
    rule: key ? (rules.get(key) ?? { key, display: key }) : null,
    contents: filledText(raw.contents) ?? "",
    ...(isCertificateForm(raw.form) && { form: raw.form }),
  };
}

function limitOf(raw: Raw) {
  return {
    basis: filledText(raw.basis) ?? "",
    pages: numberOf(raw.pages) ?? null,
    words: numberOf(raw.words) ?? null,
    lines: numberOf(raw.lines) ?? null,
    ...texts(raw, ["quote", "excludes", "cite", "condition"]),
  };
}

/**
 * Without a clear `complete` there is no review, and the result is null. An empty `missing` in its
 * place would say that nothing is missing, which lets a record with open fields pass as ready.
 */
function normalizePageRules(raw: unknown): CourtFormatRecord["pageRules"] {
  if (!isRecord(raw) || typeof raw.complete !== "boolean") return null;
  return {
    complete: raw.complete,
    missing: textsOf(raw.missing).filter(isPageField),
    blockedBy: textsOf(raw.blockedBy),
    reviewedAt: filledText(raw.reviewedAt) ?? null,
  };
}

/**
 * Rows need document, rule key and quote as strings, and these are kept as sent. A rule key that
 * isn't listed leaves `rule` null but doesn't cost the row.
 */
function normalizeFileFormats(raw: unknown, rules: Rules): FileFormatEntry[] | undefined {
  if (!Array.isArray(raw)) return undefined;
  return listOf(raw).flatMap((entry): FileFormatEntry[] => {
    const { document, ruleKey, quote } = entry;
    if (typeof document !== "string" || typeof ruleKey !== "string" || typeof quote !== "string") return [];
    const formats = textsOf(entry.formats).filter(isFileFormat);
    // Papers count as docketed unless the registry says exactly false.
    const isDocketed = entry.docketed !== false;
    // With ["docx"] nothing is left after the filter, so a docketed row goes. A row that isn't
    // docketed needs no formats to have a meaning.
    if (formats.length === 0 && isDocketed) return [];
    return [
      {
        document,
        formats,
        editable: entry.editable === true,
        ruleKey,
        rule: rules.get(ruleKey) ?? null,
        quote,
        ...flags(entry, ["separateUpload", "textSearchable", "bookmarked", "paginatedToIndex", "singleFile"]),
        ...numbers(entry, ["maxFileSizeMb"]),
        ...(!isDocketed && { docketed: false, ...texts(entry, ["unless"]) }),
      },
    ];
  });
}

/**
 * Narrows the type as well, so that `filter` yields `FileFormatKind[]`. The comparison is exact,
 * capitals included.
 */
function isFileFormat(word: string): word is FileFormatKind {
  return FILE_FORMAT_KINDS.some((kind) => kind === word);
}
