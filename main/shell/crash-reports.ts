/** Sends problem reports to the crash-report service. No text of a matter, no person and no path leaves the machine. */
import { randomBytes } from "node:crypto";
import { release } from "node:os";
import { app } from "electron";
import { channels } from "../../bridge/channels";
import { errorReport } from "../../shared/error-detail";
import { handle } from "./channels";
import { crashEndpoint } from "./crash-endpoint";
import { setCrashTransport } from "./report";
import { isSmoke } from "./self-test";

declare const __CRASH_REPORTS__: string;
/** `https://KEY@HOST/PROJECT`. Empty when the build was given none: reports then stay on the machine. */
const address = typeof __CRASH_REPORTS__ === "undefined" ? "" : __CRASH_REPORTS__;

const SEND_LIMIT_MS = 10_000;
const KEPT_CONTEXTS = ["os", "app", "runtime", "device"];

export type CrashEvent = {
  message: string;
  level: "warning" | "error" | "fatal";
  tags: Record<string, string>;
  contexts?: Record<string, unknown>;
  request?: unknown;
  user?: unknown;
  extra?: Record<string, unknown>;
  breadcrumbs?: unknown[];
  [field: string]: unknown;
};

type Send = (
  message: string,
  level: CrashEvent["level"],
  tags: Record<string, string>,
  fingerprint?: string[],
) => string;

let hasStarted = false;
/** Gives the event's id. Missing while nothing is sent. */
let send: Send | undefined;

/** Called before anything else may report. */
export function initCrashReporting(post: typeof fetch = fetch, reportsTo = address): void {
  if (hasStarted || isSmoke) return;
  hasStarted = true;
  const endpoint = crashEndpoint(reportsTo, "tolvo-law/1.0");
  if (!endpoint) return;
  const sendEvent: Send = (message, level, tags, fingerprint) => {
    const event = { ...eventFrame(), message, level, tags, ...(fingerprint && { fingerprint }) };
    const body = JSON.stringify(phiSafeEvent(event));
    const headers = { "content-type": "application/json", "x-sentry-auth": endpoint.auth };
    post(endpoint.url, { method: "POST", headers, body, signal: AbortSignal.timeout(SEND_LIMIT_MS) }).catch((error) =>
      console.warn(`[crash] not reported: ${message}`, error),
    );
    return event.event_id;
  };
  send = sendEvent;
  setCrashTransport((message, tags, { level = "warning", fingerprint } = {}) => {
    sendEvent(message, level, tags, fingerprint);
  });
  process.on("uncaughtExceptionMonitor", (error) => {
    const { reason, tags } = errorReport(error, { message: true });
    sendEvent(`[uncaught] ${reason}`, "fatal", tags);
  });
}

/** Takes the windows' reports, which are scrubbed where they arise. */
export function registerCrashReportHandler(): void {
  handle(channels.crash.report, (message, tags, isFatal) => {
    const texts = Object.entries(tags ?? {}).filter(([, value]) => typeof value === "string");
    return send?.(String(message), isFatal ? "fatal" : "warning", Object.fromEntries(texts)) ?? null;
  });
}

/** Strips an event of everything that could speak of a client or a person, and never drops it. */
export function phiSafeEvent(event: CrashEvent): CrashEvent {
  const { request, user, breadcrumbs, contexts, ...kept } = event;
  const safeContexts = Object.entries(contexts ?? {}).filter(([name]) => KEPT_CONTEXTS.includes(name));
  return { ...kept, extra: {}, ...(contexts ? { contexts: Object.fromEntries(safeContexts) } : {}) };
}

function eventFrame() {
  return {
    event_id: randomBytes(16).toString("hex"),
    timestamp: new Date().toISOString(),
    platform: "node",
    release: `tolvo-law@${app.getVersion()}`,
    environment: app.isPackaged ? "production" : "development",
    contexts: {
      os: { name: process.platform, version: release() },
      runtime: { name: "node", version: process.version },
      device: { arch: process.arch },
    },
  };
}
