/** Which changes are shown once after an update: those since the version that ran before, and how many at most. */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { WhatsNew, WhatsNewEntry } from "../../bridge/records";
import { DAY_FORM } from "../../shared/is-day";
import type { ReportError } from "../../shared/reports";

const MAX_ENTRIES = 5;
const TAGS = ["New", "Improved", "Fixed"];

export type WhatsNewDependencies = {
  /** The user-data folder. */
  folder: string;
  version: string;
  getAccessToken: () => Promise<string | null | undefined>;
  fetchFeed: (accessToken: string) => Promise<Response>;
  show: (news: WhatsNew) => void;
  reportError: ReportError;
  now: () => number;
};

/** What this user has seen: the version that ran last, and the day on which it first did. */
type Marker = { lastSeenVersion: string; lastSeenDate?: string };

export function createWhatsNew(deps: WhatsNewDependencies) {
  const { version, reportError } = deps;
  const markerFile = join(deps.folder, "whats-new.json");
  const today = new Date(deps.now()).toISOString().slice(0, 10);
  let pending: WhatsNew | null = null;

  return {
    /** Stays for the whole run: a page that mounts late, or again, asks for it. */
    pending: () => pending,
    async check(): Promise<void> {
      const marker = readMarker();
      // Who installs the application for the first time has missed nothing.
      if (!marker) return writeMarker();
      if (marker.lastSeenVersion === version) return;
      try {
        await deliver(marker);
      } catch (error) {
        console.warn("[whats-new] feed fetch failed", error instanceof Error ? error.message : error);
        reportError("whats-new-fetch", error);
      }
    },
  };

  /** Without an answer nothing is noted, so that the next start tries again. */
  async function deliver({ lastSeenDate }: Marker): Promise<void> {
    const token = await deps.getAccessToken();
    if (!token) return;
    const response = await deps.fetchFeed(token);
    if (!response.ok) {
      console.warn(`[whats-new] feed returned ${response.status}`);
      return;
    }
    const entries = parseFeed(await response.json())
      .filter(({ date }) => !lastSeenDate || date >= lastSeenDate)
      .slice(0, MAX_ENTRIES);
    if (entries.length > 0) {
      pending = { version, entries };
      deps.show(pending);
      console.log(`[whats-new] delivered ${entries.length} entries for v${version}`);
    }
    writeMarker();
  }

  function readMarker(): Marker | undefined {
    try {
      const marker = JSON.parse(readFileSync(markerFile, "utf8"));
      const { lastSeenVersion, lastSeenDate } = marker ?? {};
      if (typeof lastSeenVersion !== "string" || !lastSeenVersion) return undefined;
      return { lastSeenVersion, ...(typeof lastSeenDate === "string" && { lastSeenDate }) };
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") reportError("whats-new-marker", error);
      return undefined;
    }
  }

  function writeMarker(): void {
    try {
      writeFileSync(markerFile, JSON.stringify({ lastSeenVersion: version, lastSeenDate: today }));
    } catch (error) {
      console.warn("[whats-new] could not write marker");
      reportError("whats-new-marker", error);
    }
  }
}

/** The entries that can be shown, in the feed's order. */
export function parseFeed(body: unknown): WhatsNewEntry[] {
  const entries = (body as { entries?: unknown } | null)?.entries;
  return Array.isArray(entries) ? entries.flatMap((entry) => parseEntry(entry) ?? []) : [];
}

function parseEntry(entry: Record<string, unknown> | null): WhatsNewEntry | undefined {
  const { id, date, tag, area, version, title, body } = entry ?? {};
  if (typeof id !== "string" || typeof title !== "string" || typeof body !== "string") return undefined;
  if (typeof date !== "string" || !DAY_FORM.test(date)) return undefined;
  if (typeof tag !== "string" || !TAGS.includes(tag)) return undefined;
  const optional = { ...(typeof area === "string" && { area }), ...(typeof version === "string" && { version }) };
  return { id, date, tag, ...optional, title, body };
}
