/** Saves each changed field of the matter's record, and says so when that failed. */
import type { OptimisticUpdate } from "convex/browser";
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { describeMutationError, notify, unsavedDuring, useShown } from "../../kit";
import type { MatterRecord } from "../../platform/matter/matter-record";

export type RecordPatch = Omit<FunctionArgs<typeof backend.projects.update>, "matterId">;
/** True when the record has it. */
export type SaveRecord = (patch: RecordPatch) => Promise<boolean>;

export function useSaveRecord({ _id: matterId }: MatterRecord): { save: SaveRecord; error: string | undefined } {
  const update = useMutation(backend.projects.update).withOptimisticUpdate(showAtOnce);
  const [error, setError] = useState<string>();
  const isShown = useShown();
  const save: SaveRecord = async (patch) => {
    setError(undefined);
    try {
      await unsavedDuring(() => update({ matterId, ...patch }));
      return true;
    } catch (failure) {
      const fallback = "Couldn't save that change — try again.";
      const problem = describeMutationError("matter-settings", failure, { matterId }, fallback);
      // Leaving the page saves its last field.
      if (isShown.current) setError(problem);
      else notify(`Matter settings: ${problem}`, { tone: "bad" });
      return false;
    }
  };
  return { save, error };
}

/** Whoever opens a field again while its text is on its way finds that text, not the one before. */
const showAtOnce: OptimisticUpdate<FunctionArgs<typeof backend.projects.update>> = (store, { matterId, ...patch }) => {
  const matter = store.getQuery(backend.projects.get, { matterId });
  const fields = Object.entries(patch).map(([field, value]) => [field, value === "" ? undefined : value]);
  if (matter) store.setQuery(backend.projects.get, { matterId }, { ...matter, ...Object.fromEntries(fields) });
};
