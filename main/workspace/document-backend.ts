/** Reads a matter's documents from the backend, as the signed-in person. */
import type { ConvexHttpClient } from "convex/browser";
import { api } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { withBackend } from "../account/backend";
import { assertAllowedUrl } from "../account/endpoints";
import { streamToFile } from "../account/transfer";
import type { DocumentBackend, DocumentRow } from "./documents";

const ROWS_PER_PAGE = 150;

export const documentBackend: DocumentBackend = {
  loadFeeds: async (matterId) =>
    (await withBackend(async (client) => {
      const [matter, library] = await Promise.all([
        drain((paginationOpts) => client.query(api.documents.listLite, { matterId, paginationOpts })),
        drain((paginationOpts) => client.query(api.documents.listClientLibraryForMatter, { matterId, paginationOpts })),
      ]);
      return { matter, client: library, related: [] };
    })) ?? null,

  extractedPages: async (documentId, startPage, limit) =>
    signedIn(
      await withBackend((client) => client.query(api.documents.getExtractedPages, { documentId, startPage, limit })),
    ),

  async download(documentId, path, verifyDest) {
    const { downloadUrl } = signedIn(
      await withBackend((client) =>
        client.action(api.storage.requestDownloadUrl, { documentId: documentId as Id<"documents"> }),
      ),
    );
    assertAllowedUrl(downloadUrl);
    await streamToFile(downloadUrl, path, { verifyDest, checkRedirect: assertAllowedUrl });
  },
};

type PageRequest = { cursor: string | null; numItems: number };

async function drain(read: (request: PageRequest) => ReturnType<ConvexHttpClient["query"]>): Promise<DocumentRow[]> {
  const rows: DocumentRow[] = [];
  for (let cursor: string | null = null; ; ) {
    const { page, isDone, continueCursor } = await read({ cursor, numItems: ROWS_PER_PAGE });
    rows.push(...page);
    if (isDone) return rows;
    cursor = continueCursor;
  }
}

function signedIn<T>(answer: T | undefined): T {
  if (answer === undefined) throw new Error("not signed in");
  return answer;
}
