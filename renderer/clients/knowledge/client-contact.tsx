/** How a client is reached. */
import { Mail, MapPin, Phone as PhoneIcon, User } from "lucide-react";
import type { ReactNode } from "react";
import { CAPS, formatPhone } from "../../kit";
import { ADDRESS_LABEL, COMPANY_PHONE_LABEL, PHONE_LABEL } from "./contact-kinds";
import { EditableField } from "./editable-field";
import { type ClientFields, Fold } from "./use-client-fields";

/**
 * Shows the ways to reach a client, one line with a glyph for each. Primary contact and email are
 * edited in place: their lines open when there is a value or when their slot is being added, and
 * saving goes through the shared fields object. Telephone numbers and addresses have several
 * parts, so they are shown as text that opens a dialog through onPhones or onAddresses. When
 * nothing is stored and nothing is being added, a short notice takes their place.
 */
type ClientContactProps = {
  fields: ClientFields;
  isCompany: boolean;
  onPhones: () => void;
  onAddresses: () => void;
};

export function ClientContact({ fields, isCompany, onPhones, onAddresses }: ClientContactProps) {
  const { client, canEdit, isOrg, addresses, save, adding, isOpen, slot } = fields;
  // The same condition as in the card that offers the chip; if the two differed, a chip could open
  // a line that is not rendered here.
  const hasContact = isOrg && !isCompany;
  // A primary contact counts only where its line is shown, so a company with nothing but a stored
  // primary contact still gets the notice. An open, still empty email or primary contact field
  // closes the notice, as the two would contradict each other.
  const isUnreachable =
    !client.email &&
    client.phones.length === 0 &&
    addresses.length === 0 &&
    !(hasContact && client.primaryContact) &&
    adding !== "email" &&
    adding !== "primaryContact";
  return (
    <div className="min-w-0 border-line p-6 @max-3xl:border-t @3xl:border-l">
      <h2 className={`pb-1 ${CAPS}`}>Contact</h2>
      {hasContact && (
        <ContactLine glyph={User} open={isOpen("primaryContact", client.primaryContact)}>
          <EditableField
            {...slot("primaryContact", client.primaryContact)}
            label="Primary contact"
            placeholder="Margaret Hartwell, owner"
            onSave={(primaryContact) => save({ primaryContact })}
          />
        </ContactLine>
      )}
      <ContactLine glyph={Mail} open={isOpen("email", client.email)}>
        <EditableField
          {...slot("email", client.email)}
          kind="email"
          label={isCompany ? "General email" : "Email"}
          placeholder={isCompany ? "legal@company.example" : "name@mail.example"}
          onSave={(email) => save({ email })}
        />
      </ContactLine>
      {client.phones.map((phone, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a number may stand there twice
        <ContactLine key={place} glyph={PhoneIcon}>
          <DialogValue
            canEdit={canEdit}
            label="Edit telephone numbers"
            onOpen={onPhones}
            main={`${formatPhone(phone.number)}${phone.extension ? ` ext. ${phone.extension}` : ""}`}
            sub={joined(
              (isCompany ? COMPANY_PHONE_LABEL : PHONE_LABEL)[phone.kind] ?? "Other",
              phone.preferred && (isCompany ? "main" : "preferred"),
              phone.notes,
            )}
          />
        </ContactLine>
      ))}
      {addresses.map((address, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an address may stand there twice
        <ContactLine key={place} glyph={MapPin}>
          <DialogValue
            canEdit={canEdit}
            label="Edit addresses"
            onOpen={onAddresses}
            main={address.value.trim().replace(/\s*\n\s*/g, ", ")}
            sub={joined(ADDRESS_LABEL[address.kind] ?? "Other", address.preferred && "main", address.notes)}
          />
        </ContactLine>
      ))}
      <Fold open={isUnreachable}>
        <p className="text-muted">No contact details yet.</p>
      </Fold>
    </div>
  );
}

/**
 * Drops false, undefined and empty pieces, so no separator is left dangling: "Cell", true &&
 * "preferred" and no note give "Cell · preferred".
 */
const joined = (...pieces: (string | false | undefined)[]) => pieces.filter(Boolean).join(" · ");

/**
 * Lines for telephone numbers and addresses leave open out and are shown at once, since they exist
 * only for stored entries.
 */
type ContactLineProps = { glyph: typeof User; open?: boolean; children: ReactNode };

/**
 * The glyph is renamed with a capital because JSX takes a lowercase tag for an HTML element.
 */
const ContactLine = ({ glyph: Glyph, open = true, children }: ContactLineProps) => (
  <Fold open={open}>
    <div className="grid grid-cols-[16px_minmax(0,1fr)] gap-x-3 py-1.5">
      <Glyph aria-hidden="true" className="icon icon-sm mt-0.5 text-muted" />
      {children}
    </div>
  </Fold>
);

/** A value that has more than one part: pressed, it opens the dialog with all of its kind. */
function DialogValue(props: { canEdit: boolean; label: string; onOpen: () => void; main: string; sub: string }) {
  // Built once for both cases below, from spans, because a button may not contain block elements
  // such as div.
  const lines = (
    <>
      <span className="block wrap-anywhere">{props.main}</span>
      <span className="block text-small text-muted wrap-anywhere">{props.sub}</span>
    </>
  );
  if (!props.canEdit) return <div>{lines}</div>;
  // The hidden label comes first in the button's accessible name, so a screen reader says what
  // pressing does before it reads the value.
  return (
    <button
      type="button"
      onClick={props.onOpen}
      className="-mx-2 -my-1 justify-self-start rounded-control border border-transparent px-[7px] py-[3px] text-left hover:border-line-field"
    >
      <span className="sr-only">{props.label}: </span>
      {lines}
    </button>
  );
}
