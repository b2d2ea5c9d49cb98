/** Reads a matter's documents from the backend, as the signed-in person. */
import type { ConvexHttpClient } from "convex/browser";
import { api } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { withBackend } from "../account/backend";
import { reportCaught } from "../shell/report";
import type { DocumentRow, MatterFeeds } from "./catalog";
import type { DocumentBackend } from "./documents";
import { drainPages, type Page } from "./stores/drain-pages";

/**
 * 150 rows × 1334 pages allow for 200,100 rows in one list.
 */
const ROWS_PER_PAGE = 150;
const MAX_PAGES = 1334;
const RELATED_TTL_MS = 10 * 60_000;

/** The documents of other matters change seldom and may be many. */
const relatedRows = new Map<string, { at: number; rows: DocumentRow[] }>();

/**
 * Where withBackend yields undefined, these methods answer null, so callers have one value to test
 * for. An empty list stays a list.
 */
export const documentBackend: DocumentBackend = {
  loadFeeds: async (matterId) =>
    (await withBackend(async (client): Promise<MatterFeeds> => {
      // The three lists are read at the same time, and one failure fails them all: a caller does
      // not get a part of the feeds.
      const [matter, library, related] = await Promise.all([
        drain((paginationOpts) => client.query(api.documents.listLite, { matterId, paginationOpts })),
        drain((paginationOpts) => client.query(api.documents.listClientLibraryForMatter, { matterId, paginationOpts })),
        loadRelated(client, matterId),
      ]);
      return { matter, client: library, related };
    })) ?? null,

  extractedPages: async (documentId, startPage, limit) =>
    (await withBackend((client) => client.query(api.documents.getExtractedPages, { documentId, startPage, limit }))) ??
    null,

  downloadUrl: async (documentId) =>
    (
      await withBackend((client) =>
        client.action(api.storage.requestDownloadUrl, { documentId: documentId as Id<"documents"> }),
      )
    )?.downloadUrl ?? null,

  renditionUrl: async (documentId) =>
    (await withBackend((client) =>
      client.action(api.storage.requestRenditionUrl, { documentId: documentId as Id<"documents">, soft: true }),
    )) ?? null,

  unsavedText: async (matterId, path) =>
    (await withBackend((client) => client.query(api.liveDrafts.unsavedTextAt, { matterId, path })))?.text ?? null,
};

/**
 * The list of related matters is asked for on every call and only their rows are kept. A matter
 * that was unlinked or renamed shows at once, while its rows may be ten minutes old.
 */
async function loadRelated(client: ConvexHttpClient, matterId: string): Promise<MatterFeeds["related"]> {
  const feeds: MatterFeeds["related"] = [];
  for (const { matterId: relatedMatterId, name } of await client.query(api.relatedMattersAgent.list, { matterId })) {
    // Both ids, because the query for the rows takes both: what one matter was shown is not reused
    // for another.
    const key = `${matterId}:${relatedMatterId}`;
    let known = relatedRows.get(key);
    // Rows aged exactly 600,000 ms already count as old.
    if (!known || Date.now() - known.at >= RELATED_TTL_MS) {
      const rows = await drain((paginationOpts) =>
        client.query(api.relatedMattersAgent.listCorpusLite, { matterId, relatedMatterId, paginationOpts }),
      );
      // Stored only after all pages are in, so a failed read leaves no half list behind. The age
      // counts from the end of the read.
      known = { at: Date.now(), rows };
      relatedRows.set(key, known);
    }
    // Every hit hands out the same array, so callers must not change it.
    feeds.push({ matterId: relatedMatterId, name, rows: known.rows });
  }
  return feeds;
}

const drain = (read: (request: { cursor: string | null; numItems: number }) => Promise<Page<DocumentRow>>) =>
  drainPages(
    (cursor) => read({ cursor, numItems: ROWS_PER_PAGE }),
    MAX_PAGES,
    () => reportCaught("docs-lite-drain", "stale-cursor-restart"),
  );
