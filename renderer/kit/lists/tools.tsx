/** The toolbar of a list: what narrows and arranges it. */
import type { ReactNode } from "react";
import { ChevronDownGlyph, SearchGlyph } from "../glyphs";

/** A labelled drop-down of a list's toolbar: the system's own list under a face that shows the choice. */
export function ToolSelect(props: {
  label: string;
  /**
   * Must equal the `value` of one option: the face looks its text up there, and shows no choice
   * beside the label when none matches.
   */
  value: string;
  onChange: (value: string) => void;
  /**
   * Each `value` is also the React key, so two options must not share one.
   */
  options: readonly { value: string; label: string }[];
}) {
  // The select lies invisible over the whole face and takes the press and the focus itself. That
  // is why the outline hangs on the frame, through `has-focus-visible`: on the select, at opacity
  // 0, nobody would see it.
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
 * Keeps no text of its own: each change goes to `onChange` as typed, and shows only once the
 * caller hands it back as `value`. `MIN_SEARCH_CHARS` isn't applied here, so "ab" is passed on
 * too.
 */
export function ToolSearch(props: {
  ariaLabel: string;
  placeholder?: string;
  value: string;
  onChange: (value: string) => void;
  /**
   * Grows with the toolbar, from 200px up; without it the field never grows, but can shrink.
   */
  wide?: boolean;
}) {
  return (
    <span
      className={`flex h-8 items-center gap-2 rounded-control border border-line-field bg-surface px-2.5 text-muted focus-within:outline-2 focus-within:-outline-offset-1 focus-within:outline-focus ${
        props.wide ? "min-w-[200px] flex-1" : "w-55 min-w-40 flex-initial group-data-beside/page:w-40"
      }`}
    >
      <SearchGlyph />
      <input
        type="search"
        aria-label={props.ariaLabel}
        placeholder={props.placeholder}
        value={props.value}
        onChange={(event) => props.onChange(event.target.value)}
        className="w-full min-w-0 bg-transparent text-ink outline-none [&::-webkit-search-cancel-button]:hidden"
      />
    </span>
  );
}

/**
 * The pressed button follows from `value` alone. Pressing it again still calls `onChange`, with
 * the id that is already chosen.
 */
export function ToolSegment<T extends string>(props: {
  /** Names the group where its answers don't say what they are about. */
  label?: string;
  /**
   * With `undefined` no button is pressed.
   */
  value: T | undefined;
  onChange: (id: T) => void;
  options: readonly { id: T; label: ReactNode }[];
}) {
  // A minimum height, not a fixed one, lets the frame grow when its buttons wrap.
  return (
    <fieldset
      aria-label={props.label}
      className="inline-flex min-h-8 max-w-full flex-none flex-wrap rounded-control border border-line-strong bg-surface p-0.5"
    >
      {props.options.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === props.value}
          onClick={() => props.onChange(id)}
          className={`inline-flex min-h-6.5 items-center rounded-[4px] px-2.5 text-ui font-medium whitespace-nowrap transition-colors duration-(--fast) ${
            id === props.value ? "bg-action text-on-action" : "text-soft hover:bg-sunken hover:text-ink"
          }`}
        >
          {label}
        </button>
      ))}
    </fieldset>
  );
}
