/** The part of a web search that nobody watches: planning it, asking its sources, and asking them again. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { type ActionCtx, internalAction, internalMutation, internalQuery, type MutationCtx } from "./_generated/server";
import { askModel, askResearch } from "./lib/gateway";
import { sayIn } from "./lib/ownWords";
import { type FoundPage, readFoundPages } from "./lib/webSearch/foundPages";
import { staysWithin } from "./lib/webSearch/searchableWords";
import { PLANNER, planByRules, readPlan } from "./lib/webSearch/searchPlan";
import {
  type Investigation,
  insertQuery,
  isKnownPage,
  type Query,
  queriesOf,
  resultsOf,
  watch,
} from "./lib/webSearch/searchRuns";
import { availabilityOf, countWebUse } from "./lib/webSearch/webSearchAllowance";
import { maybeText } from "./schema/fields";
import { foundPage, sourceId } from "./schema/research";

/**
 * Counts reruns in a row in which each visible query failed; settleRun then pauses the watch.
 */
const MAX_FAILED_RUNS = 3;
/** Far more than any search takes; by then nobody works on it any more. */
const GIVE_UP_MS = 10 * 60_000;
/**
 * Typed over each source a query can have, so a new source doesn't compile until it has a
 * connector. Web and records share one, though their queries stay apart by source.
 */
const CONNECTORS: Record<Query["source"], string> = {
  web: "web-search",
  records: "web-search",
  dockets: "court-dockets",
};
const queryIds = v.array(v.id("investigationQueries"));
const isRerun = v.optional(v.literal(true));

/** Starts the work behind a search. Whatever becomes of it, the search doesn't stay "Searching". */
export async function begin(
  ctx: MutationCtx,
  investigationId: Id<"investigations">,
  work: { words: string } | { queryIds: Id<"investigationQueries">[]; isRerun?: true },
): Promise<void> {
  // This moment also serves as the name of the run: giveUp gets it along and does nothing once a
  // later run has written another.
  const startedAt = Date.now();
  // A rerun leaves the status as it is, so a watched search goes on reading "monitoring" while it
  // asks again. The test is whether the key is there at all.
  await ctx.db.patch(investigationId, { startedAt, ...(!("isRerun" in work) && { status: "running" }) });
  // A mutation can't reach the network, so the work goes to an action, which starts only once this
  // transaction has been committed.
  if ("words" in work) await ctx.scheduler.runAfter(0, internal.investigationRuns.plan, { investigationId, ...work });
  else await ctx.scheduler.runAfter(0, internal.investigationRuns.search, { investigationId, ...work });
  // Scheduled in the same transaction as the work, so no run starts without something to end it.
  // It isn't cancelled when the run ends well; giveUp then finds nothing to do.
  await ctx.scheduler.runAfter(GIVE_UP_MS, internal.investigationRuns.giveUp, { investigationId, startedAt });
}

// Planning

export const plan = internalAction({
  args: { investigationId: v.id("investigations"), words: v.string() },
  handler: async (ctx, { investigationId, words }): Promise<void> => {
    const search = await ctx.runQuery(internal.investigationRuns.find, { investigationId });
    if (!search) return;
    const { matterId, sources, createdBy: userId } = search;
    const answer = await askModel({
      role: "web_search_planner",
      payer: { matterId, userId },
      system: PLANNER,
      prompt: JSON.stringify({ request: words, lookIn: sources, today: new Date().toISOString().slice(0, 10) }),
      maxTokens: 1000,
    });
    // The words the user wrote go along with each plan, because storePlan measures the proposed
    // queries against them.
    const args = { investigationId, words };
    let planned = await ctx.runMutation(internal.investigationRuns.storePlan, {
      ...args,
      queries: readPlan(answer, sources),
    });
    // Falls back on rules when nothing was left to ask: the model may have given no usable plan,
    // or storePlan may have dropped all of it.
    if (planned.length === 0) {
      const queries = planByRules(words, sources);
      planned = await ctx.runMutation(internal.investigationRuns.storePlan, { ...args, queries });
    }
    // Called with an empty list too, since searchAll settles the search at its end and it would
    // otherwise stay "running" until giveUp.
    await searchAll(ctx, { investigationId, queryIds: planned });
  },
});

