/*
 * Waits until both document lists are complete, then refreshes the local folder from them. A
 * change of either list, or leaving the page, aborts the run under way; the next run goes on with
 * the same copy.
 */
import { useConvex } from "convex/react";
import { useEffect, useRef } from "react";
import { useAllClientDocsLite, useCorpusLite } from "../../platform/lite-docs";
import { newCopy, refreshCopy } from "./refresh";

/** Keeps the matter's local folder in step with its documents for as long as the matter is shown. */
export function useMaterializeMatter(matterId: string): void {
  const client = useConvex();
  const own = useCorpusLite(matterId);
  const library = useAllClientDocsLite(matterId);
  const copy = useRef(newCopy(matterId));

  const matterDocs = own.complete ? own.rows : undefined;
  const libraryDocs = library.complete ? library.rows : undefined;
  useEffect(() => {
    if (!matterDocs || !libraryDocs) return;
    const run = new AbortController();
    // The ref outlives a change of matter, so the former matter's copy is replaced before the
    // refresh gets it.
    if (copy.current.matterId !== matterId) copy.current = newCopy(matterId);
    void refreshCopy(copy.current, { matterDocs, libraryDocs, client, files: api.workspace, signal: run.signal });
    return () => run.abort();
  }, [matterId, matterDocs, libraryDocs, client]);
}
