/**
 * Something to write in with its controls, in one frame: what is known about the text at the left, the next step at the
 * right.
 */
import type { ReactNode } from "react";

/** The look of the `<textarea>` or `<input>` in a `WritingFrame`. */
export const WRITING = "block w-full resize-none bg-transparent px-4 py-3 text-read outline-none disabled:text-muted";

export const WritingFrame = (props: { note?: ReactNode; actions: ReactNode; children: ReactNode }) => (
  <div className="overflow-clip rounded-sheet border border-line-field bg-surface has-[textarea:focus,input[type=text]:focus]:outline-2 has-[textarea:focus,input[type=text]:focus]:-outline-offset-1 has-[textarea:focus,input[type=text]:focus]:outline-focus">
    {props.children}
    <div className="flex flex-wrap items-center justify-end gap-2 pr-2 pb-2 pl-4">
      <div className="min-w-0 flex-1 text-small text-muted">{props.note}</div>
      {props.actions}
    </div>
  </div>
);
