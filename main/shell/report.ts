/** The desktop process's two error reporters. They only report, and never throw into their caller. */
import { errorReport, reportLine } from "../../shared/error-detail";
import type { ErrorReportOptions } from "../../shared/reports";

/** Ids and short values only: never a name, a path or text of a document. */
export type ReportIds = Record<string, string>;
/** Reports of one fingerprint are counted as one problem. */
export type CrashReportKind = { level?: "warning" | "error"; fingerprint?: string[] };
export type CrashTransport = (message: string, tags: Record<string, string>, kind?: CrashReportKind) => void;

let sendToCrashReports: CrashTransport | undefined;

/** Connects the reporters with the crash reports, which take a message at level warning unless told otherwise. */
export function setCrashTransport(transport: CrashTransport | undefined): void {
  sendToCrashReports = transport;
}

/** Sends a report that is ready as it is. */
export const sendCrashReport: CrashTransport = (...report) => sendToCrashReports?.(...report);

/** Reports a handled problem by a short code of the caller's. */
export function reportCaught(area: string, reason: string, ids?: ReportIds, tags?: Record<string, string>): void {
  try {
    console.warn(`[caught:${area}] ${reason}`, ids ?? "", tags ?? "");
    sendToCrashReports?.(reportLine(area, reason, ids), { ...tags, area, caught: "true" });
  } catch (error) {
    console.warn(`[caught:${area}] could not be reported:`, error);
  }
}

/** Reports an error that the caller has handled; `message` adds its scrubbed description. */
export function reportError(area: string, error: unknown, ids?: ReportIds, options?: ErrorReportOptions): void {
  const { reason, tags } = errorReport(error, options);
  reportCaught(area, reason, ids, Object.keys(tags).length > 0 ? tags : undefined);
}
