/**
 * People may write into the copies of documents on their computer, and the copies are kept so. What goes into an exhibit
 * or to the client is the firm's record: where a copy differs from it by its hash, the record is fetched beside it.
 */
import { stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { inSlices } from "../../../shared/slices";
import { TOLVO_ORIGINALS_DIR } from "../../../shared/workspace-paths";
import type { CatalogDocument } from "../document-catalog";
import type { MatterDocuments } from "../fetch-documents";
import { hashFile } from "../file-hash";

/** The place of the firm's record for each changed copy, both in the workspace. */
export type FindOriginals = (matterId: string, isWanted: (path: string) => boolean) => Promise<Map<string, string>>;

export function createOriginals({
  documents: { catalogs, downloadTo },
  matterRoot,
}: {
  documents: Pick<MatterDocuments, "catalogs" | "downloadTo">;
  matterRoot: (matterId: string) => string;
}): FindOriginals {
  /** By path, with the version that it is of: large recordings take long to read. */
  const hashes = new Map<string, { version: string; hash: string }>();

  async function hashOf(path: string): Promise<string | undefined> {
    const found = await stat(path).catch(() => undefined);
    if (!found?.isFile()) return undefined;
    const version = `${found.size}:${found.mtimeMs}:${found.ctimeMs}`;
    const known = hashes.get(path);
    if (known?.version === version) return known.hash;
    const hash = await hashFile(path);
    hashes.set(path, { version, hash });
    return hash;
  }

  return async (matterId, isWanted) => {
    const originals = new Map<string, string>();
    const catalog = await catalogs.get(matterId);
    if (!catalog) return originals;
    const root = matterRoot(matterId);
    const wanted: { document: CatalogDocument; path: string }[] = [];
    await inSlices(catalog.documents.values(), (document) => {
      const path = catalog.index.paths.get(document.id);
      if (path !== undefined && document.contentHash && isWanted(path)) wanted.push({ document, path });
    });
    for (const { document, path } of wanted) {
      const hash = await hashOf(join(root, path));
      if (hash === undefined || hash === document.contentHash) continue;
      const original = `${TOLVO_ORIGINALS_DIR}/${document.id}/${basename(path)}`;
      if ((await hashOf(join(root, original))) !== document.contentHash) {
        await downloadTo(matterId, document, original);
      }
      originals.set(path, original);
    }
    return originals;
  };
}
