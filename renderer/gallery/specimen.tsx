import type { ReactNode } from "react";

/** One piece of the kit in its states: its name in code, when to take it, and the thing itself. */
export const Specimen = (props: { name: string; use?: string; children: ReactNode }) => (
  <div className="grid items-start gap-x-6 gap-y-2 border-t border-line py-4 first:border-t-0 @2xl:grid-cols-[220px_minmax(0,1fr)]">
    <div>
      <h3 className="font-mono text-small font-medium wrap-anywhere">{props.name}</h3>
      {props.use && <p className="mt-1 text-small text-muted">{props.use}</p>}
    </div>
    <div className="flex min-w-0 flex-wrap items-center gap-3">{props.children}</div>
  </div>
);

/** Fills the row, for pieces that take the width they get. */
export const Wide = ({ children }: { children: ReactNode }) => <div className="grid w-full gap-3">{children}</div>;
