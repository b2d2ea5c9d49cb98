/*
 * Waits until the newest activity among the desk's chats has stood still for four seconds, then
 * starts a reconcile. Each newer updatedAt runs the effect again, which drops the waiting timer
 * and aborts the signal of a run that has already begun. Nothing is timed before the chats have
 * loaded.
 */
import { useConvex, useQuery } from "convex/react";
import { useEffect, useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { createDraftsSync, type DraftsSync } from "./drafts-sync";

const QUIET_MS = 4000;

/** Carries the desk's drafts to the firm whenever its chats have been quiet for a moment. */
export function useDraftsSync(organizationId: Id<"organizations">): DraftsSync {
  const client = useConvex();
  const chats = useQuery(backend.chats.listDeskChats, { organizationId });
  // The 0 is for a desk without chats, where Math.max of nothing would give -Infinity.
  const lastActivity = chats && Math.max(0, ...chats.map(({ updatedAt }) => updatedAt));
  const sync = useMemo(
    () => createDraftsSync({ organizationId, client, files: api.workspace }),
    [organizationId, client],
  );
  useEffect(() => {
    if (lastActivity === undefined) return;
    const stop = new AbortController();
    const timer = setTimeout(() => void sync.reconcile(stop.signal), QUIET_MS);
    return () => {
      clearTimeout(timer);
      stop.abort();
    };
  }, [sync, lastActivity]);
  return sync;
}
