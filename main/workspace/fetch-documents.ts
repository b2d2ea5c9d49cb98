/** Fetches a matter's documents into its workspace when the assistant needs them: the files, their texts, their pictures. */
import { existsSync } from "node:fs";
import { relative, sep } from "node:path";
import { copyTime, type ExtractedPage, readMirrorText, textMirrorPath } from "../../shared/documents/text-mirror";
import { inTime } from "../../shared/in-time";
import type { ReportCaught, ReportError } from "../../shared/reports";
import { isCorpusRelPath } from "../../shared/workspace-paths";
import { buildCatalog, type Catalog, type CatalogDocument, type MatterFeeds } from "./document-catalog";
import type { Hydrate, HydrateText, LocalResult } from "./fetch-when-absent";
import { copiedAt } from "./files-on-disk";
import { writeFileInRoot } from "./safe-paths";
import { createKeyedCache } from "./stores/keyed-cache";

const CATALOG_TTL_MS = 60_000;
/** A miss reads the list again unless it is younger than this. */
const MISS_RELOAD_MS = 5_000;
const OVERSIZE_BYTES = 200_000_000;
/** After that the reader turns to the document itself. */
const LONGEST_TEXT_WAIT_MS = 20_000;
const NOT_READABLE = "not signed in or matter not readable";

/** Every call answers null when nobody is signed in. */
export type DocumentBackend = {
  loadFeeds(matterId: string): Promise<MatterFeeds | null>;
  extractedPages(documentId: string, startPage: number): Promise<ExtractedPage[] | null>;
  downloadUrl(documentId: string): Promise<string | null>;
  /** The picture that stands for a photo no program here can show; no address while it is being made. */
  renditionUrl(documentId: string): Promise<{ downloadUrl?: string } | null>;
  /** The text of a draft that has edits nobody has saved yet; absent where drafts can't be edited by several. */
  unsavedText?(matterId: string, path: string): Promise<string | null>;
};

/** `dated` is the time that the copy bears. */
export type OnFetched = (matterId: string, path: string, bytes: number, dated: number) => void;
export type DocumentIds = { get(path: string): string | undefined };
export type MatterDocuments = ReturnType<typeof createMatterDocuments>;

