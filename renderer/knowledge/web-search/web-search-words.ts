/** How the searches of a matter, and the pages that they found, are named and counted. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { StampTone } from "../../kit";

/**
 * The shapes come from what the Convex queries return, so a field renamed on the backend breaks
 * the build here instead of failing on screen.
 */
export type Investigation = FunctionReturnType<typeof backend.investigations.listForMatter>[number];
export type InvestigationQuery = FunctionReturnType<typeof backend.investigations.queriesFor>[number];
export type InvestigationResult = FunctionReturnType<typeof backend.investigations.resultsFor>[number];
export type WebSearchAvailability = FunctionReturnType<typeof backend.investigations.availability>;
export type SourceId = Investigation["sources"][number];

export const MIN_ASK = 3;
export const MAX_ASK = 500;

/**
 * `satisfies` rejects an id that is no `SourceId`, but does not demand that every `SourceId`
 * appears. A source added on the backend therefore needs its entry here by hand.
 */
export const SOURCES = [
  { id: "web", label: "The web", hint: "News, agency and company pages", stamp: "Web" },
  { id: "records", label: "Public records", hint: "City and county open data — name the place", stamp: "Records" },
  { id: "dockets", label: "Court dockets", hint: "Federal court dockets", stamp: "Docket" },
] as const satisfies readonly { id: SourceId; label: string; hint: string; stamp: string }[];

/**
 * `Object.fromEntries` widens its keys to `string`; the cast gives the ids back, so
 * `SOURCE_STAMP.dockets` is typed and reads "Docket".
 */
export const SOURCE_STAMP = Object.fromEntries(SOURCES.map(({ id, stamp }) => [id, stamp])) as Record<SourceId, string>;

type Named = { label: string; tone: StampTone };

const DONE: Named = { label: "Done", tone: "plain" };
/**
 * `Partial` makes a lookup possibly undefined, which forces `statusStamp` to name a fallback.
 */
const STATUS_STAMP: Partial<Record<string, Named>> = {
  suggested: { label: "Suggested", tone: "gold" },
  running: { label: "Searching", tone: "gold" },
  done: DONE,
  monitoring: { label: "Watching", tone: "navy" },
  stopped: { label: "Stopped", tone: "plain" },
};
const FAILED: Named = { label: "Failed", tone: "bad" };
/**
 * A failure outranks the status: `statusStamp("running", true)` gives "Failed", not "Searching". A
 * status missing from the table reads "Done".
 */
export const statusStamp = (status: string, hasFailed = false): Named =>
  hasFailed ? FAILED : (STATUS_STAMP[status] ?? DONE);

const NEW: Named = { label: "Not opened", tone: "plain" };
const RESULT_STATE: Partial<Record<string, Named>> = {
  new: NEW,
  capturing: { label: "Capturing", tone: "plain" },
  ready: { label: "To review", tone: "gold" },
  accepted: { label: "In Files", tone: "green" },
  rejected: { label: "Rejected", tone: "bad" },
  failed: { label: "Couldn't capture", tone: "bad" },
};
/**
 * A state that the table does not know reads "Not opened", like `new`.
 */
export const resultStamp = (state: string): Named => RESULT_STATE[state] ?? NEW;

const WHY_LABEL: Partial<Record<string, string>> = {
  client: "your client",
  firm: "your firm",
  firm_member: "someone at your firm",
  matter: "a name from this matter",
};
/**
 * An unknown reason gets the widest wording, the same as for `matter`.
 */
export const whyLabel = (why: string): string => WHY_LABEL[why] ?? "a name from this matter";

/** Why nothing can be searched now; the widest switch counts. */
export function offSentence({ platformKilled, firmEnabled }: WebSearchAvailability): string {
  // Tested first, so a platform pause hides whatever the firm has chosen.
  if (platformKilled) {
    return "Web search is paused for everyone right now. Your earlier searches and pages are still here.";
  }
  // Ask only when search is known to be off: with the firm's switch on, the matter's own setting
  // is taken as the cause without being checked.
  return firmEnabled
    ? "Web search is off for this matter. It can be turned back on in this matter's Settings."
    : "Web search is off for your firm. A firm admin can turn it on in Firm admin → General.";
}
