/*
 * Controls for lists and forms: sortable column headers, toolbar fields, a searchable picker and a
 * form heading. `useColumnSort` reads the stored sort through `readSort`, and its `sort` and
 * `onSort` are what `SortHeader` takes to draw itself and to report a press. The toolbar controls
 * keep no state: the caller passes `value` and must pass the new one back after `onChange`.
 * `SearchSelect` does the same for its value, but holds the typed text and whether it is open
 * itself.
 */
import { ChevronDown } from "lucide-react";
import { type ReactNode, useEffect, useId, useRef, useState } from "react";
import { errName } from "./errors";
import { INPUT } from "./fields";
import { ChevronDownGlyph, SearchGlyph, SortArrowGlyph } from "./glyphs";
import { useEscapeKey } from "./overlay-stack";
import { reportCaught } from "./report";
import type { ColumnSort, SortDirection } from "./sort";

/** A table's sort, remembered on this computer. */
export function useColumnSort<K extends string>(options: {
  storageKey: string;
  /**
   * The direction a column takes when it is pressed while another one is sorted. Its keys also
   * serve as the list of known columns when a stored sort is read, so every column needs an entry.
   */
  firstDir: Record<K, SortDirection>;
  fallback: ColumnSort<K>;
  /**
   * Whole stored strings that stand for a sort. They are looked up before the `column:direction`
   * form is tried.
   */
  legacy?: Record<string, ColumnSort<K>>;
}): { sort: ColumnSort<K>; onSort: (key: K) => void } {
  const { storageKey, firstDir } = options;
  // Passed as a function, so that storage is read for the first render and not again at each later
  // one.
  const [sort, setSort] = useState(() => readSort(options));
  const onSort = (key: K) => {
    // With `name` sorted "asc", pressing `name` gives "desc". Pressing `date` then takes
    // `firstDir.date`, whatever direction `name` had.
    const dir = key === sort.key ? (sort.dir === "asc" ? "desc" : "asc") : firstDir[key];
    setSort({ key, dir });
    // The new sort is already on its way to the screen, so a store that is full or forbidden costs
    // just the remembering, not the sorting.
    try {
      localStorage.setItem(storageKey, `${key}:${dir}`);
    } catch (error) {
      reportCaught("storage", errName(error), { key: storageKey });
    }
  };
  return { sort, onSort };
}

/**
 * Gives a usable sort whatever is stored. With a `size` column, "size:desc" becomes `{ key:
 * "size", dir: "desc" }`, while "size", "size:up" or a column missing from `firstDir` gives
 * `fallback`.
 */
function readSort<K extends string>(options: Parameters<typeof useColumnSort<K>>[0]): ColumnSort<K> {
  const { storageKey, firstDir, fallback, legacy } = options;
  let stored: string | null;
  // Merely touching `localStorage` can throw where it is forbidden, so the access stands inside
  // the `try` as well.
  try {
    stored = localStorage.getItem(storageKey);
  } catch {
    return fallback;
  }
  if (!stored) return fallback;
  if (legacy && Object.hasOwn(legacy, stored)) return legacy[stored] ?? fallback;
  // A column key must not contain a colon: "a:b:asc" would be read as column "a" with direction
  // "b" and be turned down.
  const [key = "", dir] = stored.split(":");
  const isKnown = Object.hasOwn(firstDir, key) && (dir === "asc" || dir === "desc");
  return isKnown ? { key: key as K, dir } : fallback;
}

/**
 * Holds no sort of its own; pressing it hands `column` to `onSort`, which decides about reversing.
 * A `className` replaces "inline-flex" instead of adding to it, so it has to bring its own
 * display.
 */
export function SortHeader<K extends string>(props: {
  label: string;
  column: K;
  sort: ColumnSort<K>;
  onSort: (column: K) => void;
  align?: "left" | "right";
  className?: string;
}) {
  const isActive = props.sort.key === props.column;
  const direction = props.sort.dir === "asc" ? "ascending" : "descending";
  return (
    <button
      type="button"
      onClick={() => props.onSort(props.column)}
      aria-label={isActive ? `${props.label}, sorted ${direction}. Click to reverse.` : `Sort by ${props.label}`}
      className={`group relative items-center font-mono text-stamp font-medium tracking-[0.04em] uppercase transition-colors duration-(--fast) hover:text-ink ${
        props.className ?? "inline-flex"
      } ${props.align === "right" ? "justify-self-end" : "justify-self-start"} ${isActive ? "text-ink" : "text-muted"}`}
    >
      {props.label}
      {/* Outside the label's box, so that a label at the right stands over its column's figures. */}
      <span
        className={`absolute left-full pl-1 ${isActive ? "" : "opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100"}`}
      >
        <SortArrowGlyph direction={isActive ? props.sort.dir : "desc"} />
      </span>
    </button>
  );
}

