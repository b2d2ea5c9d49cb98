/** What the usage reports are drawn with: the figure at the top, each row's share, and rows that wait. */
import { type ReactNode, useState } from "react";
import { formatShare } from "./usage-words";

/** The figure that a report is about, with what it counts. */
export const Headline = ({ figure, children }: { figure: string | undefined; children: ReactNode }) =>
  figure === undefined ? (
    <div role="status" aria-label="Loading" className="h-8 w-64 animate-wait rounded-control bg-sunken" />
  ) : (
    <p className="flex flex-wrap items-baseline gap-x-2 text-muted">
      <strong className="text-figure font-semibold text-ink">{figure}</strong>
      {children}
    </p>
  );

export const WaitingRows = ({ count }: { count: number }) => (
  <div role="status" aria-label="Loading" className="grid gap-px">
    {Array.from({ length: count }, (_, row) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the bars never change places
      <div key={row} className="border-t border-line px-4 py-4 first:border-t-0">
        <span className="block h-3 w-1/2 animate-wait rounded-mark bg-line" />
      </div>
    ))}
  </div>
);

/** A share in words and as a length, which ties the figure to its name. */
export const ShareCell = ({ part, whole }: { part: number; whole: number }) => (
  <span className="flex items-center gap-3">
    <span className="w-10 flex-none text-right font-medium">{formatShare(part, whole)}</span>
    <span aria-hidden="true" className="h-1 min-w-0 flex-1 overflow-hidden rounded-full bg-sunken">
      <span
        className="block h-full rounded-full bg-action forced-colors:bg-[CanvasText]"
        style={{ width: `${whole > 0 ? Math.min(100, Math.max(0, (part / whole) * 100)) : 0}%` }}
      />
    </span>
  </span>
);

/** Which of several rows is open; at most one. */
export function useOpenRow() {
  const [openId, setOpenId] = useState<string>();
  return {
    openId,
    toggle: (id: string) => setOpenId(openId === id ? undefined : id),
    close: () => setOpenId(undefined),
  };
}
