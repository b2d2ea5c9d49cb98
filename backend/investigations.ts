import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import {
  internalAction,
  internalMutation,
  internalQuery,
  type MutationCtx,
  mutation,
  type QueryCtx,
  query,
} from "./_generated/server";
import { findOrg, findRecord, forbid, matterAccess, requireOrg, requireRecord, requireUser } from "./access";
import { invalid, refuse } from "./lib/errors";
import { askResearch } from "./lib/gateway";
import { platformSettings } from "./lib/platform";
import {
  availabilityOf,
  countWebUse,
  type FoundPage,
  type NameHit,
  readFoundPages,
  screenWords,
  webUsageOf,
} from "./lib/webSearch";
import { maybeText, texts } from "./schema/fields";
import { cadence, sourceId } from "./schema/research";

type Investigation = Doc<"investigations">;
type Query = Doc<"investigationQueries">;
type SendAnswer =
  | { investigationId: Id<"investigations"> }
  | { refused: string }
  | { needsConfirmation: { reason: string; hits: NameHit[] } };

const DAY_MS = 24 * 3600_000;
const PAUSE_MS: Record<"daily" | "weekly" | "monthly", number> = {
  daily: DAY_MS,
  weekly: 7 * DAY_MS,
  monthly: 30 * DAY_MS,
};
const MAX_FAILED_RUNS = 3;
const CONNECTORS: Record<Query["source"], string> = {
  web: "web-search",
  records: "web-search",
  dockets: "courtlistener",
};

// Reading

export const availability = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "firm", "projects", matterId);
    if (matter) return availabilityOf(ctx, matter);
    return { available: false, platformKilled: false, firmEnabled: false, matterEnabled: false, offReason: undefined };
  },
});

export const listForMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "firm", "projects", matterId);
    if (!matter) return [];
    const all = await investigationsOf(ctx, matter._id);
    return all
      .filter(({ status }) => status !== "dismissed")
      .reverse()
      .map((row) => {
        const { _id, _creationTime, title, goal, sources, refinements, suggestedFromChatId, monitoring } = row;
        const status = row.status as Exclude<Investigation["status"], "dismissed">;
        return {
          id: _id,
          matterId: row.matterId,
          title,
          goal,
          sources,
          status,
          refinements,
          createdAt: _creationTime,
          suggestedFromChatId,
          monitoring,
          monitorPausedReason: row.monitorPausedReason,
        };
      });
  },
});

function investigationsOf(ctx: QueryCtx, matterId: Id<"projects">): Promise<Investigation[]> {
  return ctx.db
    .query("investigations")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .collect();
}

export const countsForMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "firm", "projects", matterId);
    const bySearch: Record<Id<"investigations">, { results: number; accepted: number; waiting: number }> = {};
    let waiting = 0;
    for (const search of matter ? await investigationsOf(ctx, matter._id) : []) {
      if (search.status === "dismissed") continue;
      if (search.status === "suggested") waiting++;
      const results = await resultsOf(ctx, search._id);
      const toReview = results.filter((result) => isWaiting(result, search)).length;
      waiting += toReview;
      const accepted = results.filter((result) => result.state === "accepted").length;
      bySearch[search._id] = { results: results.length, accepted, waiting: toReview };
    }
    return { waiting, bySearch };
  },
});

const isWaiting = (result: Doc<"investigationResults">, search: Investigation) =>
  result.state === "ready" || (result.state === "new" && result.fresh && result.foundAt > (search.seenAt ?? 0));

function resultsOf(ctx: QueryCtx, id: Id<"investigations">): Promise<Doc<"investigationResults">[]> {
  return ctx.db
    .query("investigationResults")
    .withIndex("by_investigation", (q) => q.eq("investigationId", id))
    .take(1000);
}

export const queriesFor = query({
  args: { investigationId: v.string() },
  handler: async (ctx, { investigationId }) => {
    const search = await findRecord(ctx, "firm", "investigations", investigationId);
    const queries = search ? await queriesOf(ctx, search._id) : [];
    return queries.map(
      ({ _id, investigationId: id, text, source, place, status, resultCount, by, reason, hidden }) => ({
        id: _id,
        investigationId: id,
        text,
        source,
        place,
        status,
        resultCount,
        by,
        reason,
        hidden,
      }),
    );
  },
});

function queriesOf(ctx: QueryCtx, id: Id<"investigations">): Promise<Query[]> {
  return ctx.db
    .query("investigationQueries")
    .withIndex("by_investigation", (q) => q.eq("investigationId", id))
    .take(1000);
}

