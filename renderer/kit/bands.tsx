/** Lines across a pane or card that say what runs, waits or went wrong. */
import type { ReactNode } from "react";
import { ProgressBar } from "./progress";

const BAND = {
  gold: { band: "border-accent-line bg-accent-soft", title: "text-ink" },
  red: { band: "border-danger-line bg-danger-soft", title: "text-danger" },
} as const;

/** A message across the whole width of a pane, under its bars. */
export const PaneBand = (props: {
  tone?: keyof typeof BAND;
  title: ReactNode;
  actions?: ReactNode;
  children?: ReactNode;
}) => {
  const look = BAND[props.tone ?? "gold"];
  return (
    <div
      role={props.tone === "red" ? "alert" : "status"}
      className={`flex flex-wrap items-center gap-x-4 gap-y-2 border-b px-5 py-2.5 text-ui text-soft ${look.band}`}
    >
      <div className="min-w-0 flex-[1_1_16rem] wrap-anywhere">
        <p className={`font-semibold ${look.title}`}>{props.title}</p>
        {props.children}
      </div>
      {props.actions && <div className="flex flex-wrap items-center gap-1">{props.actions}</div>}
    </div>
  );
};

/** A line of running or waiting work on a `Paper`. With `progress` (0 to 1) its lower edge says how far it is. */
export const Strip = (props: {
  glyph: ReactNode;
  children: ReactNode;
  /** Second to the words. */
  facts?: ReactNode;
  actions?: ReactNode;
  progress?: { label: string; value?: number };
}) => (
  <div className="relative flex min-h-10 flex-wrap items-center gap-x-3 gap-y-1 border-t border-line px-4 py-2">
    <span className="grid size-6 flex-none place-items-center self-start text-muted">{props.glyph}</span>
    <div role="status" className="min-w-0 flex-1 text-ui wrap-anywhere">
      {props.children}
      {props.facts && <div className="text-small text-muted">{props.facts}</div>}
    </div>
    {props.actions && <div className="flex flex-none items-center gap-1">{props.actions}</div>}
    {props.progress && (
      <ProgressBar {...props.progress} className="absolute! inset-x-0 -bottom-px z-1 h-0.5! rounded-none!" />
    )}
  </div>
);