/**
 * Lets the plan action read the search, as actions have no database of their own.
 */
export const find = internalQuery({
  args: { investigationId: v.id("investigations") },
  handler: (ctx, { investigationId }): Promise<Investigation | null> => ctx.db.get(investigationId),
});

const plannedQuery = v.object({ text: v.string(), source: sourceId, place: maybeText });

export const storePlan = internalMutation({
  args: { investigationId: v.id("investigations"), words: v.string(), queries: v.array(plannedQuery) },
  // Returns the ids that are still to be asked, not all that were planned. It has to be
  // repeatable, because plan may call it twice for one search.
  handler: async (ctx, { investigationId, words, queries }): Promise<Id<"investigationQueries">[]> => {
    const search = await ctx.db.get(investigationId);
    const matter = search && (await ctx.db.get(search.matterId));
    if (!matter) return [];
    const known = await queriesOf(ctx, investigationId);
    // Made once from the user's own words and then put to each query, so a plan by the model and
    // one by rules meet the same limit.
    const isAllowed = await staysWithin(ctx, matter, words);
    const ids: Id<"investigationQueries">[] = [];
    for (const query of queries) {
      // The same text for another source is another query. One already sent, failed or refused is
      // neither stored nor asked again.
      const same = known.find(({ source, text }) => source === query.source && text === query.text);
      // A plan that was cut off and begins again finds its own searches here, still waiting.
      if (same?.status === "pending") ids.push(same._id);
      if (!same && isAllowed(query.text)) ids.push(await insertQuery(ctx, search, { ...query, by: "tolvo" }));
    }
    return ids;
  },
});

// Asking the sources

type Run = { investigationId: Id<"investigations">; queryIds: Id<"investigationQueries">[]; isRerun?: true };

export const search = internalAction({
  args: { investigationId: v.id("investigations"), queryIds, isRerun },
  handler: (ctx, run): Promise<void> => searchAll(ctx, run),
});

/**
 * Asks one query after another: countQuery admits it, the source answers, storeFound keeps the
 * answer. Each step is its own transaction, so an interruption loses no answer that was already
 * stored.
 */
async function searchAll(ctx: ActionCtx, { investigationId, queryIds, isRerun }: Run): Promise<void> {
  for (const queryId of queryIds) {
    const query = await ctx.runMutation(internal.investigationRuns.countQuery, { queryId });
    // Null means that the query was refused or is no longer waiting; the others still get their
    // turn.
    if (!query) continue;
    const answer = await askResearch(CONNECTORS[query.source], { query: query.text });
    // Pages and a reason exclude each other, and storeFound tells success from failure by whether
    // pages are there.
    const found = answer.ok
      ? { pages: readFoundPages(answer.body) }
      : { reason: answer.reason ?? "The source couldn't be reached." };
    await ctx.runMutation(internal.investigationRuns.storeFound, { queryId, isRerun, ...found });
  }
  // Runs whatever became of the queries, failed and refused ones included, since settle is what
  // ends the search.
  await ctx.runMutation(internal.investigationRuns.settle, { investigationId, isRerun });
}

