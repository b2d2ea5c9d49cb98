import { type ReactNode, useId } from "react";
import { CAPS } from "../caps";
import { type FieldAria, FieldNote } from "./fields";

/** A line of a form on paper: the field's name in small capitals, and its control. */
export function FormLine(props: {
  label: string;
  hint?: ReactNode;
  error?: ReactNode;
  /** Beside a group of controls, which the label can't point at. */
  isGroup?: boolean;
  children: (aria: FieldAria & { "aria-labelledby"?: string }) => ReactNode;
}) {
  const id = useId();
  const below = props.error || props.hint ? `${id}-below` : undefined;
  const look = `pt-2.5 wrap-anywhere ${CAPS}`;
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-x-4 border-t border-line px-4 py-2.5 first:border-t-0 @[36rem]:grid-cols-[9rem_minmax(0,1fr)]">
      {props.isGroup ? (
        <span id={`${id}-label`} className={look}>
          {props.label}
        </span>
      ) : (
        <label id={`${id}-label`} htmlFor={id} className={look}>
          {props.label}
        </label>
      )}
      <div className="min-w-0">
        {props.children({
          id,
          "aria-describedby": below,
          "aria-invalid": props.error ? true : undefined,
          ...(props.isGroup && { "aria-labelledby": `${id}-label` }),
        })}
        <FieldNote id={below} hint={props.hint} error={props.error} className="pt-1.5" />
      </div>
    </div>
  );
}
