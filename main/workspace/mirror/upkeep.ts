/** Brings a matter's whole folder in step with its documents: everything fetched, nothing left over. */
import { existsSync, statSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { ReportCaught } from "../../../shared/reports";
import { CORPUS_ROOTS, isAccountedFor, RELATED_MATTERS_DIR, TOLVO_TEXT_DIR } from "../../../shared/workspace-paths";
import { type MatterDocuments, ownPaths } from "../documents";
import { listFilesRel } from "../safe-paths";

const DOWNLOADS_AT_ONCE = 3;
const LONGEST_WRITE_MS = 60 * 60_000;

export type HydrationResult = { total: number; fetched: number; failed: string[] };

export function createMirrorUpkeep({
  documents,
  matterRoot,
  onFetched,
  reportCaught,
}: {
  documents: Pick<MatterDocuments, "catalogs" | "downloadTo">;
  matterRoot: (matterId: string) => string;
  onFetched: (matterId: string, path: string) => void;
  reportCaught: ReportCaught;
}) {
  return {
    async hydrateAllSources(matterId: string): Promise<HydrationResult> {
      const catalog = await documents.catalogs.get(matterId, { maxAgeMs: 0 });
      if (!catalog) return { total: 0, fetched: 0, failed: ["(not signed in)"] };
      const wanted = ownPaths(catalog);
      const missing = wanted.filter(([, path]) => !existsSync(join(matterRoot(matterId), path)));
      const failed: string[] = [];
      const queue = missing.values();
      const work = async () => {
        for (const [documentId, path] of queue) {
          try {
            await documents.downloadTo(matterId, documentId, path);
            onFetched(matterId, path);
          } catch {
            failed.push(path);
          }
        }
      };
      await Promise.all(Array.from({ length: DOWNLOADS_AT_ONCE }, work));
      if (failed.length > 0) {
        const counts = { failedCount: String(failed.length), missingCount: String(missing.length) };
        reportCaught("mirror-export-hydrate", "full-corpus hydration incomplete", { matterId, ...counts });
      }
      return { total: wanted.length, fetched: missing.length - failed.length, failed };
    },

    /** Removes copies and texts that no document accounts for any more. */
    async pruneStaleMirrors(matterId: string): Promise<{ removed: number }> {
      const catalog = await documents.catalogs.get(matterId, { maxAgeMs: 0 });
      if (!catalog) return { removed: 0 };
      const root = matterRoot(matterId);
      const known = new Set(catalog.paths.values());
      const report = (reason: string) => reportCaught("corpus-prune", reason, { matterId });
      const listStale = (folder: string, pathOf: (file: string) => string) =>
        listFilesRel(join(root, folder), report)
          .map((name) => `${folder}/${name}`)
          .filter((file) => !isAccountedFor(known, pathOf(file)) && !isBeingWritten(join(root, file)));
      let removed = 0;
      for (const corpus of catalog.isImporting ? [RELATED_MATTERS_DIR] : CORPUS_ROOTS) {
        for (const file of listStale(corpus, (path) => path)) {
          await rm(join(root, file), { force: true });
          await rm(join(root, textPath(file)), { force: true });
          removed++;
        }
        for (const file of listStale(`${TOLVO_TEXT_DIR}/${corpus}`, sourceOfText)) {
          await rm(join(root, file), { force: true });
          removed++;
        }
      }
      return { removed };
    },
  };
}

/** A whole file first lies under a name of its own; an old one is what a crash has left. */
function isBeingWritten(path: string): boolean {
  if (!path.endsWith(".part")) return false;
  return (statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0) > Date.now() - LONGEST_WRITE_MS;
}

const textPath = (path: string) => `${TOLVO_TEXT_DIR}/${path}.txt`;
const sourceOfText = (path: string) => path.slice(TOLVO_TEXT_DIR.length + 1).replace(/\.txt$/, "");
