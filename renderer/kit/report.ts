type Ids = Record<string, string | number | boolean | undefined>;
type CaughtReporter = (area: string, reason: string, ids?: Ids) => void;

let send: CaughtReporter | undefined;

/** Connects the reports of handled failures with the crash reports; called once at the window's start. */
export function setCaughtReporter(reporter: CaughtReporter): void {
  send = reporter;
}

/** Reports a handled failure by a short code. Shows nothing and never fails. */
export function reportCaught(area: string, reason: string, ids?: Ids): void {
  try {
    console.warn(`[caught:${area}] ${reason}`, ids ?? "");
    send?.(area, reason, ids);
  } catch {
    // A report that cannot be sent must not become a failure of its own.
  }
}
