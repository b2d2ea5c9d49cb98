/** The phone numbers and addresses of a party while they are edited, and which of them is preferred. */
import { Star, X } from "lucide-react";
import type { ReactNode } from "react";
import { formatPhone, INPUT, normalizePhone, PlainButton, Select } from "../../kit";
import { ADDRESS_KINDS, PHONE_KINDS } from "../party-roles";
import { type EditForm, star } from "./party-form";

/**
 * The rows live in the caller's form, not here. An edit hands change a whole new list under its
 * field name, and fields left out of the call are not meant to alter.
 */
export type PartProps = { form: EditForm; change: (changed: Partial<EditForm>) => void };

/**
 * The legend names the group for screen readers but is not seen, while the visible label is hidden
 * from them, so the name is not read twice. The minmax(0,1fr) column lets long contents shrink
 * instead of widening the form.
 */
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

/**
 * Holds no state: the star shows what the row says, and both clicks go straight back to the list
 * that owns the row.
 */
const RowButtons = (props: {
  /**
   * A newly added row has no preferred mark, so this may be undefined. The comparison with true
   * below turns that into aria-pressed "false"; passing undefined would drop the attribute, and
   * the button would no longer be announced as a toggle.
   */
  isStarred: boolean | undefined;
  what: "line" | "address";
  removeLabel: string;
  onStar: () => void;
  onRemove: () => void;
}) => {
  // Used as the spoken name and as the tooltip, so the two cannot drift apart.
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

/**
 * Copies the row at that place with the changes laid over it and keeps the other row objects as
 * they are. With three rows and place 1, only the second is new; a place outside the list changes
 * nothing.
 */
const withRow = <Row,>(rows: readonly Row[], place: number, changed: Partial<Row>): Row[] =>
  rows.map((row, index) => (index === place ? { ...row, ...changed } : row));
/**
 * Later rows move up by one: taking place 0 from two rows leaves the second at place 0. The
 * preferred marks of the remaining rows are not touched.
 */
const without = <Row,>(rows: readonly Row[], place: number): Row[] => rows.filter((_, index) => index !== place);

/**
 * The first phone added to an empty list is a "cell" and later ones are "other"; after the last
 * row is removed, the next one starts as "cell" again. The number is formatted only when its field
 * is left, so the text does not shift under the cursor while somebody types.
 */
export function Phones({ form: { phones }, change }: PartProps) {
  // Merges into one row, so a new kind keeps the number and extension already typed. Starring does
  // not go through here: star is given the whole list along with the place.
  const set = (place: number, changed: Partial<(typeof phones)[number]>) =>
    change({ phones: withRow(phones, place, changed) });
  // Keys are places, so after a removal the next row takes over the elements of the one that went.
  // That shows the right text because the fields take their values from the form and hold none
  // themselves.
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

/**
 * Works like the phones, with "home" for the first address and "other" after it. The text may run
 * over several lines and is kept as typed, with no formatting when the field is left.
 */
export function Addresses({ form: { addresses }, change }: PartProps) {
  // The kind from the select arrives as plain text, so it is looked up in ADDRESS_KINDS before it
  // gets here; one that is not listed becomes "other".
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
