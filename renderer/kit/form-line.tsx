import { type ReactNode, useId } from "react";
import type { FieldAria } from "./fields";

/** A line of a form on paper: the field's name in small capitals, and its control. */
export function FormLine(props: {
  label: string;
  hint?: ReactNode;
  /** Beside a group of controls, which the label can't point at. */
  isGroup?: boolean;
  children: (aria: FieldAria & { "aria-labelledby"?: string }) => ReactNode;
}) {
  const id = useId();
  const below = props.hint ? `${id}-below` : undefined;
  const look = "pt-2.5 font-mono text-stamp font-medium tracking-[0.04em] text-muted uppercase";
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-x-4 border-t border-line px-4 py-2.5 first:border-t-0 @[36rem]:grid-cols-[9rem_minmax(0,1fr)]">
      {props.isGroup ? (
        <span id={`${id}-label`} className={look}>
          {props.label}
        </span>
      ) : (
        <label htmlFor={id} className={look}>
          {props.label}
        </label>
      )}
      <div className="min-w-0">
        {props.children({
          id,
          "aria-describedby": below,
          ...(props.isGroup && { "aria-labelledby": `${id}-label` }),
        })}
        {props.hint && (
          <p id={below} className="pt-1.5 text-small text-muted">
            {props.hint}
          </p>
        )}
      </div>
    </div>
  );
}
