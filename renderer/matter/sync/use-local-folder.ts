/** Keeps the matter's local folder in step with its documents for as long as the matter is shown. */
import { useConvex } from "convex/react";
import { useEffect, useRef } from "react";
import { useAllClientDocsLite, useCorpusLite } from "../../platform/matter/lite-docs";
import { newCopy, refreshCopy } from "./fill-local-folder";

/** While documents arrive the list changes many times a second, and each pass looks through the whole folder. */
const PASS_INTERVAL_MS = 1000;
const IDLE_MS = 500;

export function useMaterializeMatter(matterId: string): void {
  const client = useConvex();
  const own = useCorpusLite(matterId);
  const library = useAllClientDocsLite(matterId);
  const copy = useRef(newCopy(matterId));
  const lastPass = useRef(Number.NEGATIVE_INFINITY);

  const matterDocs = own.complete ? own.rows : undefined;
  const libraryDocs = library.complete ? library.rows : undefined;
  useEffect(() => {
    if (!matterDocs || !libraryDocs) return;
    const run = new AbortController();
    if (copy.current.matterId !== matterId) copy.current = newCopy(matterId);
    const { signal } = run;
    const timer = setTimeout(
      () => {
        lastPass.current = performance.now();
        void refreshCopy(copy.current, { matterDocs, libraryDocs, client, files: api.workspace, signal, whenIdle });
      },
      Math.max(0, lastPass.current + PASS_INTERVAL_MS - performance.now()),
    );
    return () => {
      clearTimeout(timer);
      run.abort();
    };
  }, [matterId, matterDocs, libraryDocs, client]);
}

async function whenIdle(): Promise<void> {
  // A hidden page is hardly ever called idle, and disturbs nobody.
  if (document.hidden) return;
  await new Promise((done) => requestIdleCallback(done, { timeout: IDLE_MS }));
}
