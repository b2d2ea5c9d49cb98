/*
 * Supplies the directory with rows and with what the user's role allows. The server's matters
 * become rows through toRow, and the favourites set on this page are laid over them. A star
 * changes at once and the mutation follows; if that fails, the star goes back.
 */
import { useMutation, useQuery } from "convex/react";
import { useEffect, useMemo, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { runsFirm } from "../../../shared/matters/roles";
import { swapView, tellFailure } from "../../kit";
import { useEdition } from "../../platform/firm";
import { useKeptQuery } from "../../platform/kept-query";
import { noteMatterNames } from "../../platform/matter/matter-names";
import { toRow } from "./matter-rows";

/** The firm's active matters as they are now, as the directory shows them. */
export function useMatterBook(organizationId: Id<"organizations">) {
  const { edition } = useEdition(organizationId);
  const matters = useKeptQuery(backend.projects.list, { organizationId, withShared: true });
  const role = useQuery(backend.organizationMembers.myRole, { organizationId });
  const sendFavorite = useMutation(backend.projects.toggleFavorite);
  // Holds only matters whose star was pressed here, by id. A mark in it wins over the server's
  // value.
  const [favorites, setFavorites] = useState<Record<string, boolean>>({});

  useEffect(() => noteMatterNames(matters ?? []), [matters]);
  // Kept apart from the marks, so that pressing a star does not run toRow over the whole list
  // again.
  const rows = useMemo(() => matters?.map((matter) => toRow(matter, edition)), [matters, edition]);
  // A mark of false must count, hence ?? and not ||: it takes the star from a row that the server
  // still calls a favourite.
  const marked = useMemo(
    () => rows?.map((row) => ({ ...row, favorite: favorites[row.id] ?? row.favorite })),
    [rows, favorites],
  );

  // Takes the state before the click: with true the mark becomes false, and a failure sets it to
  // true again.
  const toggleFavorite = (matterId: string, isFavorite: boolean) => {
    const mark = (favorite: boolean) => setFavorites((marks) => ({ ...marks, [matterId]: favorite }));
    swapView(() => mark(!isFavorite));
    sendFavorite({ matterId: matterId as Id<"projects"> }).catch((error) => {
      tellFailure("matter-favorite", { matterId })(error);
      mark(isFavorite);
    });
  };
  const canRestore = runsFirm(role);
  // Only the last matter is looked at; an empty list gives undefined.
  const goesOn = matters?.at(-1)?.goesOn;
  return { edition, rows: marked, goesOn, canRestore, seesAll: role !== "member", toggleFavorite };
}
