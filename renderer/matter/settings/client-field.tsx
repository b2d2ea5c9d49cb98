/*
 * Shows the name of the matter's client in a read-only box, with a button that swaps the whole
 * field for ClientMove until that calls onDone. Nothing is stored from here.
 */
import { useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { Field, PlainButton } from "../../kit";
import { useSay } from "../../platform/firm";
import type { MatterRecord } from "../../platform/matter/matter-record";
import { ClientMove } from "./move-to-client";

/** Whom the matter belongs to, and its move to another client. */
export function ClientField({ matter }: { matter: MatterRecord }) {
  const say = useSay();
  const { clientPartyId } = matter;
  // “skip” keeps the query from running for a matter without a client. The name is then undefined
  // and shows as a dash, as it does while the query loads.
  const client = useQuery(backend.parties.get, clientPartyId ? { partyId: clientPartyId } : "skip");
  const [isMoving, setIsMoving] = useState(false);
  // Stays below the hooks: React needs the same hooks on each render.
  if (isMoving) return <ClientMove matter={matter} onDone={() => setIsMoving(false)} />;
  return (
    <Field label={say("Client")}>
      {(aria) => (
        <div className="flex h-9 items-center gap-2 rounded-control border border-line bg-sunken pr-1 pl-3">
          <output id={aria.id} className="min-w-0 flex-1 truncate" title={client?.name}>
            {client?.name ?? "—"}
          </output>
          <PlainButton size="sm" look="soft" onClick={() => setIsMoving(true)}>
            Move →
          </PlainButton>
        </div>
      )}
    </Field>
  );
}
