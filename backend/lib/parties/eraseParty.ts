/** Erases a person or organisation for good, with their library and web sites. Their matters stay, without them. */
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { sitesOfParty } from "../companySites/siteBriefs";
import { removeNames } from "../conflicts/filedNames";
import { eraseDocument } from "../erase";
import { audit } from "../writeAudit";
import { findNotes } from "./longNotes";

const LIBRARY_STEP = 25;

/** Removes some of the documents that lie with a party; false when none were left. */
export async function eraseSomeOfLibrary(ctx: MutationCtx, partyId: Id<"parties">): Promise<boolean> {
  const library = ctx.db.query("documents").withIndex("by_client", (q) => q.eq("clientPartyId", partyId));
  const some = await library.take(LIBRARY_STEP);
  for (const document of some) await eraseDocument(ctx, document);
  return some.length > 0;
}

/** Removes a party for good. Its matters only lose it. */
export async function eraseParty(ctx: MutationCtx, party: Doc<"parties">, actorUserId?: Id<"users">): Promise<void> {
  const links = ctx.db.query("matterParties").withIndex("by_party", (q) => q.eq("partyId", party._id));
  for await (const link of links) await ctx.db.delete(link._id);
  const matters = ctx.db.query("projects").withIndex("by_client", (q) => q.eq("clientPartyId", party._id));
  for await (const matter of matters) await ctx.db.patch(matter._id, { clientPartyId: undefined });
  for (const site of await sitesOfParty(ctx, party._id)) await ctx.db.delete(site._id);
  await removeNames(ctx, party._id);
  const notes = await findNotes(ctx, party._id);
  if (notes) await ctx.db.delete(notes._id);
  await ctx.db.delete(party._id);
  await ctx.scheduler.runAfter(0, internal.retention.eraseLibrary, { partyId: party._id });
  await audit(ctx, {
    action: "party.hard_delete",
    organizationId: party.organizationId,
    partyId: party._id,
    actorUserId,
    metadata: { name: party.name, partyName: party.name },
  });
}
