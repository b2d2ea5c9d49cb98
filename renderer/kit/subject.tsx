import type { ReactNode } from "react";
import { CAPS } from "./caps";

/** One subject of a settings page: its name and explanation, and beside them, or below when narrow, the thing itself. */
export function Subject(props: {
  title: ReactNode;
  /** What waits for a decision in it. */
  mark?: ReactNode;
  about?: ReactNode;
  /** What is done with the subject as a whole. */
  actions?: ReactNode;
  /** A mere label in small capitals, for settings whose rows explain themselves. */
  isLabel?: boolean;
  children: ReactNode;
}) {
  return (
    <section
      className={`grid grid-cols-[minmax(0,1fr)] gap-x-6 @[52rem]:grid-cols-[18rem_minmax(0,1fr)] ${
        props.isLabel ? "gap-y-1 pb-5" : "gap-y-3 border-t border-line py-6 first:border-t-0 first:pt-0"
      }`}
    >
      <div className="flex flex-wrap items-start justify-between gap-x-6 gap-y-3 @[52rem]:block">
        <div className="min-w-0 max-w-[40rem] flex-[1_1_18rem]">
          <h2
            className={`flex flex-wrap items-center gap-x-2 ${
              props.isLabel ? `@[52rem]:pt-4 ${CAPS}` : "py-0.5 font-semibold"
            }`}
          >
            {props.title}
            {props.mark}
          </h2>
          {props.about && <div className="text-ui text-pretty text-muted">{props.about}</div>}
        </div>
        {props.actions && <div className="@[52rem]:mt-3">{props.actions}</div>}
      </div>
      <div className="grid min-w-0 grid-cols-[minmax(0,1fr)] content-start gap-3">{props.children}</div>
    </section>
  );
}

/** The section sign before the name of a subject. */
export const Section = ({ children }: { children: ReactNode }) => (
  <span>
    <span className="font-normal text-muted">§ </span>
    {children}
  </span>
);
