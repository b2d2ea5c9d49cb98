/**
 * Which papers count as work product: those that Tolvo or the firm wrote. Says also which are memos and which letters.
 */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { fileExtension } from "../../../shared/content-types";
import { plainLetters } from "../../../shared/text/plain-letters";
import type { LiteDoc } from "../../platform/matter/lite-docs";
import type { DocumentRecord } from "../../viewer/document-record";

/**
 * Taken from what the backend's query returns, so a change of its shape shows up here as a type
 * error.
 */
export type WorkProductItem = FunctionReturnType<typeof backend.workProduct.list>[number];
export type DraftLists = { drafts: WorkProductItem[]; generated: DocumentRecord[]; own: DocumentRecord[] };
type TypeGroup = "memo" | "letter" | "other";
export const TYPE_LABEL: Record<TypeGroup, string> = { memo: "Memos", letter: "Letters", other: "Other" };

/** Files with which the assistant builds a paper: no papers themselves. */
const BUILD_ARTIFACT_EXTS = ["json", "py", "yaml", "yml"];
export const isBuildFile = ({ filename }: Pick<DocumentRecord, "filename">): boolean =>
  BUILD_ARTIFACT_EXTS.includes(fileExtension(filename));

/** What was written here and not received; a deleted paper never comes into a list. */
export const isWorkProduct = (doc: Pick<LiteDoc, "source" | "provenance" | "archivedAt">): boolean =>
  !doc.archivedAt && (doc.source === "generated" || doc.provenance === "firm_work_product");

/**
 * Every other kind, such as "motion", counts as "other".
 */
const groupOf = (kind: string): TypeGroup => (kind === "memo" || kind === "letter" ? kind : "other");

const typeOfDraft = ({ kind }: Pick<WorkProductItem, "kind">): TypeGroup => groupOf(kind);

/**
 * A recorded type settles it, even where it leads to "other"; the filename is consulted when there
 * is none.
 */
export function typeOfDoc({ docType, filename }: Pick<DocumentRecord, "docType" | "filename">): TypeGroup {
  if (docType) return groupOf(docType);
  // An underscore is a word character to `\b`, so "Demand_on_insurer" would hide its "Demand"
  // without this.
  const words = filename.replace(/_/g, " ");
  // Memo is tried first: "Memo on demand.docx" is a memo.
  if (/\bmemo(?:s|randums?)?\b/i.test(words)) return "memo";
  return /\b(?:letters?|demand)\b/i.test(words) ? "letter" : "other";
}

const GROUPS: readonly TypeGroup[] = ["memo", "letter", "other"];

export function filterLists({ drafts, generated, own }: DraftLists, search: string, type: TypeFilter): DraftLists {
  // Search and name go through the same simplification, or they would not compare.
  const needle = plainLetters(search.trim());
  const fits = (name: string, group: TypeGroup) =>
    plainLetters(name).includes(needle) && (type === "all" || type === group);
  // Each list keeps its order, and the ones passed in stay as they are.
  return {
    drafts: drafts.filter((draft) => fits(draft.title, typeOfDraft(draft))),
    generated: generated.filter((doc) => fits(doc.filename, typeOfDoc(doc))),
    own: own.filter((doc) => fits(doc.filename, typeOfDoc(doc))),
  };
}

/**
 * The types worth offering as a filter. Build files don't count here, so a memo beside a lone
 * "notes.py" gives just "memo" and no "other".
 */
export function groupsIn({ drafts, generated, own }: DraftLists): TypeGroup[] {
  const papers = [...generated, ...own].filter((doc) => !isBuildFile(doc));
  const present = new Set([...drafts.map(typeOfDraft), ...papers.map(typeOfDoc)]);
  // Walking the fixed list gives the same order whatever the papers' own order is.
  return GROUPS.filter((group) => present.has(group));
}

export type TypeFilter = TypeGroup | "all";
