/** Which columns the list of work product has, and which of them go where it is narrow. */

/** Type, name, pages, size, created, updated, status; narrow lists keep the first two and the last. */
export const COLUMNS =
  "grid grid-cols-[2.25rem_minmax(0,1fr)_auto] @min-[641px]:grid-cols-[2.25rem_minmax(0,1fr)_2.5rem_3.75rem_3.375rem_9.5rem] @min-[821px]:grid-cols-[2.25rem_minmax(0,1fr)_2.5rem_3.75rem_3.375rem_3.375rem_9.5rem]";
export const FIGURE = "hidden text-right text-small text-muted @min-[641px]:block";
export const CREATED = "hidden text-right text-small text-muted @min-[821px]:block";
