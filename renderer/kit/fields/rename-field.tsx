import { useEffect, useRef, useState } from "react";
import { useLatest } from "../held-values";
import { INPUT } from "./fields";

/** The name of a row while it is being changed: leaving the field keeps the new one, Escape does not. */
export function RenameField(props: {
  label: string;
  placeholder?: string;
  title: string;
  onName: (title: string) => void;
  onEnd: () => void;
}) {
  const [typed, setTyped] = useState(props.title);
  const hasEnded = useRef(false); // A field that goes loses the focus as well.
  const save = () => {
    const title = typed.trim();
    if (title && title !== props.title) props.onName(title);
  };
  const end = (keeps: boolean) => {
    if (hasEnded.current) return;
    hasEnded.current = true;
    props.onEnd();
    if (keeps) save();
  };
  // A list that somebody else changes can take the whole row away.
  const saveRest = useLatest(() => hasEnded.current || save());
  useEffect(() => () => void saveRest.current(), [saveRest]);
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: the user has just asked to change the name
      autoFocus
      aria-label={props.label}
      placeholder={props.placeholder}
      value={typed}
      onChange={(event) => setTyped(event.target.value)}
      onFocus={({ currentTarget }) => currentTarget.setSelectionRange(typed.length, typed.length)}
      onBlur={() => end(true)}
      onKeyDown={(press) => {
        if (press.key !== "Enter" && press.key !== "Escape") return;
        press.preventDefault();
        const row = press.currentTarget.closest("li, [data-index]");
        end(press.key === "Enter");
        setTimeout(() => row?.querySelector<HTMLElement>(".opens")?.focus());
      }}
      className={`relative z-1 h-8 min-w-0 flex-1 font-semibold ${INPUT}`}
    />
  );
}
