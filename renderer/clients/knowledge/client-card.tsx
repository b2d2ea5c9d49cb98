/** Who the client is, how papers name it, and how it is reached; each value is edited where it stands. */
import { Mail, MapPin, Phone as PhoneIcon, User } from "lucide-react";
import { type ComponentProps, type ReactNode, useState } from "react";
import { STATES } from "../../../shared/legal/courts/forum-rows";
import { AddChip, CAPS, Collapse, formatPhone, Paper } from "../../kit";
import { useSaveParty } from "../../people/conflicts/save-party";
import { useSay } from "../../platform/firm";
import { type Client, isOrganization } from "../page/client-facts";
import { ADDRESS_LABEL, COMPANY_PHONE_LABEL, PHONE_LABEL } from "./contact-kinds";
import { EditableField } from "./editable-field";
import { ENTITY_FORMS, withStored, writtenAs } from "./name-in-papers";

/** An empty value that has been opened to be filled in. */
type Slot = "industry" | "aka" | "dob" | "legalName" | "form" | "state" | "primaryContact" | "email";

const MAX_ALIASES = 20;
const STATE_NAMES = STATES.map(({ name }) => name);

type ClientCardProps = {
  client: Client;
  canEdit: boolean;
  isCompany: boolean;
  onPhones: () => void;
  onAddresses: () => void;
};

export function ClientCard({ client, canEdit, isCompany, onPhones, onAddresses }: ClientCardProps) {
  const say = useSay();
  const { save, question } = useSaveParty(client._id);
  const [adding, setAdding] = useState<Slot>();
  const isOrg = isOrganization(client);
  const aliases = client.aliases.filter((alias) => alias.trim() !== "");
  const addresses = client.addresses.filter(({ value }) => value.trim() !== "");
  const hasContact = isOrg && !isCompany;
  const isOpen = (slot: Slot, value: string | undefined) => Boolean(value) || adding === slot;
  const slot = (id: Slot, value: string | undefined) => ({
    value,
    canEdit,
    autoEdit: adding === id,
    onEditEnd: () => setAdding(undefined),
  });
  const paperName = useLastSaid(writtenAs(client));
  const hasLegal =
    isOpen("legalName", client.legalName) ||
    (isOrg && (isOpen("form", client.legalForm) || isOpen("state", client.stateOfOrganization)));
  const isUnreachable =
    !client.email &&
    client.phones.length === 0 &&
    addresses.length === 0 &&
    !(hasContact && client.primaryContact) &&
    adding !== "email" &&
    adding !== "primaryContact";

  return (
    <Paper>
      <section
        id="client-card"
        aria-label={say("Client card")}
        className="grid grid-cols-[minmax(0,1fr)] @3xl:grid-cols-[1.25fr_1fr]"
      >
        <div className="min-w-0 p-6">
          {/* The frame around the name, while that has the focus, stays clear of it. */}
          <h2 className={`pb-2 ${CAPS}`}>{isCompany ? "Company" : isOrg ? "Organization" : "Individual"}</h2>
          <EditableField
            label={isCompany ? "Company name" : "Name"}
            required
            value={client.name}
            canEdit={canEdit}
            onSave={(name) => save({ name })}
            className="text-title font-semibold"
          />
          <div className="pt-2">
            <Row label={isOrg ? "Industry" : "Occupation"} open={isOpen("industry", client.employer)}>
              <EditableField
                {...slot("industry", client.employer)}
                label={isOrg ? "Industry" : "Employer or occupation"}
                placeholder={isOrg ? "Retail bakery and café" : "Nurse, Northgate Clinic"}
                onSave={(employer) => save({ employer })}
              />
            </Row>
            <Row label="Also known as" open={aliases.length > 0 || adding === "aka"}>
              {aliases.map((alias, place) => (
                <EditableField
                  // biome-ignore lint/suspicious/noArrayIndexKey: a name that is changed stays in its place
                  key={place}
                  label={`Also known as, name ${place + 1}`}
                  removeNoun="this name"
                  value={alias}
                  canEdit={canEdit}
                  onSave={(to, from) => save({ alias: { from, to } })}
                />
              ))}
              <Collapse open={adding === "aka"} openMs={200} closeMs={160}>
                <EditableField
                  {...slot("aka", "")}
                  canEdit={canEdit && adding === "aka"}
                  label="Another name"
                  placeholder={isOrg ? "Trade name" : "Other name"}
                  onSave={(to) => save({ alias: { from: "", to } })}
                />
              </Collapse>
            </Row>
            {!isOrg && (
              <Row label="Born" open={isOpen("dob", client.dateOfBirth)}>
                <EditableField
                  {...slot("dob", client.dateOfBirth)}
                  kind="date"
                  label="Date of birth"
                  onSave={(dateOfBirth) => save({ dateOfBirth })}
                />
              </Row>
            )}
          </div>
          <Fold open={hasLegal}>
            <div className="mt-4 border-t border-line pt-4">
              <Fold open={paperName.isThere}>
                <p className={CAPS}>Written in papers as</p>
                <p className="max-w-[34rem] pt-0.5 pb-2 font-serif text-head text-pretty">{paperName.value}</p>
              </Fold>
              <Row label="Legal name" open={isOpen("legalName", client.legalName)}>
                <EditableField
                  {...slot("legalName", client.legalName)}
                  label="Legal name"
                  placeholder={isOrg ? "Hartwell Bakehouse Limited Liability Company" : "Margaret Anne Hartwell"}
                  onSave={(legalName) => save({ legalName })}
                />
              </Row>
              {isOrg && (
                <>
                  <Row label="Entity" open={isOpen("form", client.legalForm)}>
                    <EditableField
                      {...slot("form", client.legalForm)}
                      label="Entity type"
                      options={withStored(ENTITY_FORMS, client.legalForm)}
                      onSave={(legalForm) => save({ legalForm })}
                    />
                  </Row>
                  <Row label="Organized in" open={isOpen("state", client.stateOfOrganization)}>
                    <EditableField
                      {...slot("state", client.stateOfOrganization)}
                      label="State of organization"
                      options={withStored(STATE_NAMES, client.stateOfOrganization)}
                      onSave={(stateOfOrganization) => save({ stateOfOrganization })}
                    />
                  </Row>
                </>
              )}
            </div>
          </Fold>
        </div>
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
      </section>
      <AddStrip
        canEdit={canEdit}
        adding={adding}
        onAdd={setAdding}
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
      {question}
    </Paper>
  );
}

