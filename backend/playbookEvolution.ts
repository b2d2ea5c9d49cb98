/**
 * When the firm's playbook should change: a clause given up or held on 3 matters within a year is proposed, and an
 * admin decides.
 */
import { v } from "convex/values";
import { DAY_MS } from "../shared/day-ms";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { internalMutation, type MutationCtx, type QueryCtx, query } from "./_generated/server";
import { findOrg, findRecord, forbid, isGuest, isOfFirm, requireRecord, requireUser } from "./access";
import { createLiftedTextCheck, createPartyCheck } from "./lib/confidentialWords";
import { createPageReader } from "./lib/documents/textPages";
import { logFirmChange } from "./lib/firm/firmChangesLog";
import { linksOfMatter } from "./lib/matters/placesOnMatters";
import { mutation } from "./lib/mutation";
import { sayIn } from "./lib/ownWords";
import { clauseDeviation } from "./schema/chats";
import { maybeNumber, maybeText, oneOf } from "./schema/fields";

/**
 * Departures from a clause are logged per matter and counted into proposals, and a text that an
 * admin accepts becomes the firm's position. Logging schedules derive, which opens a proposal or
 * refreshes the undecided one. An accepted text moves the proposal from open to verifying, and
 * verify then schedules itself step by step until a refusal reopens the proposal or applyPosition
 * marks it applied. The steps share the proposal's state: verify and reopenStalled do nothing once
 * it is no longer verifying. The time stamp in its check tells reopenStalled whether the check is
 * still getting on.
 */
type Deviation = Doc<"clauseDeviations">;

/** One clause given up (or held) in the same direction on so many matters within a year is worth a word. */
const MIN_MATTERS = 3;
const WINDOW_MONTHS = 12;
/**
 * An average month, so that the window of 12 comes to 12 × 30.44 = 365.28 days.
 */
const MONTH_MS = 30.44 * DAY_MS;
/**
 * Counted after trimming. The error message in resolve spells out the number 10 itself, so both
 * have to change together.
 */
const MIN_POSITION_LENGTH = 10;
const MAX_PAPERS = 1000;
/**
 * Bounds what one step of verify reads in its transaction. A step that gets exactly this many
 * pages takes it that more may follow.
 */
const PAGES_AT_ONCE = 50;
/** A check that has not got on for so long has broken off. */
const STALLED_MS = 2 * 60_000;

export const positionsForMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    // A matter that is not found and a reader for whom isOfFirm fails both give an empty list, not
    // an error.
    if (!matter || !(await isOfFirm(ctx, matter.organizationId))) return [];
    const positions = await ctx.db
      .query("clausePositions")
      .withIndex("by_org", (q) => q.eq("organizationId", matter.organizationId))
      .collect();
    return positions.map(({ clauseKey, label, standardPosition, acceptableFallbacks, neverAccept }) => ({
      clauseKey,
      label,
      standardPosition,
      acceptableFallbacks,
      neverAccept,
    }));
  },
});

/**
 * Stores the departure and has derive count anew for its clause. Guests are turned away although
 * they may pass the "ask" check on the matter.
 */
export const logDeviation = mutation({
  args: clauseDeviation,
  handler: async (ctx, { matterId, clauseKey, ...deviation }): Promise<{ logged: true } | { error: string }> => {
    const matter = await requireRecord(ctx, "ask", matterId);
    const user = await requireUser(ctx);
    if (await isGuest(ctx, matter)) return forbid("write", await sayIn(ctx, matter.organizationId));
    // The key is what ties departures, proposals and positions together, so one spelling is
    // enforced: "late_payment" passes, "Late payment" fails on the capital and the space, "ip" on
    // its length.
    if (!/^[a-z0-9_]{3,60}$/.test(clauseKey)) {
      return { error: "A clause key has 3 to 60 small letters, digits and underscores." };
    }
    const { organizationId } = matter;
    await ctx.db.insert("clauseDeviations", { organizationId, matterId, userId: user._id, clauseKey, ...deviation });
    // Scheduled with the insert, so derive runs only after the row is committed and counts it too.
    await ctx.scheduler.runAfter(0, internal.playbookEvolution.derive, { organizationId, clauseKey });
    return { logged: true };
  },
});

