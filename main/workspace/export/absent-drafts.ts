/** Fetches the drafts that have no copy on this computer, such as a colleague's, for the export of a matter. */
import { basename } from "node:path";
import type { FunctionReturnType } from "convex/server";
import type { api } from "../../../backend/_generated/api";
import { foldSegment, sanitizePathSegment } from "../../../shared/disk-file-names";
import { GENERATED_DIR, TOLVO_ORIGINALS_DIR } from "../../../shared/workspace-paths";
import type { MatterDocuments } from "../fetch-documents";

type Draft = FunctionReturnType<typeof api.documents.listGeneratedForReconcile>["live"][number];

/** Fetches them beside the matter's own folders: by path, where each one lies. `names` are the files already there. */
export async function fetchAbsentDrafts(
  { downloadTo }: Pick<MatterDocuments, "downloadTo">,
  matterId: string,
  drafts: readonly Draft[],
  names: readonly string[],
): Promise<Map<string, string>> {
  const present = new Set(names.map(foldSegment));
  const fetched = new Map<string, string>();
  for (const { documentId: id, sourcePath, contentUpdatedAt, sizeBytes } of drafts) {
    if (!sourcePath.startsWith(`${GENERATED_DIR}/`) || present.has(foldSegment(sourcePath))) continue;
    // The disk on which it was named may take what this one doesn't, and one refused name would end the whole export.
    const filename = sanitizePathSegment(basename(sourcePath));
    const copy = `${TOLVO_ORIGINALS_DIR}/${id}/${filename}`;
    const times = { createdAt: contentUpdatedAt, changedAt: contentUpdatedAt };
    await downloadTo(matterId, { id, filename, sizeBytes, status: "ready", ...times }, copy);
    fetched.set(sourcePath, copy);
  }
  return fetched;
}
