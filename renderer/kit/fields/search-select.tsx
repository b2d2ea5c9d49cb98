/** One choice out of a long list, found by typing; with `allowCustom` also what was typed itself. */
import { Check, ChevronDown } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from "react";
import { plainLetters } from "../../../shared/text/plain-letters";
import { useEscapeKey } from "../layers/overlay-stack";
import { Floating, usePressOutside } from "../layers/popover";
import { entryByArrow } from "./combobox";
import { type FieldAria, INPUT } from "./fields";

/**
 * `id` is what `onChange` reports and `value` holds. Typed in full it also finds the option,
 * whereas any part of `label` does.
 */
export type SearchSelectOption = {
  id: string;
  label: string;
  tag?: string;
  /** Shorter ways to write it, in small letters without stops and blanks. */
  short?: readonly string[];
  /** Stands in the list only once something is typed. */
  isFurther?: boolean;
};

/**
 * Caps the rows that are drawn and that the arrow keys reach. Matches beyond it still count in
 * `leave`.
 */
const LISTED_AT_ONCE = 80;
const LIST_PX = 288;

type SearchSelectProps = {
  /**
   * An option's `id` or, with `allowCustom`, the typed text itself. A value that fits no option is
   * shown as it stands.
   */
  value: string | undefined;
  options: readonly SearchSelectOption[];
  onChange: (value: string | undefined) => void;
  placeholder?: string;
  allowCustom?: boolean;
  emptyNote?: ReactNode;
  disabled?: boolean;
  ariaLabel?: string;
} & Partial<FieldAria>;

/**
 * The one input serves as display and as search. Closed, it shows the chosen label; focus or
 * typing opens the list through `show`, and `findOptions` narrows it by `query`. A choice leaves
 * through `pick` on a click or Return, or through `leave` on Tab, and the parent must hand the new
 * `value` back for it to show.
 */
export function SearchSelect(props: SearchSelectProps) {
  const { value, options, onChange, placeholder, allowCustom = false, emptyNote, disabled, ariaLabel, ...aria } = props;
  const [isOpen, setIsOpen] = useState(false);
  const [query, setQuery] = useState("");
  /** The row under the arrow keys. */
  const [pointed, setPointed] = useState<number>();
  const control = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const listId = useId();

  // Each change of the text drops the pointed row as well, because `pointed` is a place in `rows`
  // and the narrowed list would put another row there.
  const show = (open: boolean, text = "") => {
    setIsOpen(open);
    setQuery(text);
    setPointed(undefined);
  };
  const close = () => {
    show(false);
    // Tab would go on from the row that the arrow keys scrolled to, and that is gone: to the page's beginning.
    field.current?.scrollIntoView({ block: "nearest" });
    // The list opens on the focus event, so the field has to lose focus here for the next click on
    // it to open the list again.
    field.current?.blur();
  };
  const pick = (picked: string | undefined) => {
    onChange(picked);
    close();
  };
  useEscapeKey(close, isOpen);
  // A press outside takes nothing of what was typed, unlike Tab. `query` keeps its old text, which
  // stays unseen until the next `show` replaces it.
  usePressOutside([list, control], () => isOpen && setIsOpen(false));

  const chosen = options.find((option) => option.id === value);
  const { matches, custom } = findOptions(options, query, allowCustom);
  const listed = matches.slice(0, LISTED_AT_ONCE);
  // The order must be that of the rows drawn below, since places tie the two together; undefined
  // stands for Clear. With three matches, a custom text and a value set, the matches are 0 to 2,
  // the custom text is 3 and Clear is 4.
  const rows = [
    ...listed.map(({ id }) => id),
    ...(custom === undefined ? [] : [custom]),
    ...(value ? [undefined] : []),
  ];
  const row = (place: number) => ({
    id: `${listId}-${place}`,
    // Only one row at a time shows what Return would take.
    look:
      pointed === undefined ? "hover:bg-action-soft" : place === pointed ? "bg-action-soft forced-colors:outline" : "",
    onPick: () => pick(rows[place]),
  });
  /** What was typed is taken where it can only mean one thing. */
  const leave = () => {
    // An equal label wins, then a sole match, even over custom text, and custom text comes last.
    // With several matches and none of these, the value stays as it was.
    const exact = matches.find(({ label }) => label.toLowerCase() === query.trim().toLowerCase());
    const meant = exact?.id ?? (matches.length === 1 ? matches[0]?.id : custom);
    // `isOpen` keeps out the old text that a press outside leaves in `query`. The check for text
    // matters too: an untouched list of one option would otherwise be chosen by tabbing through.
    if (isOpen && query.trim() && meant) onChange(meant);
    show(false);
  };
  const onKeyDown = (press: KeyboardEvent) => {
    if (press.key === "Tab") leave();
    if (press.key === "Enter") {
      // Return would otherwise submit a form around the field, even while the list is closed.
      press.preventDefault();
      // Without arrows it takes the first match of what was typed, and never clears: nobody chose the list's first row.
      const place = pointed ?? (query.trim() && rows[0] !== undefined ? 0 : undefined);
      // With a value set but no match and no custom text, `rows` is [undefined], so `place` stays
      // undefined and Return does nothing. It clears only when the arrows point at Clear.
      if (isOpen && place !== undefined) pick(rows[place]);
    }
    // The entries are places, so 0 is a real answer and the test below has to be for undefined.
    const next = isOpen ? entryByArrow(press, [...rows.keys()], pointed) : undefined;
    if (next === undefined) return;
    setPointed(next);
    document.getElementById(row(next).id)?.scrollIntoView({ block: "nearest" });
  };
  return (
    <div ref={control} className="relative">
      <input
        ref={field}
        {...aria}
        role="combobox"
        aria-label={ariaLabel}
        aria-expanded={isOpen}
        aria-controls={listId}
        aria-autocomplete="list"
        aria-activedescendant={isOpen && pointed !== undefined ? row(pointed).id : undefined}
        autoComplete="off"
        disabled={disabled}
        placeholder={placeholder}
        value={isOpen ? query : (chosen?.label ?? value ?? "")}
        onFocus={() => !isOpen && show(true)}
        onChange={(event) => show(true, event.target.value)}
        onKeyDown={onKeyDown}
        className={`h-9 truncate ${INPUT} ${!isOpen && chosen?.tag ? "pr-28" : "pr-9"}`}
      />
      <span className="pointer-events-none absolute inset-y-0 right-2.5 flex items-center gap-2 text-muted">
        {!isOpen && chosen?.tag && <OptionTag>{chosen.tag}</OptionTag>}
        <ChevronDown aria-hidden="true" className="icon icon-sm" />
      </span>
      {isOpen && (
        <Floating
          panelRef={list}
          id={listId}
          role="listbox"
          aria-label={ariaLabel ?? "Choices"}
          isAsWide
          maxHeight={LIST_PX}
          className="p-1"
        >
          {listed.map((option, place) => (
            <OptionRow key={option.id} {...row(place)} isSelected={option.id === value}>
              <span className="min-w-0 flex-1 truncate" title={option.label}>
                {option.label}
              </span>
              {option.tag && <OptionTag>{option.tag}</OptionTag>}
            </OptionRow>
          ))}
          {matches.length === 0 && custom === undefined && <p className="px-2.5 py-1.5 text-muted">No matches.</p>}
          {custom !== undefined && (
            <OptionRow {...row(listed.length)}>
              <span className="min-w-0 truncate">Use “{custom}”</span>
            </OptionRow>
          )}
          {value && (
            <div role="presentation" className="mt-1 border-t border-line pt-1 text-muted">
              <OptionRow {...row(rows.length - 1)}>Clear</OptionRow>
            </div>
          )}
          {emptyNote && <p className="px-2.5 py-1.5 text-small text-muted">{emptyNote}</p>}
        </Floating>
      )}
    </div>
  );
}