/** A labelled drop-down of a list's toolbar: the system's own list under a face that shows the choice. */
export function ToolSelect(props: {
  label: string;
  value: string;
  onChange: (value: string) => void;
  options: readonly { value: string; label: string }[];
}) {
  // The real select lies transparent over the whole face. It must not be hidden outright, since it
  // still takes the clicks, the focus and the keys; the outer box draws the focus ring for it. A
  // `value` that no option has leaves the face without a choice.
  return (
    <span className="relative inline-flex h-8 flex-none items-center gap-2 rounded-control border border-line-strong bg-surface px-2.5 text-ui hover:border-line-field has-focus-visible:outline-2 has-focus-visible:outline-offset-2 has-focus-visible:outline-focus">
      <span className="font-mono text-stamp font-medium tracking-[0.04em] text-muted uppercase">{props.label}</span>
      <span className="font-medium">{props.options.find((option) => option.value === props.value)?.label}</span>
      <ChevronDownGlyph />
      <select
        aria-label={props.label}
        value={props.value}
        onChange={(event) => props.onChange(event.target.value)}
        className="absolute inset-0 cursor-pointer opacity-0"
      >
        {props.options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
    </span>
  );
}

/**
 * Reports every change of the text at once, without waiting for a pause; a caller with costly
 * filtering has to delay it itself.
 */
export function ToolSearch(props: {
  ariaLabel: string;
  placeholder?: string;
  value: string;
  onChange: (value: string) => void;
  wide?: boolean;
}) {
  return (
    <span
      className={`flex h-8 items-center gap-2 rounded-control border border-line-field bg-surface px-2.5 text-muted focus-within:outline-2 focus-within:-outline-offset-1 focus-within:outline-focus ${
        props.wide ? "min-w-[200px] flex-1" : "max-w-[300px] min-w-[160px] flex-[0_1_220px]"
      }`}
    >
      <SearchGlyph />
      <input
        type="search"
        aria-label={props.ariaLabel}
        placeholder={props.placeholder}
        value={props.value}
        onChange={(event) => props.onChange(event.target.value)}
        className="w-full min-w-0 bg-transparent text-ink outline-none placeholder:text-muted [&::-webkit-search-cancel-button]:hidden"
      />
    </span>
  );
}

/**
 * Exactly the option whose `id` equals `value` looks pressed. Pressing that one again calls
 * `onChange` once more with the same `id`, so the caller must be able to take a repeat.
 */
export function ToolSegment<T extends string>(props: {
  value: T;
  onChange: (id: T) => void;
  options: readonly { id: T; label: ReactNode }[];
}) {
  return (
    <span className="inline-flex h-8 flex-none rounded-control border border-line-strong bg-surface p-0.5">
      {props.options.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === props.value}
          onClick={() => props.onChange(id)}
          className={`inline-flex items-center rounded-[4px] px-2.5 text-ui font-medium whitespace-nowrap transition-colors duration-(--fast) ${
            id === props.value ? "bg-action text-on-action" : "text-soft hover:bg-sunken hover:text-ink"
          }`}
        >
          {label}
        </button>
      ))}
    </span>
  );
}

export type SearchSelectOption = { id: string; label: string; tag?: string };

/**
 * Keeps a long list cheap to draw; the matches beyond it are still counted as found and appear
 * once the text is narrower.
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

  // The text goes with the list, so that the next opening does not start from an old filter.
  const close = () => {
    setIsOpen(false);
    setQuery("");
  };
  const pick = (picked: string | undefined) => {
    props.onChange(picked);
    close();
    field.current?.blur();
  };
  // Escape gives up without calling `onChange`, so the earlier choice shows again in the closed
  // field.
  useEscapeKey(() => {
    close();
    field.current?.blur();
  }, isOpen);
  useEffect(() => {
    if (!isOpen) return;
    // The rows lie inside `control`, so a press on one is not taken as outside and the list lives
    // long enough for its click to arrive.
    const pressOutside = (press: MouseEvent) => {
      if (press.target instanceof Node && !control.current?.contains(press.target)) {
        setIsOpen(false);
        setQuery("");
      }
    };
    document.addEventListener("mousedown", pressOutside);
    return () => document.removeEventListener("mousedown", pressOutside);
  }, [isOpen]);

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
          // Starts from empty text rather than the chosen label, which would otherwise filter the
          // list down to itself.
          setQuery("");
          setIsOpen(true);
        }}
        onChange={(event) => {
          setQuery(event.target.value);
          setIsOpen(true);
        }}
        onKeyDown={(press) => {
          if (press.key === "Tab") close();
          if (press.key !== "Enter") return;
          // Enter is held back even while the list is closed, so that it does not submit a form
          // around the field.
          press.preventDefault();
          // A match goes before the typed text: with "Berlin" listed, "ber" and Enter picks
          // Berlin. The custom text is taken by Enter when nothing matches, and otherwise by a
          // click on its row.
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

export function findOptions(options: readonly SearchSelectOption[], typed: string, allowCustom: boolean) {
  const query = typed.trim();
  const wanted = query.toLowerCase();
  const matches = options.filter(
    ({ id, label }) => !wanted || label.toLowerCase().includes(wanted) || id.toLowerCase() === wanted,
  );
  // Looks at labels alone. Typing "DE" finds `id` "de" with the label "Germany", yet "DE" is still
  // offered as custom text; typing "germany" offers none.
  const isListed = matches.some(({ label }) => label.toLowerCase() === wanted);
  return { matches, custom: allowCustom && query && !isListed ? query : undefined };
}

const OptionTag = ({ children }: { children: ReactNode }) => (
  <span className="font-mono text-stamp font-medium text-muted uppercase">{children}</span>
);

/**
 * A plain `type="button"` keeps a click on a row from submitting a form around the field.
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

/** A heading inside a form. */
export function Group({ children }: { children: ReactNode }) {
  // The first heading in its parent drops the space above it, and the thin line fills whatever
  // width the words leave.
  return (
    <div className="mt-3 flex items-center gap-2.5 text-ui font-semibold first:mt-0">
      <h3>
        <span className="font-normal text-muted">§ </span>
        {children}
      </h3>
      <span aria-hidden="true" className="h-px flex-1 bg-line" />
    </div>
  );
}
