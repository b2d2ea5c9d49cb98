/*
 * Loads one shelf of matters, closed or deleted, and brings single matters back with the mutation
 * that belongs to that shelf. Both queries are called at every drawing, as hooks must be, and
 * “skip” holds back the one not asked for.
 */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { tellFailure } from "../../kit";

export type ShelfView = "archived" | "deleted";

/** Matters that were closed or deleted, and the way back for them. */
export function useClosedAndDeletedMatters(organizationId: Id<"organizations">, view: ShelfView | undefined) {
  const archived = useQuery(backend.projects.listArchived, view === "archived" ? { organizationId } : "skip");
  const deleted = useQuery(backend.projects.listDeleted, view === "deleted" ? { organizationId } : "skip");
  const reopen = useMutation(backend.projects.unarchive);
  const restore = useMutation(backend.projects.restore);
  // One flag for the whole shelf: it does not say which matter is on its way back.
  const [isBusy, setIsBusy] = useState(false);
  const bringBack = async (matterId: Id<"projects">) => {
    setIsBusy(true);
    await (view === "archived" ? reopen : restore)({ matterId }).catch(tellFailure("matter-shelf", { matterId }));
    setIsBusy(false);
  };
  // Without a view both queries are skipped and matters is undefined, just as while loading.
  return { matters: view === "archived" ? archived : deleted, isBusy, bringBack };
}
