import { useId } from "react";
import { Choices, Field, TextField } from "../kit";
import { DESIGNATIONS, type PartyRole, ROLES } from "./party-roles";

const OPTIONS = ROLES.map(({ id, label, hint }) => ({ value: id, label, hint }));

/** On which side of the matter a party stands. */
export const SideChoices = (props: {
  label: string;
  hasLabel?: boolean;
  value: PartyRole;
  onChange: (role: PartyRole) => void;
  hint?: string;
}) =>
  props.hasLabel ? (
    <Field label={props.label} hint={props.hint}>
      {(aria) => <Choices {...aria} columns={4} value={props.value} onChange={props.onChange} options={OPTIONS} />}
    </Field>
  ) : (
    <Choices label={props.label} columns={4} value={props.value} onChange={props.onChange} options={OPTIONS} />
  );

/** What the court papers call the party; any text will do. */
export function DesignationField(props: Omit<Parameters<typeof TextField>[0], "list">) {
  const listId = useId();
  return (
    <div>
      <TextField {...props} list={listId} autoComplete="off" />
      <datalist id={listId}>
        {DESIGNATIONS.map((designation) => (
          <option key={designation} value={designation} />
        ))}
      </datalist>
    </div>
  );
}
