/** What the page of drafts lists, in which order, and which paper an edited copy belongs to. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { contentTypeFor, fileExtension } from "../../../shared/content-types";
import type { ColumnSort, SortDirection } from "../../kit";
import type { LiteDoc } from "../../platform/lite-docs";
import type { DocumentRecord } from "../../viewer/document-record";
import type { DraftLists } from "./use-drafts";

export type WorkProductItem = FunctionReturnType<typeof backend.workProduct.list>[number];
export type TypeGroup = "memo" | "letter" | "other";
export const TYPE_LABEL: Record<TypeGroup, string> = { memo: "Memos", letter: "Letters", other: "Other" };

/** Files with which the assistant builds a paper: no papers themselves. */
const BUILD_ARTIFACT_EXTS = ["json", "py", "yaml", "yml"];
export const isBuildFile = ({ filename }: Pick<DocumentRecord, "filename">): boolean =>
  BUILD_ARTIFACT_EXTS.includes(fileExtension(filename));

/** What was written here and not received; a deleted paper never comes into a list. */
export const isWorkProduct = (doc: Pick<LiteDoc, "source" | "provenance" | "archivedAt">): boolean =>
  !doc.archivedAt && (doc.source === "generated" || doc.provenance === "firm_work_product");

const groupOf = (kind: string): TypeGroup => (kind === "memo" || kind === "letter" ? kind : "other");

export const typeOfDraft = ({ kind }: Pick<WorkProductItem, "kind">): TypeGroup => groupOf(kind);

export function typeOfDoc({ docType, filename }: Pick<DocumentRecord, "docType" | "filename">): TypeGroup {
  if (docType) return groupOf(docType);
  const words = filename.replace(/_/g, " ");
  if (/\bmemo(?:s|randums?)?\b/i.test(words)) return "memo";
  return /\b(?:letters?|demand)\b/i.test(words) ? "letter" : "other";
}

/** Only a new version counts: reading, moving and archiving a document leave its words alone. */
export const lastChanged = (row: { createdAt: number; contentUpdatedAt?: number }): number =>
  Math.max(row.contentUpdatedAt ?? 0, row.createdAt);

export type DraftColumn = "name" | "size" | "created" | "date";
export const FIRST_DIR: Record<DraftColumn, SortDirection> = { name: "asc", size: "asc", created: "asc", date: "desc" };

const BY_NAME = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });

type Sortable = { name: string; sizeBytes?: number; createdAt: number; contentUpdatedAt?: number };

export function sortDrafts<Row>(
  rows: readonly Row[],
  { key, dir }: ColumnSort<DraftColumn>,
  facts: (row: Row) => Sortable,
) {
  const figure = (row: Sortable) =>
    key === "size" ? (row.sizeBytes ?? 0) : key === "created" ? row.createdAt : lastChanged(row);
  const compare = (a: Sortable, b: Sortable) =>
    key === "name" ? BY_NAME.compare(a.name, b.name) : figure(a) - figure(b);
  return rows
    .map((row) => ({ row, facts: facts(row) }))
    .sort((a, b) => (dir === "asc" ? 1 : -1) * compare(a.facts, b.facts))
    .map(({ row }) => row);
}

/** A browser or a mail program has numbered the copy: "Memo (2).docx". */
const COPY_SUFFIX = / \(\d+\)(?=\.[a-z0-9]{1,8}$)/i;

/** The paper of which a dropped file is an edited copy. */
export const matchDropped = <Doc extends { filename: string }>(name: string, docs: readonly Doc[]): Doc | undefined =>
  docs.find(({ filename }) => filename === name) ??
  docs.find(({ filename }) => filename === name.replace(COPY_SUFFIX, ""));

/** A new version keeps the paper's name and type, so its content must be of that type. */
export function isSameKind(name: string, { filename, fileType }: Pick<DocumentRecord, "filename" | "fileType">) {
  const [picked, own] = [fileExtension(name), fileExtension(filename) || fileType];
  if (picked === own) return true;
  const type = contentTypeFor(name);
  return type !== undefined && type !== "text/plain" && type === contentTypeFor(`x.${own}`);
}

const firstThree = (parts: readonly string[], joint: string) =>
  parts.slice(0, 3).join(joint) + (parts.length > 3 ? "…" : "");

/** How a drop of edited copies ended, in up to three sentences. */
export function dropNote(saved: number, failures: readonly string[], unmatched: readonly string[]): string {
  const documents = saved === 1 ? "1 document saved as new version" : `${saved} documents saved as new versions`;
  return [
    saved > 0 && `${documents} — Tolvo will read the changes and learn from them.`,
    failures.length > 0 && `${firstThree(failures, "; ")}.`,
    unmatched.length > 0 &&
      `No work product matches ${firstThree(
        unmatched.map((name) => `“${name}”`),
        ", ",
      )} — the filename must match the document being updated.`,
  ]
    .filter(Boolean)
    .join(" ");
}

const GROUPS: readonly TypeGroup[] = ["memo", "letter", "other"];

export function filterLists({ drafts, generated, own }: DraftLists, search: string, type: TypeFilter): DraftLists {
  const needle = search.trim().toLowerCase();
  const fits = (name: string, group: TypeGroup) =>
    name.toLowerCase().includes(needle) && (type === "all" || type === group);
  return {
    drafts: drafts.filter((draft) => fits(draft.title, typeOfDraft(draft))),
    generated: generated.filter((doc) => fits(doc.filename, typeOfDoc(doc))),
    own: own.filter((doc) => fits(doc.filename, typeOfDoc(doc))),
  };
}

export function groupsIn({ drafts, generated, own }: DraftLists): TypeGroup[] {
  const papers = [...generated, ...own].filter((doc) => !isBuildFile(doc));
  const present = new Set([...drafts.map(typeOfDraft), ...papers.map(typeOfDoc)]);
  return GROUPS.filter((group) => present.has(group));
}

export type TypeFilter = TypeGroup | "all";
