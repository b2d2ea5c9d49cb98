/** What a rule says of the files that a clerk takes: Word, PDF or TIFF, their size, and what else each paper needs. */

/** A rule of a court, as it is cited and where it is published. */
export type RuleRef = {
  /** The registry's key, such as "app-9.045". */
  key: string;
  /** The citation in the court's own form, such as "Fla. R. App. P. 9.045". */
  display: string;
  effectiveFrom?: string | null;
  sourceUrl?: string | null;
  note?: string | null;
  /** The rule has changed since the registry read it. */
  changedSincePinned?: boolean;
};

export const FILE_FORMAT_KINDS = ["word", "pdf", "tiff"] as const;
export type FileFormatKind = (typeof FILE_FORMAT_KINDS)[number];

/** In which file formats a clerk takes a paper. */
export type FileFormatEntry = {
  /** The paper in the rule's words. */
  document: string;
  formats: FileFormatKind[];
  /** Only as a Word file that can be edited. */
  editable: boolean;
  ruleKey: string;
  rule: RuleRef | null;
  quote: string;
  separateUpload?: true;
  maxFileSizeMb?: number;
  /** The clerk does not docket the paper when it is e-filed, except as `unless` says. */
  docketed?: false;
  unless?: string;
  textSearchable?: true;
  bookmarked?: true;
  paginatedToIndex?: true;
  singleFile?: true;
};

export type FileFormatsCoverage = "complete" | "partial";
