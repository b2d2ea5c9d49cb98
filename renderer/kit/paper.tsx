import type { ReactNode } from "react";

/** White paper for whatever is listed or read. It cuts its rows at its corners, and its width decides which columns show. */
export const Paper = ({ className = "", children }: { className?: string; children: ReactNode }) => (
  <div
    className={`@container overflow-clip rounded-card border border-line bg-surface [&>:first-child]:border-t-0 ${className}`}
  >
    {children}
  </div>
);
