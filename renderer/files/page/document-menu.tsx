/*
 * Shows the context menu of one document with just the actions that its archived state and the
 * user's rights allow, sending some straight to `actions` and handing details, moving and deleting
 * back to the caller.
 */
import { ContextMenu, RowMenuItem } from "../../kit";
import type { CaseFileView } from "./use-case-file";
import type { DocumentActions } from "./use-document-actions";

/** What can be done with one document of the list. */
export function DocumentMenu(props: {
  place: { x: number; y: number };
  doc: CaseFileView["listed"][number] | undefined;
  actions: DocumentActions;
  canWrite: boolean;
  canErase: boolean;
  onDetails: () => void;
  onMove: () => void;
  onDelete: () => void;
  onClose: () => void;
}) {
  const { place, doc, canWrite, onClose } = props;
  if (!doc) return null;
  const { one } = props.actions;
  const { _id, filename, archivedAt } = doc;
  // Without write access, one may still move, archive and restore a document marked `isOwn`;
  // moving to the drafts asks for `canWrite` itself.
  const mayMove = canWrite || doc.isOwn;
  const item = (label: string, act: () => unknown, tone?: "danger") => (
    <RowMenuItem
      label={label}
      tone={tone}
      onClick={() => {
        // The menu goes first, so that it doesn't stand over a dialog that the action opens. The
        // action's result is not awaited.
        onClose();
        void act();
      }}
    />
  );
  return (
    <ContextMenu x={place.x} y={place.y} onClose={onClose}>
      {item("Details", props.onDetails)}
      {item("Download", () => one.download(_id, filename))}
      {mayMove && archivedAt && item("Restore from archive", () => one.archive(_id, false))}
      {mayMove && !archivedAt && item("Move to folder", props.onMove)}
      {canWrite && !archivedAt && item("Move to Drafts", () => one.toDrafts(_id))}
      {mayMove && !archivedAt && item("Archive", () => one.archive(_id, true))}
      {props.canErase && item("Delete", props.onDelete, "danger")}
    </ContextMenu>
  );
}
