/** The files that the user picked in a native dialog, and for which matters: only these may be read and uploaded. */
import { resolve } from "node:path";
import { DAY_MS } from "../../../shared/day-ms";

export const PICK_LIFETIME_MS = DAY_MS;
const MAX_PICKED = 200_000;

export function createPickedFiles(now = Date.now) {
  /** In the order of the last pick. */
  const picks = new Map<string, { matterIds: Set<string>; at: number; size: number }>();
  const isFresh = (at: number) => now() - at <= PICK_LIFETIME_MS;
  const find = (path: string) => {
    const pick = picks.get(path);
    return pick && isFresh(pick.at) ? pick : undefined;
  };

  return {
    add(path: string, matterId: string, size = 0): void {
      for (const [old, { at }] of picks) {
        if (isFresh(at)) break;
        picks.delete(old);
      }
      const matterIds = picks.get(path)?.matterIds ?? new Set();
      if (matterId) matterIds.add(matterId);
      picks.delete(path);
      picks.set(path, { matterIds, at: now(), size });
      for (const [oldest] of picks) {
        if (picks.size <= MAX_PICKED) break;
        picks.delete(oldest);
      }
    },

    requirePicked(path: string): string {
      if (!find(resolve(path))) throw new Error("not a picked file");
      return resolve(path);
    },

    /** As it was when the file was picked. */
    sizeOf: (path: string): number => find(path)?.size ?? 0,

    /** An address of a matter takes only what was picked for it; without a matter on either side there is nothing to mix up. */
    requirePickedFor(path: string, uploadUrl: string): string {
      const pick = find(resolve(path));
      if (!pick) throw new Error("not a picked file");
      const matterId = matterOfUploadUrl(uploadUrl);
      if (matterId && pick.matterIds.size > 0 && !pick.matterIds.has(matterId)) {
        throw new Error("not picked for this matter");
      }
      return resolve(path);
    },
  };
}

/** Storage keys begin with the organisation and the matter. */
export function matterOfUploadUrl(address: string): string | undefined {
  try {
    const path = decodeURIComponent(new URL(address).pathname);
    return /(?:^|\/)org_[^/]+\/matter_([^/]+)\//.exec(path)?.[1];
  } catch {
    return undefined;
  }
}