/** Turns repeated departures from one clause into a proposal, or brings the open one up to date. */
export const derive = internalMutation({
  args: { organizationId: v.id("organizations"), clauseKey: v.string() },
  handler: async (ctx, { organizationId, clauseKey }) => {
    // What departed from an earlier wording says nothing about the one that came out of it.
    const { adoptedAt = 0 } = (await findPosition(ctx, { organizationId, clauseKey })) ?? {};
    // Takes the later of the two moments. For a position adopted 2 months ago only those 2 months
    // count; without one, adoptedAt is 0 and the whole window does.
    const since = Math.max(adoptedAt, Date.now() - WINDOW_MONTHS * MONTH_MS);
    const logged = await ctx.db
      .query("clauseDeviations")
      .withIndex("by_org_clause", (q) => q.eq("organizationId", organizationId).eq("clauseKey", clauseKey))
      .order("desc")
      .take(1000);
    const recent = logged.filter((row) => row._creationTime > since && !row.excludeFromPatterns);
    for (const direction of ["conceded_beyond_standard", "held_stricter_than_standard"] as const) {
      const same = recent.filter((row) => row.direction === direction);
      // Matters are counted, not departures: five departures on two matters give 2 and propose
      // nothing, three on three matters give 3 and do.
      const matterCount = new Set(same.map((row) => row.matterId)).size;
      if (matterCount < MIN_MATTERS) continue;
      const pattern = {
        count: same.length,
        matterCount,
        windowMonths: WINDOW_MONTHS,
        basisCounts: countBases(same),
        deviationIds: same.map((row) => row._id),
      };
      // The state is left out of the index range on purpose, since decided proposals are needed
      // below as well as open ones.
      const proposals = await ctx.db
        .query("playbookProposals")
        .withIndex("by_org_state", (q) => q.eq("organizationId", organizationId))
        .collect();
      const known = proposals.filter((row) => row.clauseKey === clauseKey && row.direction === direction);
      const open = known.find((row) => isUndecided(row));
      // What somebody has decided on comes back only with further departures.
      const decided = known.some((row) => row._creationTime > since && row.count >= same.length);
      if (open) await ctx.db.patch(open._id, pattern);
      else if (!decided) {
        // Giving way again and again suggests that the standard itself be revised; holding out for
        // more than it asks suggests that it be made clearer.
        const recommendation = direction === "conceded_beyond_standard" ? ("revise" as const) : ("clarify" as const);
        const proposal = { organizationId, clauseKey, direction, recommendation, ...pattern };
        await ctx.db.insert("playbookProposals", { ...proposal, state: "open", views: 0 });
      }
    }
  },
});

/**
 * A proposal under check counts as undecided, so derive updates it and does not open a second one
 * for the same clause and direction.
 */
const isUndecided = ({ state }: Doc<"playbookProposals">) => state === "open" || state === "verifying";

/**
 * Most frequent basis first. Equal counts keep the order in which the bases were first met,
 * because the sort is stable.
 */
function countBases(rows: Deviation[]): { basis: Deviation["basis"]; count: number }[] {
  const counts = new Map<Deviation["basis"], number>();
  for (const { basis } of rows) counts.set(basis, (counts.get(basis) ?? 0) + 1);
  return [...counts].map(([basis, count]) => ({ basis, count })).sort((a, b) => b.count - a.count);
}

export const listProposals = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    if (!firm) return [];
    // The index is read once for each state, as the state is matched by equality. Rejected,
    // deferred and applied proposals stay out of the list.
    const shown = await Promise.all(
      (["open", "verifying"] as const).map((state) =>
        ctx.db
          .query("playbookProposals")
          .withIndex("by_org_state", (q) => q.eq("organizationId", firm._id).eq("state", state))
          .collect(),
      ),
    );
    const rows = await Promise.all(
      shown.flat().map(async (proposal) => {
        const { _id, clauseKey, recommendation, direction, count, windowMonths, matterCount, basisCounts } = proposal;
        const position = await ctx.db
          .query("clausePositions")
          .withIndex("by_org", (q) => q.eq("organizationId", firm._id).eq("clauseKey", clauseKey))
          .first();
        return {
          id: _id,
          clauseKey,
          recommendation,
          direction,
          count,
          windowMonths,
          matterCount,
          basisCounts,
          currentPositionText: position?.standardPosition,
          verifying: proposal.state === "verifying",
          refusal: proposal.refusal,
        };
      }),
    );
    return rows.sort((a, b) => b.count - a.count);
  },
});

export const proposalEvidence = query({
  args: { proposalId: v.string() },
  handler: async (ctx, { proposalId }) => {
    const proposal = await findRecord(ctx, "orgAdmin", "playbookProposals", proposalId);
    // Groups the departures by matter, so that a matter with three of them appears once with three
    // entries. Departures that no longer exist are passed over.
    const byMatter = new Map<string, Deviation[]>();
    for (const id of proposal?.deviationIds ?? []) {
      const row = await ctx.db.get(id);
      if (row) byMatter.set(row.matterId, [...(byMatter.get(row.matterId) ?? []), row]);
    }
    const evidence = await Promise.all(
      [...byMatter.values()].map(async (rows) => {
        const [first] = rows;
        const matter = first && (await ctx.db.get(first.matterId));
        // A matter that is gone yields an empty list, which flat() removes below.
        if (!matter) return [];
        const deviations = rows.map(({ basis, detail }) => ({ basis, detail }));
        return [{ matterId: matter._id, matterName: matter.name, deviations }];
      }),
    );
    return { evidence: evidence.flat() };
  },
});

