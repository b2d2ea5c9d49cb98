/**
 * The one field for dates. People type or paste a date as they write it, or pick it from a calendar; below stands which
 * day was understood. What can't be read stays in the field with the reason, and holds back the form around it.
 */
import { CalendarDays } from "lucide-react";
import { type KeyboardEvent, type ReactNode, type Ref, useEffect, useImperativeHandle, useRef, useState } from "react";
import { isDay } from "../../../shared/is-day";
import { type DateLies, readDate } from "../../../shared/typed-date";
import { formatInFigures, formatWeekday, startOfTodayUtc } from "../format";
import { DateCalendar } from "./date-calendar";
import { Field, type FieldAria, INPUT } from "./fields";
import { dayKey, parseDay } from "./month";

export type DateValue = {
  /** "2027-01-15", or what was typed and is no date. */
  value: string;
  onChange: (value: string) => void;
  /** Where a date lies whose year is short or missing. */
  lies: DateLies;
  /** Called when the focus goes elsewhere than to the calendar. */
  onLeave?: () => void;
  disabled?: boolean;
  autoFocus?: boolean;
};

type DateFieldProps = DateValue & {
  label: ReactNode;
  optional?: boolean;
  /** What stands below for as long as there is no date. */
  blank?: ReactNode;
  hint?: ReactNode;
  /** What follows from the day that stands in the field. */
  tells?: (day: string) => ReactNode;
  /** What is wrong with a date that could be read. */
  error?: ReactNode;
  /** In a column of fields it is as wide as they are, in a dialog only as wide as a date. */
  isWide?: boolean;
};

export function DateField({ label, optional, blank, hint, tells, isWide, error, onLeave, ...date }: DateFieldProps) {
  const [isTyping, setIsTyping] = useState(false);
  const problem = readTyped(date)?.problem;
  return (
    <Field
      label={label}
      optional={optional}
      hint={
        <>
          {/* Before the line that waits for a date, or it would seem to belong to the next field. */}
          {hint && <span className="block">{hint}</span>}
          {blank && date.value === "" ? blank : <Understood {...date} />}
          {tells && isDay(date.value) && tells(date.value)}
        </>
      }
      error={isTyping ? undefined : (problem ?? error)}
    >
      {(aria) => (
        <DateInput
          {...date}
          {...aria}
          onChange={(value) => {
            setIsTyping(true);
            date.onChange(value);
          }}
          onLeave={() => {
            setIsTyping(false);
            onLeave?.();
          }}
          className={`h-9 pr-9 ${INPUT}`}
          boxClassName={isWide ? "" : "max-w-56"}
        />
      )}
    </Field>
  );
}

export const readTyped = ({ value, lies }: Pick<DateValue, "value" | "lies">) =>
  readDate(value, lies, dayKey(startOfTodayUtc()));

/** Which day it is, so that a wrong one is seen before it is saved. Its line is there from the start: nothing moves. */
export function Understood({ value, lies }: Pick<DateValue, "value" | "lies">) {
  const day = parseDay(value);
  const today = startOfTodayUtc();
  const doubt =
    day === undefined
      ? ""
      : lies === "ahead" && day < today
        ? "has passed"
        : lies !== "ahead" && day > today
          ? "still ahead"
          : "";
  return (
    <span aria-live="polite" className="block min-h-[1lh]">
      {day !== undefined && <span className="font-medium text-soft">{formatWeekday(day)}</span>}
      {doubt && <span className="font-medium text-warning"> · {doubt}</span>}
    </span>
  );
}

type DateInputProps = DateValue &
  Partial<FieldAria> & {
    "aria-label"?: string;
    placeholder?: string;
    className: string;
    boxClassName?: string;
    ref?: Ref<HTMLInputElement>;
    onKeyDown?: (press: KeyboardEvent<HTMLInputElement>) => void;
  };

/** The control alone, for what has a label of its own. */
export function DateInput(props: DateInputProps) {
  const { value, onChange, lies, onLeave, onKeyDown, className, boxClassName = "", ref, ...rest } = props;
  const [typed, setTyped] = useState({ text: "", value: "" });
  const [isOpen, setIsOpen] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  useImperativeHandle(ref, () => input.current as HTMLInputElement);
  const button = useRef<HTMLButtonElement>(null);
  const problem = readTyped(props)?.problem ?? "";
  // The browser then sends no form with it, whatever its button says.
  useEffect(() => input.current?.setCustomValidity(problem), [problem]);
  const type = (text: string) => {
    const reading = readTyped({ value: text, lies });
    const next = reading ? (reading.day ?? text) : "";
    setTyped({ text, value: next });
    onChange(next);
  };
  const open = () => {
    button.current?.focus(); // It has the focus again when the calendar closes.
    setIsOpen(true);
  };
  const day = parseDay(value);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears when the focus leaves both controls
    <div
      className={`relative min-w-0 ${boxClassName}`}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (!isOpen && !currentTarget.contains(relatedTarget)) onLeave?.();
      }}
    >
      <input
        placeholder="e.g. 1/15/2027"
        {...rest}
        ref={input}
        type="text"
        autoComplete="off"
        // What was typed stays as it was typed; a stored day reads as most people write it.
        value={typed.value === value ? typed.text : isDay(value) && day !== undefined ? formatInFigures(day) : value}
        onChange={({ target }) => type(target.value)}
        onInvalid={(event) => {
          event.preventDefault(); // The reason stands below the field already.
          event.currentTarget.focus();
          onLeave?.();
        }}
        onKeyDown={(press) => {
          onKeyDown?.(press);
          if (press.key !== "ArrowDown") return;
          press.preventDefault();
          open();
        }}
        className={className}
      />
      <button
        ref={button}
        type="button"
        aria-label="Choose from a calendar"
        data-tip="Calendar"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        disabled={props.disabled}
        onClick={open}
        className="absolute top-1 right-1 grid size-7 place-items-center rounded-control text-muted hover:bg-sunken hover:text-ink disabled:opacity-50"
      >
        <CalendarDays aria-hidden="true" className="icon icon-sm" />
      </button>
      {isOpen && (
        <DateCalendar
          label="Choose a date"
          chosen={day}
          anchor={input}
          onPick={(picked) => {
            type(formatInFigures(picked));
            input.current?.focus();
            setIsOpen(false);
          }}
          onClose={() => setIsOpen(false)}
        />
      )}
    </div>
  );
}
