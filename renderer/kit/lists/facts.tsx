/** Lists facts as names with their values; a missing value is said to be missing. */
import { createContext, type ReactNode, use } from "react";
import { CAPS } from "../caps";

const LOOK = {
  /** Names in a column of their own; two pairs a row where there is room for them. */
  beside: {
    list: "grid-cols-[repeat(auto-fit,minmax(min(100%,21rem),1fr))] gap-x-10 gap-y-3",
    fact: "grid grid-cols-[7rem_minmax(0,1fr)] gap-x-4",
    label: "text-ui text-muted",
  },
  /** Names above their values, for narrow columns. */
  above: { list: "gap-y-3", fact: "", label: "text-small text-muted" },
  /** Values at the right edge. */
  apart: { list: "gap-y-2", fact: "flex items-baseline justify-between gap-x-4", label: "text-ui text-muted" },
  /** Names in small capitals. */
  caps: { list: "gap-y-2", fact: "grid grid-cols-[7rem_minmax(0,1fr)] gap-x-4", label: CAPS },
  /** On a sunken ground, inside a dialog. */
  box: {
    list: "gap-y-2 rounded-card bg-sunken px-4 py-3 text-ui",
    fact: "grid grid-cols-[7rem_minmax(0,1fr)] gap-x-4",
    label: CAPS,
  },
} as const;

type FactsLook = keyof typeof LOOK;

const LookContext = createContext<FactsLook>("beside");

/** Names and their values, one `Fact` each. */
export const Facts = ({
  look = "beside",
  className = "",
  children,
}: {
  look?: FactsLook;
  className?: string;
  children: ReactNode;
}) => (
  <LookContext value={look}>
    <dl className={`grid content-start ${LOOK[look].list} ${className}`}>{children}</dl>
  </LookContext>
);

/** Without a value it says so, in grey. */
export function Fact({
  label,
  empty = "not on file",
  children,
}: {
  label: ReactNode;
  empty?: string;
  children?: ReactNode;
}) {
  const look = LOOK[use(LookContext)];
  const isEmpty = children === undefined || children === null || children === "";
  return (
    <div className={`min-w-0 ${look.fact}`}>
      <dt className={`leading-5 ${look.label}`}>{label}</dt>
      <dd className={`min-w-0 wrap-anywhere ${isEmpty ? "text-muted" : ""}`}>{isEmpty ? empty : children}</dd>
    </div>
  );
}
