/** Brings a matter's whole folder in step with its documents: everything fetched, nothing left over. */
import { existsSync, renameSync, rmSync, statSync } from "node:fs";
import { rm } from "node:fs/promises";
import { extname, join } from "node:path";
import { foldSegment } from "../../../shared/disk-file-names";
import { copyTime, textMirrorPath } from "../../../shared/documents/text-mirror";
import { createLimiter } from "../../../shared/limiter";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { inSlices } from "../../../shared/slices";
import { CORPUS_ROOTS, RELATED_MATTERS_DIR, TOLVO_TEXT_DIR } from "../../../shared/workspace-paths";
import type { Catalog, CatalogDocument } from "../document-catalog";
import { fileTime, firstTextTime, type MatterDocuments, type OnFetched } from "../fetch-documents";
import { copiedAt, walkFiles } from "../files-on-disk";
import { resolveInRoot } from "../safe-paths";
import { type FindFetch, isFetchedCopy } from "./fetched-copy";

const DOWNLOADS_AT_ONCE = 3;
/** While three documents come, the addresses of the next three are asked for. */
const DOCUMENTS_AT_ONCE = 2 * DOWNLOADS_AT_ONCE;
const LONGEST_WRITE_MS = 60 * 60_000;
/** A fetch is noted so long after the last byte at most. */
const LONGEST_NOTE_MS = 60_000;

export type HydrationResult = { total: number; fetched: number; failed: string[] };

