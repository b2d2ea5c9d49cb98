/** The first page for a new client: their files are dropped, or their name is typed in. */
import { MATTER_TYPES } from "../../../shared/editions";
import { CheckBox, Choices, ModalError, reveal, SelectField, TextField } from "../../kit";
import { DropStart, type IntakeStart } from "../papers/drop-start";
import { leadOptions } from "./client-form";
import type { NewClient } from "./use-new-client";

/**
 * The values are booleans, so the choice goes into form.isOrganization without being translated.
 */
const KINDS = [
  { value: false, label: "Individual" },
  { value: true, label: "Organization" },
] as const;
/**
 * These must stay within the statuses that ClientForm allows, because the cast in the select's
 * onChange hides a wrong one from the compiler.
 */
const STATUSES = [
  { value: "prospect", label: "Prospect" },
  { value: "active", label: "Active" },
];
/**
 * Built once when the module loads, with the id as the value, since that is what the form stores
 * and sends as matterType.
 */
const TYPES = MATTER_TYPES.map(({ id, label }) => ({ value: id, label }));

/**
 * Holds no state of its own: each field reads the form and sends back just the part it changes. A
 * failed drop is put into the same flow.error as a failed creation, so both appear at the bottom
 * and a new attempt to create clears either.
 */
export function TypedClient({ flow, onStarted }: { flow: NewClient; onStarted: (start: IntakeStart) => void }) {
  // Change also applies the rule that ties the fields together. Ticking the matter box on a
  // prospect makes the status active at once; unticking it leaves the status active, as nothing
  // sets it back.
  const { form, change } = flow;
  // Primary contact and the matter fields are mounted only when they apply, yet their text lives
  // in the form. Switching from Organization to Individual and back therefore shows the contact
  // again, while sending as Individual leaves it out. The selects hand over plain values that are
  // cast to the form's types, which holds as long as their options offer nothing else. Unassigned
  // is the empty value, and no lead is sent for it.
  return (
    <>
      <DropStart organizationId={flow.organizationId} onStarted={onStarted} onError={flow.setError} />
      <p className="flex items-center gap-3 text-small text-muted before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
        Or type it in
      </p>
      <Choices
        label="Client type"
        value={form.isOrganization}
        onChange={(isOrganization) => change({ isOrganization })}
        options={KINDS}
      />
      <TextField
        label={form.isOrganization ? "Organization name" : "Full name"}
        placeholder={form.isOrganization ? "Alvarez Bakery, Inc." : "Maria Alvarez"}
        data-first-focus=""
        autoComplete="off"
        value={form.name}
        onChange={(name) => change({ name })}
      />
      {form.isOrganization && (
        <TextField
          label="Primary contact"
          placeholder="Maria Alvarez, Operations Manager"
          autoComplete="off"
          value={form.primaryContact}
          onChange={(primaryContact) => change({ primaryContact })}
        />
      )}
      <div className="grid grid-cols-[minmax(0,1fr)] gap-4 sm:grid-cols-[repeat(2,minmax(0,1fr))]">
        <TextField
          label="Email"
          placeholder="maria@mail.example"
          autoComplete="off"
          value={form.email}
          onChange={(email) => change({ email })}
        />
        <TextField
          label="Phone"
          type="tel"
          placeholder="+1 (555) 123-4567"
          autoComplete="off"
          value={form.phone}
          onChange={(phone) => change({ phone })}
        />
        <SelectField
          label="Lead attorney"
          value={form.leadId}
          onChange={(leadId) => change({ leadId: leadId as typeof form.leadId })}
          options={leadOptions(flow.members, "Unassigned")}
        />
        <SelectField
          label="Status"
          value={form.status}
          onChange={(status) => change({ status: status as typeof form.status })}
          options={STATUSES}
        />
      </div>
      <CheckBox
        checked={form.opensMatter}
        onChange={(opensMatter) => change({ opensMatter })}
        label="Open a matter for this client now"
      >
        Open a matter for this client now
      </CheckBox>
      {form.opensMatter && (
        <div ref={reveal} className="grid grid-cols-[minmax(0,1fr)] gap-4 sm:grid-cols-[repeat(2,minmax(0,1fr))]">
          <TextField
            label="Matter name"
            placeholder="Alvarez v. Benton"
            autoComplete="off"
            value={form.matterName}
            onChange={(matterName) => change({ matterName })}
          />
          <SelectField
            label="Practice area"
            value={form.matterType}
            onChange={(matterType) => change({ matterType: matterType as typeof form.matterType })}
            options={TYPES}
          />
        </div>
      )}
      {flow.error && <ModalError>{flow.error}</ModalError>}
    </>
  );
}
