/** How the web sites of a matter's parties are written. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/counted";
import { partyRoleLabel } from "../../people/party-roles";

/**
 * The query may answer `null`; `NonNullable` takes that out so that the types below can reach into
 * the parties.
 */
export type MatterSites = NonNullable<FunctionReturnType<typeof backend.companySites.forMatter>>;
export type SiteParty = MatterSites["parties"][number];
export type CompanySite = SiteParty["sites"][number];

/** The choice of a company that is not on the matter yet. */
export const NEW_PARTY = "__new__";

/**
 * `||` after the trim lets a designation of spaces fall through to the label of the role.
 */
export const roleOf = ({ designation, role }: Pick<SiteParty, "designation" | "role">): string =>
  designation?.trim() || partyRoleLabel(role);

const DAY = new Intl.DateTimeFormat(undefined, { year: "numeric", month: "short", day: "numeric" });
/**
 * `time` is in milliseconds since the epoch, as `Intl.DateTimeFormat` reads a number.
 */
export const day = (time: number): string => DAY.format(time);

/** The address without its scheme, were it pasted twice. */
export const bareAddress = (typed: string): string => typed.replace(/^(\s*[a-z][a-z\d+.-]*:\/\/)+/i, "").trimStart();

export const hostOfAddress = (address: string): string =>
  (bareAddress(address).trim().split(/[/?#]/)[0] ?? "").replace(/^www\./i, "");

/** As a screen shows a stored address. */
export const shownAddress = (url: string): string => url.replace(/^https:\/\//, "");

type ReadState = Pick<CompanySite, "state" | "runDone" | "runTotal" | "pageCount" | "lastCheckedAt" | "lastError">;

/**
 * Only the `error` state takes the error tone; a site with no pages still reads as an ordinary
 * count.
 */
export function statusOf(site: ReadState): { text: string; tone: "muted" | "error" } {
  if (site.state === "error") return { text: site.lastError || "Couldn't be read", tone: "error" };
  return { text: progressOf(site), tone: "muted" };
}

function progressOf({ state, runDone, runTotal, pageCount, lastCheckedAt }: ReadState): string {
  if (state === "queued") return "Waiting to be read";
  if (state === "reading") {
    // The smaller number is shown, so the count never passes its total on screen.
    return runTotal > 0 ? `Reading ${Math.min(runDone, runTotal)} of ${runTotal} pages` : "Reading";
  }
  const pages = counted(pageCount, "page");
  // Without a time of checking the count stands alone, with no dangling dot.
  return lastCheckedAt ? `${pages} · read ${day(lastCheckedAt)}` : pages;
}
