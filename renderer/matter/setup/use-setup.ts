/*
 * Subscribes to a matter's four setup records, derives limitation state and progress from them,
 * and offers the actions that change the limitation date. The derived values are worked out anew
 * on each render, so a mutation shows once its query delivers the new record.
 */
import { useMutation, useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { tellFailure } from "../../kit";
import { useCloseTask } from "../../platform/matter/closed-task";
import { limitationState, setupProgress } from "./setup-rules";

/** Reads the client, fee, engagement letter and limitation date of a matter, and which of them are still missing. */
export function useSetup(matterId: Id<"projects">) {
  // Each query gives undefined while it loads; its item counts as missing until then.
  const matter = useQuery(backend.projects.get, { matterId });
  const fee = useQuery(backend.feeArrangements.current, { matterId });
  const letter = useQuery(backend.engagementLetters.current, { matterId });
  const events = useQuery(backend.matterCalendarEvents.list, { matterId });
  const update = useMutation(backend.projects.update);
  const close = useCloseTask();
  const reopen = useMutation(backend.tasks.setStatus);
  const setup = { matter, fee, letter, events };
  const limitation = limitationState(setup);
  const { open, last } = limitation;
  const setWaived = (solWaived: boolean) =>
    void update({ matterId, solWaived }).catch(tellFailure("matter-setup", { action: "updateMatter" }));
  return {
    matter,
    fee,
    letter,
    limitation,
    progress: setupProgress(setup),
    waive: () => setWaived(true),
    // Does nothing when no date is open.
    markMet: () => open && void close({ id: open._id, title: open.title }, "done"),
    /** Takes back that the date was met or isn't needed. */
    unsettle: () => {
      // The waiver comes first, as it does in limitationState. Otherwise the latest limitation
      // event is opened again.
      if (matter?.solWaived) setWaived(false);
      else if (last) void reopen({ id: last._id, status: "open" }).catch(tellFailure("tasks", { action: "setStatus" }));
    },
  };
}
