/** Takes the local copies of those matters away that are erased, or that this person may no longer open. */
import type { ConvexReactClient } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Api } from "../../../bridge/channels";
import { errorCode } from "../../../shared/reports";
import { reportCaught } from "../../kit/report";
import { readStoredJson } from "../../kit/stored";

const UNTOLD_KEY = "tolvo.reclaimedMatters";

type Surroundings = {
  client: Pick<ConvexReactClient, "query" | "mutation">;
  files: Pick<Api["workspace"], "listLocalMatterIds" | "reclaimMatter">;
  storage: Pick<Storage, "getItem" | "setItem">;
  signal: AbortSignal;
};

/**
 * Makes up for earlier acknowledgements first, then asks the backend about the folders that are
 * here. A failure is reported and not thrown, so the caller can't tell from the promise whether
 * the sweep got through.
 */
export async function sweepLocalMatters({ client, files, storage, signal }: Surroundings): Promise<void> {
  /** Removed here, while the backend could not be told yet. */
  const kept = readStoredJson(UNTOLD_KEY, () => storage);
  // Anything but an array counts as an empty list.
  const untold = new Set<string>(Array.isArray(kept) ? kept : []);
  const keepUntold = () => storage.setItem(UNTOLD_KEY, JSON.stringify([...untold]));
  // Catches its own errors, so one matter that can't be acknowledged doesn't end the sweep for
  // those after it. The id then stays in the stored list for the next run.
  const acknowledge = async (matterId: string) => {
    try {
      await client.mutation(backend.projects.ackLocalReclaim, { matterId });
      untold.delete(matterId);
      keepUntold();
    } catch (error) {
      reportCaught("mirror-reclaim-sweep", `reclaim ack failed: ${errorCode(error)}`);
    }
  };

  try {
    for (const matterId of Array.from(untold)) await acknowledge(matterId);
    const matterIds = await files.listLocalMatterIds();
    if (signal.aborted || matterIds.length === 0) return;
    for (const { matterId, state, isErased } of await client.query(backend.projects.localMirrorStates, { matterIds })) {
      if (signal.aborted) return;
      // A folder that reclaimMatter did not remove must not be acknowledged as gone.
      if (state !== "reclaim" || !(await files.reclaimMatter(matterId, isErased))) continue;
      // Stored before the backend is told: if the program ends between the two, the next sweep
      // still knows of it.
      untold.add(matterId);
      keepUntold();
      await acknowledge(matterId);
    }
  } catch (error) {
    reportCaught("mirror-reclaim-sweep", `sweep failed: ${errorCode(error)}`);
  }
}
