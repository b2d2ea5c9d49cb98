/** One note of the matter with its date and author, to be changed or deleted. */
import { useMutation } from "convex/react";
import { Trash2 } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { shorten } from "../../../shared/text/cut-text";
import { ConfirmModal, formatDate, relativeTime } from "../../kit";
import { NoteEditor } from "./note-editor";
import type { MatterNote } from "./note-rules";

type NoteRowProps = {
  matterId: Id<"projects">;
  note: MatterNote;
  /**
   * Governs the reading view: without it the text is a plain paragraph and there is no delete
   * button. An editor that is already open is not closed by it.
   */
  canWrite: boolean;
  /** Somebody deleted the note while its editor was open. */
  isGone: boolean;
  /**
   * Kept by the parent, unlike the delete dialog's state, which lives in the row.
   */
  isEditing: boolean;
  onEditingChange: (isEditing: boolean) => void;
};
/**
 * Limits the quotation in the delete dialog; the row itself shows the note in full.
 */
const QUOTED_CHARS = 90;

export function NoteRow({ matterId, note, canWrite, isGone, isEditing, onEditingChange }: NoteRowProps) {
  const remove = useMutation(backend.memories.removeNote);
  const [isDeleting, setIsDeleting] = useState(false);
  const { content } = note;
  // Returns after all hooks have been called, so their order is the same in both views, as React
  // requires. While editing, the date, the author and the delete dialog are not rendered.
  if (isEditing) {
    return (
      <li className="py-2">
        <NoteEditor matterId={matterId} note={note} isGone={isGone} onDone={() => onEditingChange(false)} />
      </li>
    );
  }
  // In a narrow container the date and the author are hidden, which leaves two grid columns
  // instead of four. The delete button is made transparent rather than removed, so the keyboard
  // can still reach it, and focus makes it visible. createdAt has to be a valid time, since
  // toISOString throws on an invalid date. The promise of the removal is returned to the dialog,
  // which closes through onClose.
  return (
    <li className="group/note grid grid-cols-[minmax(0,1fr)_24px] items-baseline gap-x-3 rounded-control py-1 hover:bg-hover @xl:grid-cols-[56px_minmax(0,1fr)_auto_24px]">
      <time
        dateTime={new Date(note.createdAt).toISOString()}
        data-tip={relativeTime(note.createdAt)}
        className="hidden text-small text-muted @xl:block"
      >
        {formatDate(note.createdAt)}
      </time>
      {canWrite ? (
        <button
          type="button"
          dir="auto"
          title="Edit note"
          onClick={() => onEditingChange(true)}
          className="min-w-0 max-w-thread text-left whitespace-pre-wrap wrap-anywhere"
        >
          {content}
        </button>
      ) : (
        <p dir="auto" className="min-w-0 max-w-thread whitespace-pre-wrap wrap-anywhere">
          {content}
        </p>
      )}
      <span className="max-w-40 truncate font-mono text-stamp text-muted @max-xl:hidden" title={note.author}>
        {note.author}
      </span>
      {canWrite && (
        <button
          type="button"
          aria-label="Delete note"
          data-tip="Delete note"
          onClick={() => setIsDeleting(true)}
          className="grid size-6 place-items-center self-start rounded-control text-muted opacity-0 group-hover/note:opacity-100 hover:text-danger focus-visible:opacity-100"
        >
          <Trash2 aria-hidden="true" className="icon icon-sm" />
        </button>
      )}
      <ConfirmModal
        open={isDeleting}
        title="Delete this note?"
        body={
          <>
            <p className="truncate italic">"{shorten(content, QUOTED_CHARS)}"</p>
            <p className="mt-2">It will also leave Tolvo's context on this matter.</p>
          </>
        }
        confirmLabel="Delete note"
        busyLabel="Deleting…"
        tone="danger"
        onConfirm={() => remove({ matterId, memoryId: note._id })}
        onClose={() => setIsDeleting(false)}
      />
    </li>
  );
}
