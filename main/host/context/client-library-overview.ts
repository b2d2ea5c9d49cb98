/** The catalogue of the documents that a client shares with all of its matters. */
import type { FunctionReturnType } from "convex/server";
import { api } from "../../../backend/_generated/api";
import type { ReportError } from "../../../shared/reports";
import { inSlices } from "../../../shared/slices";
import { counted } from "../../../shared/text/counted";
import { CLIENT_FILES_DIR, uniqueSourceRelPaths } from "../../../shared/workspace-paths";
import { drainPages } from "../../workspace/stores/drain-pages";
import { oneLine } from "../prompts/fill-text";
import { listedPath } from "./corpus-overview";
import type { AsUser } from "./prompt-context-loader";

type DocumentRow = FunctionReturnType<typeof api.documents.listClientLibraryForMatter>["page"][number];
export type ClientLibrary = { hasClientLibrary: boolean; overview?: string };

const ROWS_PER_PAGE = 150;
/**
 * At 150 rows a page this allows 200,100 rows; one page fewer would end at 199,950.
 */
const MAX_PAGES = 1334;
const MAX_FILE_LINES = 400;
const NO_LIBRARY: ClientLibrary = { hasClientLibrary: false };

/**
 * A failed query is reported and then counts as no library, so the rest of the prompt can still be
 * built.
 */
export async function loadClientLibraryOverview(
  asUser: AsUser,
  matterId: string,
  reportError: ReportError,
): Promise<ClientLibrary> {
  try {
    const library = await asUser(async (client) => {
      const status = await client.query(api.clientLibrary.forMatter, { matterId });
      // Saves reading the pages when the answer is already known; a null status ends here too.
      if (!status?.visible || !status.enabled || status.fileCount === 0) return undefined;
      const rows = await drainPages<DocumentRow>(
        (cursor) =>
          client.query(api.documents.listClientLibraryForMatter, {
            matterId,
            paginationOpts: { cursor, numItems: ROWS_PER_PAGE },
          }),
        MAX_PAGES,
      );
      return clientLibraryOverview(status.clientName, rows);
    });
    // Undefined has three sources: nobody is signed in, the check above said no, or each row was
    // archived although the file count wasn't zero.
    return library ? { hasClientLibrary: true, overview: library } : NO_LIBRARY;
  } catch (error) {
    reportError("client-library-overview", error, { matterId });
    return NO_LIBRARY;
  }
}

export async function clientLibraryOverview(
  clientName: string,
  all: readonly DocumentRow[],
): Promise<string | undefined> {
  // Archived rows go before the paths are dealt out, so they take no name from a file that is
  // listed.
  const rows = all.filter((row) => !row.archivedAt);
  if (rows.length === 0) return undefined;
  const places = uniqueSourceRelPaths(
    rows.map(({ _id, filename, relativePath, createdAt }) => ({ id: _id, filename, relativePath, createdAt })),
    { baseDir: CLIENT_FILES_DIR },
  );
  const paths = new Map<string, string>();
  // Must be finished before the loop below, which looks up each row's path by its id.
  await inSlices(places, ([id, path]) => paths.set(id, path));
  const pagesByHost = new Map<string, number>();
  const files: string[] = [];
  for (const row of rows) {
    // "Website/a.example/index.html" gives "a.example". "Website/notes.txt" has no second slash,
    // so it is listed as a file of its own.
    const host = /^Website\/([^/]+)\//.exec(row.relativePath ?? "")?.[1];
    if (host) pagesByHost.set(host, (pagesByHost.get(host) ?? 0) + 1);
    else files.push(fileLine(row, paths.get(row._id) ?? CLIENT_FILES_DIR));
  }
  const hosts = [...pagesByHost].map(
    ([host, count]) =>
      `- ${CLIENT_FILES_DIR}/Website/${host}/ — ${counted(count, "page")} of the company's website ${host} (search them; cite as the website)`,
  );
  // Only file lines count against the limit: 403 files leave 3, while the lines for web sites are
  // added in full. At 400 or fewer the result is zero or negative, and the closing line is left
  // out.
  const left = files.length - MAX_FILE_LINES;
  return [
    `Client library — ${oneLine(clientName)}'s shared documents (identical across every matter for this client; read-only; cite as [${CLIENT_FILES_DIR}/… p.N] and attribute to the client's library):`,
    ...files.slice(0, MAX_FILE_LINES),
    ...hosts,
    ...(left > 0 ? [`…and ${left} more (use listFiles/search under ${CLIENT_FILES_DIR}/).`] : []),
  ].join("\n");
}

function fileLine({ sizeBytes, status }: DocumentRow, path: string): string {
  // 2,621,440 bytes divided by 1,048,576 give "(2.5 MB)"; a missing or zero size gives no text.
  const size = sizeBytes ? ` (${(sizeBytes / 1024 ** 2).toFixed(1)} MB)` : "";
  const mark = status === "ready" ? "" : " [⚠ TEXT NOT FINAL — extraction in progress; prefer viewDocument]";
  // The mark stands outside the quotation marks that listedPath puts around a path with a bracket,
  // so a file name can't imitate it.
  return `- ${listedPath(path)}${size}${mark}`;
}
