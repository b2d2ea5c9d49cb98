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
import type { Catalog, CatalogDocument } from "../catalog";
import type { MatterDocuments, OnFetched } from "../documents";
import { walkFiles } from "../safe-paths";

const DOWNLOADS_AT_ONCE = 3;
/** While three documents come, the addresses of the next three are asked for. */
const DOCUMENTS_AT_ONCE = 2 * DOWNLOADS_AT_ONCE;
/**
 * A partial file untouched for longer than this hour no longer counts as being written, and
 * pruning may take it.
 */
const LONGEST_WRITE_MS = 60 * 60_000;

/**
 * `total` leaves out documents of related matters, and `fetched` leaves out copies that were
 * already in place. With ten documents, four of them missing and one download failing, it is total
 * 10, fetched 3 and one path in `failed`.
 */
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
    // Lists the files on disk first, compares them with the catalog, then downloads what is absent
    // or outdated. One failed document doesn't stop the rest; its path comes back in `failed`.
    async hydrateAllSources(matterId: string): Promise<HydrationResult> {
      const catalog = await documents.catalogs.get(matterId, { maxAgeMs: 0 });
      // The entry in `failed` keeps a caller from taking zero of zero documents for a complete
      // folder.
      if (!catalog) return { total: 0, fetched: 0, failed: ["(not signed in)"] };
      const { related } = catalog;
      const report = (reason: string) => reportCaught("mirror-export-hydrate", reason, { matterId });
      const present = new Set<string>();
      // The folder of related matters isn't walked, because their documents are skipped below.
      for (const corpus of [SOURCES_DIR, CLIENT_FILES_DIR]) {
        for await (const path of walkFiles(join(matterRoot(matterId), corpus), report))
          present.add(`${corpus}/${path}`);
      }
      const missing: PlacedDocument[] = [];
      let total = 0;
      await inSlices(placedDocuments(catalog), (placed) => {
        const { document, path } = placed;
        if (related.pathByDoc.has(document.id)) return;
        total++;
        if (!present.has(path) || isOutdated(join(matterRoot(matterId), path), document)) missing.push(placed);
      });
      const failed: string[] = [];
      // All workers draw from this one iterator, so no document is handed out twice. An array of
      // missing documents would make each worker fetch everything.
      const queue = missing.values();
      // Six workers run, but the limiter they pass to `downloadTo` has three places. It must be
      // created once per run and shared, or each worker would have a limit of its own.
      const inTurn = createLimiter(DOWNLOADS_AT_ONCE);
      const work = async () => {
        for (const { document, path } of queue) {
          try {
            await documents.downloadTo(matterId, document, path, inTurn);
            onFetched(matterId, path, document.sizeBytes ?? 0);
          } catch {
            failed.push(path);
          }
        }
      };
      await Promise.all(Array.from({ length: DOCUMENTS_AT_ONCE }, work));
      if (failed.length > 0) {
        // Only counts go into the report; the paths go to the caller alone.
        const counts = { failedCount: String(failed.length), missingCount: String(missing.length) };
        reportCaught("mirror-export-hydrate", "full-corpus hydration incomplete", { matterId, ...counts });
      }
      return { total, fetched: missing.length - failed.length, failed };
    },

    /** Removes copies and texts that no document accounts for any more, or that are of an earlier version. */
    async pruneStaleMirrors(matterId: string): Promise<{ removed: number }> {
      const catalog = await documents.catalogs.get(matterId, { maxAgeMs: 0 });
      if (!catalog) return { removed: 0 };
      const root = matterRoot(matterId);
      const known = new Map<string, CatalogDocument>();
      // Related matters' documents are included here, unlike in `hydrateAllSources`, since their
      // folder is pruned too.
      await inSlices(placedDocuments(catalog), ({ document, path }) => known.set(path, document));
      const report = (reason: string) => reportCaught("corpus-prune", reason, { matterId });
      let removed = 0;
      // Goes through one folder. `pathOf` turns a file found there into the document path it
      // belongs to, so copies and texts go by the same rules.
      const removeStale = async (folder: string, isComplete: boolean, pathOf: (file: string) => string) => {
        for await (const name of walkFiles(join(root, folder), report)) {
          const file = `${folder}/${name}`;
          const document = known.get(pathOf(file));
          if (document) {
            // A document that is still known loses just this one file. Its text is judged by its
            // own time when the text folder is walked.
            if (!isOutdated(join(root, file), document)) continue;
            await rm(join(root, file), { force: true });
          } else {
            // A file without a document stays while the list may be incomplete, while
            // `isAccountedFor` vouches for it, or while it is a fresh partial download.
            if (!isComplete || isAccountedFor(known, pathOf(file)) || isBeingWritten(join(root, file))) continue;
            // With its text; a text has none.
            for (const gone of [file, textMirrorPath(file)]) await rm(join(root, gone), { force: true });
          }
          // A copy removed together with its text counts once.
          removed++;
        }
      };
      for (const corpus of CORPUS_ROOTS) {
        // During an import a document absent from the catalog may simply not have arrived yet, so
        // its absence proves nothing. The folder of related matters is exempt from this and is
        // pruned regardless.
        const isComplete = !catalog.isImporting || corpus === RELATED_MATTERS_DIR;
        // Copies go before texts: a text deleted with its copy is gone by the time the text folder
        // is walked.
        await removeStale(corpus, isComplete, (path) => path);
        await removeStale(`${TOLVO_TEXT_DIR}/${corpus}`, isComplete, sourceOfText);
      }
      return { removed };
    },
  };
}

type PlacedDocument = { document: CatalogDocument; path: string };

/**
 * Skips documents to which the index gives no place, so they count neither as missing nor as
 * known.
 */
function* placedDocuments({ documents, index }: Catalog): Generator<PlacedDocument> {
  for (const document of documents.values()) {
    const path = index.paths.get(document.id);
    if (path !== undefined) yield { document, path };
  }
}

/** Whether the copy is of an earlier version, or of a document that had this name before. */
function isOutdated(copy: string, { revisedAt, createdAt }: CatalogDocument): boolean {
  // A file that doesn't exist is not outdated; callers check presence separately. Equal times
  // count as current: for a revision at 2000, a copy of 1999 is outdated and one of 2000 is not.
  const found = statSync(copy, { throwIfNoEntry: false });
  return found !== undefined && found.mtimeMs < (revisedAt ?? createdAt);
}

/** A whole file first lies under a name of its own; an old one is what a crash has left. */
function isBeingWritten(path: string): boolean {
  if (!path.endsWith(".part")) return false;
  // A file that has vanished meanwhile gets time 0 and so counts as not being written.
  return (statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0) > Date.now() - LONGEST_WRITE_MS;
}

/**
 * Cuts off the text folder with its slash and the last `.txt`, so the text of `a/b.pdf`, stored as
 * `a/b.pdf.txt` below that folder, leads back to `a/b.pdf`.
 */
const sourceOfText = (path: string) => path.slice(TOLVO_TEXT_DIR.length + 1).replace(/\.txt$/, "");
