/** Brings a matter's whole folder in step with its documents: everything fetched, nothing left over. */
import { statSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { createLimiter } from "../../../shared/limit";
import type { ReportCaught } from "../../../shared/reports";
import { inSlices } from "../../../shared/slices";
import { textMirrorPath } from "../../../shared/text-mirror";
import {
  CLIENT_FILES_DIR,
  CORPUS_ROOTS,
  isAccountedFor,
  RELATED_MATTERS_DIR,
  SOURCES_DIR,
  TOLVO_TEXT_DIR,
} from "../../../shared/workspace-paths";
import type { MatterDocuments, OnFetched } from "../documents";
import { walkFiles } from "../safe-paths";

const DOWNLOADS_AT_ONCE = 3;
/** While three documents come, the addresses of the next three are asked for. */
const DOCUMENTS_AT_ONCE = 2 * DOWNLOADS_AT_ONCE;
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
  onFetched: OnFetched;
  reportCaught: ReportCaught;
}) {
  return {
    async hydrateAllSources(matterId: string): Promise<HydrationResult> {
      const catalog = await documents.catalogs.get(matterId, { maxAgeMs: 0 });
      if (!catalog) return { total: 0, fetched: 0, failed: ["(not signed in)"] };
      const { documents: known, index, related } = catalog;
      const report = (reason: string) => reportCaught("mirror-export-hydrate", reason, { matterId });
      const present = new Set<string>();
      for (const corpus of [SOURCES_DIR, CLIENT_FILES_DIR]) {
        for await (const path of walkFiles(join(matterRoot(matterId), corpus), report))
          present.add(`${corpus}/${path}`);
      }
      const missing: [documentId: string, path: string][] = [];
      let total = 0;
      await inSlices(index.paths, ([documentId, path]) => {
        if (related.pathByDoc.has(documentId)) return;
        total++;
        if (!present.has(path)) missing.push([documentId, path]);
      });
      const failed: string[] = [];
      const queue = missing.values();
      const inTurn = createLimiter(DOWNLOADS_AT_ONCE);
      const work = async () => {
        for (const [documentId, path] of queue) {
          try {
            await documents.downloadTo(matterId, documentId, path, inTurn);
            onFetched(matterId, path, known.get(documentId)?.sizeBytes ?? 0);
          } catch {
            failed.push(path);
          }
        }
      };
      await Promise.all(Array.from({ length: DOCUMENTS_AT_ONCE }, work));
      if (failed.length > 0) {
        const counts = { failedCount: String(failed.length), missingCount: String(missing.length) };
        reportCaught("mirror-export-hydrate", "full-corpus hydration incomplete", { matterId, ...counts });
      }
      return { total, fetched: missing.length - failed.length, failed };
    },

    /** Removes copies and texts that no document accounts for any more. */
    async pruneStaleMirrors(matterId: string): Promise<{ removed: number }> {
      const catalog = await documents.catalogs.get(matterId, { maxAgeMs: 0 });
      if (!catalog) return { removed: 0 };
      const root = matterRoot(matterId);
      const known = new Set<string>();
      await inSlices(catalog.index.paths.values(), (path) => known.add(path));
      const report = (reason: string) => reportCaught("corpus-prune", reason, { matterId });
      let removed = 0;
      const removeStale = async (folder: string, pathOf: (file: string) => string) => {
        for await (const name of walkFiles(join(root, folder), report)) {
          const file = `${folder}/${name}`;
          if (isAccountedFor(known, pathOf(file)) || isBeingWritten(join(root, file))) continue;
          // With its text; a text has none.
          for (const gone of [file, textMirrorPath(file)]) await rm(join(root, gone), { force: true });
          removed++;
        }
      };
      for (const corpus of catalog.isImporting ? [RELATED_MATTERS_DIR] : CORPUS_ROOTS) {
        await removeStale(corpus, (path) => path);
        await removeStale(`${TOLVO_TEXT_DIR}/${corpus}`, sourceOfText);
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

const sourceOfText = (path: string) => path.slice(TOLVO_TEXT_DIR.length + 1).replace(/\.txt$/, "");