export const recordEvidenceView = mutation({
  args: { proposalId: v.id("playbookProposals") },
  handler: async (ctx, { proposalId }) => {
    const proposal = await requireRecord(ctx, "orgAdmin", proposalId);
    // Reading and adding happen in one transaction, so two views at the same moment both count.
    await ctx.db.patch(proposalId, { views: proposal.views + 1 });
  },
});

export const resolve = mutation({
  args: {
    proposalId: v.id("playbookProposals"),
    action: oneOf("edit", "reject", "defer"),
    positionText: maybeText,
  },
  handler: async (ctx, { proposalId, action, positionText }): Promise<{ error?: string }> => {
    const proposal = await requireRecord(ctx, "orgAdmin", proposalId);
    // This also turns away a decision while a check is running, so one proposal does not get two
    // checks through here.
    if (proposal.state !== "open") return { error: "Somebody has already decided on this proposal." };
    if (action !== "edit") {
      await ctx.db.patch(proposalId, { state: action === "reject" ? "rejected" : "deferred" });
      return {};
    }
    const text = positionText?.trim() ?? "";
    if (text.length < MIN_POSITION_LENGTH) return { error: "The new position needs at least 10 characters." };
    const position = await findPosition(ctx, proposal);
    // Compares without regard to case and finds the limit anywhere in the text: the limit
    // "unlimited liability" refuses "We accept Unlimited Liability for data loss".
    if (position?.neverAccept.some((limit) => text.toLowerCase().includes(limit.toLowerCase()))) {
      const message = (await sayIn(ctx, proposal.organizationId))(
        "This text accepts what the firm never accepts for this clause.",
      );
      // The refusal is stored and not thrown, since an exception would roll the patch back. The
      // proposal stays open, and listProposals hands out the message with the text.
      await ctx.db.patch(proposalId, { refusal: { message, text } });
      return {};
    }
    // The text is kept in the check so that reopenStalled can give it back if no further step of
    // verify comes.
    await ctx.db.patch(proposalId, { state: "verifying", refusal: undefined, check: { text, at: Date.now() } });
    await logFirmChange(ctx, proposal.organizationId, "playbook", position?.standardPosition);
    await ctx.scheduler.runAfter(STALLED_MS, internal.playbookEvolution.reopenStalled, { proposalId });
    const matterIds = await mattersBehind(ctx, proposal);
    await ctx.scheduler.runAfter(0, internal.playbookEvolution.verify, { proposalId, text, matterIds });
    return {};
  },
});

const findPosition = (
  ctx: QueryCtx,
  { organizationId, clauseKey }: Pick<Doc<"playbookProposals">, "organizationId" | "clauseKey">,
) =>
  ctx.db
    .query("clausePositions")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId).eq("clauseKey", clauseKey))
    .first();

/**
 * Names each matter once, however many departures it has, so that verify goes through its papers a
 * single time.
 */
async function mattersBehind(ctx: QueryCtx, proposal: Doc<"playbookProposals">): Promise<Id<"projects">[]> {
  const deviations = await Promise.all(proposal.deviationIds.map((id) => ctx.db.get(id)));
  return [...new Set(deviations.flatMap((row) => (row ? [row.matterId] : [])))];
}

/**
 * The firm's standard is read on every matter, so nothing of one client's deal may get into it. Looks through the
 * papers of the deals behind the proposal, some at a time, and puts the position in force when it finds nothing.
 */
