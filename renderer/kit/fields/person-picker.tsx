/** Finds and picks a person or company by whatever is typed, or makes a new one of that name. */
import { Plus, Search } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useId, useLayoutEffect, useMemo, useRef, useState } from "react";
import { matchesAllTerms } from "../lists/search";
import { entryByArrow } from "./combobox";
import { INPUT } from "./fields";

const LISTED_AT_ONCE = 80;

/** Somebody, or a company, that can be picked. */
export type PickerRow = {
  id: string;
  name: string;
  /** An avatar; the kit knows no pictures. */
  face?: ReactNode;
  facts?: ReactNode;
  /** At the right: what it is, or why it can't be picked. */
  mark?: ReactNode;
  /** What else it is found by: addresses, numbers, other names. */
  words?: readonly (string | undefined)[];
  disabled?: boolean;
  /** Return takes this one in place of the first. */
  isUsual?: boolean;
};
export type PickerGroup = { id: string; label?: string; rows: readonly PickerRow[] };

type PersonPickerProps = {
  label: string;
  placeholder?: string;
  /** Undefined while loading. A function finds them itself by what is typed. */
  groups: readonly PickerGroup[] | ((typed: string) => readonly PickerGroup[]) | undefined;
  onPick: (row: PickerRow) => void;
  /** What picking does, shown on the row under the pointer or the arrow keys. */
  verb?: string;
  /** Somebody who is not there yet, with what was typed as the name. */
  onCreate?: (typed: string) => void;
  createLabel?: string;
  empty?: ReactNode;
  /** Starts with this search. */
  initialQuery?: string;
  onType?: (typed: string) => void;
};

