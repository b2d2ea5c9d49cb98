/** What every kind of document shows while it loads, and when it can't be shown. */
import type { ReactNode } from "react";
import { Bones, extractError } from "../kit";

/** White paper on the dark table. */
export const WhitePage = ({ children, className = "" }: { children: ReactNode; className?: string }) => (
  <div className={`min-h-0 flex-1 overflow-y-auto rounded-control bg-surface ${className}`}>{children}</div>
);

export const BodySkeleton = () => (
  <WhitePage>
    <Bones widths={[75, 100, 83, 67]} className="p-10" />
  </WhitePage>
);

export const BodyError = ({ message }: { message: string }) => (
  <WhitePage className="grid place-items-center p-8 text-center text-ui text-muted">
    <p role="alert">{message}</p>
  </WhitePage>
);

export const errorMessage = (error: unknown): string => extractError(error) ?? "Something went wrong — try again";
