import { type ComponentProps, useState } from "react";
import { TextField } from "../../kit";

type LeftFieldProps = Omit<ComponentProps<typeof TextField>, "value" | "onChange"> & {
  stored: string | undefined;
  /** Answers false when the record did not take the text. */
  onLeave: (text: string) => Promise<boolean>;
  /** What the record did not take stays in the field, to be mended. */
  keepsRefused?: boolean;
};

/** A text that is saved when its field is left. While somebody types, nobody else's change replaces it. */
export function LeftField({ stored = "", onLeave, keepsRefused, ...field }: LeftFieldProps) {
  const [typed, setTyped] = useState<string>();
  const leave = async (text: string) => {
    const isTaken = await onLeave(text);
    // Unless somebody has typed on meanwhile.
    if (isTaken || !keepsRefused) setTyped((now) => (now === text ? undefined : now));
  };
  return (
    <TextField
      {...field}
      value={typed ?? stored}
      onChange={setTyped}
      onBlur={({ target }) => {
        // A date that is only half typed is no empty date.
        if (target.validity.badInput) setTyped(undefined);
        else if (typed !== undefined) void leave(typed);
      }}
    />
  );
}
