/** A client who is typed in: the form, the firm's check of the name, and the one call that creates. */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { seenIn } from "../../../shared/matters/seen-conflicts";
import { describeMutationError } from "../../kit";
import { type ConflictHit, MORE_FOUND } from "../../people/conflicts/name-conflict-rules";
import {
  type ClientForm,
  changeClient,
  EMPTY_CLIENT,
  type FirmMember,
  hitsBesides,
  isComplete,
  toClientArgs,
} from "./client-form";

export function useNewClient(props: {
  organizationId: Id<"organizations">;
  members: readonly FirmMember[];
  onCreated: (matterId?: Id<"projects">) => void;
}) {
  const { organizationId, members } = props;
  const createClient = useMutation(backend.clients.createWithOptionalMatter);
  const [form, setForm] = useState<ClientForm>(EMPTY_CLIENT);
  const [hits, setHits] = useState<readonly ConflictHit[]>();
  const [note, setNote] = useState("");
  /** The client on record whom the user named as the same, while other matches still want their note. */
  const [sameClient, setSameClient] = useState<Id<"parties">>();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();

  const create = async (existing?: Id<"parties">, isAnswered = true) => {
    if (isBusy) return;
    setIsBusy(true);
    setError(undefined);
    const needsNote = isAnswered && hits && (!existing || hitsBesides(hits, existing).length > 0);
    const resolution = needsNote && note.trim();
    try {
      const answer = await createClient({
        organizationId,
        ...toClientArgs(form),
        ...(hits && resolution && { conflictResolution: resolution, conflictsSeen: seenIn(hits) }),
        ...(existing && { useExistingPartyId: existing }),
      });
      if ("conflicts" in answer) {
        if (resolution) setError(MORE_FOUND);
        setHits(answer.conflicts);
        setSameClient(existing);
      } else props.onCreated(answer.matterId);
    } catch (failure) {
      setError(describeMutationError("client-create", failure, {}, "Could not create client"));
    }
    setIsBusy(false);
  };

  const canRecord = note.trim() !== "";
  return {
    organizationId,
    members,
    form,
    change: (changed: Partial<ClientForm>) => setForm((before) => changeClient(before, changed)),
    hits,
    note,
    setNote,
    sameClient,
    /** Creates at once when nothing else is found, also by the client's other names. A note counts for what was shown. */
    takeSameClient: (partyId: Id<"parties">) => {
      if (sameClient === partyId) setSameClient(undefined);
      else void create(partyId, false);
    },
    back: () => {
      setHits(undefined);
      setSameClient(undefined);
      setNote("");
    },
    canSubmit: !isBusy && (hits ? canRecord : isComplete(form)),
    submit: () => create(sameClient),
    isBusy,
    error,
    setError,
  };
}

export type NewClient = ReturnType<typeof useNewClient>;
