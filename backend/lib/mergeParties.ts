/** Makes two records of one person or organisation one: the kept one takes over all that hangs on the other. */
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import { reopenClient } from "./clientMark";
import { sitesOfParty } from "./companySites/siteBriefs";
import { areOpposed } from "./conflicts/clashingRoles";
import { nameForCheck, standings } from "./conflicts/conflictHits";
import { fileNames } from "./conflicts/filedNames";
import { invalid } from "./errors";
import { linksOfMatter, uniqueNames } from "./partyRecords";

/** What the kept record takes over where it says nothing itself. Whatever else was written stays on the closed one. */
const KNOWN_ONCE = [
  "phones",
  "addresses",
  "email",
  "notes",
  "knowledgeNote",
  "primaryContact",
  "preferredContactMethod",
  "employer",
  "dateOfBirth",
  "legalName",
  "legalForm",
  "stateOfOrganization",
  "relationshipAttorneyId",
] as const;

/**
 * Expects two different records: with one id for both, moveLinks would take a link for its own
 * duplicate and delete it. The check for opposite sides stands before the first write. Both
 * records are used as they were passed in, so the patches below don't change what is compared.
 */
export async function mergeParties(ctx: MutationCtx, keep: Doc<"parties">, merged: Doc<"parties">): Promise<void> {
  await refuseBothSides(ctx, keep, merged);
  await moveLinks(ctx, merged._id, keep._id);
  // The kept record's sites come first, so where both list a URL, the findIndex below keeps its
  // entry.
  const sites = [...(keep.websites ?? []), ...(merged.websites ?? [])];
  const kept = new Set((keep.websites ?? []).map((site) => site.url));
  for (const site of await sitesOfParty(ctx, merged._id)) {
    if (kept.has(site.url)) await ctx.db.delete(site._id);
    else await ctx.db.patch(site._id, { partyId: keep._id });
  }
  const isOrganisation = (keep.entityType ?? "individual") !== "individual";
  // Testing the length makes an empty string or empty list count as saying nothing. A field is
  // taken whole or not at all: one phone on the kept record keeps out all phones of the other.
  const missing = KNOWN_ONCE.filter((field) => !keep[field]?.length && merged[field]?.length);
  // The closed record's name lives on as an alias, unless it differs from the kept name in
  // capitals only.
  const names = uniqueNames([...(keep.aliases ?? []), merged.name, ...(merged.aliases ?? [])]);
  await ctx.db.patch(keep._id, {
    ...Object.fromEntries(missing.map((field) => [field, merged[field]])),
    aliases: names.filter((name) => name.toLowerCase() !== keep.name.toLowerCase()),
    ...(isOrganisation && { websites: sites.filter((site, i) => sites.findIndex((s) => s.url === site.url) === i) }),
    clientOfFirm: keep.clientOfFirm ?? merged.clientOfFirm,
    clientStatus: keep.clientStatus ?? merged.clientStatus,
  });
  // A current client must not leave the firm's lists with a closed record.
  if (!merged.archivedAt) await reopenClient(ctx, keep._id);
  // Read one by one, not collected first. A patched document leaves the index range being read, so
  // it doesn't come up again.
  const library = ctx.db.query("documents").withIndex("by_client", (q) => q.eq("clientPartyId", merged._id));
  for await (const document of library) await ctx.db.patch(document._id, { clientPartyId: keep._id });
  await ctx.db.patch(merged._id, {
    mergedInto: keep._id,
    archivedAt: merged.archivedAt ?? Date.now(),
    websites: undefined,
  });
  // Last, because it gets only the ids: what it reads of the two records has to be what the
  // patches above left.
  for (const { _id } of [keep, merged]) await fileNames(ctx, _id);
}

/** Nobody sues themselves: one of the two is on the wrong side, or they are two people after all. */
async function refuseBothSides(ctx: QueryCtx, keep: Doc<"parties">, merged: Doc<"parties">): Promise<void> {
  const places = await standings(ctx, keep._id);
  for (const { link, matter } of await standings(ctx, merged._id)) {
    // Only roles on the same matter are compared. Standing against each other on different matters
    // doesn't prevent the merge.
    const isAgainst = places.some((place) => place.matter._id === matter._id && areOpposed(place.link.role, link.role));
    if (!isAgainst) continue;
    const where = await nameForCheck(ctx, matter);
    invalid(`${keep.name} and ${merged.name} stand on opposite sides of ${where}. Correct that first.`);
  }
}

async function moveLinks(ctx: MutationCtx, fromId: Id<"parties">, toId: Id<"parties">): Promise<void> {
  const links = ctx.db.query("matterParties").withIndex("by_party", (q) => q.eq("partyId", fromId));
  for (const link of await links.collect()) {
    // Read anew for each link, since an earlier round may have just moved one here. If the closed
    // record has the same role twice on a matter, the second link is then folded into the first.
    const there = await linksOfMatter(ctx, link.matterId);
    const same = there.find((other) => other.partyId === toId && other.role === link.role);
    if (same) {
      // The Set drops a note that both links carry: "A" and "A" stay "A", while "A" and "B" become
      // two paragraphs. With no notes the join is empty and the field stays unset.
      const notes = new Set([same.matterNotes, link.matterNotes].filter(Boolean));
      await ctx.db.patch(same._id, {
        designation: same.designation ?? link.designation,
        matterNotes: [...notes].join("\n\n") || undefined,
      });
      await ctx.db.delete(link._id);
    } else await ctx.db.patch(link._id, { partyId: toId });
    const pins = ctx.db
      .query("partyDocuments")
      .withIndex("by_matter_party", (q) => q.eq("matterId", link.matterId).eq("partyId", fromId));
    const kept = ctx.db
      .query("partyDocuments")
      .withIndex("by_matter_party", (q) => q.eq("matterId", link.matterId).eq("partyId", toId));
    // A document pinned for both keeps the pin of the kept record. A party with two roles on the
    // matter comes by twice, and the second time finds no pins left to move.
    const pinned = new Set((await kept.collect()).map((pin) => pin.documentId));
    for (const pin of await pins.collect()) {
      if (pinned.has(pin.documentId)) await ctx.db.delete(pin._id);
      else await ctx.db.patch(pin._id, { partyId: toId });
    }
  }
  // A matter also names its client in a field of its own, apart from the links, so that has to be
  // moved as well.
  const matters = ctx.db.query("projects").withIndex("by_client", (q) => q.eq("clientPartyId", fromId));
  for (const matter of await matters.collect()) await ctx.db.patch(matter._id, { clientPartyId: toId });
}
