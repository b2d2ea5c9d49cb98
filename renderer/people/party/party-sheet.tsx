/** One party on one matter: how to reach them, what holds about them here, and the papers that name them. */
import { useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { capitalized } from "../../../shared/text/capitalized";
import {
  Drawer,
  EditButton,
  Fact,
  Facts,
  formatPhone,
  GroupHead,
  LINK,
  LinkButton,
  SectionErrorBoundary,
  Stamp,
} from "../../kit";
import { useSay } from "../../platform/firm";
import type { OpenDocument } from "../../platform/matter/open-document";
import type { PartyRecord } from "../directory";
import { PartyFace } from "../party-face";
import { partyRoleLabel } from "../party-roles";
import { MatterNotes } from "./matter-notes";
import { PartyDocuments } from "./party-documents";
import { PartyEditModal } from "./party-edit-modal";

/**
 * Opening and closing are the caller's: the sheet only reports through `onClose`, and stays open
 * until `place` becomes undefined.
 */
type PartySheetProps = {
  matterId: Id<"projects">;
  /** Whose place on the matter was opened, and which: somebody may stand there in two roles. Open while there is one. */
  place: { _id: Id<"matterParties">; partyId: Id<"parties"> } | undefined;
  onClose: () => void;
  onOpenDocument: OpenDocument;
  /** The part of the page over which it slides. */
  within?: HTMLElement | null;
};

/**
 * Joins two live queries: the list of the matter's parties gives the role and the notes kept on
 * this matter, and the party's own record gives the name and contact details. Either may arrive
 * first, so each part shows as soon as its own data is there.
 */
export function PartySheet(props: PartySheetProps) {
  const { matterId, onClose } = props;
  const say = useSay();
  // It slides out with whom it showed.
  const [shown, setShown] = useState(props.place);
  // Follows `place` only while there is one. When it becomes undefined the last one stays, and the
  // drawer keeps its content while it slides out. Comparing ids and not objects keeps a fresh
  // object for the same place from setting state on each render.
  if (props.place && props.place._id !== shown?._id) setShown(props.place);
  // Nothing is asked until a place has been opened for the first time.
  const links = useQuery(backend.matterParties.list, shown ? { matterId } : "skip");
  // Independent of the drawer: the edit modal is rendered beside it, and stays open if the drawer
  // closes meanwhile.
  const [isEditing, setIsEditing] = useState(false);
  // Undefined while the list loads, and again if the party is taken off the matter. The role and
  // the matter's notes are then left out, while the contact details remain.
  const link = links?.find(({ _id }) => _id === shown?._id);
  // A colleague may merge the record with another while it is open.
  const partyId = link?.partyId ?? shown?.partyId;
  // Three answers are told apart: undefined is still loading, null means no record to show, and
  // otherwise there is a party. The title and the body both depend on keeping null and undefined
  // distinct.
  const party = useQuery(backend.parties.get, partyId ? { partyId } : "skip");
  // Used by the button in the header and by the link that `Contact` offers when it has nothing to
  // show.
  const edit = () => setIsEditing(true);
  return (
    <>
      <Drawer
        open={props.place !== undefined}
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
              {link && <p className="text-small text-muted">{say(partyRoleLabel(link.role))}</p>}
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
                <PartyDocuments matterId={matterId} partyId={party._id} onOpenDocument={props.onOpenDocument} />
              </SectionErrorBoundary>
            </div>
          </SectionErrorBoundary>
        )}
      </Drawer>
      {isEditing && party && <PartyEditModal partyId={party._id} onClose={() => setIsEditing(false)} />}
    </>
  );
}

/**
 * Only reads the record. Changes go through `onEdit` to the modal, and come back by way of the
 * live query in `PartySheet`.
 */
function Contact({ party, onEdit }: { party: PartyRecord; onEdit: () => void }) {
  const { email, phones, addresses } = party;
  // Gives a falsy value for an entry without the star, which React renders as nothing. The
  // explicit space keeps the stamp off the number or address before it.
  const preferred = (entry: { preferred?: boolean }) =>
    entry.preferred && (
      <>
        {" "}
        <Stamp tone="plain">preferred</Stamp>
      </>
    );
  // The sentence for no contact info needs all three to be missing: an empty email counts as none,
  // and the two lengths add up to 0 only if both lists are empty. One phone without an email is
  // enough for the list of facts.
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
