/**
 * A matter's documents as files of its workspace: which there are, at which path each belongs,
 * and how one is fetched when the assistant needs it.
 */
import { existsSync, statSync } from "node:fs";
import type { FunctionReturnType } from "convex/server";
import type { api } from "../../backend/_generated/api";
import {
  CLIENT_FILES_DIR,
  type CorpusDocRef,
  type RelatedMatterRef,
  relatedCorpusRelPaths,
  TOLVO_TEXT_DIR,
  uniqueSourceRelPaths,
} from "../../shared/workspace-paths";
import { type CatalogPaths, createPathIndex, describeMiss, type PathIndex } from "./path-index";
import { type Hydrate, type HydrateText, type LocalResult, writeFileInRoot } from "./safe-paths";

/**
 * Up to this age, a catalog answers a lookup that finds its path without another call to the
 * backend.
 */
const CATALOG_TTL_MS = 60_000;
/** A miss reads the list again unless it is younger than this. */
const MISS_RELOAD_MS = 5_000;
/**
 * The limit itself still passes, as only a larger size is refused. The message counts in units of
 * 1024², so a file of 200,000,001 bytes is reported as 191 MB.
 */
const OVERSIZE_BYTES = 200_000_000;
/**
 * This is both the size of a request and the sign of the end: readPages takes a window with fewer
 * pages as the last one.
 */
const PAGES_PER_QUERY = 400;

/** What the backend's lists tell of each document. */
export type DocumentRow = FunctionReturnType<typeof api.documents.listLite>["page"][number];

export type MatterFeeds = {
  matter: DocumentRow[];
  client: DocumentRow[];
  related: { matterId: string; name: string; rows: DocumentRow[] }[];
};

export type DocumentBackend = {
  /** Null when nobody is signed in. */
  loadFeeds(matterId: string): Promise<MatterFeeds | null>;
  extractedPages(
    documentId: string,
    startPage: number,
    limit: number,
  ): Promise<{ pageNumber: number; text?: string }[]>;
  /** Streams the document to its place; the guard runs before every step that writes. */
  download(documentId: string, path: string, guard: () => void): Promise<void>;
};

/**
 * The maps and the index belong together: the index is made from these same paths, and both maps
 * are keyed by document id. An id found in one catalog should therefore be looked up in that
 * catalog and no other.
 */
type Catalog = {
  loadedAt: number;
  paths: CatalogPaths;
  rows: Map<string, DocumentRow>;
  index: PathIndex;
};

