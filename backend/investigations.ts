/**
 * Web searches on a matter: who may start, refine, repeat and stop them, and when the firm or matter has them turned
 * off.
 */
import { v } from "convex/values";
import { capitalized } from "../shared/text/capitalized";
import { shorten } from "../shared/text/cut-text";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, type QueryCtx, query } from "./_generated/server";
import { findOrg, findRecord, forbid, isGuest, requireOrg, requireRecord, requireUser } from "./access";
import { begin } from "./investigationRuns";
import { invalid, refuse } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { sayIn } from "./lib/ownWords";
import { platformSettings } from "./lib/platformSettings";
import { type NameHit, refusalOf, screenWords, staysWithin } from "./lib/webSearch/searchableWords";
import { type Investigation, insertQuery, queriesOf, resultsOf, watch } from "./lib/webSearch/searchRuns";
import { availabilityOf, offReasonOf, webUsageOf } from "./lib/webSearch/webSearchAllowance";
import { texts } from "./schema/fields";
import { cadence, sourceId } from "./schema/research";

/**
 * What every send returns. Exactly one of three shapes comes back: the search that now runs, a
 * refusal that stands, or name hits that the user may confirm. To confirm, the client calls the
 * same mutation again with confirmKeys, and the whole check is done afresh; nothing about the
 * first attempt is stored.
 */
type SendAnswer =
  | { investigationId: Id<"investigations"> }
  | { refused: string }
  | { needsConfirmation: { reason: string; hits: NameHit[] } };

// Reading

export const availability = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    // Write access is asked for although this only reads. Without it, or without the matter, the
    // answer keeps the usual shape with everything false, so false here does not tell what the
    // switches are really set to.
    const matter = await findRecord(ctx, "write", "projects", matterId);
    if (matter) return availabilityOf(ctx, matter);
    return { available: false, platformKilled: false, firmEnabled: false, matterEnabled: false, offReason: undefined };
  },
});

/** For the assistant's own searches: `said` is what its user has written, and nobody else close to the matter is named. */
export const screenAssistant = query({
  args: {
    matterId: v.optional(v.string()),
    organizationId: v.optional(v.string()),
    words: v.string(),
    said: v.string(),
    /** Of a directory that is asked for one address, and may hear whose: only what never leaves is held back. */
    isLookup: v.optional(v.literal(true)),
  },
  handler: async (
    ctx,
    { matterId, organizationId, words, said, isLookup },
  ): Promise<{ off?: string; isHeldBack?: boolean }> => {
    // A lookup is judged before any switch is read, so its answer never contains off. place is
    // undefined when no matter was given, and the words are then checked against an empty object.
    // It is null when a matter was given but not found, and that alone holds the words back.
    if (isLookup) {
      const place = matterId ? await findRecord(ctx, "read", "projects", matterId) : undefined;
      return { isHeldBack: place === null || refusalOf(words, place ?? {}) !== undefined };
    }
    // Outside a matter only the firm's switch is answered, and isHeldBack stays unset. With no
    // firm id, or a firm the user is not a member of, the search counts as off.
    if (!matterId) {
      const firm = organizationId === undefined ? null : await findOrg(ctx, "member", organizationId);
      return { off: firm ? await offReasonOf(ctx, firm) : OFF_HERE };
    }
    const matter = await findRecord(ctx, "filing", "projects", matterId);
    if (!matter) return { off: OFF_HERE };
    const { offReason } = await availabilityOf(ctx, matter);
    // staysWithin is built from the matter and what the user said, then applied to the words; its
    // yes becomes a no here because the field reports the opposite. An off reason wins, and the
    // words are then not screened.
    return offReason ? { off: offReason } : { isHeldBack: !(await staysWithin(ctx, matter, said))(words) };
  },
});

/**
 * Declared below its users, which works because handlers run only after the whole module has
 * loaded.
 */
const OFF_HERE = "Web search is turned off here.";