export const resultsFor = query({
  args: { investigationId: v.string() },
  handler: async (ctx, { investigationId }) => {
    const search = await findRecord(ctx, "firm", "investigations", investigationId);
    const results = search ? await resultsOf(ctx, search._id) : [];
    return Promise.all(results.map((result) => toResult(ctx, result)));
  },
});

export const result = query({
  args: { resultId: v.string() },
  handler: async (ctx, { resultId }) => {
    const found = await findRecord(ctx, "firm", "investigationResults", resultId);
    return found && toResult(ctx, found);
  },
});

async function toResult(ctx: QueryCtx, row: Doc<"investigationResults">) {
  const { _id, investigationId: searchId, queryId, title, snippet, url, host, publishedAt, tier, fresh } = row;
  const { state, failure, canRetry, removedFromFiles, documentId, evidenceId } = row;
  const evidence = evidenceId && (await ctx.db.get(evidenceId));
  return {
    id: _id,
    investigationId: searchId,
    queryId,
    title,
    snippet,
    url,
    host,
    publishedAt,
    tier,
    fresh,
    state,
    failure,
    canRetry,
    removedFromFiles,
    documentId,
    capture: evidence ? toCapture(evidence) : undefined,
  };
}

const toCapture = ({ _id, itemId, version, capturedAt, finalUrl, hasPdf, sha256 }: Doc<"webEvidence">) => ({
  evidenceId: _id,
  itemId,
  version,
  capturedAt,
  finalUrl,
  hasPdf,
  sha256,
});

// Sending words out

const sent = { text: v.string(), confirmKeys: v.optional(texts) };

export const start = mutation({
  args: { matterId: v.id("projects"), ask: v.string(), sources: v.array(sourceId), confirmKeys: v.optional(texts) },
  handler: async (ctx, { matterId, sources, confirmKeys, ...args }): Promise<SendAnswer> => {
    const matter = await requireRecord(ctx, "firm", matterId);
    const ask = cleanWords(args.ask, 3);
    await requireSearch(ctx, matter);
    const held = await holdBack(ctx, matter, ask, confirmKeys);
    if (held) return held;
    const user = await requireUser(ctx);
    const id = await ctx.db.insert("investigations", {
      matterId,
      title: titleOf(ask),
      goal: ask,
      sources: sources.length > 0 ? sources : ["web"],
      status: "running",
      refinements: [],
      createdBy: user._id,
    });
    await runPlan(ctx, id, ask, confirmKeys);
    return { investigationId: id };
  },
});

export const runSuggestion = mutation({
  args: { investigationId: v.id("investigations"), ask: v.string(), confirmKeys: v.optional(texts) },
  handler: async (ctx, { investigationId, confirmKeys, ...args }): Promise<SendAnswer> => {
    const search = await requireRecord(ctx, "firm", investigationId);
    if (search.status !== "suggested") return { refused: "This suggestion has already been decided on." };
    const matter = await requireRecord(ctx, "firm", search.matterId);
    const ask = cleanWords(args.ask, 3);
    await requireSearch(ctx, matter);
    const held = await holdBack(ctx, matter, ask, confirmKeys);
    if (held) return held;
    await ctx.db.patch(investigationId, { status: "running", goal: ask, title: titleOf(ask) });
    await runPlan(ctx, investigationId, ask, confirmKeys);
    return { investigationId };
  },
});

export const addQuery = mutation({
  args: { investigationId: v.id("investigations"), source: sourceId, ...sent },
  handler: async (ctx, { investigationId, source, confirmKeys, ...args }): Promise<SendAnswer> => {
    const search = await requireRecord(ctx, "firm", investigationId);
    const matter = await requireRecord(ctx, "firm", search.matterId);
    const text = cleanWords(args.text, 2);
    await requireSearch(ctx, matter);
    const held = await holdBack(ctx, matter, text, confirmKeys);
    if (held) return held;
    await insertQuery(ctx, search, { text, source, by: "attorney" });
    await run(ctx, investigationId, text, confirmKeys);
    return { investigationId };
  },
});

export const refine = mutation({
  args: { investigationId: v.id("investigations"), ...sent },
  handler: async (ctx, { investigationId, confirmKeys, ...args }): Promise<SendAnswer> => {
    const search = await requireRecord(ctx, "firm", investigationId);
    const matter = await requireRecord(ctx, "firm", search.matterId);
    const text = cleanWords(args.text, 2);
    await requireSearch(ctx, matter);
    // The note goes out together with the first words, so both are looked at.
    const words = `${search.goal} ${text}`;
    const held = await holdBack(ctx, matter, words, confirmKeys);
    if (held) return held;
    await ctx.db.patch(investigationId, { refinements: [...search.refinements, text] });
    await runPlan(ctx, investigationId, words, confirmKeys);
    return { investigationId };
  },
});