export function createMatterDocuments({
  backend,
  roots,
  reportCaught,
  reportError,
  now = Date.now,
}: {
  backend: DocumentBackend;
  roots: {
    matterWorkspaceRoot(matterId: string): string;
    resolveInWorkspace(matterId: string, relPath: string): string;
    matterWriteGuard(matterId: string, relPath: string): () => void;
  };
  reportCaught: (area: string, reason: string, ids?: Record<string, string>) => void;
  reportError: (area: string, error: unknown, ids?: Record<string, string>) => void;
  now?: () => number;
}) {
  // The promise is kept rather than its result, so a caller that comes while a list is loading
  // waits for that load.
  const catalogs = new Map<string, Promise<Catalog | null>>();
  // Downloads under way, keyed by the resolved path on disk.
  const fetching = new Map<string, Promise<void>>();

  // Gives the kept catalog if it is at most `maxAgeMs` old, and otherwise loads and keeps a new
  // one. Null means that the backend gave no feeds. A failed load rejects for the caller that
  // started it and for those waiting on it.
  async function loadCatalog(matterId: string, maxAgeMs = CATALOG_TTL_MS): Promise<Catalog | null> {
    const cached = await catalogs.get(matterId);
    if (cached && now() - cached.loadedAt <= maxAgeMs) return cached;
    const loading = backend.loadFeeds(matterId).then((feeds) => feeds && buildCatalog(feeds, now()));
    catalogs.set(matterId, loading);
    // Another load may have taken this one's place in the meantime, so an entry is removed only
    // while it is still this very promise.
    const forget = () => {
      if (catalogs.get(matterId) === loading) catalogs.delete(matterId);
    };
    const catalog = await loading.catch((error) => {
      forget();
      throw error;
    });
    // Null isn't kept, so the first lookup after signing in asks the backend again.
    if (!catalog) forget();
    return catalog;
  }

  // Finds the document for a path and returns it with the catalog that knew it. With a catalog 30
  // seconds old, a hit is answered at once, while a miss loads the list again, because the
  // document may have been added since. With one 3 seconds old, the miss stands.
  async function lookup(matterId: string, relPath: string) {
    const catalog = await loadCatalog(matterId);
    if (!catalog) return null;
    const documentId = catalog.index.find(relPath);
    if (documentId || now() - catalog.loadedAt <= MISS_RELOAD_MS) return { catalog, documentId };
    const fresh = await loadCatalog(matterId, MISS_RELOAD_MS);
    return fresh && { catalog: fresh, documentId: fresh.index.find(relPath) };
  }

  /** Two tools that need the same document share one download. */
  function download(matterId: string, documentId: string, relPath: string): Promise<void> {
    const path = roots.resolveInWorkspace(matterId, relPath);
    const running = fetching.get(path);
    if (running) return running;
    const started = backend
      .download(documentId, path, roots.matterWriteGuard(matterId, relPath))
      .finally(() => fetching.delete(path));
    // The entry goes once the download settles, also when it fails, so that a later call can try
    // again. `finally` runs its callback later than this line, so the removal can't come before
    // the entry is set.
    fetching.set(path, started);
    return started;
  }

  // Gives a function that brings one document to its place on disk. What goes wrong comes back as
  // a result with a reason that can be shown, not as a rejection.
  const makeHydrator =
    (matterId: string, onFetched?: (documentId: string) => void): Hydrate =>
    async (relPath, { allowOversize = false } = {}): Promise<LocalResult> => {
      try {
        const found = await lookup(matterId, relPath);
        if (!found) return { ok: false, reason: "not signed in or matter not readable" };
        const { catalog, documentId } = found;
        if (!documentId) {
          const { ambiguous, reason } = describeMiss(catalog.paths, relPath);
          if (ambiguous) reportCaught("mirror-hydrate", "ambiguous document path", { matterId });
          return { ok: false, reason };
        }
        // A document of unknown size counts as empty here and is fetched.
        const size = catalog.rows.get(documentId)?.sizeBytes ?? 0;
        if (size > OVERSIZE_BYTES && !allowOversize) {
          const megabytes = Math.round(size / 1024 ** 2);
          return {
            ok: false,
            reason: `file is ${megabytes} MB — use materializeDocuments to fetch very large files deliberately`,
          };
        }
        // The file goes where the catalog puts it, even if it was asked for by another path that
        // the index accepts. Otherwise one document could lie in two places.
        const catalogPath = catalog.paths.get(documentId) ?? relPath;
        await download(matterId, documentId, catalogPath);
        onFetched?.(documentId);
        // Where the disk ignores letter case, a path spelled differently still opens the fetched
        // file. Only if it opens nothing is the caller sent to the catalog's path.
        if (catalogPath === relPath || existsSync(roots.resolveInWorkspace(matterId, relPath))) return { ok: true };
        return { ok: false, reason: `the document is at "${catalogPath}" — read that path instead` };
      } catch (error) {
        console.warn(`[hydrate] ${relPath}: ${String((error as Error).message).slice(0, 200)}`);
        reportCaught("mirror-hydrate", "fetch failed", { matterId, error: (error as Error).name });
        return { ok: false, reason: "fetch failed — check connection and retry" };
      }
    };

  // Puts the extracted text of a document beside the mirror of its files: `sources/a.pdf` gets
  // `sources/a.pdf.txt` under TOLVO_TEXT_DIR. True means that the text lies there for exactly the
  // path asked for. False covers the rest: no such document, one that isn't ready, no pages, a
  // failure or another spelling of the path.
  const makeTextHydrator =
    (matterId: string): HydrateText =>
    async (relPath) => {
      try {
        const found = await lookup(matterId, relPath);
        const row = found?.documentId ? found.catalog.rows.get(found.documentId) : undefined;
        const catalogPath = row && found?.catalog.paths.get(row._id);
        if (!row || !catalogPath || row.status !== "ready") return false;
        const mirrorPath = `${TOLVO_TEXT_DIR}/${catalogPath}.txt`;
        if (!isCurrent(roots.resolveInWorkspace(matterId, mirrorPath), row.updatedAt ?? row.createdAt)) {
          const text = await readPages((start) => backend.extractedPages(row._id, start, PAGES_PER_QUERY));
          if (text === undefined) return false;
          await writeFileInRoot(roots.matterWorkspaceRoot(matterId), mirrorPath, text);
        }
        // The text lies under the document's own path only.
        return relPath === catalogPath;
      } catch (error) {
        reportError("mirror-text-hydrate", error, { matterId });
        return false;
      }
    };

  return {
    makeHydrator,
    makeTextHydrator,
    // A load already under way isn't stopped, and its callers still get what it brings. Later
    // lookups start a new one.
    invalidateCorpusCatalog: (matterId: string) => catalogs.delete(matterId),
  };
}

