/*
 * Holds sets of files from the moment they arrive until the user confirms or discards them.
 * `startBatch` stores a set and prepares it in the background; `confirmBatch` then hands the
 * result to the upload queue. Views subscribe and read lists that stay the same array until
 * something changes. A set can be discarded while its preparation still runs, so late results are
 * checked against the store before they are written.
 */
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { errName, reportCaught } from "../../kit";
import type { HashDeps } from "./already-in-matter";
import { type IntakeMeta, type IntakePrep, noticesFor, prepareItems } from "./prepare";
import type { IntakeItem, UploadQueue } from "./queue";
import type { UploadCallers } from "./transfer";

type MatterId = Id<"projects">;

/** One set of files between its arrival and the user's word that it may be uploaded. */
export type IntakeBatch = {
  /**
   * The phase decides whether `prep` is there: checking for "awaiting_confirm" is enough for the
   * type checker to know it is set.
   */
  id: string;
  matterId: MatterId;
  total: number;
  hashed: number;
} & ({ phase: "preparing"; prep?: undefined } | { phase: "awaiting_confirm"; prep: IntakePrep });

export type IntakeDeps = HashDeps & {
  enqueueUploads: UploadQueue["enqueueUploads"];
  enqueueNotices: UploadQueue["enqueueUploadNotices"];
};

export function createBatchStore() {
  const batches = new Map<string, IntakeBatch>();
  // Kept apart from the batches, so that views are not handed the functions. Both maps share their
  // ids, and `remove` clears the two together.
  const batchDeps = new Map<string, { deps: IntakeDeps; callers: UploadCallers }>();
  const listeners = new Set<() => void>();
  const snapshots = new Map<string, IntakeBatch[]>();
  let idCount = 0;

  // The snapshots go first; a listener that reads during its call would otherwise be given the old
  // list.
  const notify = () => {
    snapshots.clear();
    for (const listener of listeners) listener();
  };
  const remove = (id: string): boolean => {
    batchDeps.delete(id);
    return batches.delete(id);
  };

  // Never rejects on account of `prepareItems`: a failure there removes the batch and becomes a
  // notice, so the caller needn't wait for it.
  async function prepare(batch: IntakeBatch, items: readonly IntakeItem[], meta: IntakeMeta, deps: IntakeDeps) {
    const { id, matterId, total } = batch;
    // A batch that was discarded meanwhile is not brought back.
    const change = (next: IntakeBatch) => {
      if (!batches.has(id)) return;
      batches.set(id, next);
      notify();
    };
    try {
      const prep = await prepareItems(matterId, items, meta, deps, (hashed) => change({ ...batch, hashed }));
      change({ id, matterId, total, hashed: total, phase: "awaiting_confirm", prep });
    } catch (error) {
      reportCaught("upload-prepare", errName(error), { matterId });
      // Nothing to remove means the user discarded the set already, and an error about it would
      // only puzzle them.
      if (!remove(id)) return;
      const filename = counted(total, "file");
      deps.enqueueNotices(matterId, [{ filename, error: "Couldn't prepare these files — drop them again." }]);
      notify();
    }
  }

  return {
    /** Sorts the files in the background; nothing of them is uploaded before `confirmBatch`. */
    startBatch(
      matterId: MatterId,
      items: readonly IntakeItem[],
      meta: IntakeMeta,
      deps: IntakeDeps,
      callers: UploadCallers,
    ): string {
      // The counter tells apart two sets that arrive in the same millisecond.
      const id = `batch-${Date.now()}-${(idCount++).toString(36)}`;
      // A part of a folder must not pass for the whole, so a set that was cut off is not taken at all.
      if (meta.capped || items.length === 0) {
        const { unreadable = [], capped = false } = meta;
        deps.enqueueNotices(matterId, noticesFor({ blocked: [], duplicates: [], unreadable, capped }));
        // No batch is stored under this id, so confirming it returns undefined and discarding it
        // does nothing.
        return id;
      }
      const batch: IntakeBatch = { id, matterId, total: items.length, hashed: 0, phase: "preparing" };
      // Must be stored before `prepare` starts, which ignores progress and results for an id it
      // can't find.
      batches.set(id, batch);
      batchDeps.set(id, { deps, callers });
      notify();
      void prepare(batch, items, meta, deps);
      return id;
    },
    confirmBatch(id: string): IntakePrep | undefined {
      const prep = batches.get(id)?.prep;
      const [matterId, held] = [batches.get(id)?.matterId, batchDeps.get(id)];
      // Covers a batch that is still being prepared as well as one that is gone, such as on a
      // second press.
      if (!prep || !matterId || !held) return undefined;
      // Removed before anything is queued, so the same set can't be confirmed again from within
      // those calls.
      remove(id);
      held.deps.enqueueNotices(matterId, noticesFor(prep));
      held.deps.enqueueUploads(matterId, prep.toUpload, held.callers);
      notify();
      return prep;
    },
    discardBatch(id: string): void {
      if (remove(id)) notify();
    },
    discardBatchesFor(matterId: MatterId): void {
      const own = [...batches.values()].filter((batch) => batch.matterId === matterId);
      for (const { id } of own) remove(id);
      // Listeners are called once for the whole group, and not at all if the matter had no
      // batches.
      if (own.length > 0) notify();
    },
    subscribeUploadBatches(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    // Gives the same array until the next `notify`. React's external store hooks compare snapshots
    // by identity, and a freshly filtered list at every read would make them render without end.
    getUploadBatches(matterId?: MatterId): IntakeBatch[] {
      const known = snapshots.get(matterId ?? "");
      if (known) return known;
      const list = [...batches.values()].filter((batch) => !matterId || batch.matterId === matterId);
      snapshots.set(matterId ?? "", list);
      return list;
    },
    // Counts batches of all matters, in either phase.
    getPendingBatchCount: (): number => batches.size,
  };
}
