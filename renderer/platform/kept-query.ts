/** Keeps a long list live for a moment after its page was left: most people come back to it from one of its rows. */
import { useConvex, useQuery } from "convex/react";
import type { FunctionArgs, FunctionReference, FunctionReturnType } from "convex/server";
import { useEffect } from "react";
import { useLatest } from "../kit";

const KEPT_MS = 60_000;

export function useKeptQuery<Query extends FunctionReference<"query">>(
  query: Query,
  args: FunctionArgs<Query>,
): FunctionReturnType<Query> | undefined {
  const client = useConvex();
  const latest = useLatest({ client, query, args });
  // Before the query itself: what ends later is never asked for anew.
  useEffect(() => {
    return () => latest.current.client.prewarmQuery({ ...latest.current, extendSubscriptionFor: KEPT_MS });
  }, [latest]);
  return useQuery(query, args);
}
