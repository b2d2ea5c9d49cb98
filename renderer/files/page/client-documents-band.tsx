/*
 * Draws a collapsible band of the documents that a matter's client shares with it, and nothing at
 * all while there are none. A first query tells whether the library is visible and how many files
 * it holds; only after that does the paginated query begin to fetch the rows themselves. A press
 * on a row goes to the callback that the page passed down, and `stampOf` turns the row's status
 * into the mark at its end.
 */
import { usePaginatedQuery, useQuery } from "convex/react";
import { ChevronDown } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { isBeingRead } from "../../../shared/documents/being-read";
import { FileTypeIcon, formatDate, formatSize, Paper, PlainButton, Stamp, type StampTone } from "../../kit";
import { useSay } from "../../platform/firm";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { usePlatform } from "../../platform/platform";

/**
 * The first load and each press of Load more ask for this many. With 120 files, the first 50 come
 * by themselves and two presses ask for the rest.
 */
const PAGE = 50;

/** What the client shares with all of its matters, to read here and to be managed on the client's page. */
export function ClientDocumentsBand({
  matterId,
  onOpenDocument,
  isOfFirm,
}: Pick<SectionPageProps, "matterId" | "onOpenDocument"> & {
  /** The client's page is closed to guests of a matter. */
  isOfFirm: boolean;
}) {
  const say = useSay();
  const { navigate } = usePlatform();
  const library = useQuery(backend.clientLibrary.forMatter, { matterId });
  // While the query runs `library` is undefined, and the comparison with `true` makes that count
  // as not shown. A visible library with 0 files stays away too.
  const isShown = library?.visible === true && library.fileCount > 0;
  // React needs the same hooks in the same order on each render, so this one and the state after
  // it stand before the early return. "skip" keeps it from asking the server until the band is
  // shown.
  const files = usePaginatedQuery(
    backend.documents.listClientLibraryForMatter,
    isShown ? { matterId, filesOnly: true } : "skip",
    { initialNumItems: PAGE },
  );
  const [isOpen, setIsOpen] = useState(true);
  if (!isShown) return null;
  return (
    <Paper>
      <div className="flex min-h-12 items-center gap-3 px-4">
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
          className="flex min-w-0 flex-1 items-center gap-3 py-2 text-left"
        >
          <ChevronDown
            aria-hidden="true"
            className={`icon transition-transform duration-(--calm) ${isOpen ? "" : "-rotate-90"}`}
          />
          <span className="truncate text-ui text-muted">
            <strong className="text-body font-semibold text-ink">{say("Client documents")}</strong> ·{" "}
            {library.clientName} · {library.fileCount} · read-only here
          </span>
        </button>
        {isOfFirm && (
          <PlainButton size="sm" onClick={() => navigate(`/clients/${library.clientPartyId}`)}>
            {say("Manage on client page")}
          </PlainButton>
        )}
      </div>
      {isOpen && (
        <ul className="divide-y divide-line border-t border-line">
          {files.results.map(({ _id, filename, fileType, createdAt, sizeBytes, status }) => {
            const [tone, word] = stampOf({ status });
            return (
              <li key={_id}>
                <button
                  type="button"
                  onClick={() => onOpenDocument(_id)}
                  className="flex min-h-15 w-full items-center gap-3 py-2 pr-4 pl-13 text-left hover:bg-hover"
                >
                  <FileTypeIcon fileType={fileType} filename={filename} size={22} />
                  <span className="min-w-0 flex-1">
                    <span className="block truncate" title={filename}>
                      {filename}
                    </span>
                    <span className="block text-small text-muted">
                      {[formatDate(createdAt), sizeBytes !== undefined && formatSize(sizeBytes)]
                        .filter(Boolean)
                        .join("  ·  ")}
                    </span>
                  </span>
                  <Stamp tone={tone}>{say(word)}</Stamp>
                </button>
              </li>
            );
          })}
          {files.status === "CanLoadMore" && (
            <li className="px-4 py-2 text-center">
              <PlainButton size="sm" onClick={() => files.loadMore(PAGE)}>
                Load more
              </PlainButton>
            </li>
          )}
        </ul>
      )}
    </Paper>
  );
}

/**
 * Ready is tested first, then reading; whatever is left falls through to the red mark. A status
 * that `isBeingRead` doesn't count therefore shows as "Not read" and not as a usable document.
 */
function stampOf(document: { status: string }): [tone: StampTone, word: string] {
  if (document.status === "ready") return ["navy", "Client"];
  // What waits for somebody's OK, or for another day, is not being read either.
  return isBeingRead(document) ? ["plain", "Reading"] : ["red", "Not read"];
}
