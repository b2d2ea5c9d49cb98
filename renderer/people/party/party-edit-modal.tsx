import { useMutation, useQuery } from "convex/react";
import { ChevronRight, Star, X } from "lucide-react";
import { type FormEvent, type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  BaseModal,
  Bones,
  formatPhone,
  guardAction,
  INPUT,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  normalizePhone,
  PlainButton,
  PrimaryButton,
  SecondaryButton,
  Select,
  SelectField,
  Stamp,
  SteadyLabel,
  TextAreaField,
  TextField,
  useModalExit,
} from "../../kit";
import { usePlatform } from "../../platform/platform";
import { ADDRESS_KINDS, CONTACT_METHODS, ENTITY_TYPES, PHONE_KINDS, partyRoleLabel } from "../party-roles";
import { type EditForm, formFromParty, formKey, hasDetails, saveRequest, star } from "./party-form";

const KINDS = ENTITY_TYPES.map(({ value, label }) => ({
  value,
  label: value === "corporation" ? "Corporation" : label,
}));
const EMPTY: EditForm = {
  name: "",
  aliases: "",
  entityType: "individual",
  email: "",
  phones: [],
  addresses: [],
  dateOfBirth: "",
  employer: "",
  preferredContactMethod: "",
  notes: "",
};

/** Takes the record as it changes, until somebody has begun to edit it. */
function useEditForm(partyId: Id<"parties">) {
  const party = useQuery(backend.parties.get, { partyId });
  const [form, setForm] = useState(EMPTY);
  const [showsDetails, setShowsDetails] = useState(false);
  const [seed, setSeed] = useState<{ partyId: string; key: string }>();
  const now = party ? formFromParty(party) : undefined;
  const key = now && formKey(now);
  if (now && key && (seed?.partyId !== partyId || seed.key !== key)) {
    const isFirst = seed?.partyId !== partyId;
    if (isFirst) setShowsDetails(hasDetails(now));
    if (isFirst || formKey(form) === seed.key) setForm(now);
    setSeed({ partyId, key });
  }
  const change = (changed: Partial<EditForm>) => setForm((before) => ({ ...before, ...changed }));
  return { party, form, change, showsDetails, setShowsDetails };
}

