/** What four courts publish on the file formats they take, read on the date that each row gives. */
import type { FileFormatEntry, FileFormatsCoverage, RuleRef } from "./file-format-entry";

/**
 * The entries are shared objects: the same Florida rows stand in several snapshots, so an edit to
 * one of them reaches each court that lists it.
 */
type FileFormatSnapshot = {
  court: string;
  jurisdiction: string;
  coverage: FileFormatsCoverage;
  readAt: string;
  entries: FileFormatEntry[];
};

/**
 * Rows take their ruleKey from the reference's own key, so the key and the citation can't drift
 * apart.
 */
const CHANCERY_FORMATS: RuleRef = {
  key: "chbp-i-4",
  display: "Del. Ch. eFiling Best Practices I(4)",
  effectiveFrom: "2023-07-26",
  sourceUrl: "https://courts.delaware.gov/chancery/",
};
/**
 * Proposed orders have a section of their own in the same Best Practices, hence a second
 * reference.
 */
const CHANCERY_ORDERS: RuleRef = {
  key: "chbp-vi-20",
  display: "Del. Ch. eFiling Best Practices VI(20)",
  effectiveFrom: "2023-07-26",
  sourceUrl: "https://courts.delaware.gov/chancery/",
};
const FLORIDA_PORTAL: RuleRef = {
  key: "fcts-2.1.2",
  display: "Fla. Cts. Tech. Stds. § 2.1.2",
  effectiveFrom: "2026-06-01",
  sourceUrl: "https://www.flcourts.gov/",
};
const FLORIDA_DOCKETING: RuleRef = {
  key: "jud-2.525",
  display: "Fla. R. Gen. Prac. & Jud. Admin. 2.525",
  effectiveFrom: "2026-07-01",
  sourceUrl: "https://www.floridabar.org/rules/ctproc/",
};
const FLORIDA_APPENDIX: RuleRef = {
  key: "app-9.220",
  display: "Fla. R. App. P. 9.220",
  effectiveFrom: "2026-09-01",
  sourceUrl: "https://www.floridabar.org/rules/ctproc/",
};

/**
 * The general row, which stands beside the narrower ones. The 10 MB limit comes from the second
 * passage quoted and isn't repeated in the rows for briefs, memoranda and orders, so a reader of
 * those needs this row as well.
 */
const CHANCERY_ANY: FileFormatEntry = {
  document: "any electronically filed document",
  formats: ["word", "tiff", "pdf"],
  editable: false,
  ruleKey: CHANCERY_FORMATS.key,
  rule: CHANCERY_FORMATS,
  quote:
    'Best Practices I(4)(i)(a): "Each electronically filed document shall be filed in Word, TIFF, or .PDF format"; (4)(i)(b): "The size of any eFiled document shall not exceed 10 megabytes."',
  maxFileSizeMb: 10,
};
/**
 * Narrows the three general formats to Word. The quoted sentence also names proposed orders, but
 * they have their own row because they must be uploaded separately too.
 */
const CHANCERY_BRIEF: FileFormatEntry = {
  document: "brief",
  formats: ["word"],
  editable: true,
  ruleKey: CHANCERY_FORMATS.key,
  rule: CHANCERY_FORMATS,
  quote:
    'Best Practices I(4)(i)(a): "each electronically filed brief, and proposed order shall be filed in editable Word format"',
};
const CHANCERY_MEMORANDUM: FileFormatEntry = {
  document: "memorandum",
  formats: ["word"],
  editable: true,
  ruleKey: CHANCERY_FORMATS.key,
  rule: CHANCERY_FORMATS,
  quote: 'Best Practices I(4)(ii)(b): "all Briefs and Memoranda shall be filed in editable Word format"',
};
const CHANCERY_ORDER: FileFormatEntry = {
  document: "proposed order",
  formats: ["word"],
  editable: true,
  ruleKey: CHANCERY_ORDERS.key,
  rule: CHANCERY_ORDERS,
  quote:
    'Best Practices VI(20)(i): "A Proposed Order must be uploaded separately from any other documents and be filed in editable Word format."',
  separateUpload: true,
};
/**
 * PDF/A has no kind of its own and falls under "pdf"; that the Portal prefers it is told only in
 * the quote. The 50 MB is for a whole submission: three documents of 20 MB each pass one by one
 * but not together.
 */
