/** Picks one of a few answers that are all in sight, side by side or as cards. */
import { type ReactNode, useId } from "react";
import type { FieldAria } from "./fields";

type Choice<Value> = {
  value: Value;
  label: ReactNode;
  disabled?: boolean;
  /** What it means, as its tooltip. */
  hint?: string;
};

type ChoicesProps<Value> = {
  /** Names the group where no `Field` does. */
  label?: string;
  value: Value | undefined;
  onChange: (value: Value) => void;
  disabled?: boolean;
} & Partial<FieldAria>;

export const ON_OFF = [
  { value: true, label: "On" },
  { value: false, label: "Off" },
] as const;

/** One of a few, as high as a field and as wide as its words; `columns` makes equal columns, with rows where needed. */
export function Choices<Value extends string | number | boolean>({
  label,
  value,
  onChange,
  disabled,
  options,
  columns,
  ...aria
}: ChoicesProps<Value> & { options: readonly Choice<Value>[]; columns?: number }) {
  const name = useId();
  return (
    <span
      {...groupAria(label, aria)}
      className={`max-w-full justify-self-start rounded-control border border-line-field bg-surface p-0.5 has-disabled:border-line ${
        columns ? "grid w-full" : "inline-flex flex-wrap"
      }`}
      style={columns ? { gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` } : undefined}
    >
      {options.map((option) => (
        <label
          key={String(option.value)}
          title={option.hint ?? (typeof option.label === "string" ? option.label : undefined)}
          className={`${columns ? "px-1" : "px-3"} inline-flex h-7.5 min-w-0 cursor-pointer items-center justify-center rounded-[4px] text-ui font-medium whitespace-nowrap text-soft transition-colors duration-(--fast) not-has-checked:hover:bg-sunken not-has-checked:hover:text-ink has-checked:bg-action has-checked:text-on-action has-focus-visible:outline-2 has-focus-visible:outline-offset-2 has-focus-visible:outline-focus has-disabled:cursor-not-allowed has-disabled:opacity-50 forced-colors:has-checked:bg-[SelectedItem] forced-colors:has-checked:text-[SelectedItemText]`}
        >
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={disabled || option.disabled}
            onChange={() => onChange(option.value)}
            className="sr-only"
          />
          <span className="truncate">{option.label}</span>
        </label>
      ))}
    </span>
  );
}

/** The look of an `<input type="radio">` that shows. */
export const RADIO =
  "mt-0.5 size-4 flex-none cursor-[inherit] appearance-none rounded-full border border-line-field bg-surface outline-none checked:border-[5px] checked:border-action";

/** One of a few that need a word of explanation each. */
export function ChoiceCards<Value extends string>({
  label,
  value,
  onChange,
  disabled,
  options,
  ...aria
}: ChoicesProps<Value> & { options: readonly (Choice<Value> & { about?: ReactNode })[] }) {
  const name = useId();
  return (
    <div {...groupAria(label, aria)} className="grid grid-cols-[repeat(auto-fit,minmax(220px,1fr))] gap-2">
      {options.map((option) => (
        <label
          key={option.value}
          className="flex min-w-0 cursor-pointer gap-3 rounded-control border border-line-strong bg-surface px-3.5 py-2.5 transition-colors duration-(--fast) hover:border-line-field has-checked:border-accent has-checked:ring-1 has-checked:ring-accent has-focus-visible:outline-2 has-focus-visible:outline-offset-2 has-focus-visible:outline-focus has-disabled:cursor-not-allowed has-disabled:opacity-50"
        >
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={disabled || option.disabled}
            onChange={() => onChange(option.value)}
            className={RADIO}
          />
          <span className="min-w-0 wrap-anywhere">
            <span className="block font-medium">{option.label}</span>
            {option.about && <span className="block text-ui text-muted">{option.about}</span>}
          </span>
        </label>
      ))}
    </div>
  );
}

/** A `Field` around a group names it by the id of its label: a group is no control that a label could point at. */
const groupAria = (label: string | undefined, aria: Partial<FieldAria>) => ({
  ...aria,
  role: "radiogroup",
  "aria-label": label,
  "aria-labelledby": label || !aria.id ? undefined : `${aria.id}-label`,
});
