/**
 * Which documents belong to the case file: what the firm received, not what Tolvo or the firm wrote. Archived ones
 * stand at the end.
 */
import type { Doc, Id } from "../../../backend/_generated/dataModel";
import { isBeingRead } from "../../../shared/documents/being-read";
import { plainLetters } from "../../../shared/text/plain-letters";
import { searchRows } from "../../kit/lists/search";
import type { LiteDoc } from "../../platform/matter/lite-docs";
import { buildFolderTree, type FolderNode } from "../folders/folder-tree";
import { folderOf } from "./document-rules";

type DocumentId = Id<"documents">;
export type Designation = "all" | "unreviewed" | NonNullable<Doc<"documents">["evidenceStatus"]>;

export type CaseFileFilter = {
  designation: Designation;
  /** The members of the chosen set. */
  members?: ReadonlySet<DocumentId>;
};

/** What the firm received for the matter: neither the assistant's papers nor the firm's own. */
const isReceived = ({ source, provenance }: Pick<LiteDoc, "source" | "provenance">): boolean =>
  source !== "generated" && provenance !== "firm_work_product";

/** What the page and its tab count. */
export const isInCaseFile = (row: Pick<LiteDoc, "source" | "provenance" | "archivedAt">): boolean =>
  isReceived(row) && !row.archivedAt;

const passes = (row: LiteDoc, { designation, members }: CaseFileFilter): boolean =>
  (members?.has(row._id) ?? true) && (designation === "all" || (row.evidenceStatus ?? "unreviewed") === designation);

export type CaseFile = {
  /** Newest first. */
  listed: LiteDoc[];
  /** The last to be archived first. */
  archived: LiteDoc[];
  /** Those that are still being read. */
  ingesting: LiteDoc[];
  tree: FolderNode<LiteDoc>;
};

/** `rows` come in the order in which they were added. */
export function openCaseFile(rows: readonly LiteDoc[], filter: CaseFileFilter): CaseFile {
  const listed = rows.filter((row) => isInCaseFile(row) && passes(row, filter)).reverse();
  // A draft of the firm that was archived shows nowhere else, and could not be restored.
  const archived = rows.filter(({ archivedAt, source }) => archivedAt && source !== "generated");
  return {
    listed,
    archived: archived.reverse().sort((a, b) => (b.archivedAt ?? 0) - (a.archivedAt ?? 0)),
    ingesting: listed.filter(isBeingRead),
    tree: buildFolderTree(listed),
  };
}

/** Typing a letter looks through every document, so their words are put together only once. */
const searchTexts = new WeakMap<LiteDoc, string>();

function searchTextOf(row: LiteDoc): string {
  const known = searchTexts.get(row);
  if (known !== undefined) return known;
  const text = plainLetters([row.filename, row.title, row.relativePath].join("\n"));
  searchTexts.set(row, text);
  return text;
}

/** The rows in which every word occurs, in whatever is known of them. */
export function searchIn(rows: readonly LiteDoc[], typed: string): LiteDoc[] {
  const query = plainLetters(typed);
  const terms = query.split(/\s+/).filter(Boolean);
  return searchRows(rows, query, (row) => terms.every((term) => searchTextOf(row).includes(term)));
}

export type CaseFileRow =
  | { kind: "folder"; rowKey: string; depth: number; folder: FolderNode<LiteDoc>; isOpen: boolean }
  | { kind: "file"; rowKey: string; depth: number; doc: LiteDoc; pathLabel?: string }
  | { kind: "archive"; rowKey: "archive"; count: number; isOpen: boolean };

const byFilename = new Intl.Collator(undefined, { numeric: true }).compare;
/** More than these take longer to sort than anybody looks through them; they stay as they came. */
const MAX_SORTED = 10_000;
const sorted = new WeakMap<readonly LiteDoc[], readonly LiteDoc[]>();

/** Only what is open is put in order: a large matter has folders that nobody looks into. */
function inOrder(docs: readonly LiteDoc[]): readonly LiteDoc[] {
  if (docs.length > MAX_SORTED) return docs;
  const known = sorted.get(docs) ?? docs.toSorted((a, b) => byFilename(a.filename, b.filename));
  sorted.set(docs, known);
  return known;
}

/** The other side sends an agreement back under the name it had: of two such rows only the time says which is which. */
export function hasTwin(rows: readonly CaseFileRow[], index: number): boolean {
  const nameAt = (place: number) => {
    const row = rows[place];
    return row?.kind === "file" ? `${folderOf(row.doc)}/${row.doc.title ?? row.doc.filename}` : undefined;
  };
  const name = nameAt(index);
  return name !== undefined && (name === nameAt(index - 1) || name === nameAt(index + 1));
}

/** The rows of the list: the tree as far as it is open, or what a search found, and the archive at the end. */
export function layOutRows(view: {
  tree: FolderNode<LiteDoc>;
  archived: readonly LiteDoc[];
  /** What a search found, in place of the tree. */
  found?: readonly LiteDoc[];
  openFolders: ReadonlySet<string>;
  isArchiveOpen: boolean;
}): CaseFileRow[] {
  const rows: CaseFileRow[] = [];
  const addFile = (doc: LiteDoc, depth: number, pathLabel?: string) =>
    rows.push({ kind: "file", rowKey: doc._id, depth, doc, pathLabel });
  const walk = (node: FolderNode<LiteDoc>, depth: number) => {
    for (const folder of node.subfolders) {
      const isOpen = view.openFolders.has(folder.path);
      rows.push({ kind: "folder", rowKey: `folder ${folder.path}`, depth, folder, isOpen });
      if (isOpen) walk(folder, depth + 1);
    }
    for (const doc of inOrder(node.docs)) addFile(doc, depth);
  };
  if (view.found) for (const doc of inOrder(view.found)) addFile(doc, 0, folderOf(doc));
  else walk(view.tree, 0);
  if (view.archived.length > 0) {
    rows.push({ kind: "archive", rowKey: "archive", count: view.archived.length, isOpen: view.isArchiveOpen });
    if (view.isArchiveOpen) for (const doc of inOrder(view.archived)) addFile(doc, 0, folderOf(doc));
  }
  return rows;
}
