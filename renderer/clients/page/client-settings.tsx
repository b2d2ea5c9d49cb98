/*
 * Shows either a client's working settings with its record actions, or, for a legal department's
 * company, the settings of the organization itself. Both forms edit a local copy, so live updates
 * from the server don't overwrite what is being typed. An edit changes that copy and then calls
 * touch, which marks the form dirty; submitting runs the form's own save function through
 * useFormSaving. That hook holds the saving state for both forms, and SettingsForm turns it into
 * the disabled fields and the save bar. The copies a form compares against move forward only after
 * its save has succeeded.
 */
import { useMutation, useQuery } from "convex/react";
import { type FormEvent, type ReactNode, useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { STATES } from "../../../shared/legal/courts/forum-rows";
import { stateNameFor } from "../../../shared/legal/courts/forums";
import { WebSearchSetting } from "../../firm/admin/web-search-setting";
import { DEFAULT_TIME_ZONE, TIME_ZONES } from "../../firm/firm-details";
import {
  Bones,
  Choices,
  Field,
  GroupHead,
  guardAction,
  Notice,
  Paper,
  SaveBar,
  type Saving,
  SelectField,
} from "../../kit";
import { type Client, ENTITY_LABEL, type FirmMember } from "./client-facts";
import { RecordActions, type RecordActionsProps } from "./close-merge-delete";
import { type ClientForm, clientChanges, companyChanges, formOf, withNewer } from "./settings-rules";

type ClientSettingsProps = RecordActionsProps & { isCompany: boolean; members: readonly FirmMember[] };

/** The client's Settings tab: type, status, lead attorney and preferred contact, then closing, merging and deleting. */
export const ClientSettings = (props: ClientSettingsProps) => (
  <div className="grid max-w-200 grid-cols-[minmax(0,1fr)] gap-5">
    {props.isCompany ? (
      <CompanyForm company={props.client} />
    ) : (
      <>
        <p className="text-soft text-pretty">
          How the firm works with this client. What is known about the client (name, contact details, addresses,
          websites and notes) is under Knowledge.
        </p>
        <ClientFields client={props.client} members={props.members} />
        <RecordActions {...props} />
      </>
    )}
  </div>
);

const STATUSES = [
  { value: "active", label: "Active" },
  { value: "prospect", label: "Prospect" },
  { value: "inactive", label: "Inactive" },
] as const;

const CONTACT_METHODS = [
  { value: "", label: "— no preference —" },
  { value: "email", label: "Email" },
  { value: "phone", label: "Phone call" },
  { value: "text", label: "Text message" },
] as const;

/**
 * Saves to the party record. The form starts from the client once; later changes to the record
 * reach it only through a save.
 */
function ClientFields({ client, members }: Pick<ClientSettingsProps, "client" | "members">) {
  const update = useMutation(backend.parties.update);
  const [form, setForm] = useState(() => formOf(client));
  // The values the form was last filled with. Kept apart from form, it lets a save tell what the
  // user changed here from what changed on the record meanwhile.
  const [taken, setTaken] = useState(form);
  const { saving, isDirty, touch, submit } = useFormSaving(client, async () => {
    // Three versions go in: the record as it is now, the values the form began with and the values
    // it holds. The result is what gets compared with the record and sent.
    const next = withNewer(client, taken, form);
    await update(clientChanges(client, next));
    // Reached only if the update succeeded; a rejection skips both setters and leaves the user's
    // entries and the old starting point for another try. Both get the same value, so the next
    // edit starts from what was saved.
    setForm(next);
    setTaken(next);
  });
  const set = (change: Partial<ClientForm>) => {
    setForm({ ...form, ...change });
    touch();
  };
  return (
    <SettingsForm title="Client" saving={saving} isDirty={isDirty} onSubmit={submit}>
      <SelectField
        label="Type"
        value={form.entityType}
        onChange={(entityType) => set({ entityType: entityType as ClientForm["entityType"] })}
        options={Object.entries(ENTITY_LABEL).map(([value, label]) => ({ value, label }))}
      />
      <Field label="Status">
        {(aria) => (
          <Choices
            {...aria}
            options={STATUSES}
            value={form.clientStatus}
            onChange={(clientStatus) => set({ clientStatus })}
          />
        )}
      </Field>
      <SelectField
        label="Lead attorney"
        value={form.leadId}
        onChange={(leadId) => set({ leadId })}
        options={[
          { value: "", label: "— none —" },
          ...members.map(({ userId, name, email }) => ({ value: userId, label: name || email })),
        ]}
      />
      <SelectField
        label="Preferred contact method"
        value={form.contactMethod}
        onChange={(method) => set({ contactMethod: method as ClientForm["contactMethod"] })}
        options={CONTACT_METHODS}
      />
    </SettingsForm>
  );
}

/**
 * Waits for the settings before mounting CompanyFields, because that copies its stored values into
 * state just once and would otherwise keep the placeholders. A stored state goes through
 * stateNameFor to match the names in the list; if that finds no name, the stored text is kept as
 * it is. A missing time zone becomes the default.
 */
function CompanyForm({ company }: { company: Client }) {
  const { organizationId } = company;
  const settings = useQuery(backend.organizationMembers.companySettings, { organizationId });
  return (
    <>
      {settings && !settings.canEdit && <Notice>Only an admin can change the company's settings.</Notice>}
      <p className="text-soft text-pretty">
        How Tolvo works for the company. What is known about it (its name, contact details, addresses, websites and
        notes) is under Knowledge.
      </p>
      {settings ? (
        <CompanyFields
          company={company}
          canEdit={settings.canEdit}
          stored={{
            primaryState: stateNameFor(settings.primaryState ?? "") ?? settings.primaryState ?? "",
            timeZone: settings.timeZone ?? DEFAULT_TIME_ZONE,
          }}
        />
      ) : (
        <Bones />
      )}
      {settings?.canEdit && <WebSearchSetting organizationId={organizationId} titleAbove />}
    </>
  );
}

type CompanyFieldsProps = {
  company: Client;
  canEdit: boolean;
  stored: { primaryState: string; timeZone: string };
};

function CompanyFields({ company, canEdit, stored }: CompanyFieldsProps) {
  const update = useMutation(backend.organizations.update);
  // What the server is known to hold. It is the base for finding changes and, unlike the stored
  // prop, moves forward with each successful save.
  const [saved, setSaved] = useState(stored);
  const [form, setForm] = useState(stored);
  const { saving, isDirty, touch, submit } = useFormSaving(company, async () => {
    const changes = companyChanges(saved, form);
    // When the comparison finds nothing, say after a field was changed and changed back, no
    // request is made. The save still counts as successful, so the form stops being dirty.
    if (changes) await update({ id: company.organizationId, ...changes });
    setSaved(form);
  });
  const set = (change: Partial<typeof form>) => {
    setForm({ ...form, ...change });
    touch();
  };
  const { primaryState, timeZone } = form;
  // Widened to string so that a stored state outside the list can be looked up. Such a value gets
  // an option of its own below, as the select would otherwise have none to match it. The "Select a
  // state" entry is offered only while no state is chosen.
  const states = STATES.map(({ name }) => name as string);
  // A copy with a wider type than the shared list, so that a stored zone missing from it can be
  // appended, labelled with its own id.
  const zones: { id: string; label: string }[] = [...TIME_ZONES];
  return (
    <SettingsForm title="Company" saving={saving} isDirty={isDirty} onSubmit={submit} disabled={!canEdit}>
      <SelectField
        label="Primary state"
        value={primaryState}
        onChange={(state) => set({ primaryState: state })}
        options={[
          ...(primaryState === "" ? [{ value: "", label: "Select a state" }] : []),
          ...(primaryState !== "" && !states.includes(primaryState)
            ? [{ value: primaryState, label: primaryState }]
            : []),
          ...states.map((name) => ({ value: name, label: name })),
        ]}
      />
      <SelectField
        label={
          <>
            Time zone <span className="font-normal text-muted">(the date on letters Tolvo drafts)</span>
          </>
        }
        value={timeZone}
        onChange={(zone) => set({ timeZone: zone })}
        options={[
          ...zones,
          ...(zones.some(({ id }) => id === timeZone) ? [] : [{ id: timeZone, label: timeZone }]),
        ].map(({ id, label }) => ({ value: id, label }))}
      />
    </SettingsForm>
  );
}

/**
 * The fieldset switches off every field inside it at once, for those who may not edit and during a
 * save. The latter keeps edits from being made while older values are on their way. The bar also
 * stays when the form is no longer dirty but saving is not at rest, which leaves room for the
 * message after a save.
 */
function SettingsForm(props: {
  title: string;
  saving: Saving;
  isDirty: boolean;
  onSubmit: (event: FormEvent) => void;
  disabled?: boolean;
  children: ReactNode;
}) {
  const { saving, isDirty, disabled = false } = props;
  return (
    <section className="grid grid-cols-[minmax(0,1fr)] gap-2">
      <GroupHead label={props.title} />
      <Paper>
        <form onSubmit={props.onSubmit}>
          <fieldset
            disabled={disabled || saving.state === "saving"}
            className="grid min-w-0 grid-cols-[repeat(auto-fit,minmax(min(100%,16rem),1fr))] gap-x-6 gap-y-4 p-5"
          >
            {props.children}
          </fieldset>
          {!disabled && (isDirty || saving.state !== "rest") && (
            <SaveBar saving={saving} hasChanges={isDirty}>
              Unsaved changes
            </SaveBar>
          )}
        </form>
      </Paper>
    </section>
  );
}

/**
 * Milliseconds the saved state lasts before it returns to rest, 2.5 seconds, if no edit ends it
 * sooner.
 */
const SAVED_MS = 2500;

/**
 * States run from rest to saving, then to saved or failed. The save function must reject to signal
 * failure; resolving with any value counts as success. The client is needed only for its id in the
 * error report.
 */
function useFormSaving({ _id: partyId }: Client, save: () => Promise<unknown>) {
  const [saving, setSaving] = useState<Saving>({ state: "rest" });
  const [isDirty, setIsDirty] = useState(false);
  useEffect(() => {
    if (saving.state !== "saved") return;
    const timer = setTimeout(() => setSaving({ state: "rest" }), SAVED_MS);
    // Clears the timer when the state changes or the form unmounts, so an old timer cannot reset a
    // newer state.
    return () => clearTimeout(timer);
  }, [saving]);
  const touch = () => {
    setIsDirty(true);
    // Only "saved" is cleared by an edit. A failure stays visible while the user corrects the
    // entries, until the next submit.
    setSaving((now) => (now.state === "saved" ? { state: "rest" } : now));
  };
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // The browser can submit a form by the Enter key as well as by a button, so both conditions
    // are checked here: nothing to save, or a save already running.
    if (!isDirty || saving.state === "saving") return;
    setSaving({ state: "saving" });
    const isSaved = await guardAction(save, {
      area: "client-details-save",
      ids: { partyId },
      fallback: "Couldn't save these settings. Try again.",
      onError: (problem) => setSaving({ state: "failed", problem }),
    });
    // On failure onError has already set the state, and isDirty stays true, so the same entries
    // can be submitted again.
    if (!isSaved) return;
    setIsDirty(false);
    setSaving({ state: "saved" });
  };
  return { saving, isDirty, touch, submit };
}