const joined = (...pieces: (string | false | undefined)[]) => pieces.filter(Boolean).join(" · ");

/** The value, and after it has gone what it was, for as long as its place closes. */
function useLastSaid(value: string | undefined) {
  const [last, setLast] = useState(value);
  if (value && value !== last) setLast(value);
  return { value: value ?? last, isThere: value !== undefined };
}

const Fold = (props: { open: boolean; children: ReactNode }) => <Collapse openMs={300} closeMs={200} {...props} />;

const Row = ({ label, open, children }: { label: string; open: boolean; children: ReactNode }) => (
  <Fold open={open}>
    <div className="grid grid-cols-[7rem_minmax(0,1fr)] items-baseline gap-x-4 py-1">
      <span className={CAPS}>{label}</span>
      <div className="grid min-w-0 grid-cols-[minmax(0,1fr)] gap-2">{children}</div>
    </div>
  </Fold>
);

type ContactLineProps = { glyph: typeof User; open?: boolean; children: ReactNode };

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
  const lines = (
    <>
      <span className="block wrap-anywhere">{props.main}</span>
      <span className="block text-small text-muted wrap-anywhere">{props.sub}</span>
    </>
  );
  if (!props.canEdit) return <div>{lines}</div>;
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

type AddStripProps = Pick<ClientCardProps, "canEdit"> & {
  adding: Slot | undefined;
  onAdd: (slot: Slot) => void;
  chips: [slot: Slot, label: string, isOffered: boolean][];
  children: ComponentProps<"div">["children"];
};

function AddStrip({ canEdit, adding, onAdd, chips, children }: AddStripProps) {
  // The chip for another name stays while one is written: there may be more of them.
  const shown = chips.filter(([slot, , isOffered]) => isOffered && (slot === "aka" || slot !== adding));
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
