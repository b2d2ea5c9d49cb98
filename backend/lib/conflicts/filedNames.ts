/**
 * The firm's directory as a conflict check reads it: each name under the keys of all that may mean the same. So a check
 * reads a few hundred names, however many people the firm knows.
 */
import { getDocumentSize } from "convex/values";
import { groupBy } from "../../../shared/group-by";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { invalid } from "../errors";
import { putNotesBeside, refuseLonger } from "../parties/longNotes";
import { createConflictMatcher, type NameHit } from "./matchNames";
import { AFTER_HOUSES, HOUSES, KEYS_VERSION, keysOfName } from "./nameKeys";
import { SCORE } from "./scores";

type Party = Doc<"parties">;

/** A conflict check reads the records of all who have a like name at once, so each of them has to be short. */
const MOST_BYTES = 16_000;
const MOST_NAMES = 100;

/** Every name that somebody goes by: who is known under one of them may stand on file under another. */
export const allNamesOf = ({ name, legalName, aliases = [] }: Pick<Party, "name" | "legalName" | "aliases">) => [
  ...new Set([name, ...(legalName ? [legalName] : []), ...aliases]),
];

/** Adds somebody to the directory, at once to be found by conflict checks. */
export async function insertParty(
  ctx: MutationCtx,
  party: Omit<Party, "_id" | "_creationTime" | "namesFiledAs">,
): Promise<Id<"parties">> {
  const partyId = await ctx.db.insert("parties", { organizationId: party.organizationId, name: party.name });
  await changeParty(ctx, partyId, party);
  await fileNames(ctx, partyId);
  return partyId;
}

/** Changes what the firm has written down of somebody; after a change of names `fileNames` is to be called. */
export async function changeParty(ctx: MutationCtx, partyId: Id<"parties">, change: Partial<Party>): Promise<void> {
  const former = await ctx.db.get(partyId);
  if (!former) return;
  await ctx.db.patch(partyId, await putNotesBeside(ctx, former, change));
  refuseOverfull(await ctx.db.get(partyId), former);
}

/** What was stored as longer before can still be shortened step by step. */
function refuseOverfull(party: Party | null, former: Party): void {
  const namesOf = (record: Party | null) => record?.aliases?.length ?? 0;
  if (namesOf(party) > Math.max(MOST_NAMES, namesOf(former))) {
    invalid(`One record holds at most ${MOST_NAMES} other names.`);
  }
  refuseLonger(sizeOf(party), Math.max(MOST_BYTES, sizeOf(former)));
}

/** Without `formerlyAgainst`, which nobody writes: the application notes it. */
function sizeOf(party: Party | null): number {
  const { formerlyAgainst: _, ...written } = party ?? {};
  return getDocumentSize(written);
}

/** Files the party's names anew; whoever changes a name calls it. */
export async function fileNames(ctx: MutationCtx, partyId: Id<"parties">): Promise<void> {
  await removeNames(ctx, partyId);
  const party = await ctx.db.get(partyId);
  if (!party) return;
  const { organizationId } = party;
  for (const name of isFindable(party) ? allNamesOf(party) : []) {
    const isOwn = name === party.name;
    for (const key of keysOfName(name))
      await ctx.db.insert("partyNames", { organizationId, key, partyId, name, isOwn });
  }
  await ctx.db.patch(partyId, { namesFiledAs: KEYS_VERSION });
}

export async function removeNames(ctx: MutationCtx, partyId: Id<"parties">): Promise<void> {
  const filed = ctx.db.query("partyNames").withIndex("by_party", (q) => q.eq("partyId", partyId));
  for (const row of await filed.collect()) await ctx.db.delete(row._id);
}

const isFindable = ({ benchmark, mergedInto }: Party): boolean => !benchmark && !mergedInto;

/**
 * Whose names weren't filed yet, or under other keys: an earlier version of the application stored them. Without `most`
 * they are read whole or not at all: a limit that is exceeded ends the check instead of clearing somebody.
 */
async function findUnfiled(
  ctx: QueryCtx,
  { organizationId, most }: { organizationId?: Id<"organizations">; most?: number },
): Promise<Party[]> {
  const found: Party[] = [];
  for (let version = 0; version < KEYS_VERSION; version++) {
    const parties = ctx.db.query("parties").withIndex("by_names_filed", (q) => {
      const older = q.eq("namesFiledAs", version || undefined);
      return organizationId ? older.eq("organizationId", organizationId) : older;
    });
    found.push(...(await (most === undefined ? parties.collect() : parties.take(most - found.length))));
  }
  return found;
}

