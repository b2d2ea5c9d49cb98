import { useState } from "react";
import { INPUT } from "../../kit";
import { type AddressParts, addressLines, addressParts } from "./address";

const FIELDS: { part: keyof AddressParts; label: string; maxLength?: number; className: string; complete: string }[] = [
  { part: "street", label: "Street address", className: "col-span-full", complete: "address-line1" },
  { part: "suite", label: "Suite / floor (optional)", className: "col-span-full", complete: "address-line2" },
  { part: "city", label: "City", className: "", complete: "address-level2" },
  {
    part: "state",
    label: "ST",
    maxLength: 2,
    className: "uppercase placeholder:normal-case",
    complete: "address-level1",
  },
  { part: "zip", label: "ZIP", className: "", complete: "postal-code" },
];

/** An address, each part in its field. The value is its lines; it is read once, when the fields first show. */
export function AddressFields(props: {
  value: string;
  onChange: (value: string) => void;
  /** Not where the address is one setting among others. */
  focusesFirst?: boolean;
}) {
  const { value, onChange, focusesFirst = true } = props;
  const [parts, setParts] = useState(() => addressParts(value));
  const change = (part: keyof AddressParts, text: string) => {
    const next = { ...parts, [part]: text };
    setParts(next);
    onChange(addressLines(next));
  };
  return (
    <div className="grid grid-cols-[minmax(0,1fr)_4.5rem_7rem] gap-2">
      {FIELDS.map(({ part, label, maxLength, className, complete }) => (
        <input
          key={part}
          // biome-ignore lint/a11y/noAutofocus: the fields show because the user is to type here
          autoFocus={focusesFirst && part === "street"}
          data-draft-field={focusesFirst ? "" : undefined}
          aria-label={label}
          placeholder={label}
          maxLength={maxLength}
          autoComplete={complete}
          value={parts[part]}
          onChange={(event) => change(part, event.target.value)}
          className={`h-9 scroll-mb-16 ${INPUT} ${className}`}
        />
      ))}
    </div>
  );
}
