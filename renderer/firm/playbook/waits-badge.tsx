import type { ReactNode } from "react";

/** How many decisions wait, beside the name of what they are about. */
export const WaitsBadge = ({ children }: { children: ReactNode }) => (
  <span className="inline-flex h-5 items-center rounded-mark border border-accent-line bg-accent-soft px-1.5 text-small font-semibold text-accent-ink">
    {children}
  </span>
);
