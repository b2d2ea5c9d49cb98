import { useMutation, useQuery } from "convex/react";
import { useEffect, useMemo, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { swapView, tellFailure } from "../../kit";
import { useEdition } from "../../platform/firm";
import { noteMatterNames } from "../../platform/matter-names";
import { toRow } from "./matter-rows";

export type ShelfView = "archived" | "deleted";

/** The firm's active matters as they are now, as the directory shows them. */
export function useMatterBook(organizationId: Id<"organizations">) {
  const { edition } = useEdition(organizationId);
  const matters = useQuery(backend.projects.list, { organizationId, withShared: true });
  const role = useQuery(backend.organizationMembers.myRole, { organizationId });
  const sendFavorite = useMutation(backend.projects.toggleFavorite);
  const [favorites, setFavorites] = useState<Record<string, boolean>>({});

  useEffect(() => noteMatterNames(matters ?? []), [matters]);
  const rows = useMemo(() => matters?.map((matter) => toRow(matter, edition)), [matters, edition]);
  const marked = useMemo(
    () => rows?.map((row) => ({ ...row, favorite: favorites[row.id] ?? row.favorite })),
    [rows, favorites],
  );

  const toggleFavorite = (matterId: string, isFavorite: boolean) => {
    const mark = (favorite: boolean) => setFavorites((marks) => ({ ...marks, [matterId]: favorite }));
    swapView(() => mark(!isFavorite));
    sendFavorite({ matterId: matterId as Id<"projects"> }).catch((error) => {
      tellFailure("matter-favorite", { matterId })(error);
      mark(isFavorite);
    });
  };
  return { edition, rows: marked, canRestore: role === "owner" || role === "admin", toggleFavorite };
}

/** Matters that were closed or deleted, and the way back for them. */
export function useMatterShelf(organizationId: Id<"organizations">, view: ShelfView | undefined) {
  const archived = useQuery(backend.projects.listArchived, view === "archived" ? { organizationId } : "skip");
  const deleted = useQuery(backend.projects.listDeleted, view === "deleted" ? { organizationId } : "skip");
  const reopen = useMutation(backend.projects.unarchive);
  const restore = useMutation(backend.projects.restore);
  const [isBusy, setIsBusy] = useState(false);
  const bringBack = async (matterId: Id<"projects">) => {
    setIsBusy(true);
    await (view === "archived" ? reopen : restore)({ matterId }).catch(tellFailure("matter-shelf", { matterId }));
    setIsBusy(false);
  };
  return { matters: view === "archived" ? archived : deleted, isBusy, bringBack };
}
