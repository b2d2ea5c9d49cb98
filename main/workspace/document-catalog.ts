/** Which documents a matter has, and at which path of its workspace each belongs. */
import type { FunctionReturnType } from "convex/server";
import type { api } from "../../backend/_generated/api";
import { isArriving, isKeptUnread } from "../../shared/documents/being-read";
import { inSlices } from "../../shared/slices";
import {
  CLIENT_FILES_DIR,
  type CorpusDocRef,
  relatedCorpusRelPaths,
  relatedMatterFolders,
  SOURCES_DIR,
  uniqueSourceRelPaths,
} from "../../shared/workspace-paths";
import { createPathIndex, type PathIndex } from "./imprecise-paths";

/** What the backend's lists tell of each document. */
export type DocumentRow = FunctionReturnType<typeof api.documents.listLite>["page"][number];

/** As much of a row as the catalog needs: a matter may have 200,000 of them. */
export type CatalogDocument = CorpusDocRef &
  Pick<DocumentRow, "sizeBytes" | "status"> & {
    contentHash?: string;
    changedAt: number;
    /** It is there, and no search looks into it. */
    isKeptUnread?: boolean;
    /** When its file was last replaced, if it ever was. */
    revisedAt?: number;
  };

/** Without archived documents, and of the matter itself without the assistant's own papers. */
export type MatterFeeds = {
  matter: CatalogDocument[];
  client: CatalogDocument[];
  related: { id: string; name: string; docs: CatalogDocument[] }[];
};

export type Catalog = {
  documents: ReadonlyMap<string, CatalogDocument>;
  index: PathIndex;
  /** The documents of other matters, by id, and the folder of each such matter. */
  related: { folderByMatter: ReadonlyMap<string, string>; pathByDoc: ReadonlyMap<string, string> };
  /** The folders whose documents are being taken in: a file there that belongs to none may belong to the next one. */
  importing: ReadonlySet<string>;
};

export function toCatalogDocument(row: DocumentRow): CatalogDocument {
  const { _id: id, filename, relativePath, createdAt, updatedAt: changedAt = createdAt, sizeBytes, status } = row;
  const { contentUpdatedAt: revisedAt, source, contentHash } = row;
  // One plain literal: of objects put together from parts, 200,000 take three times the memory, and long to sort.
  const generated = source === "generated";
  return {
    id,
    filename,
    relativePath,
    createdAt,
    changedAt,
    revisedAt,
    sizeBytes,
    status,
    isKeptUnread: isKeptUnread(row),
    contentHash,
    generated,
  };
}

export async function buildCatalog({ matter, client, related }: MatterFeeds): Promise<Catalog> {
  const documents = new Map<string, CatalogDocument>();
  const importing = new Set<string>();
  for (const docs of [matter, client, ...related.map((other) => other.docs)]) {
    const own = docs === matter ? SOURCES_DIR : docs === client ? CLIENT_FILES_DIR : undefined;
    await inSlices(docs, (document) => {
      documents.set(document.id, document);
      if (own && isArriving(document)) importing.add(own);
    });
  }
  const index = createPathIndex();
  await inSlices(uniqueSourceRelPaths(matter), ([id, path]) => index.add(id, path));
  await inSlices(uniqueSourceRelPaths(client, { baseDir: CLIENT_FILES_DIR }), ([id, path]) => index.add(id, path));
  const pathByDoc = new Map<string, string>();
  await inSlices(relatedCorpusRelPaths(related), ([id, path]) => {
    index.add(id, path);
    pathByDoc.set(id, path);
  });
  return { documents, index, related: { folderByMatter: relatedMatterFolders(related), pathByDoc }, importing };
}
