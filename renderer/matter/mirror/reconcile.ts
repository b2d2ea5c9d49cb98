/** What is to be done so that the matter's generated files here and those of the firm agree, without losing either. */
import type { FunctionReturnType } from "convex/server";
import type { api } from "../../../backend/_generated/api";

export type CloudListing = FunctionReturnType<typeof api.documents.listGeneratedForReconcile>;
export type LocalVersion = { relativePath: string; fileSize: number; modified?: string };

/**
 * Each kind carries just what its step needs. The two that weigh a local time carry it as a
 * number, with 0 for unknown.
 */
export type ReconcileAction =
  | { kind: "upload"; relativePath: string }
  | {
      kind: "pullCloud";
      relativePath: string;
      documentId: NonNullable<CloudListing["live"][number]["documentId"]>;
      cloudUpdatedAt: number;
      localModifiedAt: number;
    }
  | { kind: "deleteLocal"; relativePath: string; deletedAt: number }
  | { kind: "conflict"; relativePath: string; deletedAt: number; localModifiedAt: number };

/** Two computers' clocks may differ by this much. */
const RECONCILE_CLOCK_SKEW_MS = 60_000;

/** The actions in the order of the local files; a file in step needs none. */
export function planWorkProductReconcile(
  local: readonly LocalVersion[],
  { live, deleted }: Pick<CloudListing, "live" | "deleted">,
  { skewMs = RECONCILE_CLOCK_SKEW_MS }: { skewMs?: number } = {},
): ReconcileAction[] {
  const liveByPath = new Map(live.map((row) => [row.sourcePath, row]));
  const deletedAtByPath = new Map<string, number>();
  for (const { sourcePath, deletedAt } of deleted) {
    // A path may have been deleted more than once; the latest time counts, whatever the order of
    // the rows.
    deletedAtByPath.set(sourcePath, Math.max(deletedAt, deletedAtByPath.get(sourcePath) ?? 0));
  }

  return local.flatMap(({ relativePath, fileSize, modified = "" }): ReconcileAction[] => {
    // An unreadable time stays NaN here, and every comparison with NaN is false. The two tests
    // below are worded to rely on that.
    const localTime = Date.parse(modified);
    const localModifiedAt = Number.isNaN(localTime) ? 0 : localTime;
    const row = liveByPath.get(relativePath);
    // A live row settles the matter, even when the same path was deleted at some time.
    if (row) {
      const { sizeBytes, contentUpdatedAt: cloudUpdatedAt, documentId } = row;
      // Equal size counts as in step, whatever the times say.
      if (sizeBytes === fileSize) return [];
      // With a local change at minute 10 and one minute of skew, a cloud time of 10.5 uploads and
      // 12 pulls. Writing this as a plain "less than" would turn a file of unknown age from a pull
      // into an upload.
      const isCloudNewer = cloudUpdatedAt !== undefined && !(localTime + skewMs >= cloudUpdatedAt);
      return documentId && isCloudNewer
        ? [{ kind: "pullCloud", relativePath, documentId, cloudUpdatedAt, localModifiedAt }]
        : [{ kind: "upload", relativePath }];
    }
    const deletedAt = deletedAtByPath.get(relativePath);
    if (deletedAt === undefined) return [{ kind: "upload", relativePath }];
    // For a change at minute 10, a deletion at 9.5 reaches 10.5 with the skew and deletes; one at
    // 8 reaches only 9 and is a conflict. An unknown age is a conflict too, so the file stays.
    return localTime <= deletedAt + skewMs
      ? [{ kind: "deleteLocal", relativePath, deletedAt }]
      : [{ kind: "conflict", relativePath, deletedAt, localModifiedAt }];
  });
}
