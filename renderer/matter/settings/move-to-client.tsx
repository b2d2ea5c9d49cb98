/** Moves a matter to another client. Where names conflict, somebody has to say first how that was resolved. */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { seenIn } from "../../../shared/matters/seen-conflicts";
import { describeMutationError, Field, PlainButton, SecondaryButton } from "../../kit";
import { type ConflictHit, MORE_FOUND, nameConflictsFromError } from "../../people/conflicts/name-conflict-rules";
import { NameConflicts } from "../../people/conflicts/name-conflicts";
import { PartyPicker } from "../../people/party-picker";
import { useSay } from "../../platform/firm";
import type { MatterRecord } from "../../platform/matter/matter-record";

/**
 * The first press sends only the matter and the picked client. If the backend refuses over name
 * conflicts, these are kept in `hits`, the conflicts are listed, and the button waits for a
 * resolution that isn't blank; the next press sends both along. `onDone` is called after a
 * successful move and on Cancel alike, so it tells the parent nothing about the outcome.
 */
export function ClientMove({ matter, onDone }: { matter: MatterRecord; onDone: () => void }) {
  const say = useSay();
  const reassign = useMutation(backend.projects.reassignClient);
  const [picked, setPicked] = useState<{ id: Id<"parties">; name: string }>();
  const [hits, setHits] = useState<readonly ConflictHit[]>();
  const [resolution, setResolution] = useState("");
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const move = async () => {
    if (!picked) return;
    setIsBusy(true);
    setError(undefined);
    try {
      // Before any conflict was found `hits` is undefined, so `review` is too, and spreading it
      // below adds no keys. Afterwards the conflicts that were on the screen go along with the
      // text.
      const review = hits && { conflictResolution: resolution.trim(), conflictsSeen: seenIn(hits) };
      await reassign({ matterId: matter._id, clientPartyId: picked.id, ...review });
      onDone();
    } catch (failure) {
      const ids = { matterId: matter._id };
      const found = nameConflictsFromError(failure);
      const fallback = "Couldn't move the matter — try again.";
      if (found) {
        // `hits` in the next line is still this render's value, not the one just set. On a first
        // refusal it is undefined and the list speaks for itself; on a later one MORE_FOUND is
        // shown with the new list.
        setHits(found);
        if (hits) setError(MORE_FOUND);
      } else setError(describeMutationError("matter-client-reassign", failure, ids, fallback));
      // Only a failure frees the buttons; after a success they stay disabled.
      setIsBusy(false);
    }
  };
  return (
    <Field
      label={say("Client")}
      error={error}
      hint={say("Documents, chat, and work product all stay with the matter — only the client it belongs to changes.")}
    >
      {(aria) => (
        <div className="grid gap-2">
          <PartyPicker
            {...aria}
            organizationId={matter.organizationId}
            roleFilter="client"
            autoFocus
            value={picked?.id}
            onChange={(id, name) => {
              setPicked({ id, name });
              // What was found about one client says nothing about the next.
              setHits(undefined);
              // Left standing, the old text would enable the button as soon as conflicts turned up
              // for the newly picked client.
              setResolution("");
            }}
          />
          {hits && (
            <NameConflicts hits={hits} matterId={matter._id} resolution={resolution} onResolution={setResolution} />
          )}
          <div className="flex flex-wrap justify-end gap-2">
            <PlainButton size="sm" onClick={onDone} disabled={isBusy}>
              Cancel
            </PlainButton>
            <SecondaryButton
              size="sm"
              className="max-w-full truncate"
              onClick={move}
              disabled={isBusy || !picked || picked.id === matter.clientPartyId || (hits && !resolution.trim())}
            >
              {isBusy ? "Moving…" : picked ? `Move matter to ${picked.name}` : "Move matter"}
            </SecondaryButton>
          </div>
        </div>
      )}
    </Field>
  );
}
