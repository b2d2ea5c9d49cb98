/** Which documents a matter has, and at which path of its workspace each belongs. */
import type { FunctionReturnType } from "convex/server";
import type { api } from "../../backend/_generated/api";
import {
  CLIENT_FILES_DIR,
  type CorpusDocRef,
  type RelatedMatterRef,
  relatedCorpusRelPaths,
  relatedMatterFolders,
  uniqueSourceRelPaths,
} from "../../shared/workspace-paths";
import { type CatalogPaths, createPathIndex, type PathIndex } from "./path-index";

/** What the backend's lists tell of each document. */
export type DocumentRow = FunctionReturnType<typeof api.documents.listLite>["page"][number];

export type MatterFeeds = {
  matter: DocumentRow[];
  client: DocumentRow[];
  related: { matterId: string; name: string; rows: DocumentRow[] }[];
};

export type Catalog = {
  paths: CatalogPaths;
  rows: ReadonlyMap<string, DocumentRow>;
  index: PathIndex;
  /** The documents of other matters, by id, and the folder of each such matter. */
  related: { folderByMatter: Map<string, string>; pathByDoc: Map<string, string> };
  /** Documents are being taken in: a file that belongs to none may belong to the next one. */
  isImporting: boolean;
};

const BUSY = new Set<DocumentRow["status"]>(["pending", "processing", "processing_ocr"]);

export function buildCatalog({ matter, client, related }: MatterFeeds): Catalog {
  const isKept = (row: DocumentRow) => !row.archivedAt;
  const own = matter.filter((row) => isKept(row) && row.source !== "generated");
  const library = client.filter(isKept);
  const others = related.map(({ matterId, name, rows }) => ({ id: matterId, name, rows: rows.filter(isKept) }));
  const pathByDoc = relatedCorpusRelPaths(
    others.map(({ id, name, rows }): RelatedMatterRef => ({ id, name, docs: rows.map(toDocRef) })),
  );
  const paths = new Map([
    ...uniqueSourceRelPaths(own.map(toDocRef)),
    ...uniqueSourceRelPaths(library.map(toDocRef), { baseDir: CLIENT_FILES_DIR }),
    ...pathByDoc,
  ]);
  return {
    paths,
    rows: new Map([...own, ...library, ...others.flatMap((other) => other.rows)].map((row) => [row._id, row])),
    index: createPathIndex(paths),
    related: { folderByMatter: relatedMatterFolders(others), pathByDoc },
    isImporting: [...own, ...library].some((row) => BUSY.has(row.status)),
  };
}

const toDocRef = ({ _id, filename, relativePath, createdAt, source }: DocumentRow): CorpusDocRef => ({
  id: _id,
  filename,
  createdAt,
  ...(relativePath && { relativePath }),
  ...(source === "generated" && { generated: true }),
});
