/** A text that is saved when its field is left. While somebody types, nobody else's change replaces it. */
import { type ComponentProps, useEffect, useRef, useState } from "react";
import { TextField, useLatest, useUnsaved, withCentury } from "../../kit";

type LeftFieldProps = Omit<ComponentProps<typeof TextField>, "value" | "onChange"> & {
  stored: string | undefined;
  /** Answers false when the record did not take the text. */
  onLeave: (text: string) => Promise<boolean>;
};

export function LeftField({ stored = "", onLeave, ...field }: LeftFieldProps) {
  const [typed, setTyped] = useState<string>();
  useUnsaved(typed !== undefined && typed !== stored);
  /** Until the field is left. "Back" takes the whole page away without leaving it. */
  const unsaved = useRef<string>(undefined);
  const saveRest = useLatest(() => {
    const text = unsaved.current;
    if (text === undefined) return;
    const isDate = field.type === "date";
    const whole = isDate ? withCentury(text) : text;
    if (!isDate || whole > "1000") void onLeave(whole); // A year that is only half typed is none.
  });
  useEffect(() => () => saveRest.current(), [saveRest]);
  const leave = async (text: string) => {
    const isTaken = await onLeave(text);
    // What the record did not take stays, to be mended, and so does what somebody has typed on meanwhile.
    if (isTaken) setTyped((now) => (now === text ? undefined : now));
  };
  return (
    <TextField
      {...field}
      value={typed ?? stored}
      onChange={(text) => {
        unsaved.current = text;
        setTyped(text);
      }}
      onBlur={({ target }) => {
        const text = unsaved.current ?? typed;
        unsaved.current = undefined;
        // A date that is only half typed is no empty date. The field itself may still show the year without its century.
        const isHalfYear = field.type === "date" && text !== undefined && text !== "" && text < "1000";
        if (target.validity.badInput || isHalfYear) setTyped(undefined);
        else if (text !== undefined) void leave(text);
      }}
    />
  );
}
