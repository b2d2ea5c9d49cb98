/*
 * Supplies the directory with rows and the actions on them. The backend's answer goes through
 * useHeldRows, which bridges the gap between two searches, and then gets the user's own favorite
 * marks laid over it. Views other than active and archived skip the query.
 */
import { useMutation, useQuery } from "convex/react";
import { useDeferredValue, useEffect, useMemo, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { swapView, tellFailure } from "../../kit";
import type { ClientRow, ClientView } from "./client-rows";

type Wanted = { view: ClientView; search: string; onlyProspects: boolean };

/** Finds the firm's clients by search and status, marks them as favorites, and reopens closed ones. */
export function useClientBook(organizationId: Id<"organizations">, { view, search, onlyProspects }: Wanted) {
  const isList = view === "active" || view === "archived";
  // Trimmed, so that a lone space isn't a search.
  const wanted = useDeferredValue(search.trim());
  const answer = useQuery(
    backend.clients.list,
    isList
      ? {
          organizationId,
          sort: "recent",
          view,
          ...(wanted && { search: wanted }),
          ...(onlyProspects && { status: "prospect" }),
        }
      : "skip",
  );
  // The place names firm and view but not the search, so rows are held across searches and never
  // shown under another view.
  const listed = useHeldRows(answer, `${organizationId} ${view}`);
  const sendFavorite = useMutation(backend.clients.toggleFavorite);
  const reopen = useMutation(backend.parties.unarchive);
  // Marks set since the page was opened win over the server's value, false included, since ??
  // passes over only null and undefined.
  const [favorites, setFavorites] = useState<Record<string, boolean>>({});
  const rows = useMemo(
    () => listed?.map((row) => ({ ...row, favorite: favorites[row._id] ?? row.favorite })),
    [listed, favorites],
  );

  const toggleFavorite = (partyId: Id<"parties">, isFavorite: boolean) => {
    const mark = (favorite: boolean) => setFavorites((marks) => ({ ...marks, [partyId]: favorite }));
    // Shown before the server answers; a failure puts the old value back.
    swapView(() => mark(!isFavorite));
    sendFavorite({ partyId }).catch((error) => {
      tellFailure("client-favorite", { partyId })(error);
      mark(isFavorite);
    });
  };
  const reopenClient = (partyId: Id<"parties">) => {
    reopen({ partyId }).catch(tellFailure("clients-directory", { action: "unarchive", partyId }));
  };
  return { rows, toggleFavorite, reopenClient };
}

/** While another letter of the search is looked up, the rows of before stay: the list must not blink at each key. */
function useHeldRows(answer: ClientRow[] | undefined, place: string): ClientRow[] | undefined {
  const held = useRef<{ place: string; rows: ClientRow[] }>(undefined);
  useEffect(() => {
    // Undefined answers are passed over, so the last real rows stay held.
    if (answer) held.current = { place, rows: answer };
  }, [answer, place]);
  return answer ?? (held.current?.place === place ? held.current.rows : undefined);
}