const FLORIDA_ANY: FileFormatEntry = {
  document: "any document e-filed through the Portal",
  formats: ["word", "pdf"],
  editable: false,
  ruleKey: FLORIDA_PORTAL.key,
  rule: FLORIDA_PORTAL,
  quote:
    'Fla. Cts. Tech. Stds. § 2.1.2: "The Portal will accept new filings in Word, PDF, and PDF/A formats. The preferred format for filing is the PDF/A format where original document intelligence has been maintained." § 2.1.3: "A single submission, whether consisting of a single document or multiple documents, shall not exceed 50 megabytes (50 MB) in size." § 2.1.4.7: "PDF documents filed with the Portal must be searchable."',
  maxFileSizeMb: 50,
  textSearchable: true,
};
/**
 * The quoted rule is about docketing and names no format, so the list is empty; Word and PDF stand
 * in the general Florida row. The exception in "unless" must be read together with docketed, since
 * an order under a notice of filing falls outside the correction queue.
 */
const FLORIDA_ORDER: FileFormatEntry = {
  document: "proposed order",
  formats: [],
  editable: false,
  ruleKey: FLORIDA_DOCKETING.key,
  rule: FLORIDA_DOCKETING,
  quote:
    'Rule 2.525(f)(1): "A submitted document will be placed into a correction queue and will not be docketed only if it: ... (E) is a proposed order, unless it is filed under a notice of filing for purposes of preserving a record"',
  docketed: false,
  unless: "it is filed under a notice of filing for purposes of preserving a record",
};
/**
 * Each flag answers to a phrase of the quote. singleFile has an exception that only the quote
 * tells: size limits or technical requirements may call for several parts.
 */
const FLORIDA_APPENDIX_PAPER: FileFormatEntry = {
  document: "appendix",
  formats: ["pdf"],
  editable: false,
  ruleKey: FLORIDA_APPENDIX.key,
  rule: FLORIDA_APPENDIX,
  quote:
    'Rule 9.220(c): "The appendix shall be prepared and filed electronically as a separate Portable Document Format (“PDF”) file. The electronically filed appendix shall be filed as 1 document, unless size limitations or technical requirements established by the Florida Supreme Court Standards for Electronic Access to the Courts require multiple parts." "The PDF file(s) shall: (1) be text searchable; (2) be paginated so that the page numbers displayed by the PDF reader exactly match the pagination of the index; (3) be bookmarked, consistently with the index"',
  separateUpload: true,
  textSearchable: true,
  bookmarked: true,
  paginatedToIndex: true,
  singleFile: true,
};

/**
 * Keyed by the id of a court or of a group that shares its rules. A lookup needs that exact id:
 * "fl-dca" is found, the id of a single district such as "fl-dca-4" is not. The trial courts have
 * no appendix row, as the rule behind it is one of appellate procedure.
 */
export const REGISTRY_FILE_FORMATS: ReadonlyMap<string, FileFormatSnapshot> = new Map([
  [
    "de-chancery",
    {
      court: "Delaware Court of Chancery",
      jurisdiction: "de",
      coverage: "complete",
      readAt: "2026-09-29",
      entries: [CHANCERY_ANY, CHANCERY_BRIEF, CHANCERY_MEMORANDUM, CHANCERY_ORDER],
    },
  ],
  [
    "fl-dca",
    {
      court: "Florida District Courts of Appeal",
      jurisdiction: "fl",
      coverage: "complete",
      readAt: "2026-09-29",
      entries: [FLORIDA_ANY, FLORIDA_ORDER, FLORIDA_APPENDIX_PAPER],
    },
  ],
  [
    "fl-supreme",
    {
      court: "Supreme Court of Florida",
      jurisdiction: "fl",
      coverage: "complete",
      readAt: "2026-09-29",
      entries: [FLORIDA_ANY, FLORIDA_ORDER, FLORIDA_APPENDIX_PAPER],
    },
  ],
  [
    "fl-trial",
    {
      court: "Florida trial courts (circuit and county courts)",
      jurisdiction: "fl",
      coverage: "complete",
      readAt: "2026-09-29",
      entries: [FLORIDA_ANY, FLORIDA_ORDER],
    },
  ],
]);
