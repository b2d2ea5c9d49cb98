/** What the firm's conflict check says, in one sentence to be read out. */
import { api as backend } from "../../../backend/_generated/api";
import { withStop } from "../../../shared/with-stop";
import type { VoiceWorld } from "./world";

type Hit = {
  matchedPartyName: string;
  matchedRole: string;
  matchedMatterId?: string;
  isFormer?: boolean;
  notCompared?: number;
};
type ConflictSummary = { conflicts: number; spoken: string };

const MOST_NAMED = 5;

/** `checked` are the names that were asked for: nobody must take it that others were, too. */
export function conflictSummary(hits: readonly Hit[], checked: readonly string[]): ConflictSummary {
  if (hits.length === 0) return { conflicts: 0, spoken: withStop(`No conflicts found for ${checked.join(", ")}`) };
  const named = hits.slice(0, MOST_NAMED).map((hit) => {
    if (hit.notCompared)
      return `${hit.notCompared} people with names like ${hit.matchedPartyName}, too many to look up`;
    const since = hit.matchedMatterId ? ", taken off since" : " in the past";
    const place = hit.matchedMatterId ? "on another matter" : "of the firm";
    return `${hit.matchedPartyName} (${hit.matchedRole.replaceAll("_", " ")} ${place}${hit.isFormer ? since : ""})`;
  });
  const more = hits.length > MOST_NAMED ? `, and ${hits.length - MOST_NAMED} more` : "";
  return { conflicts: hits.length, spoken: `Possible conflicts: ${named.join("; ")}${more}.` };
}

export const NO_OTHER_SIDE = "No other side was named: Tolvo checks them when you add them under People.";
export const REVIEW_LINE = "Creating it records that you reviewed these and chose to proceed.";

/** What is recorded when the user has heard of the conflicts and said yes all the same. */
export const resolutionOf = ({ conflicts, spoken }: ConflictSummary): string | undefined =>
  conflicts > 0 ? `Reviewed in Talk to Tolvo: ${spoken} The attorney chose to proceed.` : undefined;

export const previewConflicts = ({ server }: VoiceWorld, organizationId: string, names: string[]) =>
  server.query(backend.conflicts.preview, { organizationId, names });