export const listForMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "write", "projects", matterId);
    if (!matter) return [];
    // Convex orders rows that tie on an index by creation time, so reversing puts later searches
    // first as long as by_matter holds matterId alone. The filter has already made a new array, so
    // reverse changes no shared one.
    const all = await investigationsOf(ctx, matter._id);
    return all
      .filter(({ status }) => status !== "dismissed")
      .reverse()
      .map((row) => {
        const { _id, _creationTime, title, goal, sources, refinements, suggestedFromChatId, monitoring } = row;
        // The filter above does not narrow the row's type, so the cast repeats what it guarantees.
        // If another status is ever to be left out, both places must change.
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

type SearchCounts = {
  results: number;
  accepted: number;
  waiting: number;
  /** It has ended, and none of what it asked for came back. */
  hasFailed: boolean;
};

/**
 * Feeds the badges: one total for the matter and one set of counts per search. A suggestion adds
 * one to the total, since it waits for a decision, but not to its own waiting count. With one
 * suggestion without results and one search with three results to review, the total is 4 and the
 * two searches show 0 and 3.
 */
export const countsForMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "write", "projects", matterId);
    const bySearch: Record<Id<"investigations">, SearchCounts> = {};
    let waiting = 0;
    for (const search of matter ? await investigationsOf(ctx, matter._id) : []) {
      if (search.status === "dismissed") continue;
      if (search.status === "suggested") waiting++;
      const results = await resultsOf(ctx, search._id);
      const toReview = results.filter((result) => isWaiting(result, search)).length;
      waiting += toReview;
      const accepted = results.filter((result) => result.state === "accepted").length;
      // The order of the conditions matters for cost: queries are read only for a search that is
      // done and has no results at all. A search still running is never reported as failed.
      const hasFailed = search.status === "done" && results.length === 0 && (await areAllLost(ctx, search._id));
      bySearch[search._id] = { results: results.length, accepted, waiting: toReview, hasFailed };
    }
    return { waiting, bySearch };
  },
});

/**
 * Hidden queries do not count, so hiding one can change the outcome: with two failed queries and
 * one that went through, the answer is false until the third is hidden. The length check is needed
 * because every() is true for an empty list, which would make a search without visible queries
 * look failed.
 */
async function areAllLost(ctx: QueryCtx, id: Id<"investigations">): Promise<boolean> {
  const asked = (await queriesOf(ctx, id)).filter(({ hidden }) => !hidden);
  return asked.length > 0 && asked.every(({ status }) => status === "failed" || status === "refused");
}

/**
 * A ready result waits until someone decides on it, whatever has been seen. A new one waits only
 * if it is fresh and was found after seenAt: with seenAt at 1000, one found at 1000 is done with
 * and one found at 1001 waits. A search never opened counts from 0.
 */
const isWaiting = (result: Doc<"investigationResults">, search: Investigation) =>
  result.state === "ready" || (result.state === "new" && result.fresh && result.foundAt > (search.seenAt ?? 0));

