import type { ReactNode } from "react";

const DOT = {
  good: "bg-success",
  waits: "bg-accent",
  bad: "bg-danger",
  quiet: "bg-faint",
  action: "bg-action",
} as const;

/** A coloured dot before the words that say the same; `busy` while something is at work. */
export const StatusDot = ({ tone = "good", busy = false }: { tone?: keyof typeof DOT; busy?: boolean }) => (
  <span
    aria-hidden="true"
    className={`inline-block size-2 flex-none rounded-full forced-colors:bg-[CanvasText] ${DOT[tone]} ${busy ? "animate-wait" : ""}`}
  />
);

/** A count, or words, of what waits for the user: beside a heading or in its place for the count. */
export const Waits = ({ children }: { children: ReactNode }) => (
  <strong className="font-semibold text-accent-ink">{children}</strong>
);
