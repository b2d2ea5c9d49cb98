/** The form for somebody who is new to the firm's directory, and what they are on this matter. */
import { useId } from "react";
import { withStop } from "../../../shared/text/with-stop";
import {
  Choices,
  Field,
  FieldNote,
  formatPhone,
  Group,
  INPUT,
  normalizePhone,
  Select,
  TextAreaField,
  TextField,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { ENTITY_TYPES, PHONE_KINDS } from "../party-roles";
import { SamePartyAsk } from "../same-party-ask";
import { DesignationField, SideChoices } from "../side-field";
import type { AddParty } from "./use-add-party";

/**
 * One column on narrow screens, two equal ones from the sm breakpoint up. The zero minimum lets a
 * track shrink below the width of its content, so a long name can't widen the grid. The grid under
 * Who adds a template of its own, and its trailing exclamation mark is needed: both templates
 * apply from sm up, and without it the order of the stylesheet would decide.
 */
const COLUMNS = "grid grid-cols-[minmax(0,1fr)] gap-x-5 gap-y-4 sm:grid-cols-[repeat(2,minmax(0,1fr))]";

/**
 * Keeps no state: each field hands its changed keys to flow.change, which also drops the
 * candidates when the name is edited, and a conflict with its reason when the name, side or alias
 * answer becomes another. Once submitNew has found near matches, SamePartyAsk takes the place of
 * the hint: takeExisting places the chosen party, insistOnNew creates one regardless. The phone is
 * formatted on blur rather than on each key, so the text doesn't change while it is typed.
 */
export function CreateStep({ flow }: { flow: AddParty }) {
  const say = useSay();
  const { form, change, client, candidates } = flow;
  // Trimmed as the hook trims it, so the question names what would be saved: " Ann Lee " is
  // offered as "Ann Lee". The field itself keeps the raw text, or no space could be typed at its
  // end.
  const name = form.name.trim();
  // Whether to ask, not what was answered: flow.isAlias needs the answer yes as well. For a client
  // and the answer no, the question stays and so do designation and notes; with yes those two go,
  // because addAlias has no place for them. If the side changes to another, form.isAlias may still
  // be true, but the question disappears and flow.isAlias is false, so the person is added as a
  // party.
  const asksAlias = form.role === "client" && client !== undefined;
  return (
    <>
      <Group>Who</Group>
      <div className={`${COLUMNS} sm:grid-cols-[minmax(0,1fr)_minmax(0,1.25fr)]!`}>
        <div className="grid grid-cols-[minmax(0,1fr)] content-start gap-1.5">
          <TextField
            label="Name"
            data-first-focus=""
            placeholder="Jane Alvarez / Alvarez Holdings LLC"
            value={form.name}
            onChange={(typed) => change({ name: typed })}
          />
          {candidates ? (
            <SamePartyAsk
              noun="party"
              candidates={candidates}
              onUseExisting={(party) => flow.takeExisting(party._id)}
              onCreateNew={flow.insistOnNew}
              createNewLabel={`create "${name}" as a new party`}
              creating={flow.isBusy}
            />
          ) : (
            <FieldNote hint="A close match to an existing party will ask before creating a new one." />
          )}
        </div>
        <Field label="Type" optional={form.entityType ? undefined : "·"}>
          {(aria) => (
            <Choices
              {...aria}
              value={form.entityType}
              onChange={(entityType) => change({ entityType })}
              options={ENTITY_TYPES}
            />
          )}
        </Field>
        <TextField
          label="Email"
          optional="·"
          type="email"
          placeholder="name@company.example"
          value={form.email}
          onChange={(email) => change({ email })}
        />
        <Field label="Phone" optional="·">
          {(aria) => (
            <div className="flex gap-2">
              <Select
                aria-label="Kind of phone"
                className="w-24 flex-none"
                value={form.phoneKind}
                onChange={(kind) =>
                  change({ phoneKind: PHONE_KINDS.find(({ value }) => value === kind)?.value ?? "other" })
                }
                options={PHONE_KINDS}
              />
              <input
                {...aria}
                type="tel"
                placeholder="+1 (202) 555-0100"
                value={form.phone}
                onChange={(event) => change({ phone: event.target.value })}
                onBlur={() => change({ phone: formatPhone(normalizePhone(form.phone)) })}
                className={`h-9 min-w-0 flex-1 ${INPUT}`}
              />
            </div>
          )}
        </Field>
      </div>
      <Group>On this matter</Group>
      <div className="grid grid-cols-[minmax(0,1fr)] gap-2">
        <SideChoices
          label="Side"
          hasLabel
          value={form.role}
          onChange={(role) => change({ role })}
          hint={
            asksAlias
              ? undefined
              : !form.role
                ? "The papers don’t say it. Choose a side to add them."
                : say("Picking Client for someone who is the other side elsewhere will ask for a reason.")
          }
        />
        {asksAlias && (
          <AliasChoice
            clientName={client.name}
            name={name}
            isAlias={form.isAlias}
            onChange={(isAlias) => change({ isAlias })}
          />
        )}
      </div>
      {!flow.isAlias && (
        <div className={COLUMNS}>
          <DesignationField
            label="Designation"
            optional="·"
            placeholder="e.g. Plaintiff, Defendant, Counterparty"
            hint="Court posture, separate from the side. Leave blank for transactional matters."
            value={form.designation}
            onChange={(designation) => change({ designation })}
          />
          <TextAreaField
            label="Notes"
            optional="·"
            rows={2}
            placeholder="Context specific to this matter"
            value={form.notes}
            onChange={(notes) => change({ notes })}
          />
        </div>
      )}
    </>
  );
}

/** The matter has its client: a second name is either theirs as well, or that of a second client. */
function AliasChoice(props: {
  clientName: string;
  /**
   * Already trimmed, and empty while the name field is; the question then says "this" instead.
   */
  name: string;
  isAlias: boolean;
  /**
   * Goes to flow.change, so switching the answer also drops a conflict and the reason typed for
   * it.
   */
  onChange: (isAlias: boolean) => void;
}) {
  const say = useSay();
  // Unique to each instance: Choices gets the bare id, and the question above it the same id with
  // "-label" added.
  const id = useId();
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-2 rounded-card bg-sunken px-3.5 py-3 text-ui">
      <p id={`${id}-label`} className="wrap-anywhere">
        <strong className="font-semibold">{props.clientName}</strong>
        {say(" is already the client on this matter. Is")}{" "}
        <strong className="font-semibold">{props.name || "this"}</strong>…
      </p>
      <Choices
        id={id}
        value={props.isAlias}
        onChange={props.onChange}
        options={[
          { value: true, label: "The same organization, another name it goes by" },
          { value: false, label: say("A separate co-client") },
        ]}
      />
      <p className="text-small text-pretty wrap-anywhere text-muted">
        {props.isAlias
          ? `Records the name on ${withStop(props.clientName)} Nothing new is created; documents using either name resolve to them.`
          : say("Creates a second client record on this matter — for co-plaintiffs, co-petitioners, estate heirs.")}
      </p>
    </div>
  );
}
