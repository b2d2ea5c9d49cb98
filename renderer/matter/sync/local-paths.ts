/** Where each document of a matter belongs in its local folder, and what there belongs to none. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { sanitizePathSegment } from "../../../shared/disk-file-names";
import { inSlices } from "../../../shared/slices";
import {
  CLIENT_FILES_DIR,
  type CorpusDocRef,
  GENERATED_DIR,
  uniqueSourceRelPaths,
} from "../../../shared/workspace-paths";

export type MirrorDoc = Pick<
  FunctionReturnType<typeof backend.documents.listLite>["page"][number],
  | "_id"
  | "filename"
  | "relativePath"
  | "sourcePath"
  | "createdAt"
  | "updatedAt"
  | "contentUpdatedAt"
  | "status"
  | "source"
  | "archivedAt"
>;

export type PlacedDoc = { doc: MirrorDoc; path: string };

/** The files that the mirror keeps, by document id. */
export async function sourcePaths(
  matterDocs: readonly MirrorDoc[],
  libraryDocs: readonly MirrorDoc[],
): Promise<Map<string, string>> {
  const kept = (docs: readonly MirrorDoc[]) => docs.filter((doc) => !doc.archivedAt);
  const own = kept(matterDocs).filter((doc) => doc.source !== "generated");
  const paths = new Map<string, string>();
  for (const places of [
    uniqueSourceRelPaths(own.map(toRef)),
    uniqueSourceRelPaths(kept(libraryDocs).map(toRef), { baseDir: CLIENT_FILES_DIR }),
  ]) {
    await inSlices(places, ([id, path]) => paths.set(id, path));
  }
  return paths;
}

/** Every document whose text is to be at hand, the assistant's own papers included. */
export function docsWithText(
  matterDocs: readonly MirrorDoc[],
  libraryDocs: readonly MirrorDoc[],
  paths: ReadonlyMap<string, string>,
): PlacedDoc[] {
  return [...matterDocs, ...libraryDocs].flatMap((doc) => {
    const path = doc.source === "generated" ? generatedPath(doc) : paths.get(doc._id);
    return path && doc.status === "ready" ? [{ doc, path }] : [];
  });
}

/** Which version of which document lies at each path. */
export async function holdersOf(
  docs: readonly MirrorDoc[],
  paths: ReadonlyMap<string, string>,
): Promise<Map<string, string>> {
  const holders = new Map<string, string>();
  await inSlices(docs, ({ _id, contentUpdatedAt = "" }) => {
    const path = paths.get(_id);
    if (path !== undefined) holders.set(path, `${_id} ${contentUpdatedAt}`);
  });
  return holders;
}

export const generatedPath = ({ sourcePath, filename }: MirrorDoc) =>
  sourcePath?.startsWith(`${GENERATED_DIR}/`) ? sourcePath : `${GENERATED_DIR}/${sanitizePathSegment(filename)}`;

const toRef = ({ _id, filename, relativePath, createdAt }: MirrorDoc): CorpusDocRef => ({
  id: _id,
  filename,
  createdAt,
  ...(relativePath && { relativePath }),
});
