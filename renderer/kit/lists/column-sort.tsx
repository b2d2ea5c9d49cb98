/*
 * Keeps a table's sort in state and in storage, and draws the header button that changes it. The
 * stored text is `key:dir`. It is read once, when the state is made, and written at each press of
 * a header; a text that can't be understood gives the fallback.
 */
import { useState } from "react";
import { SortArrowGlyph } from "../glyphs";
import { readStored, writeStored } from "../stored";
import type { ColumnSort, SortDirection } from "./sort";

/** A table's sort, remembered on this computer. */
export function useColumnSort<K extends string>(options: {
  storageKey: string;
  /**
   * Its keys are also the list of known columns: a stored key that is not among them is ignored.
   */
  firstDir: Record<K, SortDirection>;
  fallback: ColumnSort<K>;
  legacy?: Record<string, ColumnSort<K>>;
}): { sort: ColumnSort<K>; onSort: (key: K) => void } {
  const { storageKey, firstDir } = options;
  const [sort, setSort] = useState(() => readSort(options));
  const onSort = (key: K) => {
    // The active column flips, another starts in its own first direction. From `name` ascending, a
    // press on `name` gives descending, and one on `date` gives whatever `firstDir.date` says.
    const dir = key === sort.key ? (sort.dir === "asc" ? "desc" : "asc") : firstDir[key];
    setSort({ key, dir });
    writeStored(storageKey, `${key}:${dir}`);
  };
  return { sort, onSort };
}

function readSort<K extends string>(options: Parameters<typeof useColumnSort<K>>[0]): ColumnSort<K> {
  const { storageKey, firstDir, fallback, legacy } = options;
  const stored = readStored(storageKey);
  if (!stored) return fallback;
  // Matched against the whole stored text before it is split, so an old value may have any form.
  if (legacy && Object.hasOwn(legacy, stored)) return legacy[stored] ?? fallback;
  // A key must not contain a colon: `a:b:asc` would split into key `a` and direction `b`, and end
  // in the fallback.
  const [key = "", dir] = stored.split(":");
  // `hasOwn` keeps inherited names such as `toString` from passing as columns.
  const isKnown = Object.hasOwn(firstDir, key) && (dir === "asc" || dir === "desc");
  return isKnown ? { key: key as K, dir } : fallback;
}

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
      {/* Outside the label's box, so that a label at the right stands over its column's figures; on its inner side. */}
      <span
        className={`absolute ${props.align === "right" ? "right-full pr-1" : "left-full pl-1"} ${isActive ? "" : "opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100"}`}
      >
        <SortArrowGlyph direction={isActive ? props.sort.dir : "desc"} />
      </span>
    </button>
  );
}
