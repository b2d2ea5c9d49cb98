/*
 * Builds labelled form controls on one frame. A text, area or select field splits its props in
 * two: `Field` gets the words around the control, the element gets the rest. `Field` makes the id
 * and hands it back through its render function, so that label, control and the line below refer
 * to each other. The controls hold no value of their own: the caller passes it in and hears of
 * changes as a plain string, or as a boolean from `CheckBox`, which stands outside the frame.
 */
import { Check, ChevronDown, CircleX } from "lucide-react";
import {
  type InputHTMLAttributes,
  type ReactNode,
  type SelectHTMLAttributes,
  type TextareaHTMLAttributes,
  useId,
} from "react";

/**
 * `error` takes the place of `hint` while both are given; an empty string counts as no error.
 */
type FieldProps = { label: ReactNode; optional?: boolean; hint?: ReactNode; error?: ReactNode };
/**
 * To be spread after the caller's own attributes: an `id` from outside would part the control from
 * its label.
 */
export type FieldAria = { id: string; "aria-describedby"?: string; "aria-invalid"?: true };

/** The look of whatever is typed in. Errors show by `aria-invalid`. */
export const INPUT =
  "w-full rounded-control border border-line-field bg-surface px-3 text-ink placeholder:text-muted focus:border-transparent focus:outline-2 focus:-outline-offset-1 focus:outline-focus disabled:border-line disabled:bg-sunken disabled:text-muted aria-invalid:not-focus:border-danger";

/** A labelled control: the label above, help or what is wrong below. */
export function Field({
  label,
  optional,
  hint,
  error,
  children,
}: FieldProps & { children: (aria: FieldAria) => ReactNode }) {
  const id = useId();
  // The error and the hint can share this id because only one of them is drawn. With neither it is
  // undefined, so the control doesn't point at an element that isn't there.
  const below = error || hint ? `${id}-below` : undefined;
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] content-start gap-1.5">
      <label htmlFor={id} className="text-ui font-semibold">
        {label}
        {optional && <span className="font-normal text-muted"> (optional)</span>}
      </label>
      {children({ id, "aria-describedby": below, "aria-invalid": error ? true : undefined })}
      {error ? (
        <p id={below} role="alert" className="flex items-start gap-1.5 text-small text-danger">
          <CircleX aria-hidden="true" className="icon icon-sm" />
          {error}
        </p>
      ) : (
        hint && (
          <p id={below} className="text-small text-muted">
            {hint}
          </p>
        )
      )}
    </div>
  );
}

/** What a labelled control takes beside the attributes of its element. */
type Typed<Attributes> = FieldProps & { value: string; onChange: (value: string) => void } & Omit<
    Attributes,
    "onChange" | "value"
  >;

/**
 * The order of the spreads decides who wins: `type` stands before `rest`, so a caller can pass
 * "email", while the ids from `Field` and the unwrapping `onChange` come after it and hold.
 */
export function TextField({ onChange, className = "", ...props }: Typed<InputHTMLAttributes<HTMLInputElement>>) {
  const [field, rest] = splitField(props);
  return (
    <Field {...field}>
      {(aria) => (
        <input
          type="text"
          {...rest}
          {...aria}
          onChange={(event) => onChange(event.target.value)}
          className={`h-9 ${INPUT} ${className}`}
        />
      )}
    </Field>
  );
}

/**
 * Three rows are only the default, since `rest` follows them. `className` comes after the shared
 * look, on the textarea itself.
 */
export function TextAreaField({
  onChange,
  className = "",
  ...props
}: Typed<TextareaHTMLAttributes<HTMLTextAreaElement>>) {
  const [field, rest] = splitField(props);
  return (
    <Field {...field}>
      {(aria) => (
        <textarea
          rows={3}
          {...rest}
          {...aria}
          onChange={(event) => onChange(event.target.value)}
          className={`resize-y py-2 ${INPUT} ${className}`}
        />
      )}
    </Field>
  );
}

/**
 * `className` goes to the span around the select, not to the select, because the arrow is placed
 * against that span. Values of `options` also serve as keys, so they must differ from each other.
 */
export function SelectField({
  options,
  onChange,
  className = "",
  ...props
}: Typed<SelectHTMLAttributes<HTMLSelectElement>> & { options: readonly { value: string; label: string }[] }) {
  const [field, rest] = splitField(props);
  return (
    <Field {...field}>
      {(aria) => (
        <span className={`relative block ${className}`}>
          <select
            {...rest}
            {...aria}
            onChange={(event) => onChange(event.target.value)}
            className={`h-9 appearance-none pr-9 ${INPUT}`}
          >
            {options.map((option) => (
              <option key={option.value} value={option.value}>
                {option.label}
              </option>
            ))}
          </select>
          <ChevronDown
            aria-hidden="true"
            className="icon icon-sm pointer-events-none absolute top-2.5 right-2.5 text-muted"
          />
        </span>
      )}
    </Field>
  );
}

/**
 * Keeps `hint`, `error` and the like off the DOM element, where they are no attributes. `value`
 * stays in `rest` and reaches the control that way. As a tuple, the two halves keep their separate
 * types when taken apart.
 */
function splitField<Props extends FieldProps>({ label, optional, hint, error, ...rest }: Props) {
  return [{ label, optional, hint, error }, rest] as const;
}

/** A check box with words beside it, or with a name only (`label`) in a list. */
export function CheckBox(props: {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /**
   * Becomes `aria-label`, which assistive technology reads instead of the words in `children`;
   * meant for a box without such words.
   */
  label?: string;
  disabled?: boolean;
  children?: ReactNode;
}) {
  // The label wraps the input, so a press on the words toggles it without an id. The tick lies in
  // the same grid cell and must follow the input as its sibling, because `peer-checked` only
  // reaches later siblings.
  return (
    <label className="inline-flex cursor-pointer items-start gap-2.5 has-disabled:cursor-not-allowed has-disabled:opacity-50">
      <span className="mt-0.5 grid size-4 flex-none place-items-center">
        <input
          type="checkbox"
          checked={props.checked}
          disabled={props.disabled}
          aria-label={props.label}
          onChange={(event) => props.onChange(event.target.checked)}
          className="peer relative col-start-1 row-start-1 size-4 cursor-[inherit] appearance-none after:absolute after:-inset-1.5 rounded-mark border border-line-field bg-surface checked:border-action checked:bg-action"
        />
        <Check
          aria-hidden="true"
          strokeWidth={3}
          className="pointer-events-none relative col-start-1 row-start-1 size-3 text-on-action opacity-0 peer-checked:opacity-100 forced-colors:text-[SelectedItemText]"
        />
      </span>
      {props.children}
    </label>
  );
}
