import { useId } from "react";
import { Choices, Field, TextField } from "../kit";
import { useOwnEdition } from "../platform/firm";
import { DESIGNATIONS, type PartyRole, ROLES } from "./party-roles";

/** On which side of the matter a party stands. */
export const SideChoices = (props: {
  label: string;
  hasLabel?: boolean;
  value: PartyRole | undefined;
  onChange: (role: PartyRole) => void;
  hint?: string;
}) => {
  const { inHouse, say } = useOwnEdition();
  // Whom a legal department's matters are for is known.
  const sides = ROLES.filter(({ id }) => !inHouse || id !== "client" || props.value === "client");
  const options = sides.map(({ id, label, hint }) => ({ value: id, label: say(label), hint: say(hint) }));
  const { value, onChange } = props;
  return props.hasLabel ? (
    <Field label={props.label} hint={props.hint}>
      {(aria) => <Choices {...aria} columns={4} value={value} onChange={onChange} options={options} />}
    </Field>
  ) : (
    <Choices label={props.label} columns={4} value={value} onChange={onChange} options={options} />
  );
};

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
