import type { ReactNode } from "react";

/** The column of glyphs that the drop area, arriving files and the list have in common. */
export const GLYPH_COLUMN = "[--glyphs:44px] @min-[700px]:[--glyphs:52px]";

/** One line of running or waiting work. */
export function Strip(props: {
  glyph?: ReactNode;
  actions?: ReactNode;
  /** In per cent, drawn as the line's lower edge. */
  progress?: number;
  children: ReactNode;
}) {
  return (
    <div data-strip="" className="relative grid grid-cols-[var(--glyphs)_minmax(0,1fr)] py-2.5 pr-4 text-ui">
      <span className="grid h-5 place-items-center">{props.glyph}</span>
      <div className="flex min-w-0 flex-wrap items-center justify-end gap-x-3 gap-y-1">
        <div className="min-w-0 flex-1 basis-64 wrap-anywhere">{props.children}</div>
        {props.actions && <div className="-my-1 flex flex-none items-center gap-2">{props.actions}</div>}
      </div>
      {props.progress !== undefined && (
        <span aria-hidden="true" className="absolute inset-x-0 -bottom-px h-0.5 bg-line">
          <span className="block h-full bg-action" style={{ width: `${Math.max(2, props.progress)}%` }} />
        </span>
      )}
    </div>
  );
}
