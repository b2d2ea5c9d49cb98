/** Looks through a firm's directory for what somebody should tidy up, page by page, and keeps what it found. */
import { type Infer, v } from "convex/values";
import { groupBy } from "../shared/group-by";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { internalMutation, type MutationCtx, type QueryCtx, query } from "./_generated/server";
import { findOrg, requireOrg } from "./access";
import { doubledPlaces, OTHER_SIDE } from "./lib/conflicts/clashingRoles";
import { isAlive, isMarkedClient, standings } from "./lib/conflicts/conflictHits";
import { changeParty, fileSome, someOfOneName } from "./lib/conflicts/filedNames";
import { sureKeyOf } from "./lib/conflicts/nameKeys";
import { linksOfParty } from "./lib/matters/placesOnMatters";
import { mutation } from "./lib/mutation";
import { oneOf } from "./schema/fields";
import { hygieneFindings } from "./schema/parties";

/**
 * Limits the entries that are kept of each kind, not the counts: with 250 doubled links the report
 * says 250 and lists 200.
 */
const MAX_ENTRIES = 200;
/** An insurer may stand on thousands of matters. */
const MAX_PLACES = 20;
/**
 * Used both for a page of the directory and as the limit handed to someOfOneName.
 */
const STEP = 100;
const FIRMS_AT_ONCE = 100;

const findings = v.object(hygieneFindings);
type Findings = Infer<typeof findings>;
type Standing = Awaited<ReturnType<typeof standings>>[number];

/**
 * Gives a report only to whom findOrg accepts as an administrator, and null if none has been
 * computed yet.
 */
export const forOrg = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    return firm && findReport(ctx, firm._id);
  },
});

