/** What the firm's conflict check says, in one sentence to be read out. */
import type { FunctionReturnType } from "convex/server";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { withStop } from "../../../shared/text/with-stop";
import { nameOf, rank } from "./best-match";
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

type FoundHit = FunctionReturnType<typeof backend.conflicts.preview>[number];
type Server = Pick<VoiceWorld, "server">;
type Firm = Id<"organizations">;

export async function previewConflicts(world: Server, organizationId: Firm, names: string[]): Promise<FoundHit[]> {
  const hits = await world.server.query(backend.conflicts.preview, { organizationId, names });
  return [...hits, ...(await hitsBySound(world, organizationId, names, hits))];
}

/** As sure as a name that is spelled nearly alike; with less, most new names would sound like somebody on file. */
const SOUNDS_LIKE = 0.85;
const MOST_ALIKE = 3;

/**
 * What is known of people whose names sound like those that the check has found nothing for. It compares spellings, and
 * these names were heard: "none found for Brook Ner", read out, would clear a Brückner.
 */
export async function hitsBySound(
  { server }: Server,
  organizationId: Firm,
  names: readonly string[],
  found: readonly FoundHit[],
): Promise<FoundHit[]> {
  const missed = names.filter((name) => found.every(({ matchedQueryName }) => matchedQueryName !== name));
  if (missed.length === 0) return [];
  const people = await everybody(server, organizationId);
  const known = people.flatMap(({ name, aliases }) => [name, ...aliases].map((each) => ({ name: each })));
  const alike = missed.flatMap((name) => rank(name, known, nameOf, SOUNDS_LIKE).slice(0, MOST_ALIKE));
  if (alike.length === 0) return [];
  const hits = await server.query(backend.conflicts.preview, {
    organizationId,
    names: [...new Set(alike.map(({ name }) => name))],
  });
  return hits.filter((hit) => found.every(({ matchedPartyId }) => matchedPartyId !== hit.matchedPartyId));
}

const PAGE = 2000;

async function everybody(server: VoiceWorld["server"], organizationId: Firm) {
  const all: FunctionReturnType<typeof backend.parties.listPage>["page"] = [];
  for (let cursor: string | null = null; ; ) {
    const paginationOpts = { numItems: PAGE, cursor };
    const answer: FunctionReturnType<typeof backend.parties.listPage> = await server.query(backend.parties.listPage, {
      organizationId,
      paginationOpts,
    });
    all.push(...answer.page);
    if (answer.isDone) return all;
    cursor = answer.continueCursor;
  }
}
