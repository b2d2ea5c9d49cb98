/** Who may register an uploaded file: only the person who was given its storage key, and only once. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { invalid, refuse } from "../errors";
import { newKey } from "./objectStorage";

type Ticket = Omit<Doc<"uploadTickets">, "_id" | "_creationTime" | "storageKey" | "state">;

/** Gives out a new storage key. `folder` tells whose it is: callers read the matter from it. */
export async function issueTicket(ctx: MutationCtx, folder: string, ticket: Ticket): Promise<string> {
  if (!Number.isFinite(ticket.sizeBytes) || ticket.sizeBytes < 0) invalid("The size of the file is missing.");
  const storageKey = newKey(folder, ticket.filename ?? "file");
  await ctx.db.insert("uploadTickets", { ...ticket, storageKey, state: "issued" });
  return storageKey;
}

export async function findTicket(ctx: MutationCtx, storageKey: string): Promise<Doc<"uploadTickets"> | null> {
  return ctx.db
    .query("uploadTickets")
    .withIndex("by_key", (q) => q.eq("storageKey", storageKey))
    .unique();
}

/** Takes the key for good. It must have been given to this very person, and to nobody's use before. */
export async function consumeTicket(
  ctx: MutationCtx,
  storageKey: string,
  userId: Id<"users">,
): Promise<Doc<"uploadTickets">> {
  const ticket = await findTicket(ctx, storageKey);
  if (ticket?.userId !== userId || ticket.state !== "issued") {
    return refuse("FORBIDDEN", "This file was not uploaded for you. Please upload it again.");
  }
  await ctx.db.patch(ticket._id, { state: "registered" });
  return ticket;
}
