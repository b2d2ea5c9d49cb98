import { useMutation, useQuery } from "convex/react";
import { FileText, X } from "lucide-react";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { capitalized } from "../../../shared/capitalized";
import {
  Drawer,
  EditButton,
  Fact,
  Facts,
  formatPhone,
  GroupHead,
  LINK,
  LinkButton,
  SecondaryButton,
  SectionErrorBoundary,
  Stamp,
  tellFailure,
} from "../../kit";
import type { OpenDocument } from "../../platform/open-document";
import type { PartyRecord } from "../directory";
import { PartyFace } from "../party-face";
import { partyRoleLabel } from "../party-roles";
import { MatterNotes } from "./matter-notes";
import { PartyEditModal } from "./party-edit-modal";

type PartySheetProps = {
  matterId: Id<"projects">;
  /** Open while there is one. */
  partyId: Id<"parties"> | undefined;
  onClose: () => void;
  onOpenDocument: OpenDocument;
  /** The part of the page over which it slides. */
  within?: HTMLElement | null;
};

/** One party on one matter: how to reach them, what holds about them here, and the papers that name them. */
export function PartySheet(props: PartySheetProps) {
  const { matterId, onClose } = props;
  // It slides out with whom it showed.
  const [shown, setShown] = useState(props.partyId);
  if (props.partyId && props.partyId !== shown) setShown(props.partyId);
  const party = useQuery(backend.parties.get, shown ? { partyId: shown } : "skip");
  const links = useQuery(backend.matterParties.list, shown ? { matterId } : "skip");
  const [isEditing, setIsEditing] = useState(false);
  const link = links?.find(({ partyId }) => partyId === shown);
  const edit = () => setIsEditing(true);
  return (
    <>
      <Drawer
        open={props.partyId !== undefined}
        onClose={onClose}
        within={props.within}
        widthPx={520}
        title={
          <div className="flex min-w-0 items-center gap-3">
            {party && <PartyFace name={party.name} entityType={party.entityType} size="md" />}
            <div className="min-w-0">
              <h2 dir="auto" className="truncate text-left text-head leading-5 font-semibold" title={party?.name}>
                {party === undefined ? "Loading…" : (party?.name ?? "Not found")}
              </h2>
              {link && <p className="text-small text-muted">{partyRoleLabel(link.role)}</p>}
            </div>
          </div>
        }
        actions={party && <EditButton label="Edit details" onClick={edit} />}
      >
        {party === null && <p className="px-6 py-5 text-muted">This person’s record isn’t available to you.</p>}
        {party && (
          <SectionErrorBoundary key={party._id} section="party-sheet" className="m-6">
            <div className="grid grid-cols-[minmax(0,1fr)] gap-7 px-6 py-5">
              <Contact party={party} onEdit={edit} />
              {link && <MatterNotes key={link._id} matterId={matterId} id={link._id} stored={link.matterNotes} />}
              <SectionErrorBoundary section="party-documents">
                <Documents matterId={matterId} partyId={party._id} onOpenDocument={props.onOpenDocument} />
              </SectionErrorBoundary>
            </div>
          </SectionErrorBoundary>
        )}
      </Drawer>
      {isEditing && party && <PartyEditModal partyId={party._id} onClose={() => setIsEditing(false)} />}
    </>
  );
}

function Contact({ party, onEdit }: { party: PartyRecord; onEdit: () => void }) {
  const { email, phones, addresses } = party;
  const preferred = (entry: { preferred?: boolean }) =>
    entry.preferred && (
      <>
        {" "}
        <Stamp tone="plain">preferred</Stamp>
      </>
    );
  return (
    <section className="grid grid-cols-[minmax(0,1fr)] gap-3">
      <GroupHead label="Contact" />
      {!email && phones.length + addresses.length === 0 ? (
        <p className="text-muted">
          No contact info yet. <LinkButton onClick={onEdit}>Add details</LinkButton>.
        </p>
      ) : (
        <Facts look="caps">
          {email && (
            <Fact label="Email">
              <a href={`mailto:${email}`} className={LINK}>
                {email}
              </a>
            </Fact>
          )}
          {phones.map((phone, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: they have no other mark, and keep their places
            <Fact key={`phone ${place}`} label={capitalized(phone.kind)}>
              {formatPhone(phone.number)}
              {phone.extension && ` ext. ${phone.extension}`}
              {preferred(phone)}
            </Fact>
          ))}
          {addresses.map((address, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: as above
            <Fact key={`address ${place}`} label={capitalized(address.kind)}>
              <span className="whitespace-pre-line">{address.value}</span>
              {preferred(address)}
            </Fact>
          ))}
        </Facts>
      )}
    </section>
  );
}

function Documents(props: { matterId: Id<"projects">; partyId: Id<"parties">; onOpenDocument: OpenDocument }) {
  const { matterId, partyId, onOpenDocument } = props;
  const pins = useQuery(backend.partyDocuments.listForParty, { matterId, partyId });
  const suggested = useQuery(backend.partyDocuments.suggest, { matterId, partyId });
  const pin = useMutation(backend.partyDocuments.pin);
  const unpin = useMutation(backend.partyDocuments.unpin);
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
