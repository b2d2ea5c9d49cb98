/** Bars and percentages that say how far something is; without a figure the bar travels. */
import type { ReactNode } from "react";

type ProgressProps = {
  /** What runs, for those who hear the page. */
  label: string;
  /** From 0 to 1; without it nobody knows how far it is, and the bar travels. */
  value?: number;
  className?: string;
};

export function ProgressBar({ label, value, className = "" }: ProgressProps) {
  const share = value === undefined ? undefined : Math.min(1, Math.max(0, value));
  return (
    <span
      role="progressbar"
      aria-label={label}
      aria-valuenow={share === undefined ? undefined : Math.round(share * 100)}
      className={`block h-1 overflow-hidden rounded-full bg-line forced-colors:border ${className}`}
    >
      <span
        className={`block h-full rounded-full bg-action forced-colors:bg-[Highlight] ${
          share === undefined
            ? "w-1/3 animate-travel motion-reduce:w-full motion-reduce:opacity-40"
            : "transition-transform duration-(--slow) ease-out"
        }`}
        // A width that changes has the whole page laid out anew with every frame.
        style={share === undefined ? undefined : { transform: `translateX(${(share - 1) * 100}%)` }}
      />
    </span>
  );
}

/** What runs, in words, and how far it is. */
export const StatusLine = ({ children, ...bar }: ProgressProps & { children: ReactNode }) => (
  <div className="grid max-w-thread gap-3">
    <p role="status" className="text-soft [&_strong]:font-semibold [&_strong]:text-ink">
      {children}
    </p>
    <ProgressBar {...bar} />
  </div>
);

/** A part of the whole, from 0 to 1, as a figure with its length beside it. */
export function Share({ value, className = "" }: { value: number; className?: string }) {
  return (
    <span className={`inline-flex items-center gap-3 ${className}`}>
      <span className="w-9 flex-none text-right font-medium">{sharePercent(value)}</span>
      <span aria-hidden="true" className="block h-1 w-40 min-w-0 overflow-hidden rounded-full bg-sunken">
        <span
          className="block h-full rounded-full bg-action forced-colors:bg-[CanvasText]"
          style={{ width: value > 0 ? `max(1px, ${Math.min(1, value) * 100}%)` : 0 }}
        />
      </span>
    </span>
  );
}

/** Something is never nothing: a small part reads "<1%". */
export function sharePercent(value: number): string {
  const percent = Math.round(value * 100);
  return percent === 0 && value > 0 ? "<1%" : `${percent}%`;
}
