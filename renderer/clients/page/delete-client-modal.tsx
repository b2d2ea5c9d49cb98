/**
 * Asks before a client is deleted, and names the matters that go with it. Only the firm's owner can erase it at once.
 */
import { useConvex, useMutation, useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { ConfirmModal, LinkButton, Stamp } from "../../kit";

/**
 * One matter tied to the client. Its sweeps flag decides whether it is listed as going with the
 * client on an ordinary delete.
 */
type Blocker = FunctionReturnType<typeof backend.parties.deleteBlockers>[number];

type DeleteClientModalProps = {
  client: { _id: Id<"parties">; name: string };
  /** Only the firm's owner can do without the 30 days. */
  mayErase: boolean;
  onClose: () => void;
  /**
   * Called after the mutation has succeeded, for a delete and an erasure alike. The page uses it
   * to leave for the client list, as this client is gone from there.
   */
  onDeleted: () => void;
};

/**
 * One dialog with two modes. It opens as a recoverable delete, and an owner can switch it to
 * permanent erasure, which changes the title, the text, the button and the mutation that is run.
 * Nothing is removed by the switch itself; that still takes a confirmation.
 */
export function DeleteClientModal({ client, mayErase, onClose, onDeleted }: DeleteClientModalProps) {
  const { _id: partyId, name } = client;
  const convex = useConvex();
  const blockers = useQuery(backend.parties.deleteBlockers, { partyId });
  const remove = useMutation(backend.parties.remove);
  const purge = useMutation(backend.parties.purge);
  // Only ever set to true. To get back to the ordinary delete the user closes the dialog and opens
  // it again.
  const [isErasing, setIsErasing] = useState(false);

  const confirm = async () => {
    // Covers a confirmation given while the list is still loading. The matters are then fetched
    // once directly: if there are two, the user has not seen them, so nothing is removed and the
    // function returns false. If there are none, there was nothing to show and the removal goes
    // ahead. An empty list that has loaded is truthy, so it skips this query.
    const isUnread = !blockers && (await convex.query(backend.parties.deleteBlockers, { partyId })).length > 0;
    if (isUnread) return false;
    // Both mutations take the same argument. If either rejects, onDeleted is not called and the
    // error passes to the modal.
    await (isErasing ? purge : remove)({ partyId });
    onDeleted();
    return true;
  };
  // Of three matters with two marked sweeps, the delete text counts and lists two, while the erase
  // text lists all three, the swept ones first. Both arrays are empty while loading, when only
  // "Checking…" is shown.
  const swept = blockers?.filter(({ sweeps }) => sweeps) ?? [];
  const detached = blockers?.filter(({ sweeps }) => !sweeps) ?? [];
  return (
    <ConfirmModal
      open
      tone="danger"
      title={isErasing ? `Erase ${name} permanently?` : "Delete this client?"}
      confirmLabel={isErasing ? "Erase now" : "Delete client"}
      busyLabel={isErasing ? "Erasing…" : "Deleting…"}
      onConfirm={confirm}
      onClose={onClose}
      body={
        <div className="grid gap-3">
          {!blockers && <p role="status">Checking…</p>}
          {blockers && isErasing && (
            <>
              <p>
                <strong>Immediate and irreversible.</strong> No 30-day window, no undo: the record, its contact details,
                and its notes are gone now.
              </p>
              {blockers.length > 0 && (
                <MatterList matters={[...swept, ...detached]}>
                  Their matters move to Matters → Deleted without a client; if one is restored, Review asks you to
                  confirm a client:
                </MatterList>
              )}
            </>
          )}
          {blockers && !isErasing && (
            <>
              <p>
                <strong>{name}</strong> moves to <strong>Clients → Deleted</strong> for 30 days, then is erased. Restore
                any time in that window.
              </p>
              {swept.length > 0 && (
                <MatterList matters={swept}>
                  {swept.length === 1 ? "Their matter goes" : `Their ${swept.length} matters go`} to Matters → Deleted
                  with them and come back as they were when the client is restored:
                </MatterList>
              )}
              {mayErase && (
                <p>
                  <LinkButton onClick={() => setIsErasing(true)}>
                    I need to erase this client permanently instead
                  </LinkButton>
                </p>
              )}
            </>
          )}
        </div>
      }
    />
  );
}

/**
 * The stamp gives a matter's present state. One that is not swept reads "Deleted" whatever its
 * status; a swept one reads "Closed" for "archived", and otherwise its status with the underscore
 * turned into a space, so "on_hold" would read "on hold". Long lists scroll inside the dialog.
 */
const MatterList = ({ matters, children }: { matters: readonly Blocker[]; children: ReactNode }) => (
  <div className="grid gap-2">
    <p>{children}</p>
    <ul className="max-h-60 overflow-y-auto rounded-card border border-line">
      {matters.map(({ matterId, name, status, sweeps }) => (
        <li key={matterId} className="flex items-center gap-3 border-line px-3 py-2 text-ui not-first:border-t">
          <span title={name} className="min-w-0 flex-1 truncate">
            {name}
          </span>
          <Stamp>{sweeps ? (status === "archived" ? "Closed" : status.replace("_", " ")) : "Deleted"}</Stamp>
        </li>
      ))}
    </ul>
  </div>
);
