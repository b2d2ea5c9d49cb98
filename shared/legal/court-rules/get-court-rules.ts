/**
 * Gets a court's format rules from the registry and keeps them for a week. When it can't be reached, older or built-in
 * ones stand in.
 */
import { DAY_MS } from "../../day-ms";
import { isRecord } from "../../is-record";
import type { ReportCaught } from "../../reports";
import { isRealMiss } from "../verifier/laws/statute-verdicts";
import type { CitationTransport } from "../verifier/transport";
import { fileFormatRulesForJurisdiction } from "./file-format-advice";
import { PRESET_COURT_IDS, presetCourtFormat } from "./presets";
import { filledText, listOf } from "./raw";
import { normalizeRegistryRecord } from "./read-registry-record";
import { type CourtFormatRecord, RECORD_SHAPE } from "./record";

const REFRESH_AFTER_MS = 7 * DAY_MS;
/**
 * Bounds both the rows of a listing and the known courts taken from a refusal.
 */
const MAX_LISTED = 200;
const CONNECTOR = "court-format";

/**
 * Its calls are synchronous, so resolveCourt waits for the registry alone.
 */
export type CourtFormatStore = {
  get(courtId: string): CourtFormatRecord | undefined;
  put(record: CourtFormatRecord): void;
  /** Every record, those of this run first. */
  all(): CourtFormatRecord[];
};

export type CourtFormatHost = {
  probe: CitationTransport["probe"];
  store: CourtFormatStore;
  reportCaught: ReportCaught;
  now?: () => number;
};

export type NotCarried = { notCarried: true; court: string; note: string /** Courts that are. */; known?: string[] };
type CourtResolution = { record: CourtFormatRecord; note?: string } | NotCarried;

/** Always answers; a note says what was served in the registry's place, and what to tell the user. */
export async function resolveCourt(
  host: CourtFormatHost,
  jurisdiction: string,
  courtId: string,
): Promise<CourtResolution> {
  // Read once, so that the test of freshness and the date stamped on new records refer to the same
  // moment.
  const now = host.now?.() ?? Date.now();
  const resolvedAt = new Date(now).toISOString();
  const stored = host.store.get(courtId);
  // Only a fresh record from the registry ends the lookup here. A stored one from any other source
  // leads to a new request, however recent it is.
  if (stored && isFresh(stored, now)) return { record: stored };
  const preset = presetCourtFormat(courtId, resolvedAt);
  const failed = (reason: string, code: string) => withoutRegistry(host, courtId, preset, { reason, code });

  const answer = await host.probe(CONNECTOR, `${jurisdiction}:${courtId}`);
  if ("error" in answer) return failed(answer.error, answer.code ?? "unknown");
  // A 404 is a refusal only if isRealMiss accepts its body. Any other 404 falls through to the
  // last line and is handled as a failure, where a stored copy can still be served.
  if (answer.status === 404 && isRealMiss(answer.body)) {
    host.reportCaught("court-format-not-carried", `${jurisdiction}:${courtId}`);
    // Finished papers are checked against stored records only.
    if (preset && !stored) host.store.put(preset);
    // A real refusal outweighs a stored copy, which is left in the store but not served.
    return notCarried(courtId, preset, answer.body);
  }
  if (answer.status === 200) {
    // The answer can hold several rows, so the one with exactly this id is picked. A row for
    // another court must not be stored under this request.
    const raw = listOf(parse(answer.body)?.result).find(({ id }) => id === courtId);
    const record = normalizeRegistryRecord(raw, resolvedAt);
    // Without a usable row a 200 doesn't return here: it is reported and then treated as a
    // failure, with the reason "registry returned 200".
    if (record) {
      host.store.put(record);
      return { record };
    }
    host.reportCaught("court-format-bad-shape", "status200-no-record");
  }
  return failed(`registry returned ${answer.status}`, `status_${answer.status}`);
}

/**
 * A record kept in another shape is fetched again however new it is. An unreadable date gives NaN,
 * which is not less than the limit, so such a record counts as stale.
 */
function isFresh({ source, shape, resolvedAt }: CourtFormatRecord, now: number): boolean {
  return source === "registry" && shape === RECORD_SHAPE && now - Date.parse(resolvedAt) < REFRESH_AFTER_MS;
}

function withoutRegistry(
  host: CourtFormatHost,
  courtId: string,
  preset: CourtFormatRecord | undefined,
  { reason, code }: { reason: string; code: string },
): CourtResolution {
  host.reportCaught("court-format-unreachable", code);
  // Read again because the probe was awaited in between, and another lookup may have stored a
  // record meanwhile.
  const stored = host.store.get(courtId);
  if (stored) {
    // The sample's length is ten characters, which keeps the day of an ISO time and drops the
    // hour.
    const date = stored.resolvedAt.slice(0, "2026-01-01".length);
    const note = `The format registry could not be refreshed (${reason}); a copy resolved ${date} was served.`;
    return { record: stored, note };
  }
  if (preset) {
    // No stored copy exists at this point, so the preset can't overwrite a record from the
    // registry.
    host.store.put(preset);
    const note = `The format registry was unreachable (${reason}); the built-in preset was served. Say so, and verify against the rule before certifying.`;
    return { record: preset, note };
  }
  const presets = PRESET_COURT_IDS.join(", ");
  return {
    notCarried: true,
    court: courtId,
    note: `The format registry was unreachable (${reason}) and no built-in preset covers ${courtId} (presets: ${presets}). Render in the house style, tell the user the court's rule could not be checked, and do not write a certificate of compliance.`,
  };
}

