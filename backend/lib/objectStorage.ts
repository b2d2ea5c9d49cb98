/*
 * Moves files in and out of object storage and keeps a ticket for each key that issueTicket gives
 * out. A ticket begins as "issued", and consumeTicket turns it to "registered" once, for the user
 * it names. Reading, writing and removing don't look at tickets: they get a signed address for one
 * method and key, fetch it, and throw when the storage refuses.
 */
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { invalid, refuse } from "./errors";
import { signedAddress } from "./fileAddresses";
import { cleanFileName } from "./paths";

export const MIB = 1024 * 1024;

type Ticket = Omit<Doc<"uploadTickets">, "_id" | "_creationTime" | "storageKey" | "state">;

export function newKey(folder: string, filename: string): string {
  const name = cleanFileName(filename).replace(/[^\w.\- ]+/g, "_");
  // The random part keeps files of the same name apart. A long name is cut at its front, so its
  // extension stays.
  return `${folder}/${crypto.randomUUID()}/${name.slice(-120)}`;
}

/** Gives out a new storage key. `folder` tells whose it is: callers read the matter from it. */
export async function issueTicket(ctx: MutationCtx, folder: string, ticket: Ticket): Promise<string> {
  // NaN is not below zero, so it needs the first test; a size of 0 passes.
  if (!Number.isFinite(ticket.sizeBytes) || ticket.sizeBytes < 0) invalid("The size of the file is missing.");
  const storageKey = newKey(folder, ticket.filename ?? "file");
  await ctx.db.insert("uploadTickets", { ...ticket, storageKey, state: "issued" });
  return storageKey;
}

export const matterFolder = (matter: Doc<"projects">) => `org_${matter.organizationId}/matter_${matter._id}`;
export const libraryFolder = (party: Doc<"parties">) => `org_${party.organizationId}/client_${party._id}`;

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
  // An unknown key, somebody else's and a used one all get the same answer.
  if (ticket?.userId !== userId || ticket.state !== "issued") {
    return refuse("FORBIDDEN", "This file was not uploaded for you. Please upload it again.");
  }
  // A mutation is one transaction, so two calls can't both find the ticket issued.
  await ctx.db.patch(ticket._id, { state: "registered" });
  return ticket;
}

export async function readObject(key: string, firstBytes?: number): Promise<ArrayBuffer> {
  // The end of a range counts too: 100 bytes are "bytes=0-99". Without a number, or with 0, the
  // whole file is read.
  const headers: Record<string, string> = firstBytes ? { range: `bytes=0-${firstBytes - 1}` } : {};
  const response = await fetch(await signedAddress({ method: "GET", key }), { headers });
  if (!response.ok) throw new Error(`The storage answered ${response.status} when a file was read.`);
  return response.arrayBuffer();
}

export async function writeObject(key: string, body: ArrayBuffer | string, contentType: string): Promise<void> {
  const headers = { "content-type": contentType };
  const response = await fetch(await signedAddress({ method: "PUT", key, headers }), { method: "PUT", headers, body });
  if (!response.ok) throw new Error(`The storage answered ${response.status} when a file was written.`);
}

export async function deleteObject(key: string): Promise<void> {
  const response = await fetch(await signedAddress({ method: "DELETE", key }), { method: "DELETE" });
  // A file that is already gone counts as removed, so a removal can be repeated.
  if (!response.ok && response.status !== 404) {
    throw new Error(`The storage answered ${response.status} when a file was removed.`);
  }
}