/** From the assistant: it may say what is worth a search, and a person of the firm decides on it. */
export const suggest = mutation({
  args: { matterId: v.id("projects"), ask: v.string(), sources: v.array(sourceId), chatId: v.id("chats") },
  handler: async (ctx, { matterId, sources, chatId, ...args }) => {
    const matter = await requireRecord(ctx, "ask", matterId);
    if ((await matterAccess(ctx, matter))?.source === "guest") return forbid("firm");
    await requireSearch(ctx, matter);
    const ask = cleanWords(args.ask, 3);
    const user = await requireUser(ctx);
    const isOwnChat = (await ctx.db.get(chatId))?.matterId === matterId;
    await ctx.db.insert("investigations", {
      matterId,
      title: titleOf(ask),
      goal: ask,
      sources: sources.length > 0 ? sources : ["web"],
      status: "suggested",
      refinements: [],
      createdBy: user._id,
      ...(isOwnChat && { suggestedFromChatId: chatId }),
    });
  },
});

function cleanWords(text: string, min: number): string {
  const words = text.trim();
  return words.length < min || words.length > 500 ? invalid(`A search has ${min} to 500 characters.`) : words;
}

const titleOf = (ask: string) => (ask.length <= 80 ? ask : `${ask.slice(0, 79).trimEnd()}…`);

async function requireSearch(ctx: QueryCtx, matter: Doc<"projects">): Promise<void> {
  const { offReason } = await availabilityOf(ctx, matter);
  if (offReason) refuse("WEB_SEARCH_OFF", offReason);
}

async function holdBack(
  ctx: QueryCtx,
  matter: Doc<"projects">,
  words: string,
  keys: string[] | undefined,
): Promise<SendAnswer | undefined> {
  const screening = await screenWords(ctx, matter, words, keys);
  return "ok" in screening ? undefined : screening;
}

/** Searches the words in each of the search's sources. */
async function runPlan(ctx: MutationCtx, id: Id<"investigations">, words: string, keys?: string[]): Promise<void> {
  const search = await ctx.db.get(id);
  for (const source of search?.sources ?? [])
    if (search) await insertQuery(ctx, search, { text: words, source, by: "tolvo" });
  await run(ctx, id, words, keys);
}

async function insertQuery(ctx: MutationCtx, search: Investigation, asked: Pick<Query, "text" | "source" | "by">) {
  const { _id, matterId } = search;
  const state = { status: "pending" as const, resultCount: 0, hidden: false };
  await ctx.db.insert("investigationQueries", { investigationId: _id, matterId, ...asked, ...state });
}

async function run(ctx: MutationCtx, id: Id<"investigations">, words: string, keys?: string[]): Promise<void> {
  await ctx.db.patch(id, { status: "running" });
  await log(ctx, id, keys?.length ? "confirmed" : "sent", words, keys);
  await ctx.scheduler.runAfter(0, internal.investigations.search, { investigationId: id });
}

export async function log(
  ctx: MutationCtx,
  id: Id<"investigations">,
  event: Doc<"investigationLog">["event"],
  text?: string,
  hits?: string[],
): Promise<void> {
  const search = await ctx.db.get(id);
  const user = await requireUser(ctx);
  if (!search) return;
  const entry = { investigationId: id, matterId: search.matterId, at: Date.now(), userId: user._id, event };
  await ctx.db.insert("investigationLog", { ...entry, text, ...(hits?.length && { hits }) });
}

// Running, in the background

export const search = internalAction({
  args: { investigationId: v.id("investigations"), isRerun: v.optional(v.literal(true)) },
  handler: async (ctx, { investigationId, isRerun }): Promise<void> => {
    const pending = await ctx.runQuery(internal.investigations.pendingQueries, { investigationId });
    for (const { _id: queryId, text, source } of pending) {
      const refusal = await ctx.runMutation(internal.investigations.countQuery, { queryId });
      if (refusal) continue;
      const answer = await askResearch(CONNECTORS[source], { query: text });
      const found = answer.ok ? { pages: readFoundPages(answer.body) } : { reason: "The source couldn't be reached." };
      await ctx.runMutation(internal.investigations.storeFound, { queryId, isRerun, ...found });
    }
    await ctx.runMutation(internal.investigations.settle, { investigationId, isRerun });
  },
});

export const pendingQueries = internalQuery({
  args: { investigationId: v.id("investigations") },
  handler: async (ctx, { investigationId }): Promise<Query[]> =>
    (await queriesOf(ctx, investigationId)).filter((row) => row.status === "pending"),
});

