/** Who the client is, how papers name it, and how it is reached; each value is edited where it stands. */
import type { ComponentProps } from "react";
import { AddChip, CAPS, Paper } from "../../kit";
import { useSay } from "../../platform/firm";
import type { Client } from "../page/client-facts";
import { ClientContact } from "./client-contact";
import { ClientNames } from "./client-names";
import { Fold, type Slot, useClientFields } from "./use-client-fields";

/**
 * Lays out the card of one client: names and contact details side by side when there is room, and
 * beneath them a strip of chips for what is still blank. One useClientFields call serves all
 * three, so a chip that sets the adding slot opens its field in whichever column reads that slot
 * from the same object. Telephone numbers and addresses take another path: their chips call the
 * callbacks passed in. Once a client has 20 aliases the chip for one more is no longer offered.
 */
const MAX_ALIASES = 20;

type ClientCardProps = {
  client: Client;
  canEdit: boolean;
  isCompany: boolean;
  onPhones: () => void;
  onAddresses: () => void;
};

export function ClientCard({ client, canEdit, isCompany, onPhones, onAddresses }: ClientCardProps) {
  const say = useSay();
  const fields = useClientFields(client, canEdit);
  const { isOrg, aliases, addresses, adding } = fields;
  // An organization that is not a company is the one case with a primary contact; for a person or
  // a company the chip stays away.
  const hasContact = isOrg && !isCompany;
  return (
    <Paper>
      <section
        id="client-card"
        aria-label={say("Client card")}
        className="grid grid-cols-[minmax(0,1fr)] @3xl:grid-cols-[1.25fr_1fr]"
      >
        <ClientNames fields={fields} isCompany={isCompany} />
        <ClientContact fields={fields} isCompany={isCompany} onPhones={onPhones} onAddresses={onAddresses} />
      </section>
      <AddStrip
        canEdit={canEdit}
        adding={adding}
        onAdd={fields.setAdding}
        chips={[
          ["industry", isOrg ? "Industry" : "Employer or occupation", !client.employer],
          ["aka", "Also known as", aliases.length < MAX_ALIASES],
          ["dob", "Date of birth", !isOrg && !client.dateOfBirth],
          ["legalName", "Legal name", !client.legalName],
          ["form", "Entity type", isOrg && !client.legalForm],
          ["state", "State of organization", isOrg && !client.stateOfOrganization],
          ["primaryContact", "Primary contact", hasContact && !client.primaryContact],
          ["email", isCompany ? "General email" : "Email", !client.email],
        ]}
      >
        {client.phones.length === 0 && <AddChip label="Telephone" onClick={onPhones} />}
        {addresses.length === 0 && <AddChip label="Address" onClick={onAddresses} />}
      </AddStrip>
      <p className="border-t border-line bg-canvas px-6 py-2.5 text-small text-muted">
        {say(
          "Tolvo writes a client's legal name, entity type and state only from what is on record. What is not on record it asks for.",
        )}
      </p>
      {fields.question}
    </Paper>
  );
}

/**
 * In a chip, isOffered tells whether the value can still be added; the adding slot then decides
 * whether the chip is really shown.
 */
type AddStripProps = Pick<ClientCardProps, "canEdit"> & {
  adding: Slot | undefined;
  onAdd: (slot: Slot) => void;
  chips: [slot: Slot, label: string, isOffered: boolean][];
  children: ComponentProps<"div">["children"];
};

/**
 * Pressing Email sets adding to "email", which takes that chip out of the strip while the field is
 * open. So the only chip that can be shown and disabled at once is the one for another name.
 */
function AddStrip({ canEdit, adding, onAdd, chips, children }: AddStripProps) {
  // The chip for another name stays while one is written: there may be more of them.
  const shown = chips.filter(([slot, , isOffered]) => isOffered && (slot === "aka" || slot !== adding));
  // A child whose condition fails arrives as false. Flattening treats one child and several alike,
  // so [false, false] with no chips left counts as empty and folds the strip away.
  const isEmpty = shown.length === 0 && ![children].flat().some(Boolean);
  return (
    <Fold open={canEdit && !isEmpty}>
      <div className="flex flex-wrap items-center gap-2 border-t border-line px-6 py-3">
        <span className={`mr-1 ${CAPS}`}>Add</span>
        {shown.map(([slot, label]) => (
          <AddChip key={slot} label={label} disabled={slot === adding} onClick={() => onAdd(slot)} />
        ))}
        {children}
      </div>
    </Fold>
  );
}
