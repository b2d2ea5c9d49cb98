/** What is to be done so that the matter's generated files here and those of the firm agree, without losing either. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { GeneratedFileEntry } from "../../../bridge/records";
import { cleanRelPath } from "../../../shared/disk-file-names";

export type CloudListing = FunctionReturnType<typeof backend.documents.listGeneratedForReconcile>;
export type CloudVersion = Pick<CloudListing["live"][number], "sourcePath" | "documentId" | "contentUpdatedAt"> & {
  /** The path of the paper that was changed at the same time. */
  besides?: string | undefined;
};

export type ReconcileAction = { file: GeneratedFileEntry } & (
  | { kind: "upload" | "deleteLocal" | "conflict" | "findings" }
  | { kind: "pullCloud"; documentId: CloudVersion["documentId"]; cloudUpdatedAt: number }
);

/**
 * The actions in the order of the local files; a file in step needs none. Only what the firm has had is replaced or
 * removed here. Sizes and clocks don't tell that: a date corrected offline leaves the size, and is older than a
 * colleague's version of the afternoon.
 */
export function planWorkProductReconcile(
  local: readonly GeneratedFileEntry[],
  { live, deleted, byGuest }: Pick<CloudListing, "live" | "deleted" | "byGuest">,
): ReconcileAction[] {
  const liveByPath = new Map(live.map((row) => [row.sourcePath, row]));
  const gone = new Map(deleted.map((row) => [row.sourcePath, row]));

  return local.flatMap((file): ReconcileAction[] => {
    const path = cleanRelPath(file.relativePath);
    const isSaved = file.cloudUpdatedAt !== undefined;
    const row = liveByPath.get(path);
    if (row) {
      const { documentId, contentUpdatedAt: cloudUpdatedAt, isUnsettled } = row;
      if (!isSaved) return [{ kind: "upload", file }];
      if (file.cloudUpdatedAt !== cloudUpdatedAt) return [{ kind: "pullCloud", file, documentId, cloudUpdatedAt }];
      return isUnsettled ? [{ kind: "findings", file }] : [];
    }
    const former = gone.get(path);
    // Somebody of the firm has used this computer: what is closed to its guests would go up as this one's own.
    if (!former && isSaved && byGuest) return [{ kind: "deleteLocal", file }];
    // What was written under an old name belongs into the paper that has a new one.
    if (!former || (former.isRenamed && !isSaved)) return [{ kind: "upload", file }];
    // The firm has got it since: the list is older.
    if (!former.isRenamed && (file.cloudUpdatedAt ?? 0) > former.deletedAt) return [];
    return [{ kind: isSaved ? "deleteLocal" : "conflict", file }];
  });
}
