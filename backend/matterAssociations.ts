/** Links between two matters, such as an appeal. Across clients, files are shared only after a look at the conflict. */
import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, query } from "./_generated/server";
import { findRecord, requireRecord } from "./access";
import { invalid, notFound, refuse } from "./lib/errors";
import { otherMattersOfClient } from "./lib/matters/matterRecords";
import {
  associationsOf,
  livingMatters,
  logJoins,
  namedMatters,
  requireEachSide,
  sharesFiles,
  spansClients,
} from "./lib/matters/relatedMatters";
import { mutation } from "./lib/mutation";
import { audit } from "./lib/writeAudit";
import { maybeFlag, maybeText, texts } from "./schema/fields";
import { linkType } from "./schema/matters";

/** The matter's links as seen from it. */
export const listForMatter = query({
  args: { matterId: v.string() },
  // A matter the caller can't read gives an empty list, not an error. Each link becomes an array
  // of one row or none, so a link whose other end can't be resolved drops out when the rows are
  // flattened.
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const rows = await Promise.all(
      (await associationsOf(ctx, matter._id)).map(async (link) => {
        // A link is stored once, with a from end and a to end, but is listed from both. For a link
        // from A to B, viewing A gives true and B as the other matter; viewing B gives false and
        // A.
        const viewedIsFrom = link.fromMatterId === matter._id;
        const linked = await livingMatters(ctx, [viewedIsFrom ? link.toMatterId : link.fromMatterId]);
        const [other] = await namedMatters(ctx, matter, linked);
        if (!other) return [];
        const { _id, name, firmRole, status, mayOpen } = other;
        const { type, shareCorpus, conflictReviewed, note } = link;
        // shareCorpus is the stored choice, while corpusActive is worked out from the link and
        // both matters, so the two can differ. Direction carries meaning only for appeal_of, where
        // viewedIsFrom tells which side is being viewed.
        return [
          {
            associationId: link._id,
            otherMatter: { _id, name, firmRole, status, mayOpen },
            type,
            directed: type === "appeal_of",
            viewedIsFrom,
            shareCorpus,
            conflictReviewed,
            note,
            crossClient: spansClients([matter, other]),
            corpusActive: sharesFiles(link, [matter, other]),
          },
        ];
      }),
    );
    return rows.flat();
  },
});

/**
 * Gives an empty list when the matter can't be read. The caller's excludeIds are taken out after
 * the lookup, and the firm's role is reduced to whether it only observes.
 */
export const listSameClientMatters = query({
  args: { matterId: v.string(), excludeIds: texts },
  handler: async (ctx, { matterId, excludeIds }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    const others = matter ? await otherMattersOfClient(ctx, matter) : [];
    return others
      .filter((other) => !excludeIds.includes(other._id))
      .map(({ _id, name, matterType, status, firmRole, updatedAt }) => {
        return { _id, name, matterType, status, observed: firmRole === "observer", updatedAt };
      });
  },
});

/**
 * Joining needs write access to both matters, whereas unlink needs it on one end only. Sharing is
 * on unless the caller turns it off, but each new link starts with its conflict not reviewed.
 */
export const link = mutation({
  args: {
    matterAId: v.id("projects"),
    matterBId: v.id("projects"),
    type: linkType,
    shareCorpus: maybeFlag,
    note: maybeText,
  },
  handler: async (ctx, { matterAId, matterBId, type, shareCorpus = true, note }) => {
    if (matterAId === matterBId) return invalid("A matter can't be linked with itself.");
    const a = await requireRecord(ctx, "write", matterAId);
    const b = await requireRecord(ctx, "write", matterBId);
    if (a.organizationId !== b.organizationId) return invalid("The two matters belong to different firms.");
    // Both ends are compared, so an existing link from B to A also blocks one from A to B,
    // whatever its type. A pair therefore holds one link at a time.
    const isLinked = (await associationsOf(ctx, matterAId)).some((known) =>
      [known.fromMatterId, known.toMatterId].includes(matterBId),
    );
    if (isLinked) return refuse("ALREADY_THERE", "These two matters are already linked.");
    // Argument order is kept: matter A becomes the from end, which matters for appeal_of. A note
    // of only spaces trims to an empty string and is stored as undefined.
    await ctx.db.insert("matterAssociations", {
      fromMatterId: matterAId,
      toMatterId: matterBId,
      type,
      shareCorpus,
      note: note?.trim() || undefined,
      conflictReviewed: false,
    });
    await logJoins(ctx, "matter.joined", [matterAId, matterBId]);
  },
});

export const acknowledgeConflict = mutation({
  args: { associationId: v.id("matterAssociations") },
  handler: async (ctx, { associationId }) => {
    const association = await ctx.db.get(associationId);
    if (!association) return;
    // Write access to one end is checked before the living ends are counted, so only a caller who
    // works on the link learns that the other matter is gone.
    await requireRecord(ctx, "write", await ownEnd(ctx, association));
    const ends = await livingMatters(ctx, [association.fromMatterId, association.toMatterId]);
    if (ends.length < 2) return notFound("The other matter is no longer there.");
    // The check above covered a single end; this one takes both matters and must pass before the
    // flag is set.
    await requireEachSide(ctx, ends);
    await ctx.db.patch(associationId, { conflictReviewed: true });
    // Whoever asks later about the conflict may look at either matter.
    for (const { _id, name } of ends) {
      await audit(ctx, { action: "matter.conflict_reviewed", matterId: _id, metadata: { name } });
    }
  },
});

export const unlink = mutation({
  args: { associationId: v.id("matterAssociations") },
  handler: async (ctx, { associationId }) => {
    const association = await ctx.db.get(associationId);
    // A link already removed ends the call quietly, so repeating an unlink changes nothing and
    // logs nothing.
    if (!association) return;
    await requireRecord(ctx, "write", await ownEnd(ctx, association));
    await ctx.db.delete(associationId);
    await logJoins(ctx, "matter.parted", [association.fromMatterId, association.toMatterId]);
  },
});

/** The end of the link that the caller works on, else its first one. */
async function ownEnd(
  ctx: MutationCtx,
  { fromMatterId, toMatterId }: Doc<"matterAssociations">,
): Promise<Id<"projects">> {
  // The to end is tried first and wins if both are writable. If neither is, the from end is
  // returned and the caller's requireRecord turns the request down, so this result alone proves no
  // access.
  return (await findRecord(ctx, "write", "projects", toMatterId)) ? toMatterId : fromMatterId;
}
