/*
 * Collects the details of a new matter in one of two forms, chosen by whether the flow is in
 * house. Both read their values from the flow's form and hand `change` just the field that was
 * altered, so neither keeps a copy that could drift from the flow. The fields common to both are
 * imported and get their wording here. The test box for staff stands below either form and stays
 * disabled until the flow has a client.
 */
import { useQuery } from "convex/react";
import { type ReactNode, useId } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { showsForum } from "../../../shared/editions";
import { CheckBox, Choices, Field, Group, Stamp, TextAreaField, TextField } from "../../kit";
import { PartyPicker } from "../party-picker";
import { CourtField, JurisdictionField, NotesField, PhiField, SystemField, TypeField } from "./matter-fields";
import { NAME_MAX } from "./new-matter-rules";
import type { NewMatter } from "./use-new-matter";

/** What the matter is, who it is for and where it is heard; a legal department is asked in its own words. */
export const DetailsForm = ({ flow }: { flow: NewMatter }) => (
  <>
    {flow.inHouse ? <InHouseForm flow={flow} /> : <FirmForm flow={flow} />}
    {flow.isStaff && (
      <CheckBox
        checked={flow.form.isTest}
        disabled={!flow.client}
        onChange={(isTest) => flow.change({ isTest })}
        label="Test matter"
      >
        <span className="text-ui">
          Test matter <Stamp>staff only</Stamp>
          <span className="block text-small text-muted">Fictional data only; may route to non-BAA test models.</span>
        </span>
      </CheckBox>
    )}
  </>
);

/**
 * One column on narrow screens, two from the `sm` width on. The minimum of 0 lets a column get
 * narrower than its content; with a bare `1fr`, a long unbroken name could push the grid out of
 * its dialog.
 */
const Columns = ({ children }: { children: ReactNode }) => (
  <div className="grid grid-cols-[minmax(0,1fr)] gap-x-6 gap-y-4 sm:grid-cols-[repeat(2,minmax(0,1fr))]">
    {children}
  </div>
);

/**
 * The client comes first: until one is picked, the other fields are disabled, except the choice
 * between representing and observing. The focus follows the same order. Without a client the
 * picker takes it; with one, the mark for the first focus moves to the matter's name. Opposing
 * parties are kept as one text with a name on each line, and somebody who belongs to several firms
 * is told that the check covers this one only.
 */
function FirmForm({ flow }: { flow: NewMatter }) {
  const { form, change } = flow;
  // Follows the flow's client on each render, so the fields open as soon as one is picked and
  // close again if it is taken away.
  const disabled = !flow.client;
  // Changes only the wording of the client's label and of the role's hint; an observer still picks
  // a client, through the same picker and into the same value.
  const isObserver = form.firmRole === "observer";
  return (
    <>
      <Group>Engagement — who we act for, and how</Group>
      <Columns>
        <Field
          label={isObserver ? "Watching for (your client)" : "Client"}
          hint="A close match to an existing client will ask before creating a new one."
        >
          {(aria) => (
            <PartyPicker
              {...aria}
              organizationId={flow.organizationId}
              value={flow.client}
              onChange={flow.pickClient}
              // While it has the focus it shows what is typed, so that a chosen client would seem to be gone.
              autoFocus={!flow.client}
              roleFilter="client"
            />
          )}
        </Field>
        <TextField
          label="Matter name"
          maxLength={NAME_MAX}
          placeholder="Alvarez v. Benton"
          disabled={disabled}
          data-first-focus={flow.client ? "" : undefined}
          value={form.name}
          onChange={(name) => change({ name })}
        />
        <Field
          label="We are"
          hint={
            isObserver
              ? "Monitoring a case the firm doesn't litigate — for intelligence on your client's own matters."
              : "Observing: monitoring only, no filing duties."
          }
        >
          {(aria) => (
            <Choices
              {...aria}
              value={form.firmRole}
              onChange={(firmRole) => change({ firmRole })}
              options={[
                { value: "counsel", label: "Representing" },
                { value: "observer", label: "Observing" },
              ]}
            />
          )}
        </Field>
        <TypeField flow={flow} disabled={disabled} />
      </Columns>
      <Group>Forum — where the matter is heard</Group>
      <Columns>
        <SystemField
          flow={flow}
          disabled={disabled}
          hint="Picks the rule set and which courts the Court field offers."
        />
        <PhiField
          flow={flow}
          disabled={disabled}
          hint="Medical records, treatment, or health billing. No PHI unlocks the full model lineup."
        />
        <JurisdictionField
          flow={flow}
          disabled={disabled}
          label="Jurisdiction"
          hint="Governing law — drives limitations and state procedure."
        />
        <CourtField flow={flow} disabled={disabled} />
      </Columns>
      <Group>Before Tolvo reads</Group>
      <Columns>
        <TextAreaField
          label="Opposing parties"
          optional="·"
          rows={2}
          placeholder="One name per line"
          disabled={disabled}
          hint={
            <>
              Checked for conflicts against this firm’s other matters before the matter is created.
              {flow.isInSeveralFirms && (
                <span className="mt-1 block text-accent-ink">
                  You’re a member of more than one firm. Tolvo checks conflicts only within <strong>this</strong> firm’s
                  matters — run your own imputation check.
                </span>
              )}
            </>
          }
          value={form.opposing}
          onChange={(opposing) => change({ opposing })}
        />
        <NotesField flow={flow} disabled={disabled} />
      </Columns>
    </>
  );
}

