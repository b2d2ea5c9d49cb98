import { compareNameToParty, NEAR_MATCH_THRESHOLD } from "../../shared/party-names";
import type { Doc, Id } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";

export type PartyRole = Doc<"matterParties">["role"];
export type ConflictHit = Doc<"conflictChecks">["hits"][number];
export type RoleConflict = { matterId: Id<"projects">; matterName: string; role: PartyRole };

const OUR_SIDE: PartyRole[] = ["client", "co_counsel"];
const OTHER_SIDE: PartyRole[] = ["opposing_party", "opposing_counsel"];

/** Where the party stands: its links to matters of the firm that are neither deleted nor still being taken in. */
export async function standings(ctx: QueryCtx, partyId: Id<"parties">) {
  const links = await ctx.db
    .query("matterParties")
    .withIndex("by_party", (q) => q.eq("partyId", partyId))
    .collect();
  const found = await Promise.all(links.map(async (link) => ({ link, matter: await ctx.db.get(link.matterId) })));
  return found.flatMap(({ link, matter }) =>
    matter && matter.status !== "deleted" && matter.status !== "draft" ? [{ link, matter }] : [],
  );
}

/** Parties on the firm's matters whose names resemble the given ones: one hit for each party, matter and role. */
export async function conflictHits(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  names: readonly string[],
): Promise<ConflictHit[]> {
  const asked = [...new Set(names)].filter((name) => name.trim() !== "");
  if (asked.length === 0) return [];
  const directory = await ctx.db
    .query("parties")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .collect();
  const hits: ConflictHit[] = [];
  for (const party of directory) {
    if (party.benchmark || party.mergedInto || party.deletedAt) continue;
    const matches = asked
      .map((name) => ({ name, ...compareNameToParty(name, party) }))
      .filter(({ score }) => score >= NEAR_MATCH_THRESHOLD);
    if (matches.length === 0) continue;
    const places = await standings(ctx, party._id);
    for (const { name, score, matchType } of matches) {
      for (const { link, matter } of places) {
        hits.push({
          matchedPartyId: party._id,
          matchedPartyName: party.name,
          matchedQueryName: name,
          matchType,
          score,
          matchedRole: link.role,
          matchedMatterId: matter._id,
        });
      }
    }
  }
  return hits;
}

/** The hits as a person reviews them: one for each party and asked name. */
export function foldHits(hits: readonly ConflictHit[]) {
  const folded = new Map<string, { first: ConflictHit; roles: Set<PartyRole>; matters: Set<string> }>();
  for (const hit of hits) {
    const key = `${hit.matchedPartyId} ${hit.matchedQueryName}`;
    const entry = folded.get(key) ?? { first: hit, roles: new Set(), matters: new Set() };
    entry.roles.add(hit.matchedRole);
    entry.matters.add(hit.matchedMatterId);
    folded.set(key, entry);
  }
  return [...folded.values()].map(({ first, roles, matters }) => ({
    matchedPartyId: first.matchedPartyId,
    matchedPartyName: first.matchedPartyName,
    matchedQueryName: first.matchedQueryName,
    matchType: first.matchType,
    roles: [...roles],
    matters: matters.size,
  }));
}

/** Other matters on which the party stands on the opposite side: a firm can't be for and against somebody. */
export async function roleConflicts(
  ctx: QueryCtx,
  partyId: Id<"parties">,
  role: PartyRole,
  matterId: Id<"projects">,
): Promise<RoleConflict[]> {
  const clashing = OUR_SIDE.includes(role) ? OTHER_SIDE : OTHER_SIDE.includes(role) ? OUR_SIDE : [];
  if (clashing.length === 0) return [];
  return (await standings(ctx, partyId))
    .filter(({ link, matter }) => matter._id !== matterId && clashing.includes(link.role))
    .map(({ link, matter }) => ({ matterId: matter._id, matterName: matter.name, role: link.role }));
}