function findOptions(options: readonly SearchSelectOption[], typed: string, allowCustom: boolean) {
  const query = typed.trim();
  const wanted = query.toLowerCase();
  const plain = plainLetters(query);
  const squeezed = wanted.replace(/[\s.]+/g, "");
  // Without text, all but the further options match. `short` must hold the whole squeezed text:
  // “N. Y.” becomes “ny” and finds an option with that entry, while “n” does not find it this way.
  const matches = options.filter(({ id, label, short, isFurther }) =>
    wanted
      ? plainLetters(label).includes(plain) || id.toLowerCase() === wanted || short?.includes(squeezed)
      : !isFurther,
  );
  // Only an equal label, in whatever case, suppresses the custom row. A hit by `id` or `short`
  // leaves it on offer, and the custom text keeps the case it was typed in.
  const isListed = matches.some(({ label }) => label.toLowerCase() === wanted);
  return { matches, custom: allowCustom && query && !isListed ? query : undefined };
}

const OptionTag = ({ children }: { children: ReactNode }) => (
  <span className="flex-none font-mono text-stamp font-medium text-muted uppercase">{children}</span>
);

type OptionRowProps = {
  id: string;
  look: string;
  isSelected?: boolean;
  onPick: () => void;
  children: ReactNode;
};

/**
 * Stays out of the Tab order because the field keeps the focus and names the pointed row by its
 * `id`. `isSelected` marks the current value; the pointed row shows only through `look`.
 */
function OptionRow({ id, look, isSelected = false, onPick, children }: OptionRowProps) {
  return (
    <button
      type="button"
      id={id}
      role="option"
      aria-selected={isSelected}
      tabIndex={-1}
      // The field keeps focus until the choice is made, so the list does not close under the pointer.
      onMouseDown={(press) => press.preventDefault()}
      onClick={onPick}
      className={`flex min-h-8 w-full items-center gap-2 rounded-control px-2.5 text-left ${look}`}
    >
      {children}
      {isSelected && <Check aria-hidden="true" className="icon icon-sm" />}
    </button>
  );
}
