/*
 * Lists a firm's deleted clients and brings single ones back. The rows come from a live query and
 * a restore only sends the mutation, so nothing is taken off the list here: a row goes when the
 * query's answer no longer holds it.
 */
import { useMutation, useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { Bones, EmptyState, formatDate, ListRow, LongList, RowName, Stamp, tellFailure } from "../../kit";
import { ClientSquare } from "../squares";
import { BringBackButton } from "./client-list";

/** Deleted clients, each with the day on which it is erased; until then it can be restored. */
export function DeletedClients({ organizationId }: { organizationId: Id<"organizations"> }) {
  const clients = useQuery(backend.parties.listDeleted, { organizationId });
  const restore = useMutation(backend.parties.restore);
  // undefined is an answer still on its way; an empty array is a firm with nothing deleted.
  if (!clients) return <Bones widths={[48, 36]} className="border-t border-line p-4" />;
  if (clients.length === 0) return <EmptyState title="Nothing deleted." />;
  return (
    <LongList count={clients.length} rowHeight={60} keyOf={(index) => clients[index]?._id ?? ""}>
      {(index) => {
        // The list asks by index, so the row is looked up at each drawing, and an index past the
        // end draws nothing.
        const client = clients[index];
        if (!client) return null;
        const { _id: partyId, name, entityType, deletedAt, recoverableUntil } = client;
        return (
          <ListRow lines={2}>
            <ClientSquare name={name} isOrganization={entityType === "corporation" || entityType === "government"} />
            <RowName name={name} facts={`Deleted ${formatDate(deletedAt)}`} />
            <span className="rounded-mark border border-dashed border-line-strong px-1.5">
              <Stamp tone="plain">erased {formatDate(recoverableUntil)}</Stamp>
            </span>
            <BringBackButton
              label="Restore"
              name={name}
              onClick={() => {
                // The promise isn't awaited, so its failure has to be caught here.
                restore({ partyId }).catch(tellFailure("clients-directory", { action: "restore", partyId }));
              }}
            />
          </ListRow>
        );
      }}
    </LongList>
  );
}