const PARTIES_AT_ONCE = 100;
/** Each stands under several keys. Somebody may have a hundred names, and others wait behind them to be filed. */
const NAMES_AT_ONCE = 300;

/** Files some of them; false when none were left. */
export async function fileSome(ctx: MutationCtx, organizationId?: Id<"organizations">): Promise<boolean> {
  const unfiled = await findUnfiled(ctx, { organizationId, most: PARTIES_AT_ONCE });
  let room = NAMES_AT_ONCE;
  for (const party of unfiled) {
    if (room <= 0) return true;
    await fileNames(ctx, party._id);
    room -= allNamesOf(party).length;
  }
  return unfiled.length === PARTIES_AT_ONCE;
}

/**
 * Groups of names that differ in no more than their legal form, in the order of their keys; `after` says where to go
 * on. Only neighbours are compared.
 */
export async function someOfOneName(ctx: QueryCtx, organizationId: Id<"organizations">, from: string, most: number) {
  const rows = await ctx.db
    .query("partyNames")
    .withIndex("by_key", (q) =>
      q
        .eq("organizationId", organizationId)
        .gt("key", from || HOUSES)
        .lt("key", AFTER_HOUSES),
    )
    .take(most);
  const groups = [...groupBy(rows, ({ key }) => key)];
  // Its others may stand on the next page, which begins with it anew.
  if (rows.length === most && groups.length > 1) groups.pop();
  return {
    groups: groups.map(([, group]) => group).filter((group) => new Set(group.map(({ partyId }) => partyId)).size > 1),
    after: rows.length < most ? undefined : groups.at(-1)?.[0],
  };
}

/** A word that more people and companies share is a town's, or a family's as common there as Smith elsewhere. */
const MOST_KIN = 8;

export type Namesake = {
  partyId: Id<"parties">;
  name: string;
  matches: (NameHit & { matchedQueryName: string })[];
};

/**
 * Whom the firm knows by names like these, the surest first, and deleted people too while they can be restored. Their
 * records aren't read for it.
 */
export async function findNamesakes(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  names: readonly string[],
): Promise<Namesake[]> {
  const known = new Map<Id<"parties">, { name: string; aliases: string[] }>();
  const unfiled = (await findUnfiled(ctx, { organizationId })).filter(isFindable);
  for (const party of unfiled) known.set(party._id, { name: party.name, aliases: allNamesOf(party).slice(1) });
  const read = new Map<string, Set<Id<"parties">>>();
  const idsUnder = async (key: string) => {
    const ids = read.get(key) ?? new Set();
    if (read.has(key)) return ids;
    read.set(key, ids);
    const filed = ctx.db
      .query("partyNames")
      .withIndex("by_key", (q) => q.eq("organizationId", organizationId).eq("key", key));
    for (const { partyId, name, isOwn } of await filed.collect()) {
      const party = known.get(partyId) ?? { name: "", aliases: [] };
      if (isOwn) party.name = name;
      else if (!party.aliases.includes(name)) party.aliases.push(name);
      known.set(partyId, party);
      ids.add(partyId);
    }
    return ids;
  };

  const asked = [...new Set(names)];
  const candidates = new Map<string, Set<Id<"parties">>>();
  for (const name of asked) {
    const ids = new Set(unfiled.map(({ _id }) => _id));
    for (const key of keysOfName(name)) for (const id of await idsUnder(key)) ids.add(id);
    candidates.set(name, ids);
  }
  const matches = new Map<Id<"parties">, Namesake["matches"]>();
  for (const name of asked) {
    const match = createConflictMatcher(name);
    const hits = [...(candidates.get(name) ?? [])].flatMap((id) => {
      const hit = match(known.get(id) ?? { name: "" });
      return hit ? [{ id, hit }] : [];
    });
    for (const { id, hit } of hits) {
      if (hit.score <= SCORE.family && hits.length > MOST_KIN) continue;
      matches.set(id, [...(matches.get(id) ?? []), { matchedQueryName: name, ...hit }]);
    }
  }
  const best = ({ matches: hits }: Namesake) => Math.max(...hits.map(({ score }) => score));
  // Of somebody who is found by another name, their own hasn't been read.
  const nameOf = (id: Id<"parties">) => known.get(id)?.name || known.get(id)?.aliases[0] || "";
  return [...matches]
    .map(([partyId, hits]) => ({ partyId, name: nameOf(partyId), matches: hits }))
    .sort((a, b) => best(b) - best(a));
}
