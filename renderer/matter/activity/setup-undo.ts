/** Undoes the confirmed setup of a matter, which is offered only while nothing else has happened on it since. */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { errKind, isUserFacingBackendError, reportCaught } from "../../kit";
import { useSay } from "../../platform/firm";

const SAME_MOMENT_MS = 5000;

type Entry = { action: string; timestamp: number };

/** Only as long as nothing else has happened on the matter since. */
export const canUndoSetup = (newest: Entry | undefined, undo: { at: number } | null | undefined): boolean =>
  newest?.action === "matter.setup_confirm" &&
  Boolean(undo) &&
  Math.abs((undo?.at ?? 0) - newest.timestamp) < SAME_MOMENT_MS;

/** Puts people, roles, client and jurisdiction back to what they were before the setup was confirmed. */
export function useSetupUndo(matterId: Id<"projects">, newest: Entry | undefined) {
  const say = useSay();
  const available = useQuery(backend.matterSetup.undoAvailable, { matterId });
  const undo = useMutation(backend.matterSetup.undo);
  const [state, setState] = useState<"idle" | "busy" | "done">("idle");
  const [error, setError] = useState<string>();
  return {
    isOffered: canUndoSetup(newest, available),
    state,
    error,
    undo: async () => {
      setState("busy");
      setError(undefined);
      try {
        await undo({ matterId });
        setState("done");
      } catch (failure) {
        const isTold = isUserFacingBackendError(failure);
        if (!isTold) reportCaught("setup-undo", errKind(failure), { matterId });
        const reason = say("Couldn't undo — only a firm owner or admin can, and only within 30 days.");
        setError(isTold ? failure.data.message : reason);
        setState("idle");
      }
    },
  };
}
