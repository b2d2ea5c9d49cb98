/** Who the client is, and how papers name it. */
import { type ReactNode, useState } from "react";
import { STATES } from "../../../shared/legal/courts/forum-rows";
import { CAPS, Collapse } from "../../kit";
import { EditableField } from "./editable-field";
import { ENTITY_FORMS, withStored, writtenAs } from "./name-in-papers";
import { type ClientFields, Fold } from "./use-client-fields";

/**
 * Shows what a client is called: its name, industry or occupation, aliases, a person's date of
 * birth, and the legal part with the line that papers use. Each field takes its value and state
 * from the shared fields object and saves one property through it, and the paper line is worked
 * out anew from the client on each render. Rows stay folded until they have a value or their slot
 * is being added. The name has no slot and no fold, so it is there for every client. Entity type
 * and state are picked from lists, here the state names, to which a stored value outside the list
 * is added.
 */
const STATE_NAMES = STATES.map(({ name }) => name);

/**
 * An alias is saved as a pair of old and new text: an edit sends the text it began with as from,
 * and a new name sends an empty from. In the field for a new name, canEdit stands after the spread
 * so that it wins over a canEdit from slot and holds only while adding is "aka".
 */
export function ClientNames({ fields, isCompany }: { fields: ClientFields; isCompany: boolean }) {
  const { client, canEdit, isOrg, aliases, save, adding, isOpen, slot } = fields;
  // Undefined as long as entity type or state is missing; the legal name may be missing, since
  // writtenAs then falls back on the name.
  const paperName = useLastSaid(writtenAs(client));
  // Entity type and state count for organizations only. Without that check, a person with a stored
  // entity type but no legal name would get an open section with no row in it.
  const hasLegal =
    isOpen("legalName", client.legalName) ||
    (isOrg && (isOpen("form", client.legalForm) || isOpen("state", client.stateOfOrganization)));
  return (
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
  );
}

/** The value, and after it has gone what it was, for as long as its place closes. */
function useLastSaid(value: string | undefined) {
  // Starts with the first value, so a client whose paper line is complete shows it from the first
  // render.
  const [last, setLast] = useState(value);
  // Setting state while rendering makes React render again at once, before anything is painted.
  // The comparison ends this after one round, and an undefined value never overwrites the
  // remembered text.
  if (value && value !== last) setLast(value);
  // If the state of "Hartwell Bakehouse LLC, an Ohio limited liability company" is cleared, value
  // becomes undefined: isThere turns false and the fold closes, while the old sentence is still
  // returned and does not vanish before the fold is shut.
  return { value: value ?? last, isThere: value !== undefined };
}

/**
 * The inner grid stacks several children under one label, as the aliases need.
 */
const Row = ({ label, open, children }: { label: string; open: boolean; children: ReactNode }) => (
  <Fold open={open}>
    <div className="grid grid-cols-[7rem_minmax(0,1fr)] items-baseline gap-x-4 py-1">
      <span className={CAPS}>{label}</span>
      <div className="grid min-w-0 grid-cols-[minmax(0,1fr)] gap-2">{children}</div>
    </div>
  </Fold>
);