/** The whole record of a party, as it holds on all its matters. */
export function PartyEditModal({ partyId, onClose }: { partyId: Id<"parties">; onClose: () => void }) {
  const { isExiting, beginExit } = useModalExit(onClose);
  const { party, form, change, showsDetails, setShowsDetails } = useEditForm(partyId);
  const update = useMutation(backend.parties.update);
  const archive = useMutation(backend.parties.archive);
  const [isBusy, setIsBusy] = useState(false);
  const [isClosing, setIsClosing] = useState(false);
  const [error, setError] = useState<string>();
  const canSave = Boolean(party) && form.name.trim() !== "" && !isBusy;

  const run = async (area: string, fallback: string, work: () => Promise<unknown>) => {
    setIsBusy(true);
    const onStart = () => setError(undefined);
    if (await guardAction(work, { area, ids: { partyId }, fallback, onStart, onError: setError })) beginExit();
    setIsBusy(false);
  };
  const save = (event: FormEvent) => {
    event.preventDefault();
    if (!canSave) return;
    const fallback = "Could not save this person — try again.";
    void run("party-edit-save", fallback, () => update({ partyId, ...saveRequest(form) }));
  };
  const closeParty = () =>
    void run("party-archive", "Could not close this person — try again.", () => archive({ partyId }));

  return (
    <BaseModal
      eyebrow="Person"
      title={party?.name || "Edit party"}
      zIndex={130}
      maxWidth="max-w-2xl"
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={save}
      footer={
        <>
          <div className="mr-auto flex flex-wrap items-center gap-2">
            {isClosing ? (
              <>
                <span className="text-ui">Close this party? Matters and history are kept.</span>
                <PrimaryButton tone="danger" size="sm" onClick={closeParty} disabled={isBusy}>
                  Yes, close
                </PrimaryButton>
                <PlainButton size="sm" onClick={() => setIsClosing(false)} disabled={isBusy}>
                  Cancel
                </PlainButton>
              </>
            ) : (
              <SecondaryButton tone="danger" onClick={() => setIsClosing(true)} disabled={isBusy || !party}>
                Close party
              </SecondaryButton>
            )}
          </div>
          <ModalCancelButton onClick={beginExit} disabled={isBusy} />
          <ModalSubmitButton disabled={!canSave} isBusy={isBusy} busyLabel="Saving…">
            Save
          </ModalSubmitButton>
        </>
      }
    >
      <div className="grid grid-cols-[minmax(0,1fr)_10rem] gap-4">
        <TextField label="Name" data-first-focus="" value={form.name} onChange={(name) => change({ name })} />
        <SelectField
          label="Type"
          value={form.entityType}
          onChange={(kind) => change({ entityType: KINDS.find(({ value }) => value === kind)?.value ?? "other" })}
          options={KINDS}
        />
      </div>
      <TextField
        label="Email"
        type="email"
        placeholder="name@company.example"
        value={form.email}
        onChange={(email) => change({ email })}
      />
      <Phones form={form} change={change} />
      <Addresses form={form} change={change} />
      <button
        type="button"
        aria-expanded={showsDetails}
        onClick={() => setShowsDetails(!showsDetails)}
        className="inline-flex items-center gap-1.5 justify-self-start text-ui font-semibold text-soft hover:text-ink"
      >
        <ChevronRight
          aria-hidden="true"
          className={`icon icon-sm transition-transform duration-(--fast) ${showsDetails ? "rotate-90" : ""}`}
        />
        <SteadyLabel
          show={showsDetails ? "Hide details" : "More details"}
          labels={["More details", "Hide details"]}
          align="start"
        />
      </button>
      {showsDetails && <Details form={form} change={change} />}
      <Matters partyId={partyId} onFollow={beginExit} />
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

type PartProps = { form: EditForm; change: (changed: Partial<EditForm>) => void };

const RowGroup = (props: { label: string; addLabel: string; onAdd: () => void; children: ReactNode }) => (
  <fieldset className="grid grid-cols-[minmax(0,1fr)] gap-2">
    <legend className="sr-only">{props.label}</legend>
    <div className="flex items-center justify-between text-ui font-semibold">
      <span aria-hidden="true">{props.label}</span>
      <PlainButton size="sm" onClick={props.onAdd}>
        + {props.addLabel}
      </PlainButton>
    </div>
    {props.children}
  </fieldset>
);

const RowButtons = (props: {
  isStarred: boolean | undefined;
  what: "line" | "address";
  removeLabel: string;
  onStar: () => void;
  onRemove: () => void;
}) => {
  const tip = props.isStarred ? `Preferred ${props.what}` : `Mark as preferred ${props.what}`;
  const look = "inline-grid size-9 flex-none place-items-center rounded-control hover:bg-sunken";
  return (
    <>
      <button
        type="button"
        aria-label={tip}
        aria-pressed={props.isStarred === true}
        data-tip={tip}
        onClick={props.onStar}
        className={`${look} ${props.isStarred ? "text-accent" : "text-muted"}`}
      >
        <Star aria-hidden="true" className={`icon icon-sm ${props.isStarred ? "fill-current" : ""}`} />
      </button>
      <button
        type="button"
        aria-label={props.removeLabel}
        data-tip={props.removeLabel}
        onClick={props.onRemove}
        className={`${look} text-muted`}
      >
        <X aria-hidden="true" className="icon icon-sm" />
      </button>
    </>
  );
};

const withRow = <Row,>(rows: readonly Row[], place: number, changed: Partial<Row>): Row[] =>
  rows.map((row, index) => (index === place ? { ...row, ...changed } : row));
const without = <Row,>(rows: readonly Row[], place: number): Row[] => rows.filter((_, index) => index !== place);

function Phones({ form: { phones }, change }: PartProps) {
  const set = (place: number, changed: Partial<(typeof phones)[number]>) =>
    change({ phones: withRow(phones, place, changed) });
  return (
    <RowGroup
      label="Phones"
      addLabel="Add phone"
      onAdd={() => change({ phones: [...phones, { kind: phones.length === 0 ? "cell" : "other", number: "" }] })}
    >
      {phones.map((phone, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: rows have no other mark
        <div key={place} className="flex items-center gap-2">
          <Select
            aria-label="Kind of phone"
            className="w-24 flex-none"
            value={phone.kind}
            onChange={(kind) => set(place, { kind: PHONE_KINDS.find(({ value }) => value === kind)?.value ?? "other" })}
            options={PHONE_KINDS}
          />
          <input
            type="tel"
            aria-label="Phone number"
            placeholder="+1 (555) 555-5555"
            value={phone.number}
            onChange={(event) => set(place, { number: event.target.value })}
            onBlur={() => set(place, { number: formatPhone(normalizePhone(phone.number)) })}
            className={`h-9 min-w-0 flex-1 ${INPUT}`}
          />
          <input
            type="text"
            aria-label="Extension"
            placeholder="ext."
            value={phone.extension ?? ""}
            onChange={(event) => set(place, { extension: event.target.value })}
            className={`h-9 w-20! flex-none ${INPUT}`}
          />
          <RowButtons
            what="line"
            removeLabel="Remove phone"
            isStarred={phone.preferred}
            onStar={() => change({ phones: star(phones, place) })}
            onRemove={() => change({ phones: without(phones, place) })}
          />
        </div>
      ))}
    </RowGroup>
  );
}

function Addresses({ form: { addresses }, change }: PartProps) {
  const set = (place: number, changed: Partial<(typeof addresses)[number]>) =>
    change({ addresses: withRow(addresses, place, changed) });
  return (
    <RowGroup
      label="Addresses"
      addLabel="Add address"
      onAdd={() =>
        change({ addresses: [...addresses, { kind: addresses.length === 0 ? "home" : "other", value: "" }] })
      }
    >
      {addresses.map((address, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: rows have no other mark
        <div key={place} className="flex items-start gap-2">
          <Select
            aria-label="Kind of address"
            className="w-24 flex-none"
            value={address.kind}
            onChange={(kind) =>
              set(place, { kind: ADDRESS_KINDS.find(({ value }) => value === kind)?.value ?? "other" })
            }
            options={ADDRESS_KINDS}
          />
          <textarea
            rows={2}
            aria-label="Address"
            placeholder={"123 Main St\nCity, State ZIP"}
            value={address.value}
            onChange={(event) => set(place, { value: event.target.value })}
            className={`min-w-0 flex-1 resize-y py-1.5 ${INPUT}`}
          />
          <RowButtons
            what="address"
            removeLabel="Remove address"
            isStarred={address.preferred}
            onStar={() => change({ addresses: star(addresses, place) })}
            onRemove={() => change({ addresses: without(addresses, place) })}
          />
        </div>
      ))}
    </RowGroup>
  );
}

const Details = ({ form, change }: PartProps) => (
  <>
    <TextAreaField
      label="Aliases"
      rows={2}
      placeholder="Maiden names, DBAs, nicknames — one on each line"
      value={form.aliases}
      onChange={(aliases) => change({ aliases })}
    />
    <div className="grid grid-cols-[repeat(2,minmax(0,1fr))] gap-4">
      <TextField
        label="Employer"
        placeholder="Optional"
        value={form.employer}
        onChange={(employer) => change({ employer })}
      />
      <TextField
        label="Date of birth"
        type="date"
        value={form.dateOfBirth}
        onChange={(dateOfBirth) => change({ dateOfBirth })}
      />
    </div>
    <SelectField
      label="Preferred contact"
      value={form.preferredContactMethod}
      onChange={(method) =>
        change({ preferredContactMethod: CONTACT_METHODS.find(({ value }) => value === method)?.value ?? "" })
      }
      options={CONTACT_METHODS}
    />
    <TextAreaField
      label="Notes"
      rows={2}
      placeholder="e.g. “Don’t call at work — text only after 5pm”"
      hint="When this party is a matter’s client, these notes are shared with Tolvo as context."
      value={form.notes}
      onChange={(notes) => change({ notes })}
    />
  </>
);

function Matters({ partyId, onFollow }: { partyId: Id<"parties">; onFollow: () => void }) {
  const matters = useQuery(backend.parties.listMatters, { partyId });
  return (
    <section className="grid grid-cols-[minmax(0,1fr)] gap-1">
      <h3 className="text-ui font-semibold">Matters</h3>
      {!matters ? (
        <Bones widths={[50]} className="py-2" />
      ) : matters.length === 0 ? (
        <p className="text-muted">Not attached to any matters yet.</p>
      ) : (
        <ul>
          {matters.map(({ matterPartyId, matterId, matterName, role }) => (
            <li key={matterPartyId} className="border-t border-line first:border-t-0">
              <MatterLine
                href={matterId && `/matters/${matterId}`}
                onFollow={onFollow}
                name={matterName}
                role={partyRoleLabel(role)}
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

/** A matter that is closed to the user has no address here. */
function MatterLine(props: { href: string | undefined; onFollow: () => void; name: string; role: string }) {
  const { Link } = usePlatform();
  const line = (
    <>
      <span dir="auto" className="min-w-0 flex-1 truncate text-left" title={props.name}>
        {props.name}
      </span>
      <Stamp tone="plain">{props.role}</Stamp>
    </>
  );
  if (!props.href) return <div className="flex min-h-9 items-center gap-3 text-muted">{line}</div>;
  return (
    <Link
      href={props.href}
      onClick={props.onFollow}
      className="flex min-h-9 items-center gap-3 no-underline hover:underline"
    >
      {line}
    </Link>
  );
}
