/** Tells the makers of a failure that was dealt with: a short area and reason, ids at most, never a client's words. */
export type ReportCaught = (area: string, reason: string, ids?: Record<string, string>) => void;
/** `message` adds the scrubbed line; `redact` names texts, such as file names, to hide in it. */
export type ErrorReportOptions = { message?: boolean; redact?: string[] };
/** The same for a caught error: its code or class is sent, never what it says. */
export type ReportError = (
  area: string,
  error: unknown,
  ids?: Record<string, string>,
  options?: ErrorReportOptions,
) => void;

/** What names an error in a report: its code, else its class. */
export function errorCode(error: unknown, fallback = "unknown"): string {
  if (!(error instanceof Error)) return fallback;
  const { code } = error as { code?: unknown };
  return typeof code === "string" && code !== "" ? code : error.name || fallback;
}

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** A short name for a report; never the message, which may hold names or text of a document. */
export function errName(error: unknown): string {
  if (error instanceof Error) return error.name || "Error";
  return typeof error === "string" ? "string" : "unknown";
}