export const verify = internalMutation({
  args: {
    proposalId: v.id("playbookProposals"),
    text: v.string(),
    matterIds: v.array(v.id("projects")),
    /** Of the first matter; without it the matter has not been begun. */
    documentIds: v.optional(v.array(v.id("documents"))),
    /** Where the first document is read on. */
    fromPage: maybeNumber,
  },
  // The arguments are the place reached. With matters A and B, documentIds is missing at first,
  // then lists A's papers and shrinks to an empty list; then B begins with documentIds missing
  // again. When no matter is left, the text is applied.
  handler: async (ctx, { proposalId, text, matterIds, documentIds, fromPage = 0 }): Promise<void> => {
    const proposal = await ctx.db.get(proposalId);
    // Ends steps that were still scheduled when the proposal was reopened, applied or removed.
    if (proposal?.state !== "verifying") return;
    // No further step is scheduled after a refusal, so the first finding ends the check. The text
    // stays with the message for the admin to reword.
    const refuse = (message: string) =>
      ctx.db.patch(proposalId, { state: "open", refusal: { message, text }, check: undefined });
    const next = async (rest: {
      matterIds: Id<"projects">[];
      documentIds?: Id<"documents">[];
      fromPage?: number;
    }): Promise<void> => {
      // Renews the time stamp at each step; without it reopenStalled would take a long check for a
      // broken one.
      await ctx.db.patch(proposalId, { check: { text, at: Date.now() } });
      await ctx.scheduler.runAfter(0, internal.playbookEvolution.verify, { proposalId, text, ...rest });
    };
    const [matterId, ...otherMatters] = matterIds;
    const position = await findPosition(ctx, proposal);
    if (!matterId) return applyPosition(ctx, proposal, position, text);
    const known = position ? [position.standardPosition, ...position.acceptableFallbacks] : [];
    const findLifted = createLiftedTextCheck(text, known);

    if (!documentIds) {
      // What was noted of the deals stands right beside the field, ready to be copied.
      const deviations = await Promise.all(proposal.deviationIds.map((id) => ctx.db.get(id)));
      const noted = deviations.find((row) => row?.matterId === matterId && findLifted(row.detail ?? ""));
      if (noted)
        return refuse(
          (await sayIn(ctx, proposal.organizationId))(
            "These words tell of one client’s deal. Write the position in general terms.",
          ),
        );
      const findNamed = createPartyCheck(text);
      for (const { partyId } of await linksOfMatter(ctx, matterId)) {
        const party = await ctx.db.get(partyId);
        const named = party && findNamed(party);
        if (named) return refuse(`The text names “${named}”. Write the position without anybody's name.`);
      }
      const documents = await ctx.db
        .query("documents")
        .withIndex("by_matter", (q) => q.eq("matterId", matterId))
        .take(MAX_PAPERS);
      // A matter without papers passes on an empty list, not a missing one, so the next step moves
      // to the following matter and does not begin this one again.
      return next({ matterIds, documentIds: documents.map((document) => document._id) });
    }
    const [documentId, ...otherDocuments] = documentIds;
    if (!documentId) return next({ matterIds: otherMatters });
    const { pages, next: unread } = await createPageReader(ctx)(documentId, { from: fromPage, most: PAGES_AT_ONCE });
    for (const page of pages) {
      const lifted = findLifted(page.text ?? "");
      if (!lifted) continue;
      const filename = (await ctx.db.get(documentId))?.filename ?? "a document";
      return refuse(`The words “${lifted}” are taken from ${filename}. Write the position in general terms.`);
    }
    const last = pages.at(-1);
    // Either sign is enough to read on: the reader names a next page, or the batch is full. If the
    // last page read was number 50, the next step starts at 51. A document that ended exactly
    // there then yields no pages, last is undefined, and the check goes on to the next document.
    const isReadOn = last !== undefined && (unread !== undefined || pages.length === PAGES_AT_ONCE);
    return next(
      isReadOn ? { matterIds, documentIds, fromPage: last.pageNumber + 1 } : { matterIds, documentIds: otherDocuments },
    );
  },
});

/** Gives the proposal back when its check broke off: nobody could decide on it any more. */
export const reopenStalled = internalMutation({
  args: { proposalId: v.id("playbookProposals") },
  handler: async (ctx, { proposalId }): Promise<void> => {
    const proposal = await ctx.db.get(proposalId);
    if (proposal?.state !== "verifying" || !proposal.check) return;
    const { text, at } = proposal.check;
    // The check is alive if its last step is recent, so the watch is set again. With a last step
    // at 1:50, the look at 2:00 finds 10 seconds and waits; the look at 4:00 finds 2:10 and
    // reopens the proposal.
    if (Date.now() - at < STALLED_MS) {
      await ctx.scheduler.runAfter(STALLED_MS, internal.playbookEvolution.reopenStalled, { proposalId });
      return;
    }
    const message = "The check of this text broke off. Your text is kept: accept it again.";
    await ctx.db.patch(proposalId, { state: "open", refusal: { message, text }, check: undefined });
  },
});

async function applyPosition(
  ctx: MutationCtx,
  { _id, organizationId, clauseKey }: Doc<"playbookProposals">,
  position: Doc<"clausePositions"> | null,
  standardPosition: string,
): Promise<void> {
  // From this moment derive counts afresh, because it leaves out departures logged before
  // adoptedAt.
  const adoptedAt = Date.now();
  // Only the wording and its date change; label, fallbacks and limits of the position stay as they
  // are.
  if (position) await ctx.db.patch(position._id, { standardPosition, adoptedAt });
  else {
    // Makes a readable label from the key: "late_payment" becomes "Late payment".
    const label = clauseKey.replaceAll("_", " ").replace(/^./, (letter) => letter.toUpperCase());
    const lists = { acceptableFallbacks: [], neverAccept: [] };
    await ctx.db.insert("clausePositions", { organizationId, clauseKey, label, standardPosition, adoptedAt, ...lists });
  }
  await ctx.db.patch(_id, { state: "applied", check: undefined });
}