/**
 * Archived documents are left out everywhere, generated ones only from the matter's own list.
 */
function buildCatalog({ matter, client, related }: MatterFeeds, loadedAt: number): Catalog {
  const isKept = (row: DocumentRow) => !row.archivedAt;
  const own = matter.filter((row) => isKept(row) && row.source !== "generated");
  const library = client.filter(isKept);
  const others = related.map(({ matterId, name, rows }) => ({ id: matterId, name, rows: rows.filter(isKept) }));
  const paths = new Map([
    ...uniqueSourceRelPaths(own.map(toDocRef)),
    ...uniqueSourceRelPaths(library.map(toDocRef), { baseDir: CLIENT_FILES_DIR }),
    ...relatedCorpusRelPaths(
      others.map(({ id, name, rows }): RelatedMatterRef => ({ id, name, docs: rows.map(toDocRef) })),
    ),
  ]);
  // The order is the same as for the paths above. If a document is in more than one list, the last
  // one wins in both maps, so its row and its path come from the same list.
  const rows = new Map([...own, ...library, ...others.flatMap((other) => other.rows)].map((row) => [row._id, row]));
  return { loadedAt, paths, rows, index: createPathIndex(paths) };
}

const toDocRef = ({ _id, filename, relativePath, createdAt, source }: DocumentRow): CorpusDocRef => ({
  id: _id,
  filename,
  createdAt,
  ...(relativePath && { relativePath }),
  ...(source === "generated" && { generated: true }),
});

/** The pages with their markers, by which quotations name the page; nothing when there is no text. */
async function readPages(
  read: (startPage: number) => Promise<{ pageNumber: number; text?: string }[]>,
): Promise<string | undefined> {
  const pages: string[] = [];
  for (let start = 1; ; ) {
    const window = await read(start);
    for (const { pageNumber, text } of window) pages.push(`[p.${pageNumber}]\n${text ?? ""}`);
    // The next window starts after the last page received. With 450 pages, the first window ends
    // at 400 and the second, from 401, brings 50 and ends the loop. With exactly 400, a second,
    // empty window ends it.
    const last = window.at(-1);
    if (!last || window.length < PAGES_PER_QUERY) break;
    start = last.pageNumber + 1;
  }
  return pages.length > 0 ? pages.join("\n\n") : undefined;
}

/**
 * A missing file counts as changed at time 0 and so as out of date. Equal times count as current.
 */
function isCurrent(path: string, changedAt: number): boolean {
  return (statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0) >= changedAt;
}
