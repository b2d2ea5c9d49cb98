/** The files of a captured page, and how the capture is described. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { CAPTURE_FILES as NAMES } from "../../../shared/documents/capture-files";

export type CapturedResult = NonNullable<FunctionReturnType<typeof backend.investigations.result>>;
export type WebCapture = NonNullable<CapturedResult["capture"]>;

export const CAPTURE_FILES = [
  { key: "pdf", name: NAMES.pdf, label: "Page (PDF)" },
  { key: "png", name: NAMES.png, label: "Screenshot (PNG)" },
  { key: "txt", name: NAMES.txt, label: "Page text (TXT)" },
  { key: "json", name: NAMES.json, label: "Capture record (JSON)" },
] as const;
export type CaptureFile = (typeof CAPTURE_FILES)[number];

const TIER_LABEL: Partial<Record<string, string>> = {
  official: "Official",
  news: "News",
  review_social_forum: "Review / social",
};
export const tierLabel = (tier: string): string => TIER_LABEL[tier] ?? "Web";

const WHEN = new Intl.DateTimeFormat("en-US", {
  month: "short",
  day: "numeric",
  year: "numeric",
  hour: "numeric",
  minute: "2-digit",
});
export const fmtWhen = (time: number): string => WHEN.format(time);

/** What the viewer shows, by what is known of the page and of the viewer's own attempt to capture it. */
export type CaptureView = "loading" | "gone" | "capturing" | "failed" | "page";

export function captureView(
  result: Pick<CapturedResult, "state" | "canRetry" | "capture"> | null | undefined,
  attempt: { hasStarted: boolean; error?: string },
): CaptureView {
  if (result === undefined) return "loading";
  if (result === null) return "gone";
  const { state, canRetry, capture } = result;
  const isBeginning = state === "new" || (state === "failed" && canRetry && !attempt.hasStarted);
  if (state === "capturing" || (isBeginning && !attempt.error)) return "capturing";
  if (state === "failed" || attempt.error) return "failed";
  return capture ? "page" : "loading";
}

/** A page is captured when it is opened first; one that failed and may be tried again gets one more attempt. */
export const startsCapture = ({ state, canRetry }: Pick<CapturedResult, "state" | "canRetry">): boolean =>
  state === "new" || (state === "failed" && canRetry);
