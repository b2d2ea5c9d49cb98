/*
 * A text field that doubles as the picker of one option. The caller owns `value`; the component
 * itself holds just whether the list is open and what has been typed. Focus opens the list, typing
 * narrows it through `findOptions`, and a click or Enter goes through `pick`, which reports to the
 * caller and closes. While open the field shows the typed text, while closed the label of the
 * chosen option.
 */
import { ChevronDown } from "lucide-react";
import { type ReactNode, useEffect, useId, useRef, useState } from "react";
import { INPUT } from "./fields";
import { useEscapeKey } from "./overlay-stack";

/**
 * `id` is what `onChange` receives, `label` is what is shown and searched, and `tag` is shown but
 * not searched.
 */
export type SearchSelectOption = { id: string; label: string; tag?: string };

/**
 * Limits the rows drawn, not the search: of 200 matches the first 80 appear, and more typing
 * brings up the others.
 */
const LISTED_AT_ONCE = 80;

/** One choice out of a long list, found by typing; with `allowCustom` also what was typed itself. */
export function SearchSelect(props: {
  value: string | undefined;
  options: readonly SearchSelectOption[];
  onChange: (value: string | undefined) => void;
  placeholder?: string;
  allowCustom?: boolean;
  emptyNote?: ReactNode;
  disabled?: boolean;
  ariaLabel?: string;
  id?: string;
}) {
  const { value, options } = props;
  const [isOpen, setIsOpen] = useState(false);
  const [query, setQuery] = useState("");
  const control = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const listId = useId();

  const close = () => {
    setIsOpen(false);
    setQuery("");
  };
  // `undefined` takes the choice away. The blur matters because a clicked row leaves focus in the
  // field: without it, a further click there would raise no focus event and the list would stay
  // shut.
  const pick = (picked: string | undefined) => {
    props.onChange(picked);
    close();
    field.current?.blur();
  };
  useEscapeKey(() => {
    close();
    field.current?.blur();
  }, isOpen);
  useEffect(() => {
    if (!isOpen) return;
    const pressOutside = (press: MouseEvent) => {
      if (press.target instanceof Node && !control.current?.contains(press.target)) {
        setIsOpen(false);
        setQuery("");
      }
    };
    document.addEventListener("mousedown", pressOutside);
    return () => document.removeEventListener("mousedown", pressOutside);
  }, [isOpen]);

  // Stays undefined for a custom value that no option has as its `id`; the closed field then falls
  // back to showing `value` itself.
  const chosen = options.find((option) => option.id === value);
  const { matches, custom } = findOptions(options, query, props.allowCustom ?? false);
  return (
    <div ref={control} className="relative">
      <input
        ref={field}
        id={props.id}
        role="combobox"
        aria-label={props.ariaLabel}
        aria-expanded={isOpen}
        aria-controls={listId}
        autoComplete="off"
        disabled={props.disabled}
        placeholder={props.placeholder}
        value={isOpen ? query : (chosen?.label ?? value ?? "")}
        onFocus={() => {
          setQuery("");
          setIsOpen(true);
        }}
        onChange={(event) => {
          setQuery(event.target.value);
          setIsOpen(true);
        }}
        onKeyDown={(press) => {
          // Tab has to close the list here, as no blur handler does. Its default is kept, so focus
          // still moves on.
          if (press.key === "Tab") close();
          if (press.key !== "Enter") return;
          press.preventDefault();
          const first = matches[0]?.id ?? custom;
          if (isOpen && first !== undefined) pick(first);
        }}
        className={`h-9 ${INPUT} pr-9`}
      />
      <span className="pointer-events-none absolute inset-y-0 right-2.5 flex items-center gap-2 text-muted">
        {!isOpen && chosen?.tag && <OptionTag>{chosen.tag}</OptionTag>}
        <ChevronDown aria-hidden="true" className="icon icon-sm" />
      </span>
      {isOpen && (
        <div
          id={listId}
          role="listbox"
          className="absolute inset-x-0 top-full z-(--z-menu) mt-1.5 max-h-72 overflow-y-auto rounded-card border border-line-strong bg-surface p-1 text-ui shadow-menu"
        >
          {matches.slice(0, LISTED_AT_ONCE).map((option) => (
            <OptionRow key={option.id} isSelected={option.id === value} onPick={() => pick(option.id)}>
              <span className="min-w-0 flex-1 truncate">{option.label}</span>
              {option.tag && <OptionTag>{option.tag}</OptionTag>}
            </OptionRow>
          ))}
          {matches.length === 0 && custom === undefined && <p className="px-2.5 py-1.5 text-muted">No matches.</p>}
          {custom !== undefined && <OptionRow onPick={() => pick(custom)}>Use “{custom}”</OptionRow>}
          {value && (
            <div className="mt-1 border-t border-line pt-1 text-muted">
              <OptionRow onPick={() => pick(undefined)}>Clear</OptionRow>
            </div>
          )}
          {props.emptyNote && <p className="px-2.5 py-1.5 text-small text-muted">{props.emptyNote}</p>}
        </div>
      )}
    </div>
  );
}

/**
 * A label matches by any part, an `id` only as a whole, both without regard to case. For `id` "de"
 * with the label "Germany", "man" and "DE" both match, while "d" does not. Blank text matches
 * every option. `custom` keeps the typed case but loses the spaces around it.
 */
export function findOptions(options: readonly SearchSelectOption[], typed: string, allowCustom: boolean) {
  const query = typed.trim();
  const wanted = query.toLowerCase();
  const matches = options.filter(
    ({ id, label }) => !wanted || label.toLowerCase().includes(wanted) || id.toLowerCase() === wanted,
  );
  const isListed = matches.some(({ label }) => label.toLowerCase() === wanted);
  return { matches, custom: allowCustom && query && !isListed ? query : undefined };
}

const OptionTag = ({ children }: { children: ReactNode }) => (
  <span className="font-mono text-stamp font-medium text-muted uppercase">{children}</span>
);

/**
 * Rows are out of the Tab order, so the keyboard works through the field. "Clear" and the custom
 * row pass no `isSelected` and count as not selected.
 */
function OptionRow(props: { isSelected?: boolean; onPick: () => void; children: ReactNode }) {
  return (
    <button
      type="button"
      role="option"
      aria-selected={props.isSelected ?? false}
      tabIndex={-1}
      // The field keeps focus until the choice is made, so the list does not close under the pointer.
      onMouseDown={(press) => press.preventDefault()}
      onClick={props.onPick}
      className="flex min-h-8 w-full items-center gap-2 rounded-control px-2.5 text-left hover:bg-action-soft aria-selected:bg-action-soft"
    >
      {props.children}
    </button>
  );
}
