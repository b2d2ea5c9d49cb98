/** Type, name, pages, size, created, updated, status; narrow lists keep the first two and the last. */
export const COLUMNS =
  "grid grid-cols-[36px_minmax(0,1fr)_auto] @min-[641px]:grid-cols-[36px_minmax(0,1fr)_40px_60px_52px_152px] @min-[821px]:grid-cols-[36px_minmax(0,1fr)_40px_60px_52px_52px_152px]";
export const FIGURE = "hidden text-right text-small text-muted @min-[641px]:block";
export const CREATED = "hidden text-right text-small text-muted @min-[821px]:block";
