/** A text or date that is saved when its field is left. While somebody types, nobody else's change replaces it. */
import { type ComponentProps, useEffect, useRef, useState } from "react";
import { isDay } from "../../../shared/is-day";
import { DateField, TextField, useLatest, useUnsaved } from "../../kit";

type SavedOnLeave = {
  stored: string | undefined;
  /** Answers false when the record did not take the text. */
  onLeave: (text: string) => Promise<boolean>;
};

export function LeftField(props: Omit<ComponentProps<typeof TextField>, "value" | "onChange"> & SavedOnLeave) {
  const { stored, onLeave, ...field } = props;
  const { leave, ...text } = useSavedOnLeave({ stored, onLeave });
  return <TextField {...field} {...text} onBlur={leave} />;
}

export function LeftDateField(
  props: Omit<ComponentProps<typeof DateField>, "value" | "onChange" | "onLeave"> & SavedOnLeave,
) {
  const { stored, onLeave, ...field } = props;
  const { leave, ...text } = useSavedOnLeave({ stored, onLeave, canSave: (day) => day === "" || isDay(day) });
  return <DateField {...field} {...text} onLeave={leave} />;
}

function useSavedOnLeave(props: SavedOnLeave & { canSave?: (text: string) => boolean }) {
  const { stored = "", onLeave, canSave = () => true } = props;
  const [typed, setTyped] = useState<string>();
  useUnsaved(typed !== undefined && typed !== stored);
  /** Until the field is left. "Back" takes the whole page away without leaving it. */
  const unsaved = useRef<string>(undefined);
  const saveRest = useLatest(() => {
    const text = unsaved.current;
    if (text !== undefined && canSave(text)) void onLeave(text);
  });
  useEffect(() => () => saveRest.current(), [saveRest]);
  return {
    value: typed ?? stored,
    onChange: (text: string) => {
      unsaved.current = text;
      setTyped(text);
    },
    leave: async () => {
      const text = unsaved.current ?? typed;
      unsaved.current = undefined;
      if (text === undefined || !canSave(text)) return;
      const isTaken = await onLeave(text);
      // What the record did not take stays, to be mended, and so does what somebody has typed on meanwhile.
      if (isTaken) setTyped((now) => (now === text ? undefined : now));
    },
  };
}