function findReport(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<Doc<"partyHygieneReports"> | null> {
  return ctx.db
    .query("partyHygieneReports")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .first();
}

/**
 * Only schedules the work, so the report that can be read right after this is still the former
 * one.
 */
export const recomputeNow = mutation({
  args: { organizationId: v.id("organizations") },
  handler: async (ctx, args) => {
    await requireOrg(ctx, "orgAdmin", args.organizationId);
    await ctx.scheduler.runAfter(0, internal.partyHygiene.compute, args);
  },
});

/**
 * Starts without a cursor and schedules itself with the next one until the firms run out. Each
 * firm is computed in a function of its own, so that a failure there doesn't undo this page.
 */
export const nightly = internalMutation({
  args: { cursor: v.optional(v.string()) },
  handler: async (ctx, { cursor = null }) => {
    const { page, isDone, continueCursor } = await ctx.db
      .query("organizations")
      .paginate({ cursor, numItems: FIRMS_AT_ONCE });
    for (const { _id: organizationId, isPersonal } of page) {
      if (!isPersonal) await ctx.scheduler.runAfter(0, internal.partyHygiene.compute, { organizationId });
    }
    if (!isDone) await ctx.scheduler.runAfter(0, internal.partyHygiene.nightly, { cursor: continueCursor });
  },
});

/**
 * A function rather than a constant, because add() changes the object in place and two runs must
 * not share their lists.
 */
const nothing = (): Findings => ({
  counts: { duplicates: 0, roleConflicts: 0, doubledLinks: 0, noEngagement: 0 },
  duplicates: [],
  roleConflicts: [],
  doubledLinks: [],
  noEngagement: [],
});

/** One page in each transaction; a small firm takes a single one. */
export const compute = internalMutation({
  args: {
    organizationId: v.id("organizations"),
    /** How far it is, and what it has found. */
    going: v.optional(v.object({ phase: oneOf("people", "names"), cursor: v.string(), found: findings })),
  },
  // Goes through two phases: first the people one by one, then the records that share a name. All
  // that one transaction hands to the next is in `going`. Without it the run begins with the
  // people, and once their last page is done it goes on to the names at once.
  handler: async (ctx, { organizationId, going }) => {
    const { phase = "people", cursor, found = nothing() } = going ?? {};
    // Hands over `found` as it is at the time of the call, so this must come after the page's
    // findings were added.
    const next = (phase: "people" | "names", cursor: string) =>
      ctx.scheduler.runAfter(0, internal.partyHygiene.compute, { organizationId, going: { phase, cursor, found } });
    if (phase === "people") {
      const page = await ctx.db
        .query("parties")
        .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
        .paginate({ cursor: cursor ?? null, numItems: STEP });
      for (const party of page.page) {
        await lookAtPerson(ctx, party, found);
        // An earlier version of the application stored them in the record.
        if (party.notes || party.knowledgeNote) await changeParty(ctx, party._id, {});
      }
      // Ends this transaction; the names are begun only after the last page of people.
      if (!page.isDone) return void (await next("people", page.continueCursor));
    }
    // Names are compared only once fileSome has nothing left to file, since a record whose name
    // isn't filed would be missed among its namesakes. Until then the phase begins at the empty
    // position again.
    if (await fileSome(ctx, organizationId)) return void (await next("names", ""));
    // In the first phase the cursor is a position in the directory, which means nothing among the
    // names, so it must not be passed on.
    const from = phase === "names" ? (cursor ?? "") : "";
    const { groups, after } = await someOfOneName(ctx, organizationId, from, STEP);
    for (const names of groups) await lookAtNamesakes(ctx, names, found);
    // An empty string would be a position as well, hence the comparison with undefined and not a
    // test for truth.
    if (after !== undefined) return void (await next("names", after));
    await keepReport(ctx, organizationId, found);
  },
});

/**
 * A firm's report is written only when the run is through, in place of the former one, so readers
 * never see half of a run.
 */
async function keepReport(ctx: MutationCtx, organizationId: Id<"organizations">, found: Findings): Promise<void> {
  const report = { organizationId, computedAt: Date.now(), ...found };
  const former = await findReport(ctx, organizationId);
  if (former) await ctx.db.replace(former._id, report);
  else await ctx.db.insert("partyHygieneReports", report);
}

type Kind = keyof Findings["counts"];

/**
 * The count goes up even when the list is full. The cast is needed because TypeScript can't tell
 * that the list under `kind` takes this very entry.
 */
function add<K extends Kind>(found: Findings, kind: K, entry: Findings[K][number]): void {
  found.counts[kind]++;
  const entries = found[kind] as (typeof entry)[];
  if (entries.length < MAX_ENTRIES) entries.push(entry);
}

const toMatter = ({ matter }: Standing) => ({ matterId: matter._id, matterName: matter.name });
const toMatters = (places: readonly Standing[]) => places.slice(0, MAX_PLACES).map(toMatter);
const toAdverse = (places: readonly Standing[]) =>
  places.slice(0, MAX_PLACES).map((place) => ({ ...toMatter(place), role: place.link.role }));
/**
 * Deleted and merged records are left out of what is to be tidied up, as are those marked as
 * benchmark.
 */
const isCounted = ({ deletedAt, mergedInto, benchmark }: Doc<"parties">) => !deletedAt && !mergedInto && !benchmark;

/**
 * Judges by the person's links first and asks for their standings, which takes in the matters,
 * only if the links give a reason to. A change to the early returns must let through whoever could
 * be entered below.
 */
async function lookAtPerson(ctx: QueryCtx, party: Doc<"parties">, found: Findings): Promise<void> {
  if (!isCounted(party)) return;
  const links = await linksOfParty(ctx, party._id);
  const asClient = links.filter(({ role }) => role === "client");
  // Nobody expects a matter of a prospect, or of somebody whose work is done.
  const isCurrent = isMarkedClient(party) && (party.clientStatus ?? "active") === "active" && !party.archivedAt;
  const isAdverse = links.some(({ role }) => OTHER_SIDE.includes(role));
  // Three links on two matters give 2 < 3, so one matter holds the person more than once, in
  // whatever roles.
  const isDoubled = new Set(links.map(({ matterId }) => matterId)).size < links.length;
  // Most people are on one side of a few matters, which then need no look themselves.
  if (isCurrent && !(await standsOnSome(ctx, asClient))) {
    add(found, "noEngagement", { partyId: party._id, name: party.name });
  }
  if (!isDoubled && !isAdverse) return;
  // Somebody who is merely on the other side, and neither client of a matter nor marked as one,
  // has no conflict to report.
  if (!isDoubled && asClient.length === 0 && !isMarkedClient(party)) return;
  const { _id: partyId, name } = party;
  const own = await standings(ctx, partyId);
  const clientOn = own.filter(({ link }) => link.role === "client");
  const adverseOn = own.filter(({ link }) => OTHER_SIDE.includes(link.role));
  // Whoever is the firm's client has no need of a matter to be one.
  if ((clientOn.length > 0 || isMarkedClient(party)) && adverseOn.length > 0) {
    add(found, "roleConflicts", { partyId, name, clientOn: toMatters(clientOn), adverseOn: toAdverse(adverseOn) });
  }
  // By matter, because a person on two matters in the same role isn't doubled; only places within
  // one matter are compared.
  for (const places of groupBy(own, ({ matter }) => matter._id).values()) {
    const [first] = places;
    const doubled = doubledPlaces(places.map(({ link }) => link)).length;
    if (first && doubled > 0) {
      // One place too many is reported as 2 rows: itself and the one that it doubles.
      add(found, "doubledLinks", { ...toMatter(first), partyId, name, rows: doubled + 1 });
    }
  }
}

/**
 * Stops at the first matter that is alive. Without links the answer is false, so a current client
 * with no matter at all is reported too.
 */
async function standsOnSome(ctx: QueryCtx, links: readonly Doc<"matterParties">[]): Promise<boolean> {
  for (const { matterId } of links) if (isAlive(await ctx.db.get(matterId))) return true;
  return false;
}

/**
 * Gets the filed names of one group. A record may have several names in it, so the ids are made
 * unique before the records are fetched.
 */
async function lookAtNamesakes(ctx: QueryCtx, names: readonly Doc<"partyNames">[], found: Findings): Promise<void> {
  const records = await Promise.all([...new Set(names.map(({ partyId }) => partyId))].map((id) => ctx.db.get(id)));
  // The latest record comes last, which is the one that is offered for folding in.
  const parties = records
    .flatMap((party) => (party && isCounted(party) ? [party] : []))
    .sort((a, b) => a._creationTime - b._creationTime);
  // Missing dates are left out. One known date beside a missing one gives a size of 1 and the
  // group is looked at; two different dates mean different people, and end it.
  const births = new Set(parties.flatMap(({ dateOfBirth }) => dateOfBirth || []));
  if (parties.length < 2 || births.size > 1) return;
  // The group may be looser than a sure match, so it is split by the stricter key, and only
  // records under the same one are proposed as duplicates.
  for (const [key, same] of groupBy(names, ({ name }) => sureKeyOf(name))) {
    const ids = new Set(same.map(({ partyId }) => partyId));
    listDuplicates(
      key,
      parties.filter(({ _id }) => ids.has(_id)),
      found,
    );
  }
  // Gets the whole group again, because a conflict is worth showing even where the names are too
  // unlike for a merge.
  await findOpposed(ctx, parties, found);
}

/** Records whose names surely mean one person: a merge can't be undone, so nobody else is proposed for one. */
function listDuplicates(key: string, parties: readonly Doc<"parties">[], found: Findings): void {
  // The ids can be compared as one string because the records come sorted by their creation, so
  // the same group gives the same string under another name.
  const ids = parties.map(({ _id }) => _id).join();
  // They may share more than one name.
  const isListed = found.duplicates.some((group) => group.parties.map(({ partyId }) => partyId).join() === ids);
  if (parties.length < 2 || isListed) return;
  add(found, "duplicates", { key, parties: parties.map(({ _id, name }) => ({ partyId: _id, name })) });
}

/** A client of whom another record stands on the other side, be it with an "LLC" that the client's lacks. */
async function findOpposed(ctx: QueryCtx, parties: readonly Doc<"parties">[], found: Findings): Promise<void> {
  const sides = await Promise.all(parties.map(async (party) => ({ party, own: await standings(ctx, party._id) })));
  for (const { party, own } of sides) {
    const clientOn = own.filter(({ link }) => link.role === "client");
    // A marked client passes even without a matter, in which case the entry's clientOn is empty.
    if (clientOn.length === 0 && !isMarkedClient(party)) continue;
    for (const other of sides) {
      const adverseOn = other.own.filter(({ link }) => OTHER_SIDE.includes(link.role));
      // The same two records may meet again under another name they share. The pair has a
      // direction: client first, opponent second.
      const isListed = found.roleConflicts.some(
        ({ partyId, adverseAs }) => partyId === party._id && adverseAs?.partyId === other.party._id,
      );
      if (other.party === party || adverseOn.length === 0 || isListed) continue;
      add(found, "roleConflicts", {
        partyId: party._id,
        name: party.name,
        clientOn: toMatters(clientOn),
        adverseOn: toAdverse(adverseOn),
        adverseAs: { partyId: other.party._id, name: other.party.name },
      });
    }
  }
}