/** Notes that a search goes out; null when it may not any more. */
export const countQuery = internalMutation({
  args: { queryId: v.id("investigationQueries") },
  handler: async (ctx, { queryId }): Promise<Query | null> => {
    const query = await ctx.db.get(queryId);
    // Checked again right before the source is asked: since the planning, somebody may have hidden
    // the query or giveUp may have marked it failed.
    if (query?.status !== "pending" || query.hidden) return null;
    const search = await ctx.db.get(query.investigationId);
    const matter = await ctx.db.get(query.matterId);
    // Takes the first reason that applies: stopped, then switched off, then used up. countWebUse
    // stands last, so a query refused for one of the other reasons doesn't reach the count.
    const refusal =
      !matter || search?.status === "stopped"
        ? "The search was stopped."
        : ((await availabilityOf(ctx, matter)).offReason ??
          ((await countWebUse(ctx, matter, "queries", search?.createdBy))
            ? undefined
            : (await sayIn(ctx, matter.organizationId))("The firm has used up its searches for this month.")));
    if (!refusal) return query;
    // Written down as refused, not left pending, because settleRun doesn't end a search while a
    // visible query is pending.
    await ctx.db.patch(queryId, { status: "refused", reason: refusal });
    return null;
  },
});

export const storeFound = internalMutation({
  args: {
    queryId: v.id("investigationQueries"),
    pages: v.optional(v.array(foundPage)),
    reason: maybeText,
    isRerun,
  },
  handler: async (ctx, { queryId, pages, reason, isRerun }) => {
    const row = await ctx.db.get(queryId);
    if (!row) return;
    // Tells a missing list from an empty one: an empty list is an answer and is stored as "sent"
    // with a count of 0. Pages from earlier runs stay after a failure.
    if (!pages) return void (await ctx.db.patch(queryId, { status: "failed", reason }));
    // The newest stands first on the screen, and of one answer the best.
    const different = pages.filter((page, index) => pages.findIndex((other) => other.url === page.url) === index);
    // For the addresses a, b, a the first a and b remain, and reversed they are stored as b, a, so
    // the best answer is the newest row. Pages this search already holds are skipped, which keeps
    // a rerun from doubling them.
    for (const page of different.reverse()) {
      if (!(await isKnownPage(ctx, row.investigationId, page.url)))
        await insertResult(ctx, row, page, isRerun ?? false);
    }
    // Counts what the source returned, with repeated and already known pages, so it can exceed the
    // rows added. Setting the reason to undefined removes what an earlier failed run left there.
    await ctx.db.patch(queryId, { status: "sent", resultCount: pages.length, reason: undefined });
  },
});

/**
 * A page is fresh only when a rerun found it; in a first run they would all be new, and the mark
 * would say nothing.
 */
async function insertResult(ctx: MutationCtx, row: Query, page: FoundPage, fresh: boolean): Promise<void> {
  await ctx.db.insert("investigationResults", {
    investigationId: row.investigationId,
    queryId: row._id,
    matterId: row.matterId,
    ...page,
    fresh,
    foundAt: Date.now(),
    state: "new",
    canRetry: false,
    removedFromFiles: false,
  });
}

// Ending

export const settle = internalMutation({
  args: { investigationId: v.id("investigations"), isRerun },
  handler: (ctx, { investigationId, isRerun }) => settleRun(ctx, investigationId, isRerun ?? false),
});

/**
 * Ends a run once nothing visible is waiting any more, and sets the next one if the search is
 * watched. Both settle and giveUp come through here.
 */
async function settleRun(ctx: MutationCtx, investigationId: Id<"investigations">, isRerun: boolean): Promise<void> {
  const search = await ctx.db.get(investigationId);
  // A search that was stopped meanwhile, or has already ended, keeps its status.
  if (!search || (search.status !== "running" && search.status !== "monitoring")) return;
  const queries = (await queriesOf(ctx, investigationId)).filter((row) => !row.hidden);
  // Somebody has added a search meanwhile, and it ends for both.
  if (queries.some((row) => row.status === "pending")) return;
  // The length is tested as well, since `every` holds for an empty list and a search without
  // visible queries would count as failed.
  const hasFailed = queries.length > 0 && queries.every((row) => row.status === "failed");
  // Goes back to 0 after whatever isn't a failed rerun. Failed, failed, reached, failed gives 1,
  // 2, 0, 1, so only failures in a row lead to a pause.
  const failedRuns = isRerun && hasFailed ? (search.failedRuns ?? 0) + 1 : 0;
  if (failedRuns >= MAX_FAILED_RUNS && search.monitoring) {
    const monitoring = { ...search.monitoring, on: false };
    const monitorPausedReason = "The last three runs couldn't reach their sources.";
    // The cadence is kept for whoever turns the watch on again. The count starts over, so that one
    // further failure doesn't pause it at once.
    const pause = { status: "done" as const, monitoring, monitorPausedReason, failedRuns: 0, nextRunAt: undefined };
    return ctx.db.patch(investigationId, pause);
  }
  await ctx.db.patch(investigationId, { status: "done", failedRuns });
  // Must follow the patch above: watch puts the search back to "monitoring", and "done" written
  // after it would make the next monitor run turn away.
  if (search.monitoring?.on) await watch(ctx, investigationId, search.monitoring.cadence);
}

