/** What the checks of finished papers answer, and what those who call them hand over. */
import type { ConformFileResult, CourtFormatViolation, ReviewFlags, ReviewHit } from "../../../bridge/records";
import type { CourtFormatRecord } from "../../../shared/legal/court-rules/record";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import type { CitationVerifierDeps } from "../../../shared/legal/verifier/verify-run";
import type { DocxFont } from "../word/docx-details";
import type { MatterSources, SourceCaps } from "./record/cited-sources";

export type UnitKind = ReviewHit["unitKind"];
export type RenderDefect = NonNullable<ReviewFlags["renderDefect"]>;

export type DeliverableScan = {
  /** The file's text could be read. */
  scanned: boolean;
  hits: ReviewHit[];
  emptyBody?: true;
  /** Why the file must not be delivered as it is. */
  renderDefect?: RenderDefect;
  /** The lines of a text; the paragraphs of a Word file, followed by those of its notes. */
  units?: string[];
  /** What Word draws before the paragraphs of the body. */
  numbers?: string[];
  unitKind?: UnitKind;
  docxFont?: DocxFont;
};

/** An attorney gets short notes, also of a check that could not run; the assistant gets whole instructions. */
export type Audience = "attorney" | "model";

export type CitationItemsDeps = CitationVerifierDeps & {
  assumeIrcForBareSections?: boolean;
  /** Gets every verdict, flagged or not. */
  onVerdicts?: (verdicts: CitationVerdict[]) => void;
};

export type RecordQuoteOptions = {
  /** The matter's workspace folder. */
  root: string;
  /** The paper's own path in the workspace: its text is no evidence for itself. */
  deliverableRel?: string;
  audience?: Audience;
  unread?: Unread;
};

/** How many of the matter's documents have no text on this computer yet, as far as that is known. */
export type Unread = number | "perhaps";

export type RequirementContext = {
  fileName: string;
  /** The matter's folder: some papers have to speak of what lies in it. */
  root: string;
  docxFont?: DocxFont | undefined;
  courtFormats: readonly CourtFormatRecord[];
};
export type RequirementFailure = {
  id: string;
  severity: "high" | "medium";
  /** For the assistant. */
  message: string;
  /** For the attorney. */
  label: string;
};

/** Asks a model and gives its whole answer. */
export type Complete = (request: {
  system: string;
  prompt: string;
  maxOutputTokens?: number;
  abortSignal: AbortSignal;
}) => Promise<string>;

/** Lines of text, each beginning with "- ". */
type FilingSetGateResult = { defects: string[]; review: string[] };

/** What one paper's filing set says of it. All paths start at the matter's folder. */
export type FilingSetVerdict = {
  defect?: { detail: string; rules: string[] };
  hits: ReviewHit[];
  /** What there is to say of each paper of the set, by their paths: its own codes. */
  members: Record<string, string[]>;
};

export type CourtFormatCheck = {
  hits: ReviewHit[];
  /** For the assistant. */
  defect?: string;
  violation?: CourtFormatViolation;
  pendingPageLimit?: NonNullable<ReviewFlags["pendingPageLimit"]>;
};

/** Long texts and whole folders are read in a thread of their own. No member throws unless it says so. */
export type DeliverableChecks = {
  scanDeliverableFile(absPath: string): Promise<DeliverableScan>;
  /** Throws what the verifier throws. */
  citationReviewItems(units: readonly string[], unitKind: UnitKind, deps: CitationItemsDeps): Promise<ReviewHit[]>;
  proseQuoteReviewItems(
    units: readonly string[],
    unitKind: UnitKind,
    options: RecordQuoteOptions,
  ): Promise<ReviewHit[]>;
  absenceClaimReviewItems(
    units: readonly string[],
    unitKind: UnitKind,
    options: { root: string; audience: Audience; unread?: Unread },
  ): Promise<ReviewHit[]>;
  /** May throw. `text` is the units joined by line feeds. */
  evaluateRequirements(text: string, context: RequirementContext): Promise<RequirementFailure[]>;
  /** The matter's documents that the texts speak of, with their own texts, and the names of all. */
  readCitedSources(root: string, texts: readonly string[], caps: SourceCaps): Promise<MatterSources>;
  /** `name` is the path below the generated documents. Without `complete` no model compares the facts. */
  filingSetGateForRun(run: {
    root: string;
    files: readonly { name: string; abs: string }[];
    complete?: Complete | undefined;
  }): Promise<FilingSetGateResult>;
  /** Nothing when the paper was not written together with others of its case. */
  filingSetCheckForFile(matterId: string, relPath: string): Promise<FilingSetVerdict | undefined>;
  courtFormatCheckForFile(matterId: string, absPath: string, scan: DeliverableScan): Promise<CourtFormatCheck>;
  /** Throws when the path leaves the matter's folder. */
  courtFormatViolationFor(matterId: string, relPath: string): Promise<CourtFormatViolation | null>;
  /** Throws when the path leaves the matter's folder. */
  conformCourtFormatFile(matterId: string, relPath: string): Promise<ConformFileResult>;
};
