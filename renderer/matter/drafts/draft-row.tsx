/** A draft in the list of work product that can be marked as done, reopened or deleted. */
import { useAction, useMutation } from "convex/react";
import { Trash2 } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { FileTypeIcon, formatDate, ListRow, PlainButton, RowActions, Stamp, tellFailure } from "../../kit";
import type { OpenDocument } from "../../platform/matter/open-document";
import { DeleteDocModal } from "./delete-doc-modal";
import { COLUMNS, CREATED, FIGURE } from "./draft-columns";
import type { WorkProductItem } from "./draft-rules";
import { lastChanged } from "./sort-drafts";

/**
 * What the stamp says for each status, and the one step that leads on from it. "reviewed" and
 * "final" look alike and both reopen to "draft"; a superseded draft has no step and so no button.
 * `as const` keeps each `to` as narrow as `flip` demands.
 */
const STATUS = {
  draft: { label: "Draft", tone: "slate", toggle: { label: "Mark done", to: "final" } },
  reviewed: { label: "Done", tone: "green", toggle: { label: "Reopen", to: "draft" } },
  final: { label: "Done", tone: "green", toggle: { label: "Reopen", to: "draft" } },
  superseded: { label: "Superseded", tone: "slate", toggle: undefined },
} as const;

/** A draft that the assistant keeps a record of. */
type DraftRowProps = { draft: WorkProductItem; mayWrite: boolean; mayErase: boolean; onOpen: OpenDocument };

/**
 * Talks to the backend itself, so the list passes no handlers for status or deletion. `mayWrite`
 * governs the status button and `mayErase` the bin, independently of each other. A draft without a
 * `documentId` has nothing to open, and its title is plain text instead of a button.
 */
export function DraftRow({ draft, mayWrite, mayErase, onOpen }: DraftRowProps) {
  const { _id: workProductId, title, documentId, createdAt } = draft;
  const setStatus = useMutation(backend.workProduct.setStatus);
  // An action and not a mutation: in Convex it doesn't run as one database transaction, as
  // `setStatus` does. Its promise goes to the modal, which is mounted while `isDeleting` is set.
  const remove = useAction(backend.workProductNode.remove);
  const [isToggling, setIsToggling] = useState(false);
  const [isDeleting, setIsDeleting] = useState(false);
  // Needs an entry for every status a draft can have; without one the row would throw while it
  // renders.
  const { label, tone, toggle } = STATUS[draft.status];
  // "Mark done" on a draft calls this with "final", "Reopen" with "draft". The label changes once
  // the `draft` prop brings the new status, since nothing is set ahead of the answer.
  const flip = async (status: "final" | "draft") => {
    if (isToggling) return;
    setIsToggling(true);
    // The failure is caught inside the awaited chain, so the button is released after a refused
    // change too, provided the handler doesn't throw.
    await setStatus({ workProductId, status }).catch(tellFailure("work-product-status", { workProductId }));
    setIsToggling(false);
  };
  return (
    <ListRow className={COLUMNS}>
      <FileTypeIcon fileType="docx" filename={`${title}.docx`} size={22} />
      {documentId ? (
        <button
          type="button"
          dir="auto"
          title={title}
          onClick={() => onOpen(documentId)}
          className="opens truncate text-left"
        >
          {title}
        </button>
      ) : (
        <span dir="auto" title={title} className="truncate text-left">
          {title}
        </span>
      )}
      <span className={FIGURE}>—</span>
      <span className={FIGURE}>—</span>
      <span className={CREATED}>{formatDate(createdAt)}</span>
      <span className={FIGURE}>{formatDate(lastChanged(draft))}</span>
      <span className="flex items-center justify-end gap-1">
        {mayWrite && toggle && (
          <RowActions>
            <PlainButton size="xs" disabled={isToggling} onClick={() => void flip(toggle.to)}>
              {isToggling ? "…" : toggle.label}
            </PlainButton>
          </RowActions>
        )}
        <Stamp tone={tone}>{label}</Stamp>
        {mayErase && (
          <RowActions>
            <button
              type="button"
              aria-label={`Delete ${title}`}
              data-tip="Delete"
              onClick={() => setIsDeleting(true)}
              className="grid size-7 place-items-center rounded-control text-muted hover:bg-sunken hover:text-danger"
            >
              <Trash2 aria-hidden="true" className="icon icon-sm" />
            </button>
          </RowActions>
        )}
      </span>
      {isDeleting && (
        <DeleteDocModal
          filename={title}
          onConfirm={() => remove({ workProductId })}
          onClose={() => setIsDeleting(false)}
        />
      )}
    </ListRow>
  );
}
