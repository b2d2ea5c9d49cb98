/** What the window is told about a draft: whether it can be edited here, and the page that it is set on. */
import { type CourtPageStyle, type HousePageSetup, PAPER_IN } from "../../../shared/editor/court-page";
import { plainText } from "../../../shared/editor/inline-runs";
import { courtPage, type PaperSpec, readPaper } from "../../../shared/editor/paper";
import type { QueryCtx } from "../../_generated/server";
import type { DocumentRow } from "../documents/documentRecords";
import { currentPaper, findDraft, isTooLarge, paperOf, wholeDocOf } from "./draftSteps";
import { hasUnsavedEdits } from "./unsavedEdits";

/**
 * A newer version that the open draft hasn't taken in. `hold` in externalVersions.ts writes it
 * with its cause, and it goes away once a version is loaded or arrives as proposals.
 */
type ExternalVersion = {
  versionNumber: number;
  held: "no-structure" | "edits-refused" | "load-failed";
  reason?: string;
};
export type UnavailableReason = "no-structure" | "filing-awaits-editor-update" | "changed-in-word" | "too-large";
export type DraftState =
  | { state: "unavailable"; reason: UnavailableReason; obstacles?: string[]; canEdit: boolean }
  | { state: "importable" | "available"; canEdit: boolean }
  | {
      state: "live";
      canEdit: boolean;
      syncId: string;
      /**
       * The number of the last step that counts as saved: steps after it are the unsaved ones.
       */
      savedSyncVersion: number;
      unsavedEdits: boolean;
      courtCaution?: { court: string; items: string[] };
      page: HousePageSetup;
      court?: CourtPageStyle;
      headerText?: string;
      footerText?: string;
      externalVersion?: ExternalVersion;
    };

export const isDraft = ({ matterId, source, provenance, fileType }: DocumentRow) =>
  matterId !== undefined && fileType === "docx" && (source === "generated" || provenance === "firm_work_product");

/**
 * Null for a paper that isn't a draft. With a live draft the answer is "live", even if a newer
 * version is being held; without one, the editor structure of the newest version decides.
 * `canEdit` is only passed through.
 */
export async function draftState(ctx: QueryCtx, document: DocumentRow, canEdit: boolean): Promise<DraftState | null> {
  if (!isDraft(document)) return null;
  const draft = await findDraft(ctx, document._id);
  if (!draft) {
    const paper = await currentPaper(ctx, document._id);
    const doc = wholeDocOf(paper);
    // Has to come before the next test: a paper that is too large has a row as well, and would be
    // offered as available. The limit on storing a spec measures the spec's text, this one the
    // document made from it, so a stored spec can still fail here.
    if (doc && isTooLarge(doc)) return { state: "unavailable", reason: "too-large", canEdit };
    if (paper) return { state: "available", canEdit };
    if (!isFiling(document)) return { state: "importable", canEdit };
    // From here on the newest version of a filing has no structure. A row of an earlier version
    // shows that the paper had one before; without any row it waits for the editor update.
    const earlier = ctx.db.query("editorStructures").withIndex("by_document", (q) => q.eq("documentId", document._id));
    const reason = (await earlier.first()) ? "changed-in-word" : "filing-awaits-editor-update";
    const quality = ctx.db.query("docQuality").withIndex("by_document", (q) => q.eq("documentId", document._id));
    const { obstacles } = (await quality.first()) ?? {};
    return { state: "unavailable", reason, ...(obstacles && { obstacles }), canEdit };
  }
  // The page comes from the version that the draft is based on, not from the newest: while a newer
  // one is held, the editor still shows the older text.
  const base = await ctx.db.get(draft.baseVersionId);
  const paper = base ? await paperOf(ctx, base) : undefined;
  const spec = paper && readPaper(paper.spec);
  const court = spec && paper.court && courtPage(spec, paper.court);
  const { court: courtName, to_check: items = [] } = spec?.court_record ?? {};
  const { syncId, savedSyncVersion, externalVersion } = draft;
  // A court page takes the place of the header and footer texts, so `court` never comes together
  // with them.
  return {
    state: "live",
    canEdit,
    syncId,
    savedSyncVersion,
    unsavedEdits: hasUnsavedEdits(draft),
    page: housePage(spec),
    ...(courtName && items.length > 0 && { courtCaution: { court: courtName, items } }),
    ...(court ? { court } : edgeTexts(spec)),
    ...(externalVersion && { externalVersion }),
  };
}

/**
 * Stationery counts as a whole: if it names only a header, there is no footer, not even the usual
 * one. Without stationery, a paper titled "Lease" gets "Lease", two tabs and "Page {pageNumber} of
 * {pageCount}".
 */
function edgeTexts(spec: PaperSpec | undefined): { headerText?: string; footerText?: string } {
  const { header, footer } = spec?.stationery ?? {};
  if (spec?.stationery) return { ...(header && { headerText: header }), ...(footer && { footerText: footer }) };
  return { footerText: `${plainText(spec?.title_block?.title ?? "")}\t\tPage {pageNumber} of {pageCount}` };
}

/**
 * A court paper without the form that the editor needs would lose its caption. A name such as "Reply to the notice" may be
 * a letter's, a memo's or a table's: what was read of the paper counts more.
 */
const isFiling = ({ source, docType, manifestLite }: DocumentRow) =>
  source === "generated" &&
  (docType === "motion" || docType === "filing") &&
  !["correspondence", "memo"].includes(manifestLite?.documentClass ?? "") &&
  (!manifestLite?.summary || COURT_HEAD.test(manifestLite.summary));

/** Stands among the first words of a court's paper. The import looks at the paper itself once more. */
const COURT_HEAD = /\bCOURT\b|\bCASE N(?:O|UMBER)\b/;

/**
 * Landscape swaps the two sides: letter paper, 8.5 by 11 inches, becomes 11 wide and 8.5 high.
 * Without a spec this is upright letter paper in the house style.
 */
function housePage(spec: PaperSpec | undefined): HousePageSetup {
  const [width, height] = PAPER_IN[spec?.paper ?? "letter"];
  const isTurned = spec?.orientation === "landscape";
  const { font, sizePt, marginsIn } = spec?.stationery ?? {};
  // Spread over the house style, so a missing font or size must be left out, or its undefined
  // would overwrite the default. Margins are replaced all four together.
  const own = { ...(font && { font }), ...(sizePt && { sizePt }), ...(marginsIn && { marginsIn }) };
  return { ...HOUSE_STYLE, ...own, paper: { widthIn: isTurned ? height : width, heightIn: isTurned ? width : height } };
}

const HOUSE_STYLE: Omit<HousePageSetup, "paper"> = {
  font: "Times New Roman",
  sizePt: 12,
  titleSizePt: 16,
  headingSizePt: 13,
  lineMultiple: 1.15,
  marginsIn: { top: 1, right: 1, bottom: 1, left: 1 },
};
