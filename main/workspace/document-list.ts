/** Reads a matter's documents from the backend, as the signed-in person. */
import type { ConvexHttpClient } from "convex/browser";
import { api } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { cleanRelPath } from "../../shared/disk-file-names";
import { withBackend } from "../account/backend";
import { reportCaught } from "../shell/report";
import { type CatalogDocument, type DocumentRow, type MatterFeeds, toCatalogDocument } from "./document-catalog";
import type { DocumentBackend } from "./fetch-documents";
import type { ListJoined } from "./mirror/leave-unjoined";
import { drainPages, type Page } from "./stores/drain-pages";

/**
 * Counts rows as read: 150 × 1334 = 200,100, including those that drain then leaves out.
 */
const ROWS_PER_PAGE = 150;
const MAX_PAGES = 1334;
const RELATED_TTL_MS = 10 * 60_000;

/** The documents of other matters change seldom and may be many. */
const relatedDocs = new Map<string, { at: number; docs: CatalogDocument[] }>();

export const documentBackend: DocumentBackend = {
  loadFeeds: async (matterId) =>
    (await withBackend(async (client): Promise<MatterFeeds> => {
      // Only the matter's own list leaves out generated papers; the client's library and the
      // related matters keep theirs.
      const [matter, library, related] = await Promise.all([
        drain(
          (paginationOpts) => client.query(api.documents.listLite, { matterId, paginationOpts }),
          (row) => row.source !== "generated",
        ),
        drain((paginationOpts) => client.query(api.documents.listClientLibraryForMatter, { matterId, paginationOpts })),
        loadRelated(client, matterId),
      ]);
      return { matter, client: library, related };
    })) ?? null,

  extractedPages: async (documentId, startPage) =>
    (await withBackend((client) => client.query(api.documents.getExtractedPages, { documentId, startPage }))) ?? null,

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

/** The firm's version of a generated paper, by its path in the workspace. */
export async function findPaper(matterId: string, path: string) {
  // Gives undefined both when the backend gave no answer and when no live paper has this path. The
  // path is cleaned before it is compared, so it need not be spelled exactly as stored.
  const papers = await withBackend((client) => client.query(api.documents.listGeneratedForReconcile, { matterId }));
  return papers?.live.find(({ sourcePath }) => sourcePath === cleanRelPath(path));
}

export const listJoined: ListJoined = async (matterId) =>
  (await withBackend(async (client) => {
    const [matter, matters] = await Promise.all([
      client.query(api.projects.get, { matterId }),
      joinedTo(client, matterId),
    ]);
    // No client id when the library is switched off, when the matter has no client, or when the
    // matter was not found. That still is an answer, unlike the null for a backend that gave none.
    const clientId = matter?.clientLibrary === "off" ? undefined : matter?.clientPartyId;
    return { clientId, matters };
  })) ?? null;

/**
 * Not cached, so listJoined and loadRelated both see the links and names of this moment.
 */
const joinedTo = async (client: ConvexHttpClient, matterId: string) =>
  (await client.query(api.relatedMattersAgent.list, { matterId })).map(({ matterId: id, name }) => ({ id, name }));

/**
 * Reads the related matters one after another, and each one's documents again only when the kept
 * ones are ten minutes old.
 */
async function loadRelated(client: ConvexHttpClient, matterId: string): Promise<MatterFeeds["related"]> {
  const feeds: MatterFeeds["related"] = [];
  for (const { id, name } of await joinedTo(client, matterId)) {
    const key = `${matterId}:${id}`;
    let known = relatedDocs.get(key);
    // performance.now only runs forward, so setting the computer's clock neither prolongs nor cuts
    // short an entry's life.
    if (!known || performance.now() - known.at >= RELATED_TTL_MS) {
      const docs = await drain((paginationOpts) =>
        client.query(api.relatedMattersAgent.listCorpusLite, { matterId, relatedMatterId: id, paginationOpts }),
      );
      known = { at: performance.now(), docs };
      // Keeps the map from growing with every matter ever opened. After a read at 900,000 ms,
      // entries from 300,000 ms or before go; deleting while looping over a Map is allowed.
      for (const [old, { at }] of relatedDocs) if (known.at - at >= RELATED_TTL_MS) relatedDocs.delete(old);
      relatedDocs.set(key, known);
    }
    // The kept array itself, not a copy: changing it would change later answers too.
    feeds.push({ id, name, docs: known.docs });
  }
  return feeds;
}

/**
 * Archived rows are dropped from every list; isWanted can only narrow further.
 */
const drain = (
  read: (request: { cursor: string | null; numItems: number }) => Promise<Page<DocumentRow>>,
  isWanted: (row: DocumentRow) => boolean = () => true,
) =>
  drainPages(
    async (cursor) => {
      const found = await read({ cursor, numItems: ROWS_PER_PAGE });
      const wanted = found.page.filter((row) => !row.archivedAt && isWanted(row));
      // The cursor and the other fields of the page pass through unchanged, so a page with no
      // wanted rows still leads on to the next. Converting page by page avoids holding all full
      // rows at once.
      return { ...found, page: wanted.map(toCatalogDocument) };
    },
    MAX_PAGES,
    () => reportCaught("docs-lite-drain", "stale-cursor-restart"),
  );