export function createMirrorUpkeep({
  documents,
  matterRoot,
  readFetches,
  onFetched,
  reportCaught,
}: {
  documents: Pick<MatterDocuments, "catalogs" | "downloadTo">;
  matterRoot: (matterId: string) => string;
  readFetches: () => Promise<FindFetch>;
  onFetched: OnFetched;
  reportCaught: ReportCaught;
}) {
  /** Whether each copy is of its document's present file, or somebody's own work since. */
  async function presentFiles(matterId: string): Promise<IsPresent> {
    const findFetch = await readFetches();
    return (copy, { document, path }) => {
      const written = copiedAt(copy);
      const present = fileTime(document);
      if (written === undefined || written < present) return false;
      if (written === present) return true;
      // What a lawyer wrote into a copy stays until the firm has a newer file.
      const fetch = findFetch(matterId, path);
      if (!fetch) return false;
      return fetch.dated === undefined ? written > fetch.at - LONGEST_NOTE_MS : written !== fetch.dated;
    };
  }

  /**
   * Takes the copy at a path away. What somebody wrote himself stays, and makes room where a document has its place by
   * now.
   */
  async function removeCopy(matterId: string, path: string, isClaimed: boolean): Promise<boolean> {
    if (!CORPUS_ROOTS.some((corpus) => path.startsWith(`${corpus}/`))) throw new Error(`Not a mirrored file: ${path}`);
    const fetch = (await readFetches())(matterId, path);
    const file = resolveInRoot(matterRoot(matterId), path);
    // At once from here on, so that nothing written in between goes with it.
    const found = statSync(file, { throwIfNoEntry: false });
    if (!found) return false;
    if (path.endsWith(".part") || isFetchedCopy(found.mtimeMs, fetch)) rmSync(file, { force: true });
    else if (isClaimed) renameSync(file, ownCopyName(file));
    else return false;
    return true;
  }

  return {
    removeCopy,

    async hydrateAllSources(matterId: string): Promise<HydrationResult> {
      const catalog = await documents.catalogs.get(matterId, { maxAgeMs: 0 });
      if (!catalog) return { total: 0, fetched: 0, failed: ["(not signed in)"] };
      const root = matterRoot(matterId);
      const isPresentFile = await presentFiles(matterId);
      const missing: PlacedDocument[] = [];
      let total = 0;
      await inSlices(placedDocuments(catalog), (placed) => {
        if (catalog.related.pathByDoc.has(placed.document.id)) return;
        total++;
        if (!isPresentFile(join(root, placed.path), placed)) missing.push(placed);
      });
      const failed: string[] = [];
      const queue = missing.values();
      const inTurn = createLimiter(DOWNLOADS_AT_ONCE);
      const work = async () => {
        for (const { document, path } of queue) {
          try {
            await removeCopy(matterId, path, true);
            await documents.downloadTo(matterId, document, path, inTurn);
            onFetched(matterId, path, document.sizeBytes ?? 0, fileTime(document));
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

    /** Removes copies and texts that belong to no document any more, or to an earlier version of it. */
    async pruneStaleMirrors(
      matterId: string,
      corpora: readonly (typeof CORPUS_ROOTS)[number][] = CORPUS_ROOTS,
    ): Promise<{ removed: number }> {
      const catalog = await documents.catalogs.get(matterId, { maxAgeMs: 0 });
      if (!catalog) return { removed: 0 };
      const root = matterRoot(matterId);
      const known = new Map<string, PlacedDocument>();
      await inSlices(placedDocuments(catalog), (placed) => known.set(foldSegment(placed.path), placed));
      const report = (reason: string) => reportCaught("corpus-prune", reason, { matterId });
      let removed = 0;
      const removeStale = async (
        folder: string,
        pathOf: (file: string) => string,
        isPresent: IsPresent,
        keepsUnknown: boolean,
      ) => {
        for await (const name of walkFiles(join(root, folder), report)) {
          const file = `${folder}/${name}`;
          const copy = join(root, file);
          const placed = known.get(foldSegment(pathOf(file)));
          if (placed ? isPresent(copy, placed) : keepsUnknown || isBeingWritten(copy)) continue;
          try {
            if (folder.startsWith(TOLVO_TEXT_DIR)) await rm(copy, { force: true });
            else if (!(await removeCopy(matterId, file, placed !== undefined))) continue;
            // Of a document that is still there the text may be of the newer version already, and is looked at by itself.
            else if (!placed) await rm(join(root, textMirrorPath(file)), { force: true });
            removed++;
          } catch (error) {
            // One that is open in another program keeps none of the others.
            report(errorCode(error));
          }
        }
      };
      for (const corpus of corpora) {
        const keepsUnknown = catalog.importing.has(corpus);
        await removeStale(corpus, (path) => path, await presentFiles(matterId), keepsUnknown);
        await removeStale(`${TOLVO_TEXT_DIR}/${corpus}`, sourceOfText, isPresentText, keepsUnknown);
      }
      return { removed };
    },
  };
}

function ownCopyName(file: string): string {
  const extension = extname(file);
  const stem = file.slice(0, file.length - extension.length);
  for (let number = 1; ; number++) {
    const name = `${stem} (own copy${number > 1 ? ` ${number}` : ""})${extension}`;
    if (!existsSync(name)) return name;
  }
}

type PlacedDocument = { document: CatalogDocument; path: string };

function* placedDocuments({ documents, index }: Catalog): Generator<PlacedDocument> {
  for (const document of documents.values()) {
    const path = index.paths.get(document.id);
    if (path !== undefined) yield { document, path };
  }
}

type IsPresent = (copy: string, placed: PlacedDocument) => boolean;

/** A text whose document has only been filed anew is still right, unless another matter's had its place before. */
const isPresentText: IsPresent = (copy, { document, path }) => {
  const written = copiedAt(copy) ?? -1;
  if (path.startsWith(`${RELATED_MATTERS_DIR}/`)) return written === copyTime(document.changedAt);
  return written >= firstTextTime(document);
};

/** A whole file first lies under a name of its own; an old one is what a crash has left. */
const isBeingWritten = (path: string): boolean =>
  path.endsWith(".part") && (statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0) > Date.now() - LONGEST_WRITE_MS;

const sourceOfText = (path: string) => path.slice(TOLVO_TEXT_DIR.length + 1).replace(/\.txt$/, "");