/** Notes that a search goes out; answers true when it may not, because the month is used up or it was stopped. */
export const countQuery = internalMutation({
  args: { queryId: v.id("investigationQueries") },
  handler: async (ctx, { queryId }): Promise<boolean> => {
    const row = await ctx.db.get(queryId);
    const matter = row && (await ctx.db.get(row.matterId));
    const investigation = row && (await ctx.db.get(row.investigationId));
    if (!matter || investigation?.status === "stopped") {
      if (row) await ctx.db.patch(queryId, { status: "refused", reason: "The search was stopped." });
      return true;
    }
    if (await countWebUse(ctx, matter, "queries", investigation?.createdBy)) return false;
    await ctx.db.patch(queryId, { status: "refused", reason: "The firm has used up its searches for this month." });
    return true;
  },
});

const foundPage = v.object({
  title: v.string(),
  snippet: maybeText,
  url: v.string(),
  host: v.string(),
  publishedAt: maybeText,
  tier: v.union(v.literal("official"), v.literal("news"), v.literal("review_social_forum")),
});

export const storeFound = internalMutation({
  args: {
    queryId: v.id("investigationQueries"),
    pages: v.optional(v.array(foundPage)),
    reason: maybeText,
    isRerun: v.optional(v.literal(true)),
  },
  handler: async (ctx, { queryId, pages, reason, isRerun }) => {
    const row = await ctx.db.get(queryId);
    if (!row) return;
    if (!pages) return void (await ctx.db.patch(queryId, { status: "failed", reason }));
    const known = new Set((await resultsOf(ctx, row.investigationId)).map((page) => page.url));
    const unknown = pages.filter((page, index) => {
      return !known.has(page.url) && pages.findIndex((other) => other.url === page.url) === index;
    });
    for (const page of unknown) await insertResult(ctx, row, page, isRerun ?? false);
    await ctx.db.patch(queryId, { status: "sent", resultCount: pages.length, reason: undefined });
  },
});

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

export const settle = internalMutation({
  args: { investigationId: v.id("investigations"), isRerun: v.optional(v.literal(true)) },
  handler: async (ctx, { investigationId, isRerun }) => {
    const found = await ctx.db.get(investigationId);
    if (!found || (found.status !== "running" && found.status !== "monitoring")) return;
    const queries = await queriesOf(ctx, investigationId);
    const hasFailed = queries.length > 0 && queries.every((row) => row.status === "failed");
    const failedRuns = isRerun && hasFailed ? (found.failedRuns ?? 0) + 1 : 0;
    if (failedRuns >= MAX_FAILED_RUNS && found.monitoring) {
      const monitoring = { ...found.monitoring, on: false };
      const monitorPausedReason = "The last three runs couldn't reach their sources.";
      return void (await ctx.db.patch(investigationId, {
        status: "done",
        monitoring,
        monitorPausedReason,
        failedRuns: 0,
      }));
    }
    await ctx.db.patch(investigationId, { status: "done", failedRuns });
    if (found.monitoring?.on) await watch(ctx, investigationId, found.monitoring.cadence);
  },
});

async function watch(ctx: MutationCtx, id: Id<"investigations">, pace: keyof typeof PAUSE_MS): Promise<void> {
  const nextRunAt = Date.now() + PAUSE_MS[pace];
  await ctx.db.patch(id, { status: "monitoring", nextRunAt });
  await ctx.scheduler.runAt(nextRunAt, internal.investigations.monitor, { investigationId: id, nextRunAt });
}

/** Asks everything once more; pages that weren't there before are marked as new. */
export const monitor = internalMutation({
  args: { investigationId: v.id("investigations"), nextRunAt: v.number() },
  handler: async (ctx, { investigationId, nextRunAt }) => {
    const found = await ctx.db.get(investigationId);
    // Another schedule set meanwhile has a run of its own.
    if (found?.status !== "monitoring" || found.nextRunAt !== nextRunAt) return;
    for (const page of await resultsOf(ctx, investigationId))
      if (page.fresh) await ctx.db.patch(page._id, { fresh: false });
    for (const row of await queriesOf(ctx, investigationId))
      if (!row.hidden) await ctx.db.patch(row._id, { status: "pending" });
    await ctx.scheduler.runAfter(0, internal.investigations.search, { investigationId, isRerun: true });
  },
});

// Steering

export const markSeen = mutation({
  args: { investigationId: v.id("investigations") },
  handler: async (ctx, { investigationId }) => {
    await requireRecord(ctx, "firm", investigationId);
    await ctx.db.patch(investigationId, { seenAt: Date.now() });
  },
});

