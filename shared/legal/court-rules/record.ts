/**
 * What a court's own rules require of a paper. Sizes are in points, margins in inches, line spacing in multiples of
 * single spacing. A record is kept as JSON, so that what a court leaves open is null.
 */
import type { FileFormatEntry, FileFormatsCoverage, RuleRef } from "../courts/file-format-entry";
import type { BriefContents } from "./brief-contents";

/** The version of this form: stored records of an older one are fetched again. */
export const RECORD_SHAPE = 3;

export const PAGE_FIELDS = ["typeface", "size", "spacing", "margins", "paper"] as const;
export type PageField = (typeof PAGE_FIELDS)[number];

const CERTIFICATE_FORMS = ["certificate", "signature-block", "none-required"] as const;
type CertificateForm = (typeof CERTIFICATE_FORMS)[number];

/** The coverage of a court that sets no typography. */
export const NO_TYPOGRAPHY = "no-statewide-typography-rule";

export type CourtFormatRecord = {
  id: string;
  jurisdiction: string;
  court: string;
  level: string | null;
  source: "registry" | "preset";
  /** "specified", `NO_TYPOGRAPHY`, or another word when the record is incomplete. */
  coverage: string;
  typeface: Typeface;
  minSizePt: number | null;
  maxSizePt: number | null;
  footnoteMinSizePt: number | null;
  /** The rule's own words. */
  lineSpacing: string | null;
  lineSpacingMin?: SpacingMinimum;
  margins: MarginTable | null;
  paperSize: string | null;
  /** The rule that messages, certificates and the builder record cite. */
  governingRule: RuleRef | null;
  rules: RuleRef[];
  /** The rule's words behind each field. */
  basis: Partial<Record<string, string>>;
  note?: string;
  certificateOfCompliance: Certificate | null;
  limits: LengthLimit[];
  /** Papers that may be of any length. */
  noLengthLimit: { document: string; ruleKey: string | null; quote?: string }[];
  unresolved: string[];
  unresolvedItems: UnresolvedItem[];
  /** A rule has changed since the registry read it. */
  stale: boolean;
  staleDetail: string | null;
  pageRulesSilent: { field: PageField; ruleKeys: string[]; note?: string }[];
  pageRules: { complete: boolean; missing: PageField[]; blockedBy: string[]; reviewedAt: string | null } | null;
  effectiveFrom: string | null;
  resolvedAt: string;
  render: CourtRender;
  shape?: typeof RECORD_SHAPE;
  briefContents?: BriefContents[];
  fileFormats?: FileFormatEntry[];
  fileFormatsCoverage?: FileFormatsCoverage;
};

export type Typeface = {
  /** A list is exhaustive. */
  allowed: "any" | "any-serif" | string[] | null;
  prohibited?: string[];
  monospaced?: { allowed: boolean; maxCharsPerInch?: number; minSizePt?: number; footnoteMinSizePt?: number };
  faceMinimums?: FaceMinimum[];
};

export type FaceMinimum = {
  /** A face, or "proportional" or "monospaced" for every face of that kind. */
  face: string;
  minSizePt: number | null;
  footnoteMinSizePt?: number;
  quotationMinSizePt?: number;
  maxCharsPerInch?: number;
  basis?: string;
};

export type SpacingMinimum = {
  body: number;
  exceptions: { what: string; note?: string }[];
  max?: number;
  papers?: { documents: string[]; body: number; max?: number }[];
};

export type MarginTable = Partial<
  Record<"all" | "top" | "right" | "bottom" | "left" | "sides" | "firstPageTop", number>
>;

export type Certificate = {
  required: boolean | null;
  rule: RuleRef | null;
  contents: string;
  form?: CertificateForm;
};

export type LengthLimit = {
  /** The papers it binds, in the rule's words. */
  document: string;
  /** What is measured: "words", "pages", "pages-or-words", or what no program can measure. */
  basis: string;
  pages: number | null;
  words: number | null;
  lines: number | null;
  quote?: string;
  excludes?: string;
  cite?: string;
  condition?: string;
};

/** An open question of the registry's, and the fields and papers that it bears on. */
type UnresolvedItem = { text: string; affects: string[]; documents?: string[] };

/** How the document builders set a paper, and why that satisfies the rule. */
export type CourtRender = { font: string; sizePt: number; lineSpacing: number; reason: string };

/** Names that older papers and prompts give for courts. */
const PRESET_ALIASES: Partial<Record<string, string>> = {
  "fl-circuit": "fl-trial",
  "fl-appellate": "fl-dca",
  "fed-district-flsd": "us-district-flsd",
  "fed-district-flmd": "us-district-flmd",
  "fed-appellate-11th": "us-cir11",
};

/** Ids become file names, so that nothing else may pass for one. */
export const COURT_ID = /^[a-z][a-z0-9-]{1,48}$/;

export function canonicalCourtId(id: string): string {
  return (Object.hasOwn(PRESET_ALIASES, id) && PRESET_ALIASES[id]) || id;
}

export function jurisdictionOf(courtId: string): string | undefined {
  return /^([a-z]{2})-/.exec(courtId)?.[1];
}

/** Where a paper states its number of words, or nothing when the court wants no statement. */
export function wordStatementForm(record: CourtFormatRecord): "signature-block" | "certificate" | undefined {
  const { form, required, contents = "" } = record.certificateOfCompliance ?? {};
  if (form) return form === "none-required" ? undefined : form;
  if (required !== true) return undefined;
  return /no separate certificate/i.test(contents) ? "signature-block" : "certificate";
}

export function isPageField(value: unknown): value is PageField {
  return PAGE_FIELDS.some((field) => field === value);
}

export function isCertificateForm(value: unknown): value is CertificateForm {
  return CERTIFICATE_FORMS.some((form) => form === value);
}

/** The rule as messages name it. */
export function ruleName(record: CourtFormatRecord, otherwise: string): string {
  return record.governingRule?.display ?? otherwise;
}