export function createMatterDocuments({
  backend,
  stream,
  roots,
  onFetched,
  reportCaught,
  reportError,
  longestTextWaitMs = LONGEST_TEXT_WAIT_MS,
  now = Date.now,
}: {
  backend: DocumentBackend;
  /** Streams an address to a file, which is dated so; the guard runs before every step that writes. */
  stream: (url: string, path: string, guard: () => void, modified?: number) => Promise<unknown>;
  roots: {
    matterWorkspaceRoot(matterId: string): string;
    resolveInWorkspace(matterId: string, relPath: string): string;
    matterWriteGuard(matterId: string, relPath: string): () => void;
  };
  /** Hears of each document that the assistant has had fetched. */
  onFetched: OnFetched;
  reportCaught: ReportCaught;
  reportError: ReportError;
  longestTextWaitMs?: number;
  now?: () => number;
}) {
  const catalogs = createKeyedCache<Catalog>(
    async (matterId) => {
      const feeds = await backend.loadFeeds(matterId);
      return feeds && buildCatalog(feeds);
    },
    { ttlMs: CATALOG_TTL_MS, now },
  );
  const fetching = new Map<string, Promise<void>>();

  async function lookup(matterId: string, path: string) {
    const catalog = await catalogs.get(matterId);
    const documentId = catalog?.index.find(path);
    if (!catalog || documentId || catalogs.ageMs(matterId) <= MISS_RELOAD_MS) return catalog && { catalog, documentId };
    const fresh = await catalogs.get(matterId, { maxAgeMs: MISS_RELOAD_MS });
    return fresh && { catalog: fresh, documentId: fresh.index.find(path) };
  }

  /** Whoever needs the same document at the same time shares one download. `inTurn` may hold back the transfer. */
  function downloadTo(
    matterId: string,
    document: CatalogDocument,
    relPath: string,
    inTurn: <T>(transfer: () => Promise<T>) => Promise<T> = (transfer) => transfer(),
  ): Promise<void> {
    const path = roots.resolveInWorkspace(matterId, relPath);
    const running = fetching.get(path);
    if (running) return running;
    const started = (async () => {
      const url = await backend.downloadUrl(document.id);
      if (!url) throw new Error("not signed in");
      const checkPlace = roots.matterWriteGuard(matterId, relPath);
      const guard = () => {
        checkPlace();
        // Whoever puts a file of his own there while a large document comes would lose it.
        if (isCorpusRelPath(relPath) && existsSync(path))
          throw new Error("Another file has taken the document's place");
      };
      await inTurn(() => stream(url, path, guard, fileTime(document)));
    })().finally(() => fetching.delete(path));
    fetching.set(path, started);
    return started;
  }

  async function explainMiss(matterId: string, { index }: Catalog, path: string): Promise<LocalResult> {
    const { ambiguous, reason } = await index.explainMiss(path);
    if (ambiguous) reportCaught("mirror-hydrate", "ambiguous document path", { matterId });
    return { ok: false, reason };
  }

  const makeHydrator =
    (matterId: string, onTouched?: (documentId: string) => void): Hydrate =>
    async (path, { allowOversize = false, onlyLook = false } = {}): Promise<LocalResult> => {
      try {
        const found = await lookup(matterId, path);
        if (!found) return { ok: false, reason: NOT_READABLE };
        const { catalog, documentId } = found;
        const document = documentId && catalog.documents.get(documentId);
        if (!document) return explainMiss(matterId, catalog, path);
        const catalogPath = catalog.index.paths.get(document.id) ?? path;
        const elsewhere = {
          ok: false,
          reason: `the document is at "${catalogPath}" — read that path instead`,
          ...(catalog.index.isOnlyOfName(path) && { liesAt: catalogPath }),
        };
        if (onlyLook) return catalogPath === path ? { ok: true } : elsewhere;
        const size = document.sizeBytes ?? 0;
        if (size > OVERSIZE_BYTES && !allowOversize) {
          const megabytes = Math.round(size / 1024 ** 2);
          return {
            ok: false,
            reason: `file is ${megabytes} MB — use materializeDocuments to fetch very large files deliberately`,
          };
        }
        // Asked for by another path, it may be here already, perhaps with somebody's notes in it.
        if (!existsSync(roots.resolveInWorkspace(matterId, catalogPath))) {
          await downloadTo(matterId, document, catalogPath);
          onFetched(matterId, catalogPath, size, fileTime(document));
        }
        onTouched?.(document.id);
        return catalogPath === path || existsSync(roots.resolveInWorkspace(matterId, path)) ? { ok: true } : elsewhere;
      } catch (error) {
        console.warn(`[hydrate] ${path}: ${String((error as Error).message).slice(0, 200)}`);
        reportCaught("mirror-hydrate", "fetch failed", { matterId, errorName: (error as Error).name });
        return { ok: false, reason: "fetch failed — check connection and retry" };
      }
    };

  /** Whether the document has a text; it then lies in the mirror. */
  async function bringText(matterId: string, document: CatalogDocument, path: string): Promise<boolean> {
    const mirrorPath = textMirrorPath(path);
    const modified = copyTime(document.changedAt);
    if (copiedAt(roots.resolveInWorkspace(matterId, mirrorPath)) === modified) return true;
    const text = await readMirrorText((start) => backend.extractedPages(document.id, start));
    if (text === undefined) return false;
    await writeFileInRoot(roots.matterWorkspaceRoot(matterId), mirrorPath, text, { modified });
    return true;
  }

  const makeTextHydrator =
    (matterId: string): HydrateText =>
    async (path) => {
      try {
        const found = await lookup(matterId, path);
        const document = found?.documentId ? found.catalog.documents.get(found.documentId) : undefined;
        const catalogPath = document && found?.catalog.index.paths.get(document.id);
        if (!catalogPath || document.status !== "ready") return false;
        if (!(await inTime(bringText(matterId, document, catalogPath), longestTextWaitMs))) return false;
        // The text lies under the document's own path only.
        return path === catalogPath;
      } catch (error) {
        reportError("mirror-text-hydrate", error, { matterId });
        return false;
      }
    };

  return {
    catalogs,
    downloadTo,
    makeHydrator,
    makeTextHydrator,
    bringText,

    /** Puts the picture of a photo to a place in the matter's workspace. */
    makeImageRenditionFetcher:
      (matterId: string) =>
      async (path: string, absDestination: string): Promise<LocalResult> => {
        try {
          const found = await lookup(matterId, path);
          if (!found) return { ok: false, reason: NOT_READABLE };
          if (!found.documentId) return explainMiss(matterId, found.catalog, path);
          const rendition = await backend.renditionUrl(found.documentId);
          if (!rendition) return { ok: false, reason: "not signed in" };
          const { downloadUrl } = rendition;
          if (!downloadUrl) return { ok: false, reason: "the converted image for this photo is not ready yet" };
          const place = relative(roots.matterWorkspaceRoot(matterId), absDestination).replaceAll(sep, "/");
          await stream(downloadUrl, absDestination, roots.matterWriteGuard(matterId, place));
          return { ok: true };
        } catch (error) {
          reportError("image-rendition-fetch", error, { matterId });
          return { ok: false, reason: "could not fetch the converted image — check connection and retry" };
        }
      },

    makeEditorTextFetcher:
      (matterId: string) =>
      async (path: string): Promise<string | null> => {
        try {
          return (await backend.unsavedText?.(matterId, path)) ?? null;
        } catch (error) {
          reportError("editor-text-fetch", error, { matterId });
          return null;
        }
      },

    /** Where the documents of other matters lie; null when nobody is signed in. */
    relatedCorpusIndex: async (matterId: string): Promise<Catalog["related"] | null> =>
      (await catalogs.get(matterId))?.related ?? null,

    /** Finds the matter's own documents and its client's by their paths; null when nobody is signed in. */
    async sourceDocIdByRelPath(matterId: string): Promise<DocumentIds | null> {
      const catalog = await catalogs.get(matterId);
      return (
        catalog && {
          get(path) {
            const id = catalog.index.findExact(path);
            return id !== undefined && catalog.related.pathByDoc.has(id) ? undefined : id;
          },
        }
      );
    },

    invalidateCorpusCatalog: catalogs.invalidate,
  };
}

/** What the copies of the document's present file are dated. */
export const fileTime = ({ revisedAt, createdAt }: CatalogDocument): number => copyTime(revisedAt ?? createdAt);

/** An older text is of an earlier version, or of another document that had the path before. */
export const firstTextTime = ({ revisedAt, createdAt, changedAt }: CatalogDocument): number =>
  copyTime(revisedAt ?? Math.min(createdAt, changedAt));
