/*
 * Lists the documents pinned to a party on one matter and, below them, suggested ones with the
 * reason for each. Both lists are live Convex queries for the same matter and party. Pinning and
 * unpinning keep no local state: they call a mutation, and the rows change when the queries
 * deliver new results. Rows of both kinds open their document through the caller's callback.
 */
import { useMutation, useQuery } from "convex/react";
import { FileText, X } from "lucide-react";
import type { ReactNode } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { GroupHead, SecondaryButton, tellFailure } from "../../kit";
import type { OpenDocument } from "../../platform/matter/open-document";

/** The papers of the matter that name one of its parties, and those that may. */
export function PartyDocuments(props: {
  matterId: Id<"projects">;
  partyId: Id<"parties">;
  onOpenDocument: OpenDocument;
}) {
  const { matterId, partyId, onOpenDocument } = props;
  // Undefined while loading and an empty list when nothing is pinned. The sentence about no
  // documents needs both lists to be empty, so it does not flash up before the answers are in.
  const pins = useQuery(backend.partyDocuments.listForParty, { matterId, partyId });
  // The heading appears only with at least one suggestion. A suggestion is keyed by its document,
  // whereas a pin has an id of its own.
  const suggested = useQuery(backend.partyDocuments.suggest, { matterId, partyId });
  // Takes all three ids, because a pin ties a document to a party on this matter.
  const pin = useMutation(backend.partyDocuments.pin);
  // Takes the id of the pin and not that of the document, which is used only to open it. The click
  // does not wait for the answer; a failure is caught and handed to tellFailure, so no rejection
  // is left unhandled.
  const unpin = useMutation(backend.partyDocuments.unpin);
  // The unpin button is made transparent and not removed, so it can still be reached with the
  // keyboard, and focus within the row shows it just as hovering does. Whether a row is dashed
  // hangs on its reason alone, which pinned rows do not pass.
  return (
    <section className="grid grid-cols-[minmax(0,1fr)] gap-2">
      <GroupHead label="Documents" />
      {pins?.map(({ _id, documentId, filename }) => (
        <PaperRow key={_id} filename={filename} onOpen={() => onOpenDocument(documentId)}>
          <button
            type="button"
            aria-label={`Unpin ${filename}`}
            data-tip="Unpin"
            onClick={() => void unpin({ id: _id }).catch(tellFailure("party-documents", { action: "unpin" }))}
            className="relative z-1 inline-grid size-7 flex-none place-items-center rounded-control text-muted opacity-0 group-focus-within/row:opacity-100 group-hover/row:opacity-100 hover:bg-sunken hover:text-ink"
          >
            <X aria-hidden="true" className="icon icon-sm" />
          </button>
        </PaperRow>
      ))}
      {suggested && suggested.length > 0 && (
        <>
          <h3 className="mt-2 text-small text-muted">Suggested from the record</h3>
          {suggested.map(({ documentId, filename, reason }) => (
            <PaperRow key={documentId} filename={filename} reason={reason} onOpen={() => onOpenDocument(documentId)}>
              <SecondaryButton
                size="sm"
                aria-label={`Pin ${filename}`}
                data-tip="Pin to this party"
                className="relative z-1"
                onClick={() =>
                  void pin({ matterId, partyId, documentId }).catch(tellFailure("party-documents", { action: "pin" }))
                }
              >
                Pin
              </SecondaryButton>
            </PaperRow>
          ))}
        </>
      )}
      {pins?.length === 0 && suggested?.length === 0 && (
        <p className="text-muted">
          No linked documents. Documents that name this party will be suggested here as the matter is analyzed.
        </p>
      )}
    </section>
  );
}

/** A paper of the party; dashed while it is only a suggestion. */
const PaperRow = (props: { filename: string; reason?: string; onOpen: () => void; children: ReactNode }) => (
  <div
    className={`group/row relative flex min-h-10 items-center gap-3 rounded-control border px-3 py-1.5 hover:bg-hover ${
      props.reason ? "border-dashed border-line-strong" : "border-line"
    }`}
  >
    <FileText aria-hidden="true" className={`icon icon-sm ${props.reason ? "text-faint" : "text-soft"}`} />
    <div className="min-w-0 flex-1">
      <button
        type="button"
        dir="auto"
        title={props.filename}
        onClick={props.onOpen}
        className="opens max-w-full truncate text-left"
      >
        {props.filename}
      </button>
      {props.reason && <p className="text-small text-muted">{props.reason}</p>}
    </div>
    {props.children}
  </div>
);