/** A search field over the list that it narrows. Arrows point, Return picks; the field keeps the focus. */
export function PersonPicker(props: PersonPickerProps) {
  const { groups, onPick, onCreate, verb = "Select", createLabel = "New" } = props;
  const listId = useId();
  const [query, setQuery] = useState(props.initialQuery ?? "");
  const [pointed, setPointed] = useState<string>();
  const typed = query.trim();
  const found = useMemo(() => findRows(groups, typed), [groups, typed]);
  const total = found.reduce((sum, { rows }) => sum + rows.length, 0);
  const shown = cutTo(found, LISTED_AT_ONCE);
  const canCreate = onCreate !== undefined && typed !== "";

  const choices = [
    ...shown.flatMap(({ rows }) =>
      rows.filter((row) => !row.disabled).map((row) => ({ id: row.id, isUsual: row.isUsual, take: () => onPick(row) })),
    ),
    ...(canCreate ? [{ id: CREATE, isUsual: false, take: () => onCreate(typed) }] : []),
  ];
  // Once something is typed, Return takes the first that is found.
  const current =
    choices.find(({ id }) => id === pointed) ??
    (typed ? (choices.find(({ isUsual }) => isUsual) ?? choices[0]) : undefined);
  const idOf = (id: string) => `${listId}-${id}`;
  const onKeyDown = (press: KeyboardEvent) => {
    if (press.nativeEvent.isComposing) return;
    if (press.key === "Enter") {
      press.preventDefault();
      current?.take();
    }
    const next = entryByArrow(press, choices, current);
    if (!next) return;
    setPointed(next.id);
    document.getElementById(idOf(next.id))?.scrollIntoView({ block: "nearest" });
  };
  const option = (id: string, disabled = false) => ({
    id: idOf(id),
    "aria-selected": current?.id === id,
    "aria-disabled": disabled || undefined,
    onPointerMove: () => !disabled && setPointed(id),
    // The field keeps the focus.
    onMouseDown: (press: { preventDefault: () => void }) => press.preventDefault(),
    className: `group/option flex min-h-12 scroll-mt-14 items-center gap-3 rounded-control px-2 py-1.5 ${
      disabled ? "opacity-60" : "cursor-pointer"
    } ${current?.id === id ? "bg-action-soft forced-colors:outline" : ""}`,
  });
  // A dialog stands in the middle of the window: with each letter that shortens the list the field would move.
  const area = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (area.current) area.current.style.minHeight = `min(${area.current.offsetHeight}px, 64dvh)`;
  });
  return (
    <div ref={area} className="grid grid-cols-[minmax(0,1fr)] content-start gap-2">
      <div className="sticky top-0 z-1 bg-surface pb-1">
        <span className="relative block">
          <Search aria-hidden="true" className="icon icon-sm absolute top-1/2 left-3 -translate-y-1/2 text-muted" />
          <input
            type="text"
            role="combobox"
            data-first-focus=""
            aria-label={props.label}
            aria-expanded
            aria-controls={listId}
            aria-autocomplete="list"
            aria-activedescendant={current && idOf(current.id)}
            autoComplete="off"
            spellCheck={false}
            placeholder={props.placeholder}
            value={query}
            onChange={(event) => {
              setQuery(event.target.value);
              props.onType?.(event.target.value.trim());
              setPointed(undefined);
            }}
            onKeyDown={onKeyDown}
            className={`h-9 pl-9! ${INPUT}`}
          />
        </span>
      </div>
      <div id={listId} role="listbox" aria-label={props.label} className="-mx-2 grid grid-cols-[minmax(0,1fr)] gap-3">
        {shown.map(({ id, label, rows, count }) => (
          // biome-ignore lint/a11y/useSemanticElements: a fieldset is no part of a list
          <div key={id} role="group" aria-label={label ?? props.label}>
            {label && (
              <p aria-hidden="true" className="px-2 pb-1 text-small text-muted">
                {label} · {count}
              </p>
            )}
            {rows.map((row) => (
              // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the field's keys do the same
              <div
                key={row.id}
                role="option"
                {...option(row.id, row.disabled)}
                onClick={() => !row.disabled && onPick(row)}
              >
                {row.face}
                <span className="min-w-0 flex-1">
                  <span dir="auto" className="block truncate text-left font-medium" title={row.name}>
                    {row.name}
                  </span>
                  {row.facts && <span className="block truncate text-small text-muted">{row.facts}</span>}
                </span>
                {current?.id === row.id ? (
                  <span aria-hidden="true" className="flex-none text-ui font-semibold text-action">
                    {verb} →
                  </span>
                ) : (
                  row.mark
                )}
              </div>
            ))}
          </div>
        ))}
        {canCreate && (
          // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the field's keys do the same
          <div role="option" {...option(CREATE)} onClick={() => onCreate(typed)}>
            <span className="grid size-7 flex-none place-items-center text-accent">
              <Plus aria-hidden="true" className="icon" />
            </span>
            <span className="min-w-0 truncate font-medium">
              {createLabel} “{typed}”
            </span>
          </div>
        )}
      </div>
      <p role="status" className="text-ui text-muted empty:hidden">
        {groups === undefined
          ? "Loading…"
          : total > LISTED_AT_ONCE
            ? `${total - LISTED_AT_ONCE} more. Type on to find them.`
            : total === 0 && (typed ? `Nobody found for “${typed}”.` : (props.empty ?? "Nobody is on file yet."))}
      </p>
    </div>
  );
}

const CREATE = "create-new";

function findRows(groups: PersonPickerProps["groups"], typed: string): readonly PickerGroup[] {
  const found =
    typeof groups === "function"
      ? groups(typed)
      : (groups ?? []).map((group) => ({
          ...group,
          rows: group.rows.filter(({ name, words = [] }) => matchesAllTerms(typed, [name, ...words])),
        }));
  return found.filter(({ rows }) => rows.length > 0);
}

function cutTo(groups: readonly PickerGroup[], most: number) {
  let room = most;
  return groups.flatMap((group) => {
    const rows = group.rows.slice(0, room);
    room -= rows.length;
    return rows.length > 0 ? { ...group, rows, count: group.rows.length } : [];
  });
}
