/** The light list of a matter's documents: names, states and where each came from. Read once for all of its screens. */
import { type ConvexReactClient, usePaginatedQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";

const DRAIN_PAGE = 150;
const DRAIN_MAX_PAGES = 1334;
/** Whoever shows the list goes through all of it each time: while it comes in, it is passed on in steps that grow with it. */
const STEP = 1.1;
const NONE: LiteDoc[] = [];

export type LiteDoc = FunctionReturnType<typeof backend.documents.listLite>["page"][number];
/** `rows` is absent until the first page has come; `complete` says that all have. */
export type LiteList = { rows?: LiteDoc[]; complete: boolean };

type ListQuery = typeof backend.documents.listLite | typeof backend.documents.listClientLibraryForMatter;

function useDrain(query: ListQuery, matterId: string | undefined): LiteList {
  const { results, status, loadMore } = usePaginatedQuery(query, matterId ? { matterId } : "skip", {
    initialNumItems: DRAIN_PAGE,
  });
  const hasMore = status === "CanLoadMore" && results.length < DRAIN_PAGE * DRAIN_MAX_PAGES;
  useEffect(() => {
    if (hasMore) loadMore(DRAIN_PAGE);
  }, [hasMore, loadMore]);
  const isLoading = !matterId || status === "LoadingFirstPage";
  const complete = matterId !== undefined && status === "Exhausted";
  const latest = isLoading ? NONE : results;
  const [passed, setPassed] = useState(latest);
  const isComing = hasMore || status === "LoadingMore";
  const isDue = !isComing || latest.length < passed.length || latest.length >= passed.length * STEP;
  if (isDue && latest !== passed) setPassed(latest);
  const rows = isLoading ? undefined : isDue ? latest : passed;
  return useMemo(() => ({ rows, complete }), [rows, complete]);
}

export const useAllDocsLite = (matterId: string | undefined): LiteList =>
  useDrain(backend.documents.listLite, matterId);

/** The documents of the client's library that the matter can use. */
export const useAllClientDocsLite = (matterId: string | undefined): LiteList =>
  useDrain(backend.documents.listClientLibraryForMatter, matterId);

const CorpusLiteContext = createContext<{ matterId: string; corpus: LiteList } | undefined>(undefined);

export function CorpusLiteProvider({ matterId, children }: { matterId: string; children: ReactNode }) {
  const outer = useContext(CorpusLiteContext);
  const isServed = outer?.matterId === matterId;
  const own = useAllDocsLite(isServed ? undefined : matterId);
  const corpus = isServed ? outer.corpus : own;
  const value = useMemo(() => ({ matterId, corpus }), [matterId, corpus]);
  return <CorpusLiteContext value={value}>{children}</CorpusLiteContext>;
}

/** The documents of the matter whose screen this is. */
export const useOpenCorpus = (): LiteList | undefined => useContext(CorpusLiteContext)?.corpus;

export function useCorpusLite(matterId: string | undefined): LiteList {
  const outer = useContext(CorpusLiteContext);
  const isServed = matterId !== undefined && outer?.matterId === matterId;
  const own = useAllDocsLite(isServed ? undefined : matterId);
  return isServed ? outer.corpus : own;
}

/** The whole list as it is now. */
export async function fetchAllLiteDocs(client: Pick<ConvexReactClient, "query">, matterId: string): Promise<LiteDoc[]> {
  const rows: LiteDoc[] = [];
  let cursor: string | null = null;
  for (let page = 0; page < DRAIN_MAX_PAGES; page++) {
    const paginationOpts: { numItems: number; cursor: string | null } = { numItems: DRAIN_PAGE, cursor };
    const found: FunctionReturnType<typeof backend.documents.listLite> = await client.query(
      backend.documents.listLite,
      {
        matterId,
        paginationOpts,
      },
    );
    rows.push(...found.page);
    if (found.isDone) break;
    cursor = found.continueCursor;
  }
  return rows;
}