export const queriesFor = query({
  args: { investigationId: v.string() },
  handler: async (ctx, { investigationId }) => {
    const search = await findRecord(ctx, "write", "investigations", investigationId);
    // Hidden queries are included with their flag, so the client can show them again. An unknown
    // search gives an empty list, not an error.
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

export const resultsFor = query({
  args: { investigationId: v.string() },
  handler: async (ctx, { investigationId }) => {
    const search = await findRecord(ctx, "write", "investigations", investigationId);
    const results = search ? await resultsOf(ctx, search._id) : [];
    return Promise.all(results.map((result) => toResult(ctx, result)));
  },
});

export const result = query({
  args: { resultId: v.string() },
  handler: async (ctx, { resultId }) => {
    const found = await findRecord(ctx, "write", "investigationResults", resultId);
    return found && toResult(ctx, found);
  },
});

async function toResult(ctx: QueryCtx, row: Doc<"investigationResults">) {
  const { _id, investigationId: searchId, queryId, title, snippet, url, host, publishedAt, tier, fresh } = row;
  const { state, failure, canRetry, removedFromFiles, documentId, evidenceId } = row;
  // Short-circuits to undefined when nothing was captured, and get() gives null when the evidence
  // row is gone. Both end up as an undefined capture below.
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

/**
 * The order here is shared by all sends: access, length, switches, screening, and only then the
 * first write. A held-back answer is returned, not thrown, and in Convex a normal return commits
 * whatever was written before it. Inserting ahead of holdBack would therefore leave a running
 * search whose words never went out. An empty sources list becomes web alone.
 */
export const start = mutation({
  args: { matterId: v.id("projects"), ask: v.string(), sources: v.array(sourceId), confirmKeys: v.optional(texts) },
  handler: async (ctx, { matterId, sources, confirmKeys, ...args }): Promise<SendAnswer> => {
    const matter = await requireRecord(ctx, "write", matterId);
    const ask = cleanWords(args.ask, 3);
    await requireSearch(ctx, matter);
    const held = await holdBack(ctx, matter, ask, confirmKeys);
    if (held) return held;
    const user = await requireUser(ctx);
    const id = await ctx.db.insert("investigations", {
      organizationId: matter.organizationId,
      matterId,
      title: titleOf(ask),
      goal: ask,
      sources: sources.length > 0 ? sources : ["web"],
      status: "running",
      refinements: [],
      createdBy: user._id,
    });
    await send(ctx, id, ask, { words: ask }, confirmKeys);
    return { investigationId: id };
  },
});

export const runSuggestion = mutation({
  args: { investigationId: v.id("investigations"), ask: v.string(), confirmKeys: v.optional(texts) },
  handler: async (ctx, { investigationId, confirmKeys, ...args }): Promise<SendAnswer> => {
    const search = await requireRecord(ctx, "write", investigationId);
    // Stops a second click or a second person from sending the same suggestion twice: after the
    // first call the status is running. A dismissed suggestion is turned away here too.
    if (search.status !== "suggested") return { refused: "This suggestion has already been decided on." };
    const matter = await requireRecord(ctx, "write", search.matterId);
    const ask = cleanWords(args.ask, 3);
    await requireSearch(ctx, matter);
    const held = await holdBack(ctx, matter, ask, confirmKeys);
    if (held) return held;
    // The person may have reworded the suggestion, so goal and title follow what is really sent.
    // Later refinements build on this goal.
    await ctx.db.patch(investigationId, { status: "running", goal: ask, title: titleOf(ask) });
    await send(ctx, investigationId, ask, { words: ask }, confirmKeys);
    return { investigationId };
  },
});

export const addQuery = mutation({
  args: { investigationId: v.id("investigations"), source: sourceId, ...sent },
  handler: async (ctx, { investigationId, source, confirmKeys, ...args }): Promise<SendAnswer> => {
    const search = await requireRecord(ctx, "write", investigationId);
    const matter = await requireRecord(ctx, "write", search.matterId);
    const text = cleanWords(args.text, 2);
    await requireSearch(ctx, matter);
    const held = await holdBack(ctx, matter, text, confirmKeys);
    if (held) return held;
    // The query row has to exist first, because begin is given its id in place of words. Goal and
    // refinements stay as they were.
    const queryId = await insertQuery(ctx, search, { text, source, by: "attorney" });
    await send(ctx, investigationId, text, { queryIds: [queryId] }, confirmKeys);
    return { investigationId };
  },
});

export const refine = mutation({
  args: { investigationId: v.id("investigations"), ...sent },
  handler: async (ctx, { investigationId, confirmKeys, ...args }): Promise<SendAnswer> => {
    const search = await requireRecord(ctx, "write", investigationId);
    const matter = await requireRecord(ctx, "write", search.matterId);
    const text = cleanWords(args.text, 2);
    await requireSearch(ctx, matter);
    // The note goes out together with the first words, so both are looked at.
    const words = `${search.goal} ${text}`;
    const held = await holdBack(ctx, matter, words, confirmKeys);
    if (held) return held;
    // Only the note is stored and the goal stays unchanged, so notes do not pile up in what is
    // sent. With the goal "bridge collapse" and the notes "2019" and then "photos", the second
    // call sends "bridge collapse photos".
    await ctx.db.patch(investigationId, { refinements: [...search.refinements, text] });
    await send(ctx, investigationId, words, { words }, confirmKeys);
    return { investigationId };
  },
});

/** From the assistant: it may say what is worth a search, and a person of the firm decides on it. */
export const suggest = mutation({
  args: { matterId: v.id("projects"), ask: v.string(), sources: v.array(sourceId), chatId: v.id("chats") },
  handler: async (ctx, { matterId, sources, chatId, ...args }) => {
    // Ask access is enough here, unlike for the other mutations, because nothing leaves: the row
    // is only stored as suggested. The words are not screened at this point; runSuggestion does
    // that when a person sends them. Guests are turned away separately, since they may hold ask
    // access.
    const matter = await requireRecord(ctx, "ask", matterId);
    if (await isGuest(ctx, matter)) return forbid("write", await sayIn(ctx, matter.organizationId));
    await requireSearch(ctx, matter);
    const ask = cleanWords(args.ask, 3);
    const user = await requireUser(ctx);
    // The link to the chat is kept only if the chat belongs to this same matter. Otherwise the
    // suggestion is still stored, just without the link.
    const isOwnChat = (await ctx.db.get(chatId))?.matterId === matterId;
    await ctx.db.insert("investigations", {
      organizationId: matter.organizationId,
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

/**
 * Length is measured after trimming, so " ab " has 2 characters and fails a minimum of 3. Both
 * ends are allowed: exactly min and exactly 500 pass. The limit holds for each piece typed, so
 * goal and note joined in refine may be longer.
 */
function cleanWords(text: string, min: number): string {
  const words = text.trim();
  return words.length < min || words.length > 500 ? invalid(`A search has ${min} to 500 characters.`) : words;
}

function titleOf(ask: string): string {
  return shorten(capitalized(ask), 79);
}

/**
 * Callers carry on straight after this, so it relies on refuse to throw. Where an off switch
 * should be an ordinary answer, as in resume, availabilityOf is asked directly.
 */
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
  // Undefined means the words may go. Anything else already has the shape of a SendAnswer and is
  // handed to the client as it is.
  const screening = await screenWords(ctx, matter, words, keys);
  return "ok" in screening ? undefined : screening;
}

async function send(
  ctx: MutationCtx,
  id: Id<"investigations">,
  words: string,
  work: Parameters<typeof begin>[2],
  keys?: string[],
): Promise<void> {
  // An empty list of keys counts as none, so the entry says confirmed only if at least one key was
  // given. The logged words are the full text that was screened, which for refine includes the
  // goal.
  await log(ctx, id, keys?.length ? "confirmed" : "sent", words, keys);
  await begin(ctx, id, work);
}

/**
 * What text holds depends on the event: the words for a send, the address of the page for a
 * rejection, nothing for a stop. A signed-in user is required even when the search turns out to be
 * gone; in that case nothing is written. An empty hits list is left out of the row.
 */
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

// Steering

export const markSeen = mutation({
  args: { investigationId: v.id("investigations") },
  handler: async (ctx, { investigationId }) => {
    await requireRecord(ctx, "write", investigationId);
    // Clears fresh new results from the waiting count by moving the line that isWaiting compares
    // with. Ready results keep waiting.
    await ctx.db.patch(investigationId, { seenAt: Date.now() });
  },
});

export const dismissSuggestion = mutation({
  args: { investigationId: v.id("investigations") },
  handler: async (ctx, { investigationId }) => {
    const found = await requireRecord(ctx, "write", investigationId);
    // Anything past the suggested state is left alone without an error. The row stays in the
    // table, and the list and the counts skip it.
    if (found.status === "suggested") await ctx.db.patch(investigationId, { status: "dismissed" });
  },
});

export const hideQuery = mutation({
  args: { queryId: v.id("investigationQueries"), hidden: v.boolean() },
  handler: async (ctx, { queryId, hidden }) => {
    await requireRecord(ctx, "write", queryId);
    await ctx.db.patch(queryId, { hidden });
  },
});

export const stop = mutation({
  args: { investigationId: v.id("investigations") },
  handler: async (ctx, { investigationId }) => {
    const found = await requireRecord(ctx, "write", investigationId);
    // Suggested, dismissed and already stopped searches pass through without a change or a log
    // entry. The monitoring settings are kept, because resume reads them to decide whether to
    // watch again.
    if (!isLive(found)) return;
    await ctx.db.patch(investigationId, { status: "stopped" });
    await log(ctx, investigationId, "stopped");
  },
});

/**
 * Done counts as live, so a finished search can be stopped too. The switches further down use the
 * narrower UNDER_WAY, which leaves done searches as they are.
 */
const isLive = ({ status }: Investigation) => status === "running" || status === "done" || status === "monitoring";

export const resume = mutation({
  args: { investigationId: v.id("investigations") },
  handler: async (ctx, { investigationId }): Promise<{ off?: string }> => {
    const found = await requireRecord(ctx, "write", investigationId);
    const matter = await requireRecord(ctx, "write", found.matterId);
    const { offReason } = await availabilityOf(ctx, matter);
    if (offReason) return { off: offReason };
    if (found.status !== "stopped") return {};
    // Back to done, not running: no words are sent again by this step. Patching a field with
    // undefined removes it in Convex, so an old pause reason goes. If the watch was on, it starts
    // again with its saved cadence.
    await ctx.db.patch(investigationId, { status: "done", monitorPausedReason: undefined });
    if (found.monitoring?.on) await watch(ctx, investigationId, found.monitoring.cadence);
    return {};
  },
});

export const setMonitoring = mutation({
  args: { investigationId: v.id("investigations"), on: v.boolean(), cadence },
  handler: async (ctx, { investigationId, on, cadence }) => {
    const found = await requireRecord(ctx, "write", investigationId);
    // A pause is over once somebody turns the watch on again, also in a search that was stopped since.
    const isTakenUp = on && found.monitorPausedReason !== undefined;
    const monitorPausedReason = on ? undefined : found.monitorPausedReason;
    // The settings are saved whatever the status. For a running search, or one stopped without a
    // pause, that is all that happens here; resume later picks up the saved choice for the stopped
    // one.
    await ctx.db.patch(investigationId, { monitoring: { on, cadence }, monitorPausedReason, failedRuns: 0 });
    const isOver = found.status === "done" || found.status === "monitoring";
    // Goes on for done and monitoring, and for a stopped search only when this call ends a pause.
    // Stopped with a pause reason and on true starts the watch; the same search with on false ends
    // here and keeps its reason.
    if (!isOver && !(found.status === "stopped" && isTakenUp)) return;
    if (on) await watch(ctx, investigationId, cadence);
    else await ctx.db.patch(investigationId, { status: "done", nextRunAt: undefined });
  },
});

export const reject = mutation({
  args: { resultId: v.id("investigationResults") },
  handler: async (ctx, { resultId }) => {
    const found = await requireRecord(ctx, "write", resultId);
    // Only a ready result can be rejected, so a repeated click adds no second log entry.
    if (found.state !== "ready") return;
    await ctx.db.patch(resultId, { state: "rejected" });
    await log(ctx, found.investigationId, "rejected", found.url);
  },
});

export const restore = mutation({
  args: { resultId: v.id("investigationResults") },
  handler: async (ctx, { resultId }) => {
    const found = await requireRecord(ctx, "write", resultId);
    // Ready again means the result counts as waiting again for the matter.
    if (found.state === "rejected") await ctx.db.patch(resultId, { state: "ready" });
  },
});

// Switches

const UNDER_WAY = ["running", "monitoring"] as const;

export const firmWebSearch = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    const { webSearchKilled, webCeilings } = await platformSettings(ctx);
    const { queries, pages } = firm ? await webUsageOf(ctx, firm._id) : { queries: 0, pages: 0 };
    // A firm that never touched the switch has no value stored and counts as on; only an explicit
    // false turns it off. Without membership enabled is false and the usage is 0, while the
    // platform's own values are still reported.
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
    // Turning it on restarts nothing. Searches stopped by an earlier switch-off stay stopped until
    // each is resumed.
    if (enabled) return { enabled, stopped: 0 };
    // Few searches are under way at any time, while a firm has thousands of matters. Right after an update there may be
    // some of other firms among them.
    const underWay = await Promise.all(
      [organizationId, undefined].flatMap((firm) =>
        UNDER_WAY.map((status) =>
          ctx.db
            .query("investigations")
            .withIndex("by_org_status", (q) => q.eq("organizationId", firm).eq("status", status))
            .collect(),
        ),
      ),
    );
    let stopped = 0;
    for (const { _id, matterId, organizationId: firm } of underWay.flat()) {
      // A row without a firm is traced through its matter, which costs a read for those rows only.
      // If the matter is gone too, the result is undefined, matches no firm, and the row is
      // skipped.
      if ((firm ?? (await ctx.db.get(matterId))?.organizationId) !== organizationId) continue;
      await ctx.db.patch(_id, { status: "stopped" });
      stopped++;
    }
    return { enabled, stopped };
  },
});

export const setMatterWebSearch = mutation({
  args: { matterId: v.id("projects"), enabled: v.boolean() },
  handler: async (ctx, { matterId, enabled }) => {
    await requireRecord(ctx, "matterAdmin", matterId);
    await ctx.db.patch(matterId, { webSearchEnabled: enabled, updatedAt: Date.now() });
    if (enabled) return;
    // One matter has few enough searches to read them all and pick by status, so no firm lookup is
    // needed here. Access was checked on the matter, which covers its searches.
    for (const { _id, status } of await investigationsOf(ctx, matterId)) {
      if (UNDER_WAY.some((each) => each === status)) await ctx.db.patch(_id, { status: "stopped" });
    }
  },
});
