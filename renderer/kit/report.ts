/** The window's two error reporters. They only report: nothing is shown, returned or thrown. */
import { errorReport, reportLine } from "../../shared/error-detail";
import type { ErrorReportOptions } from "../../shared/reports";

/** Ids and short values only: never a name, a path or text of a document. */
export type ReportIds = Record<string, string | number | boolean | undefined>;
type CaughtReporter = (area: string, reason: string, ids?: ReportIds) => void;
type MessageCapture = (message: string, tags: Record<string, string>) => void;

export const DEDUPE_MS = 60_000;
const MAX_REMEMBERED_REPORTS = 500;

const sentAt = new Map<string, number>();
let sendCaught: CaughtReporter | undefined;
let captureMessage: MessageCapture | undefined;

/** Connects `reportCaught` with the crash reports; called once at the window's start. */
export function setCaughtReporter(reporter: CaughtReporter | undefined): void {
  sendCaught = reporter;
}

/** Connects `reportError` with the crash reports, which take its messages at level warning. */
export function setMessageCapture(capture: MessageCapture | undefined): void {
  captureMessage = capture;
}

/** Reports an unexpected failure; the same one again within a minute is dropped. */
export function reportError(area: string, error: unknown, ids?: ReportIds, options?: ErrorReportOptions): void {
  try {
    const { reason, tags } = errorReport(error, options);
    const line = reportLine(area, reason, ids);
    if (wasJustSent(`${line}|${JSON.stringify(tags)}`)) return;
    console.warn(`[caught:${area}] ${reason}`, ids ?? "", tags);
    captureMessage?.(line, { ...tags, area, caught: "true" });
  } catch {
    // A report that cannot be sent must not become a failure of its own.
  }
}

/** Reports a handled failure by a short code of the caller's. */
export function reportCaught(area: string, reason: string, ids?: ReportIds): void {
  try {
    console.warn(`[caught:${area}] ${reason}`, ids ?? "");
    sendCaught?.(area, reason, ids);
  } catch {
    // As above.
  }
}

function wasJustSent(key: string): boolean {
  const now = Date.now();
  if (now - (sentAt.get(key) ?? Number.NEGATIVE_INFINITY) < DEDUPE_MS) return true;
  if (sentAt.size > MAX_REMEMBERED_REPORTS) sentAt.clear();
  sentAt.set(key, now);
  return false;
}