export const dismissSuggestion = mutation({
  args: { investigationId: v.id("investigations") },
  handler: async (ctx, { investigationId }) => {
    const found = await requireRecord(ctx, "firm", investigationId);
    if (found.status === "suggested") await ctx.db.patch(investigationId, { status: "dismissed" });
  },
});

export const hideQuery = mutation({
  args: { queryId: v.id("investigationQueries"), hidden: v.boolean() },
  handler: async (ctx, { queryId, hidden }) => {
    await requireRecord(ctx, "firm", queryId);
    await ctx.db.patch(queryId, { hidden });
  },
});

export const stop = mutation({
  args: { investigationId: v.id("investigations") },
  handler: async (ctx, { investigationId }) => {
    const found = await requireRecord(ctx, "firm", investigationId);
    if (!isLive(found)) return;
    await ctx.db.patch(investigationId, { status: "stopped" });
    await log(ctx, investigationId, "stopped");
  },
});

const isLive = ({ status }: Investigation) => status === "running" || status === "done" || status === "monitoring";

export const resume = mutation({
  args: { investigationId: v.id("investigations") },
  handler: async (ctx, { investigationId }): Promise<{ off?: string }> => {
    const found = await requireRecord(ctx, "firm", investigationId);
    const matter = await requireRecord(ctx, "firm", found.matterId);
    const { offReason } = await availabilityOf(ctx, matter);
    if (offReason) return { off: offReason };
    if (found.status !== "stopped") return {};
    await ctx.db.patch(investigationId, { status: "done", monitorPausedReason: undefined });
    if (found.monitoring?.on) await watch(ctx, investigationId, found.monitoring.cadence);
    return {};
  },
});

export const setMonitoring = mutation({
  args: { investigationId: v.id("investigations"), on: v.boolean(), cadence },
  handler: async (ctx, { investigationId, on, cadence }) => {
    const found = await requireRecord(ctx, "firm", investigationId);
    await ctx.db.patch(investigationId, { monitoring: { on, cadence }, monitorPausedReason: undefined, failedRuns: 0 });
    if (found.status !== "done" && found.status !== "monitoring") return;
    if (on) await watch(ctx, investigationId, cadence);
    else await ctx.db.patch(investigationId, { status: "done", nextRunAt: undefined });
  },
});

export const reject = mutation({
  args: { resultId: v.id("investigationResults") },
  handler: async (ctx, { resultId }) => {
    const found = await requireRecord(ctx, "firm", resultId);
    if (found.state !== "ready") return;
    await ctx.db.patch(resultId, { state: "rejected" });
    await log(ctx, found.investigationId, "rejected", found.url);
  },
});

export const restore = mutation({
  args: { resultId: v.id("investigationResults") },
  handler: async (ctx, { resultId }) => {
    const found = await requireRecord(ctx, "firm", resultId);
    if (found.state === "rejected") await ctx.db.patch(resultId, { state: "ready" });
  },
});

// Switches

export const firmWebSearch = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    const { webSearchKilled, webCeilings } = await platformSettings(ctx);
    const { queries, pages } = firm ? await webUsageOf(ctx, firm._id) : { queries: 0, pages: 0 };
    return {
      enabled: firm !== null && firm.webSearchEnabled !== false,
      platformKilled: webSearchKilled,
      month: { queries, pages, ceiling: webCeilings },
    };
  },
});

export const setFirmWebSearch = mutation({
  args: { organizationId: v.id("organizations"), enabled: v.boolean() },
  handler: async (ctx, { organizationId, enabled }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    await ctx.db.patch(organizationId, { webSearchEnabled: enabled });
    let stopped = 0;
    if (!enabled) {
      const matters = ctx.db
        .query("projects")
        .withIndex("by_org_status", (q) => q.eq("organizationId", organizationId));
      for (const matter of await matters.collect()) stopped += await stopAll(ctx, matter._id);
    }
    return { enabled, stopped };
  },
});

export const setMatterWebSearch = mutation({
  args: { matterId: v.id("projects"), enabled: v.boolean() },
  handler: async (ctx, { matterId, enabled }) => {
    await requireRecord(ctx, "matterAdmin", matterId);
    await ctx.db.patch(matterId, { webSearchEnabled: enabled, updatedAt: Date.now() });
    if (!enabled) await stopAll(ctx, matterId);
  },
});

async function stopAll(ctx: MutationCtx, matterId: Id<"projects">): Promise<number> {
  const active = (await investigationsOf(ctx, matterId)).filter(
    ({ status }) => status === "running" || status === "monitoring",
  );
  for (const { _id } of active) await ctx.db.patch(_id, { status: "stopped" });
  return active.length;
}
