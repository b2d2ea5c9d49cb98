import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from "react";
import { entryByArrow, Floating, INPUT, useEscapeKey } from "../../kit";

export type Entry = { key: string; label: ReactNode; facts?: ReactNode; onPick: () => void };

/** A small field that offers what fits the typed text. It is empty while it is typed in, and says its choice otherwise. */
export function TypeAhead(props: {
  label: string;
  placeholder: string;
  /** What the field says while nobody types in it. */
  shown?: string;
  disabled?: boolean;
  className?: string;
  entriesFor: (typed: string) => readonly Entry[];
  /** What Return takes without arrow keys; by default the first entry. */
  bestFor?: (typed: string) => Entry | undefined;
}) {
  const [typed, setTyped] = useState<string>();
  const [pointed, setPointed] = useState<number>();
  const listId = useId();
  const isOpen = typed !== undefined;
  const entries = isOpen ? props.entriesFor(typed.trim()) : [];
  const end = () => {
    setTyped(undefined);
    setPointed(undefined);
  };
  const input = useRef<HTMLInputElement>(null);
  // The field keeps the focus only while it is empty: the next name would be written behind the one it says.
  useEscapeKey(() => (typed ? setTyped("") : input.current?.blur()), isOpen);
  const onKeyDown = (press: KeyboardEvent<HTMLInputElement>) => {
    if (press.nativeEvent.isComposing) return;
    if (press.key === "Enter") {
      press.preventDefault();
      const best = pointed === undefined ? (props.bestFor?.(typed?.trim() ?? "") ?? entries[0]) : entries[pointed];
      if (!best) return;
      best.onPick();
      press.currentTarget.blur();
    }
    const next = entryByArrow(press, [...entries.keys()], pointed);
    if (next === undefined) return;
    press.stopPropagation();
    setPointed(next);
  };
  return (
    <span className={`relative block ${props.className ?? ""}`}>
      <input
        ref={input}
        type="text"
        role="combobox"
        aria-label={props.label}
        aria-expanded={entries.length > 0}
        aria-controls={listId}
        aria-autocomplete="list"
        aria-activedescendant={pointed === undefined ? undefined : `${listId}-${pointed}`}
        autoComplete="off"
        spellCheck={false}
        disabled={props.disabled}
        placeholder={props.placeholder}
        title={isOpen ? undefined : props.shown}
        value={typed ?? props.shown ?? ""}
        onFocus={() => setTyped("")}
        onBlur={end}
        onChange={(event) => {
          setTyped(event.target.value);
          setPointed(undefined);
        }}
        onKeyDown={onKeyDown}
        className={`h-8 truncate ${INPUT}`}
      />
      {entries.length > 0 && (
        <Floating id={listId} role="listbox" aria-label={props.label} className="min-w-64 p-1" maxHeight={320}>
          {entries.map(({ key, label, facts, onPick }, place) => (
            // biome-ignore lint/a11y/useFocusableInteractive: the field keeps the focus, its keys do the same
            <div
              key={key}
              id={`${listId}-${place}`}
              role="option"
              aria-selected={place === pointed}
              onMouseDown={(press) => {
                press.preventDefault();
                onPick();
                end();
                (document.activeElement as HTMLElement | null)?.blur();
              }}
              className={`cursor-pointer rounded-control px-2.5 py-1.5 hover:bg-action-soft ${place === pointed ? "bg-action-soft" : ""}`}
            >
              <span className="block truncate">{label}</span>
              {facts && <span className="block truncate text-small text-muted">{facts}</span>}
            </div>
          ))}
        </Floating>
      )}
    </span>
  );
}
