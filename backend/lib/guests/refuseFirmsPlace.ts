/** Whether a guest may put a file of theirs into a folder: not in the place of the firm's file of that name. */
import { diskKey, sanitizePathSegment } from "../../../shared/disk-file-names";
import { sourceRelPath } from "../../../shared/workspace-paths";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { documentsAlike } from "../../relatedMattersAgent";
import { invalid } from "../errors";

type Placed = Pick<Doc<"documents">, "_id" | "filename" | "relativePath">;

const placeOf = ({ _id: id, filename, relativePath }: Placed): string =>
  diskKey(sourceRelPath({ id, filename, relativePath, createdAt: 0 }));

/**
 * Of two files of one name in one folder the older keeps it on everybody's computer. A guest's older file, moved or
 * brought back there, would be read wherever a chat or a paper names the firm's.
 */
export async function refuseFirmsPlace(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  file: Placed & Pick<Doc<"documents">, "uploadedBy">,
): Promise<void> {
  const alike = await documentsAlike(ctx, matter, sanitizePathSegment(file.filename));
  const isTaken = alike.some(
    (other) => other.uploadedBy !== file.uploadedBy && !other.archivedAt && placeOf(other) === placeOf(file),
  );
  if (isTaken) invalid(`That folder has another file “${file.filename}” already. Choose another folder.`);
}