/**
 * Nothing waits for a client here, since the matter is always for the company: no field is
 * disabled, and the matter's name takes the first focus. The company is read-only, so its change
 * handler does nothing. “Counterparty” fills the same `opposing` value as the firm's form does.
 * The forum group appears only when `showsForum` says so for the edition and the matter's type,
 * and a type that isn't chosen yet is passed as undefined. Changing the type can therefore show or
 * hide the system and court fields.
 */
function InHouseForm({ flow }: { flow: NewMatter }) {
  const { form, change } = flow;
  // Undefined while it loads, which leaves the suggestions empty but the field usable. They are no
  // fixed choice: a unit that isn't among them can be typed as well.
  const units = useQuery(backend.projects.businessUnits, { organizationId: flow.organizationId });
  // Ties the text field to its `datalist`. A generated id stays unique on the page, so a second
  // form there would not pick up this one's suggestions.
  const unitsId = useId();
  return (
    <>
      <Group>Matter — what it is, and for whom</Group>
      <Columns>
        <TextField
          label="Matter name"
          maxLength={NAME_MAX}
          placeholder="Main Street lease renewal"
          data-first-focus=""
          value={form.name}
          onChange={(name) => change({ name })}
        />
        <TextField
          label="Company"
          hint="Every matter here is for the company."
          readOnly
          className="bg-sunken! text-soft!"
          value={flow.companyName ?? "…"}
          onChange={() => undefined}
        />
        <TypeField flow={flow} />
        <div>
          <TextField
            label="Business unit"
            optional="·"
            maxLength={NAME_MAX}
            placeholder="e.g. Hospice operations, Finance"
            hint="The part of the company this serves."
            list={unitsId}
            autoComplete="off"
            value={form.businessUnit}
            onChange={(businessUnit) => change({ businessUnit })}
          />
          <datalist id={unitsId}>
            {units?.map((unit) => (
              <option key={unit} value={unit} />
            ))}
          </datalist>
        </div>
        <TextAreaField
          label="Counterparty"
          optional="·"
          rows={2}
          placeholder="The vendor, landlord or other side — one per line"
          value={form.opposing}
          onChange={(opposing) => change({ opposing })}
        />
        <JurisdictionField
          flow={flow}
          label="Governing law"
          hint="The state whose law governs the contract or dispute."
        />
      </Columns>
      {showsForum(flow.edition, form.matterType || undefined) && (
        <>
          <Group>Forum — where the dispute is heard</Group>
          <Columns>
            <SystemField flow={flow} />
            <CourtField flow={flow} />
          </Columns>
        </>
      )}
      <Group>Before Tolvo reads</Group>
      <Columns>
        <PhiField
          flow={flow}
          hint="Patient records, treatment, or health billing. No PHI unlocks the full model lineup."
        />
        <NotesField flow={flow} />
      </Columns>
    </>
  );
}
