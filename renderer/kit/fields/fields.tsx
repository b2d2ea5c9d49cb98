/**
 * The fields of forms: text, long text, a choice from a menu and a tick box, each with its label, its hint and what is
 * wrong.
 */
import { Check, ChevronDown, CircleX, Minus } from "lucide-react";
import {
  type InputHTMLAttributes,
  type ReactNode,
  type SelectHTMLAttributes,
  type TextareaHTMLAttributes,
  useId,
} from "react";
import { typePhone } from "./phone";

type FieldProps = {
  label: ReactNode;
  /** It may stay empty. With "·" its mark is "· optional" instead of "(optional)": a form has one of them. */
  optional?: boolean | "·";
  hint?: ReactNode;
  error?: ReactNode;
};
export type FieldAria = { id: string; "aria-describedby"?: string; "aria-invalid"?: true };

/** The look of whatever is typed in. Errors show by `aria-invalid`. */
export const INPUT =
  "w-full rounded-control border border-line-field bg-surface px-3 text-ink focus:border-transparent focus:outline-2 focus:-outline-offset-1 focus:outline-focus disabled:border-line disabled:bg-sunken disabled:text-muted aria-invalid:not-focus:border-danger";

/** A labelled control: the label above, help or what is wrong below. */
export function Field({
  label,
  optional,
  hint,
  error,
  children,
}: FieldProps & { children: (aria: FieldAria) => ReactNode }) {
  const id = useId();
  const below = error || hint ? `${id}-below` : undefined;
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] content-start gap-1.5">
      <label id={`${id}-label`} htmlFor={id} className="text-ui font-semibold">
        {label}
        {optional && <span className="font-normal text-muted"> {optional === "·" ? "· optional" : "(optional)"}</span>}
      </label>
      {children({ id, "aria-describedby": below, "aria-invalid": error ? true : undefined })}
      <FieldNote id={below} hint={hint} error={error} />
    </div>
  );
}

/** Help, or what is wrong, below a control. */
export function FieldNote(props: { id?: string; hint?: ReactNode; error?: ReactNode; className?: string }) {
  const { id, hint, error, className = "" } = props;
  if (error) {
    return (
      <p id={id} role="alert" className={`flex items-start gap-1.5 text-small text-pretty text-danger ${className}`}>
        <CircleX aria-hidden="true" className="icon icon-sm" />
        {error}
      </p>
    );
  }
  return (
    hint && (
      <p id={id} className={`text-small text-pretty text-muted ${className}`}>
        {hint}
      </p>
    )
  );
}

/** What a labelled control takes beside the attributes of its element. */
type Typed<Attributes> = FieldProps & { value: string; onChange: (value: string) => void } & Omit<
    Attributes,
    "onChange" | "value"
  >;

export function TextField({ onChange, className = "", ...props }: Typed<InputHTMLAttributes<HTMLInputElement>>) {
  const [field, rest] = splitField(props);
  return (
    <Field {...field}>
      {(aria) => (
        <input
          type="text"
          {...rest}
          {...aria}
          onChange={({ target }) => onChange(rest.type === "tel" ? typePhone(target) : target.value)}
          className={`h-9 ${INPUT} ${className}`}
        />
      )}
    </Field>
  );
}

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

type SelectOptions = readonly { value: string; label: string; disabled?: boolean }[];

export function SelectField({
  onChange,
  className,
  ...props
}: Typed<SelectHTMLAttributes<HTMLSelectElement>> & { options: SelectOptions }) {
  const [field, rest] = splitField(props);
  return <Field {...field}>{(aria) => <Select {...rest} {...aria} onChange={onChange} className={className} />}</Field>;
}

const SELECT = {
  /** As high and wide as a field. */
  field: { box: "block", select: INPUT, arrow: "top-2.5 right-2.5" },
  /** As wide as its words, in a row. */
  row: {
    box: "inline-block max-w-full flex-none",
    select:
      "h-8! w-full rounded-control border border-line-strong bg-surface pl-2.5 text-ui font-medium hover:border-line-field disabled:bg-sunken disabled:text-muted",
    arrow: "top-2 right-2",
  },
} as const;

/** A drop-down without a label of its own: inside a `Field`, or in a row with its name as `aria-label`. */
export function Select({
  options,
  look = "field",
  onChange,
  className = "",
  ...rest
}: Omit<SelectHTMLAttributes<HTMLSelectElement>, "onChange" | "value"> & {
  value: string;
  onChange: (value: string) => void;
  options: SelectOptions;
  look?: keyof typeof SELECT;
}) {
  const { box, select, arrow } = SELECT[look];
  return (
    <span className={`relative ${box} ${className}`}>
      <select
        {...rest}
        onChange={(event) => onChange(event.target.value)}
        className={`h-9 appearance-none truncate pr-8 ${select}`}
      >
        {options.map(({ label, ...option }) => (
          <option key={option.value} {...option}>
            {label}
          </option>
        ))}
      </select>
      <ChevronDown aria-hidden="true" className={`icon icon-sm pointer-events-none absolute text-muted ${arrow}`} />
    </span>
  );
}

function splitField<Props extends FieldProps>({ label, optional, hint, error, ...rest }: Props) {
  return [{ label, optional, hint, error }, rest] as const;
}

/** A check box with words beside it, or with a name only (`label`) in a list. */
export function CheckBox(props: {
  checked: boolean;
  /** Some of what it stands for is checked, not all. */
  isPartly?: boolean;
  onChange: (checked: boolean, isShiftHeld: boolean) => void;
  label?: string;
  disabled?: boolean;
  children?: ReactNode;
}) {
  const Mark = props.isPartly ? Minus : Check;
  return (
    <label className="inline-flex cursor-pointer items-start gap-2.5 has-disabled:cursor-not-allowed has-disabled:opacity-50">
      <span className="mt-0.5 grid size-4 flex-none place-items-center">
        <input
          type="checkbox"
          checked={props.checked}
          disabled={props.disabled}
          aria-label={props.label}
          ref={(box) => {
            if (box) box.indeterminate = props.isPartly ?? false;
          }}
          onChange={({ target, nativeEvent }) =>
            props.onChange(target.checked, nativeEvent instanceof MouseEvent && nativeEvent.shiftKey)
          }
          className="relative col-start-1 row-start-1 size-4 cursor-[inherit] appearance-none after:absolute after:-inset-1.5 rounded-mark border border-line-field bg-surface checked:border-action checked:bg-action indeterminate:border-action indeterminate:bg-action"
        />
        {(props.isPartly || props.checked) && (
          <Mark
            aria-hidden="true"
            strokeWidth={3}
            className="pointer-events-none relative col-start-1 row-start-1 size-3 text-on-action forced-colors:text-[SelectedItemText]"
          />
        )}
      </span>
      {props.children}
    </label>
  );
}
