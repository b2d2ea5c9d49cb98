/** The fields of a new matter, for a firm and for a legal department, in the words that each form gives them. */
import { matterTypesFor } from "../../../shared/editions";
import { courtOptions, stateCodeFor } from "../../../shared/legal/courts/forums";
import { Choices, COURT_SYSTEMS, Field, SearchSelect, SelectField, TextAreaField, TextField } from "../../kit";
import { jurisdictionOptions, type MatterForm } from "./new-matter-rules";
import type { NewMatter } from "./use-new-matter";

const SYSTEMS = COURT_SYSTEMS.map(({ id, label }) => ({ value: id, label }));
/**
 * `as const` keeps the values as the literals "none" and "phi", the two that MatterForm allows,
 * instead of widening them to string.
 */
const PHI = [
  { value: "none", label: "No PHI" },
  { value: "phi", label: "Contains PHI" },
] as const;

type FormProps = { flow: NewMatter; disabled?: boolean };

/**
 * The empty value stands for no type, and toCreateArgs then leaves the type out. In a firm, a pick
 * here can also move the health record answer: until somebody has set that answer, "pi" turns it
 * to "phi" and another type turns it back to "none".
 */
export const TypeField = ({ flow, disabled }: FormProps) => (
  <SelectField
    label="Matter type"
    optional="·"
    disabled={disabled}
    value={flow.form.matterType}
    // The list offers only what the backend knows.
    onChange={(matterType) => flow.change({ matterType: matterType as MatterForm["matterType"] })}
    options={[
      { value: "", label: "— set type —" },
      ...matterTypesFor(flow.edition).map(({ id, label }) => ({ value: id, label })),
    ]}
  />
);

/**
 * Moving to another system empties the chosen court, because changeForm sees a new forum and this
 * change carries no court of its own.
 */
export const SystemField = ({ flow, disabled, hint }: FormProps & { hint?: string }) => (
  <Field label="Court system" hint={hint}>
    {(aria) => (
      <Choices
        {...aria}
        disabled={disabled}
        value={flow.form.courtSystem}
        onChange={(courtSystem) => flow.change({ courtSystem })}
        options={SYSTEMS}
      />
    )}
  </Field>
);

/**
 * Each pick also sets isPhiSaid, so the answer holds from then on: after "No PHI" is picked here,
 * changing the matter type to "pi" leaves it at "none".
 */
export const PhiField = ({ flow, disabled, hint }: FormProps & { hint: string }) => (
  <Field label="Protected health information" hint={hint}>
    {(aria) => (
      <Choices
        {...aria}
        disabled={disabled}
        value={flow.form.phi}
        onChange={(phi) => flow.change({ phi, isPhiSaid: true })}
        options={PHI}
      />
    )}
  </Field>
);

/**
 * The form may hold a state's name or its code, so the value is turned into a code to match an
 * option: "District of Columbia" selects DC. Text that names no state is its own value, and
 * jurisdictionOptions adds an option for it. Clearing the field stores an empty string.
 */
export const JurisdictionField = ({ flow, disabled, label, hint }: FormProps & { label: string; hint: string }) => (
  <Field label={label} hint={hint}>
    {(aria) => (
      <SearchSelect
        {...aria}
        disabled={disabled}
        placeholder="Search a state…"
        value={stateCodeFor(flow.form.jurisdiction) ?? (flow.form.jurisdiction || undefined)}
        onChange={(jurisdiction = "") => flow.change({ jurisdiction })}
        options={jurisdictionOptions(flow.form.jurisdiction, flow.firmDefault, flow.say, flow.ofLastMatter)}
      />
    )}
  </Field>
);

const COURT_HINT = {
  none: "Pick a court system first",
  arbitration: "e.g. AAA, JAMS, FINRA",
  state: "Type the court as it appears in the caption",
  federal: "Type the court as it appears in the caption",
} as const;

/**
 * Offers a searchable list where courts are known for the state and system, and a plain text field
 * otherwise. Both write form.court, so it can hold a listed court's id, such as "fl-circuit-11",
 * or typed text.
 */
export function CourtField({ flow, disabled }: FormProps) {
  const { form, change } = flow;
  const courts = courtOptions(stateCodeFor(form.jurisdiction), form.courtSystem);
  const isOff = disabled || form.courtSystem === "none";
  if (courts.length === 0) {
    return (
      <TextField
        label="Court"
        optional="·"
        disabled={isOff}
        placeholder={COURT_HINT[form.courtSystem]}
        value={form.court}
        onChange={(court) => change({ court })}
      />
    );
  }
  // allowCustom keeps a typed court that is not in the list.
  return (
    <Field label="Court" optional="·">
      {(aria) => (
        <SearchSelect
          {...aria}
          disabled={isOff}
          allowCustom
          placeholder="Search courts…"
          value={form.court || undefined}
          onChange={(court = "") => change({ court })}
          options={courts}
        />
      )}
    </Field>
  );
}

/**
 * The notes are sent as the matter's description, trimmed, and left out when blank.
 */
export const NotesField = ({ flow, disabled }: FormProps) => (
  <TextAreaField
    label="Notes for Tolvo"
    optional="·"
    rows={2}
    placeholder="What is this matter about, and what should Tolvo focus on?"
    hint="Read on every turn. Edit any time."
    disabled={disabled}
    value={flow.form.notes}
    onChange={(notes) => flow.change({ notes })}
  />
);
