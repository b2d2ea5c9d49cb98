/**
 * How long a checked citation counts as checked before its source is asked again, and which changes of the draft end
 * that sooner.
 */
import { DAY_MS } from "../../day-ms";
import { citationIdentity } from "../citations/citation";
import type { CachedVerdict, CitationVerdict } from "./verdict";

const CLOCK_SKEW_MS = 5 * 60_000;

const CACHED_VERDICT_MAX_AGE_MS = {
  currentLaw: DAY_MS,
  historicalLaw: 7 * DAY_MS,
  caseLaw: 30 * DAY_MS,
  agencyGuidance: 30 * DAY_MS,
};
export const LONGEST_CACHED_VERDICT_AGE_MS = Math.max(...Object.values(CACHED_VERDICT_MAX_AGE_MS));

/** Law that changes: its verdicts hold for a date, and its quotations are compared. */
const AS_OF_SENSITIVE: ReadonlySet<string> = new Set(["state_statute", "court_rule", "usc", "irc", "cfr", "treas_reg"]);

export function isDateSensitive({ kind }: Pick<CitationVerdict, "kind">): boolean {
  return AS_OF_SENSITIVE.has(kind);
}

type Checked = Pick<CitationVerdict, "kind" | "key" | "raw">;

/** `claims` are the quotations and pinpoints that the check covers, `caption` what the draft calls the case. */
export function cacheId(citation: Checked, asOf?: string, claims: readonly string[] = [], caption = ""): string {
  return [
    citationIdentity(citation),
    ...(asOf && isDateSensitive(citation) ? [asOf] : []),
    ...(claims.length > 0 ? [`q:${fnv1a(claims.join("\0"))}`] : []),
    ...(caption ? [`n:${fnv1a(caption)}`] : []),
  ].join("|");
}

/** How a pinpoint stands among the claims, where no quotation can be mistaken for it. */
export function pinpointClaim(pinpoint: string): string {
  return `\x01pin${pinpoint}`;
}

/** How a quotation stands there that may be somebody else's. */
export function unclearClaim(quotation: string): string {
  return `\x02${quotation}`;
}

/** And one in whose sentence nothing is denied. */
export function affirmedClaim(quotation: string): string {
  return `\x03${quotation}`;
}

/** 32 bits over the code units, in base 36. */
function fnv1a(text: string): string {
  let hash = 2166136261;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619);
  return (hash >>> 0).toString(36);
}

/** Only what was confirmed without any doubt is kept. */
function isClean(verdict: CachedVerdict): boolean {
  return (
    verdict.verdict === "verified" && !verdict.quoteUnchecked && !verdict.nameUnconfirmed && !verdict.caseNameMismatch
  );
}

/** The copy to keep, or nothing when the verdict must not be used again. */
export function cacheable({ occurrences: _, ...verdict }: CitationVerdict, now: number): CachedVerdict | undefined {
  return isClean(verdict) ? { ...verdict, checkedAt: now } : undefined;
}

export function servableFromCache(
  stored: CachedVerdict,
  kind: CitationVerdict["kind"],
  keyedAsOf: boolean,
  now: number,
): boolean {
  const { checkedAt } = stored;
  if (!isClean(stored) || checkedAt === undefined || !Number.isFinite(checkedAt)) return false;
  return checkedAt <= now + CLOCK_SKEW_MS && now - checkedAt <= cachedVerdictMaxAgeMs(kind, keyedAsOf);
}

function cachedVerdictMaxAgeMs(kind: CitationVerdict["kind"], keyedAsOf: boolean): number {
  if (kind === "case") return CACHED_VERDICT_MAX_AGE_MS.caseLaw;
  if (!isDateSensitive({ kind })) return CACHED_VERDICT_MAX_AGE_MS.agencyGuidance;
  return keyedAsOf ? CACHED_VERDICT_MAX_AGE_MS.historicalLaw : CACHED_VERDICT_MAX_AGE_MS.currentLaw;
}
