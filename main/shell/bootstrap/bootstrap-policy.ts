/**
 * What follows a start that failed: the last good version is fetched anew, or the download page shown when that was
 * tried a moment ago.
 */
import { randomBytes } from "node:crypto";
import { shorten } from "../../../shared/text/cut-text";

import { DOWNLOADS_URL, SITE_URL } from "../../updater/release-settings";

export { PUBLISHER_NAMES } from "../../updater/release-settings";

export const DOWNLOAD_PAGE_URL = `${SITE_URL}/download`;
export const MARKER_FILE = "bootstrap-failure.json";
/** A restore that ran so recently did not help; another download would not either. */
export const LOOP_GUARD_MS = 10 * 60_000;
const MAX_MESSAGE_CHARS = 1000;
const MAX_STACK_CHARS = 4000;

export type Installer = { url: string; fileName: string };
export type FailureMarker = { version: string; at: string; message: string };
export type Decision =
  | { action: "smoke-exit"; exitCode: 1 }
  | { action: "loop-guard"; downloadPage: string }
  | { action: "unsupported"; downloadPage: string }
  | { action: "recover"; installer: Installer };

/** These addresses always serve the last good release. */
const STABLE_INSTALLERS: Partial<Record<NodeJS.Platform, Installer>> = {
  darwin: { url: `${DOWNLOADS_URL}/mac/Tolvo-Law.pkg`, fileName: "Tolvo-Law.pkg" },
  win32: { url: `${DOWNLOADS_URL}/windows/Tolvo-Law-Setup.exe`, fileName: "Tolvo-Law-Setup.exe" },
};

export const installerFor = (platform: NodeJS.Platform): Installer | undefined => STABLE_INSTALLERS[platform];

export function decide(facts: {
  smoke: boolean;
  platform: NodeJS.Platform;
  marker: FailureMarker | undefined;
  now: number;
  windowMs?: number;
}): Decision {
  const { smoke, platform, marker, now, windowMs } = facts;
  if (smoke) return { action: "smoke-exit", exitCode: 1 };
  if (isRecentFailure(marker, now, windowMs)) return { action: "loop-guard", downloadPage: DOWNLOAD_PAGE_URL };
  const installer = installerFor(platform);
  return installer ? { action: "recover", installer } : { action: "unsupported", downloadPage: DOWNLOAD_PAGE_URL };
}

export function isRecentFailure(marker: FailureMarker | undefined, now: number, windowMs = LOOP_GUARD_MS): boolean {
  const age = now - Date.parse(marker?.at ?? "");
  return age >= 0 && age < windowMs; // never for a clock that was set back, or a time that can't be read
}

export function makeMarker(version: string, now: number, message: string): FailureMarker {
  return { version: version || "unknown", at: new Date(now).toISOString(), message: describeError(message) };
}

/** A damaged marker is none, so that it can't keep anybody from a restore. */
export function parseMarker(text: string | undefined): FailureMarker | undefined {
  try {
    const { version, at, message } = JSON.parse(text ?? "");
    if (typeof at !== "string" || Number.isNaN(Date.parse(at))) return undefined;
    return {
      version: typeof version === "string" ? version : "unknown",
      at,
      message: typeof message === "string" ? message : "",
    };
  } catch {
    return undefined;
  }
}

export function describeError(error: unknown): string {
  const text = sayFault(error).replace(/\s+/g, " ").trim();
  return shorten(text, MAX_MESSAGE_CHARS);
}

function sayFault(error: unknown): string {
  if (error instanceof Error) return `${error.name}: ${error.message}`;
  if (typeof error === "string") return error;
  try {
    return JSON.stringify(error) ?? "unknown error";
  } catch {
    return String(error);
  }
}

export function crashEventBody(facts: {
  version: string;
  error: unknown;
  platform: string;
  arch: string;
  shellVersion: string | undefined;
  now: number;
  environment?: string;
}) {
  const { version, error, platform, arch, shellVersion = "", now, environment = "production" } = facts;
  const description = describeError(error);
  const colon = description.indexOf(":");
  const [type, value] =
    colon > 0 ? [description.slice(0, colon), description.slice(colon + 1).trim()] : ["Error", description];
  return {
    event_id: randomBytes(16).toString("hex"),
    timestamp: Math.floor(now / 1000),
    platform: "node",
    level: "fatal",
    logger: "bootstrap",
    release: `tolvo-law@${version}`,
    environment,
    tags: { bootstrap: "true", "os.name": platform, "os.arch": arch, electron: shellVersion },
    message: `bootstrap: main process failed to load — ${description}`,
    exception: { values: [{ type, value, mechanism: { type: "tolvo-bootstrap", handled: true } }] },
    extra: { stack: error instanceof Error ? (error.stack ?? "").slice(0, MAX_STACK_CHARS) : "" },
  };
}

/** What `pkgutil` says of a package: true only for one that Apple vouches for and one of our names has signed. */
export function isOurPackage(report: string, publisherNames: string[]): boolean {
  const status = /^\s*Status: (.+)$/m.exec(report)?.[1] ?? "";
  if (!/^signed by a (?:developer certificate issued by Apple for distribution|certificate trusted by)/.test(status)) {
    return false;
  }
  const signer = /^\s*1\. (.+)$/m.exec(report)?.[1]?.trim() ?? "";
  const company = /^Developer ID Installer: (.+?)(?: \(\w+\))?$/.exec(signer)?.[1];
  return publisherNames.some((name) => {
    const common = /(?:^|,)\s*CN=("[^"]*"|[^,]*)/.exec(name)?.[1]?.replaceAll('"', "").trim() ?? name;
    return common !== "" && (common === signer || common === company);
  });
}
