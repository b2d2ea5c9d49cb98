/**
 * The questions asked on the Files page before documents or folders are moved or deleted, and before sets are named or
 * deleted.
 */
import { useMutation } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { ConfirmModal } from "../../kit";
import { FolderMappingSheet } from "../folders/folder-mapping-sheet";
import { DeleteDocumentModal, MoveToFolderModal, SetNameModal } from "./dialogs";
import type { CaseFileView } from "./use-case-file";
import type { DocumentActions } from "./use-document-actions";

/**
 * Short name for the ids that the dialogs and callbacks pass around.
 */
type DocumentId = Id<"documents">;

/** What is open over the page; one at a time. */
export type Open =
  | { kind: "move"; ids: DocumentId[] }
  | { kind: "delete"; id: DocumentId }
  | { kind: "delete-folder"; path: string }
  | { kind: "new-set" | "rename-set" | "delete-set" | "map-folders" };

/**
 * Turns `open` into the one dialog that belongs to it. The caller owns that state: each dialog
 * gets `onClose`, and nothing is closed from here. Moving, deleting and archiving documents goes
 * through `actions`, while renaming and deleting a set call their mutations directly.
 */
export function OpenDialog(props: {
  open: Open;
  matterId: Id<"projects">;
  file: CaseFileView;
  actions: DocumentActions;
  /**
   * Serves only the sentence in the "New set" dialog; `actions.ticked` knows by itself which
   * documents are meant.
   */
  tickedCount: number;
  /**
   * Lets the caller let go of the document, for example if it is still selected.
   */
  onDeleted: (id: DocumentId) => void;
  onClose: () => void;
}) {
  const { open, matterId, file, actions, tickedCount, onClose } = props;
  const renameSet = useMutation(backend.documentSets.renameSet);
  const deleteSet = useMutation(backend.documentSets.deleteSet);
  // Taken from the live view and not from `open`, so the two dialogs about a set render nothing
  // once no set is active.
  const { activeSet } = file;
  switch (open.kind) {
    // The ids were fixed when the dialog was opened, so the count and the move concern the same
    // documents.
    case "move":
      return (
        <MoveToFolderModal
          count={open.ids.length}
          existingFolders={file.folderPaths}
          onSubmit={(folder) => actions.move(open.ids, folder)}
          onClose={onClose}
        />
      );
    // The document is looked up among all rows and not among the filtered ones, so a filter can't
    // hide it from its own dialog. It is undefined while no row has that id.
    case "delete":
      return (
        <DeleteDocumentModal
          document={file.rows?.find(({ _id }) => _id === open.id)}
          onArchive={() => void actions.one.archive(open.id, true)}
          onDelete={() => {
            // The removal is started but not awaited, so `onDeleted` runs before its outcome is
            // known.
            void actions.one.remove(open.id);
            props.onDeleted(open.id);
          }}
          onClose={onClose}
        />
      );
    case "delete-folder": {
      // The slash keeps neighbours with a similar name out: for "Court" it counts "Court/a.pdf"
      // and "Court/2024/b.pdf", but not "Courtroom/c.pdf". Counting in `whole` makes the number
      // independent of set, designation and search. Documents without a path are not counted, and
      // before the first rows have come the count is 0.
      const count = file.whole?.filter(({ relativePath }) => relativePath?.startsWith(`${open.path}/`)).length ?? 0;
      return (
        <ConfirmModal
          open
          tone="danger"
          title="Delete folder"
          body={
            <p>
              Delete <strong className="font-semibold">{open.path}</strong> and all its subfolders? Tolvo no longer
              works with {count === 1 ? "its document" : `its ${counted(count, "document")}`},{" "}
              {count === 1 ? "which is archived and can be" : "which are archived and can be"} restored any time from
              “Archived” at the end of the list.
            </p>
          }
          confirmLabel="Delete folder"
          busyLabel="Deleting…"
          onConfirm={() => actions.archiveFolder(open.path)}
          onClose={onClose}
        />
      );
    }
    // Creating the set and adding the ticked documents are one action, which gets the name as it
    // was submitted.
    case "new-set":
      return (
        <SetNameModal
          title="New set"
          description={`The ${tickedCount} selected ${tickedCount === 1 ? "document" : "documents"} will be added to it.`}
          submitLabel="Create set"
          busyLabel="Creating…"
          initialName=""
          onSubmit={actions.ticked.addToNewSet}
          onClose={onClose}
        />
      );
    // `foldersToMap` stays empty until the whole list has come, so the sheet has nothing to offer
    // before that.
    case "map-folders":
      return (
        <FolderMappingSheet matterId={matterId} folders={file.foldersToMap} onClose={onClose} onApplied={() => {}} />
      );
    // The id comes from the set that is active at the moment of submitting, the same one whose
    // name fills the field.
    case "rename-set":
      return activeSet ? (
        <SetNameModal
          title="Rename set"
          submitLabel="Rename"
          busyLabel="Renaming…"
          initialName={activeSet.name}
          onSubmit={(name) => renameSet({ setId: activeSet.id, name })}
          onClose={onClose}
        />
      ) : null;
    // Afterwards the filter needs no clearing: when the set leaves the live list, `activeSet`
    // becomes undefined and the view stops narrowing by members.
    case "delete-set":
      return activeSet ? (
        <ConfirmModal
          open
          tone="danger"
          title="Delete set"
          body={
            <p>
              Delete the set <strong className="font-semibold">{activeSet.name}</strong>? The documents stay — only this
              grouping is removed.
            </p>
          }
          confirmLabel="Delete set"
          busyLabel="Deleting…"
          onConfirm={() => deleteSet({ setId: activeSet.id })}
          onClose={onClose}
        />
      ) : null;
  }
}