/**
 * Here the registry did answer, so its own message opens the note. The list of known courts is
 * passed on only when there is no preset to serve.
 */
function notCarried(courtId: string, preset: CourtFormatRecord | undefined, body: string): CourtResolution {
  const { message, known } = readRefusal(body);
  if (preset) {
    return { record: preset, note: `${message} A built-in preset was served instead — verify it against the rule.` };
  }
  return {
    notCarried: true,
    court: courtId,
    note: `${message} Render in the house style (Times New Roman 12, double-spaced, 1" margins) and tell the user to confirm the court's local rule on typography before filing. Do not borrow another court's format, and do not write a certificate of compliance with a rule you have not seen.`,
    ...(known.length > 0 && { known }),
  };
}

/** The registry ends its refusal with a list of the courts that it carries. */
function readRefusal(body: string): { message: string; known: string[] } {
  const error = parse(body)?.error;
  const text = isRecord(error) ? filledText(error.message) : undefined;
  if (!text) return { message: "The format registry carries no record for this court.", known: [] };
  const listAt = text.indexOf(" US records:");
  // From "No such court. US records: a-1 First, b-2 Second" the message kept is "No such court."
  // and the known ids are a-1 and b-2, the first word of each item. The pieces after the first are
  // joined again, so a later "records: " inside the list loses nothing.
  const [, ...listed] = text.split("records: ");
  const known = listed
    .join("records: ")
    .split(",")
    .map((item) => item.trim().split(" ", 1).join())
    .filter(Boolean);
  return { message: listAt === -1 ? text : text.slice(0, listAt), known: known.slice(0, MAX_LISTED) };
}

type CourtListing = {
  records: { id: string; court: string; level: string | null; coverage: string }[];
  note?: string;
  /**
   * Reports a call that lacks a jurisdiction. Trouble with the registry comes back as `failure`
   * instead.
   */
  error?: string;
  fileFormatCourts?: { id: string; court: string; carries: string }[];
};

/** The registry's records of one jurisdiction and level. `failure` is what the assistant should read when it can't be asked. */
export async function listRecords(
  { probe }: Pick<CourtFormatHost, "probe">,
  jurisdiction: string | undefined,
  level: string | undefined,
): Promise<CourtListing | { failure: string }> {
  if (!jurisdiction) {
    return { records: [], error: "Pass `court` (a registry id) or `jurisdiction` (+ `level`) to list records." };
  }
  const wanted = level ?? "trial";
  // These rules come from the program's own list, so they can be offered even when the registry
  // has no records for the jurisdiction.
  const rules = fileFormatRulesForJurisdiction(jurisdiction);
  const named = rules.map(({ court, id }) => `${court} (${id})`).join("; ");
  // With no rule to name this stays an empty text, which prints as nothing in the notes and lets
  // the other hint take its place after a 404.
  const fileNote =
    named && ` A file-format rule is carried for: ${named} — if the caption names it, call again with that id.`;
  const carries =
    "file-format rule (papers the court takes only as editable Word); call with this id for its typography too";
  const fileFormatCourts = rules.map(({ id, court }) => ({ id, court, carries }));
  // Is false when there are no such courts, and spreading false adds no key to the result.
  const withFileFormats = fileFormatCourts.length > 0 && { fileFormatCourts };

  const answer = await probe(CONNECTOR, `${jurisdiction}:level:${wanted}`);
  if ("error" in answer) return { failure: answer.error };
  if (answer.status === 404) {
    // This hint is shown only if no file-format rule was named: for "fl" it would suggest
    // "fl-trial".
    const next =
      wanted === "trial" ? ` Call again with court "${jurisdiction}-trial": it says how to build the paper.` : "";
    const note = `The registry carries no ${wanted} records for "${jurisdiction}".${fileNote || next}`;
    return { records: [], note, ...withFileFormats };
  }
  if (answer.status !== 200) return { failure: `Format registry returned ${answer.status}.` };
  const body = parse(answer.body);
  if (!body) return { failure: "Format registry returned an unreadable (non-JSON) response — try again." };
  // A row without a text id is dropped, since the assistant could not ask for it again. A missing
  // name is replaced by the id and a missing coverage by "specified".
  const records = listOf(body.result).flatMap((row) => {
    if (typeof row.id !== "string") return [];
    const coverage = filledText(row.coverage) ?? "specified";
    return [{ id: row.id, court: filledText(row.court) ?? row.id, level: filledText(row.level) ?? null, coverage }];
  });
  // Cut before the note is written, so that its count agrees with the rows returned.
  const listed = records.slice(0, MAX_LISTED);
  // The reminder is for callers who named no level and were given trial courts by default.
  const levels = level ? "" : 'Appellate courts: pass level "intermediate-appellate" or "supreme".';
  const note = `${listed.length} ${wanted} record(s) for "${jurisdiction}". Pick the court the caption names and call again with its id as \`court\`. ${levels}${fileNote}`;
  return { records: listed, note, ...withFileFormats };
}

/** Nothing when the text is no JSON record. */
function parse(body: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(body);
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