/** Ends what the backend was torn away from, as by a power failure. */
export const giveUp = internalMutation({
  args: { investigationId: v.id("investigations"), startedAt: v.number() },
  handler: async (ctx, { investigationId, startedAt }) => {
    const search = await ctx.db.get(investigationId);
    // Another start time means that a later run has begun, with a giveUp of its own. A deleted
    // search fails the same comparison.
    if (search?.startedAt !== startedAt) return;
    const queries = await queriesOf(ctx, investigationId);
    const open = queries.filter((row) => row.status === "pending");
    // A rerun leaves the status at "monitoring", so there only pending rows show that it was cut
    // off. A status of "running" without pending rows means that planning or settling was lost.
    if (search.status !== "running" && open.length === 0) return;
    const lost = { status: "failed" as const, reason: "The search was interrupted. Add it again." };
    for (const { _id } of open) await ctx.db.patch(_id, lost);
    // With nothing planned there would be no row to carry the reason, so the goal itself is put in
    // as a failed query, under the first source chosen or else the web.
    if (queries.length === 0) {
      const source = search.sources[0] ?? "web";
      await ctx.db.patch(await insertQuery(ctx, search, { text: search.goal, source, by: "tolvo" }), lost);
    }
    // Passes false, so an interruption by the backend doesn't count towards the pause for
    // unreachable sources. By now no row is pending, and a watched search gets its next run.
    await settleRun(ctx, investigationId, false);
  },
});

/** Asks everything once more; pages that weren't there before are marked as new. */
export const monitor = internalMutation({
  args: { investigationId: v.id("investigations"), nextRunAt: v.number() },
  // The time it was scheduled for comes along as an argument and must still match the search, so
  // of several scheduled runs only the latest counts.
  handler: async (ctx, { investigationId, nextRunAt }) => {
    const search = await ctx.db.get(investigationId);
    // Another schedule set meanwhile has a run of its own.
    if (search?.status !== "monitoring" || search.nextRunAt !== nextRunAt) return;
    const matter = await ctx.db.get(search.matterId);
    if (!matter) return;
    // While web search is unavailable the run is passed over but the next one is set; returning
    // without that would end the watch for good.
    if (!(await availabilityOf(ctx, matter)).available) {
      return void (search.monitoring && (await watch(ctx, investigationId, search.monitoring.cadence)));
    }
    for (const page of await resultsOf(ctx, investigationId)) {
      // What nobody has looked at yet is still new to everybody.
      if (page.fresh && page.foundAt <= (search.seenAt ?? 0)) await ctx.db.patch(page._id, { fresh: false });
    }
    const queries = (await queriesOf(ctx, investigationId)).filter((row) => !row.hidden);
    // countQuery admits only pending rows, so failed and refused queries get another chance along
    // with the sent ones. Hidden queries were left out above and aren't repeated.
    for (const row of queries) await ctx.db.patch(row._id, { status: "pending" });
    await begin(ctx, investigationId, { queryIds: queries.map((row) => row._id), isRerun: true });
  },
});
