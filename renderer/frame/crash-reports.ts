/** The window's way to the crash reports: the desktop process sends them. */
import { errorReport, reportLine } from "../../shared/error-detail";
import { reportError, setCaughtReporter, setMessageCapture } from "../kit/report";

export function connectCrashReports(): void {
  const send = (message: string, tags: Record<string, string>) => {
    // A report that does not get through must not become the next one.
    api.crash.report(message, tags, false).catch((error) => console.warn("[crash] not reported:", error));
  };
  setCaughtReporter((area, reason, ids) => send(reportLine(area, reason, ids), { area, caught: "true" }));
  setMessageCapture(send);
  const reportUncaught = (error: unknown) => reportError("window-uncaught", error, undefined, { message: true });
  // Without an error it is only a notice of the browser's, such as one about a late resize.
  window.addEventListener("error", ({ error }) => error && reportUncaught(error));
  window.addEventListener("unhandledrejection", ({ reason }) => reportUncaught(reason));
}

/** Reports what took the window down; gives the id under which the report can be found, if it was sent. */
export function captureException(error: unknown): Promise<string | null> {
  const { reason, tags } = errorReport(error, { message: true });
  return api.crash.report(`[window] ${reason}`, tags, true);
}
