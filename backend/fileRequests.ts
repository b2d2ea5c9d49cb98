/**
 * Links over which clients send files without an account: how long they work (7, 14 or 30 days) and how much they take.
 */
import { v } from "convex/values";
import { DAY_MS } from "../shared/day-ms";
import { MAX_ASKED } from "../shared/documents/review-queue";
import { sha256 } from "../shared/sha256";
import { intakeVerdictFor } from "../shared/upload-rules";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { internalMutation, internalQuery, type MutationCtx, type QueryCtx, query } from "./_generated/server";
import { findRecord, holdsRight, isGuest, requireRecord, requireUser } from "./access";
import { dropSecret, dropUrl } from "./lib/documents/fileRequestLinks";
import { matterFolder } from "./lib/documents/objectStorage";
import { cleanFileName } from "./lib/documents/paths";
import { cleanEmail } from "./lib/emailAddresses";
import { invalid, refuse } from "./lib/errors";
import { dayOf } from "./lib/firm/firmDays";
import { countLetter } from "./lib/firm/verifiedEmail";
import { mutation, refuseEndless } from "./lib/mutation";
import { nameOfActor } from "./lib/namesakes";
import { sumOf } from "./lib/usage/costSums";
import { audit } from "./lib/writeAudit";
import { maybeText } from "./schema/fields";

const MAX_NOTE = 2000;
/** Whoever gets hold of a link must not fill the firm's storage; far more than a client sends before somebody looks. */
const MAX_WAITING_FILES = 1000;
/**
 * 200 GB, counted for each link over its files that still wait.
 */
const MAX_WAITING_BYTES = 200e9;

/** What came in by links and waits for somebody to let it into the case file. */
export const receivedFiles = (ctx: QueryCtx, matterId: Id<"projects">, most: number) =>
  ctx.db
    .query("requestedUploads")
    .withIndex("by_matter_state", (q) => q.eq("matterId", matterId).eq("state", "pending"))
    .take(most);

/**
 * All that wait, or of too many each link's share: whoever sends a thousand files must not hide those of other people.
 */
async function listReceived(
  ctx: QueryCtx,
  matterId: Id<"projects">,
  requests: Doc<"fileRequests">[],
): Promise<Doc<"requestedUploads">[]> {
  const all = await receivedFiles(ctx, matterId, MAX_ASKED);
  // Fewer than were asked for means that none was left out, and no sharing is needed.
  if (all.length < MAX_ASKED) return all;
  // Up to `most` waiting files of each link. Links that never received anything are skipped, which
  // saves a query for each.
  const some = (most: number) =>
    Promise.all(
      requests
        .filter(({ lastUploadAt }) => lastUploadAt !== undefined)
        .map(({ _id }) =>
          ctx.db
            .query("requestedUploads")
            .withIndex("by_request_state", (q) => q.eq("requestId", _id).eq("state", "pending"))
            .take(most),
        ),
    );
  // With one file at most from each link, the length is the number of links that have something
  // waiting.
  const links = (await some(1)).flat().length;
  // Rounded up, so that each link shows at least one file: a limit of 100 shared by 3 links gives
  // 34 each, and the list may run slightly over the limit. The lower bound of 1 avoids a division
  // by zero.
  const found = await some(Math.ceil(MAX_ASKED / Math.max(links, 1)));
  // The lists come link by link; sorting puts the oldest file first across all of them.
  return found.flat().sort((a, b) => a._creationTime - b._creationTime);
}

export const listByMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    // A guest gets the same empty lists as somebody who can't open the matter, and so doesn't
    // learn that there are requests.
    if (!matter || (await isGuest(ctx, matter))) return { requests: [], pending: [] };
    const requests = await ctx.db
      .query("fileRequests")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .order("desc")
      .take(1000);
    const uploads = await listReceived(ctx, matter._id, requests);
    return {
      requests: await Promise.all(
        requests.map(async (request) => {
          const { _id, _creationTime, recipientName, recipientEmail, note, expiresAt, state, lastUploadAt } = request;
          // The stored state alone isn't enough: a request marked "live" is dead once its matter
          // is gone or its sender has lost the right to write there. Such a request is shown as
          // revoked, and only one that ran out is neither live nor revoked.
          const live = (await matterOfRequest(ctx, request)) !== null;
          return {
            _id,
            recipientName,
            recipientEmail,
            note,
            createdAt: _creationTime,
            expiresAt,
            lastUploadAt,
            live,
            revoked: !live && state !== "expired",
          };
        }),
      ),
      pending: uploads.map(({ _id, requestId, filename, fromName, uploadedAt, sizeBytes }) => ({
        _id,
        requestId,
        filename,
        fromName,
        uploadedAt,
        sizeBytes,
      })),
    };
  },
});

export const create = mutation({
  args: {
    matterId: v.id("projects"),
    recipientName: v.string(),
    recipientEmail: v.string(),
    note: maybeText,
    expiryDays: v.union(v.literal(7), v.literal(14), v.literal(30)),
  },
  handler: async (ctx, { matterId, expiryDays, ...args }): Promise<{ dropUrl: string }> => {
    await requireRecord(ctx, "write", matterId);
    const user = await requireUser(ctx);
    const [recipientName, recipientEmail] = [args.recipientName.trim(), args.recipientEmail.trim()];
    if (!recipientName) return invalid("Who should send the files?");
    cleanEmail(recipientEmail);
    if ((args.note?.length ?? 0) > MAX_NOTE) return invalid("The note has at most 2,000 characters.");
    const expiresAt = Date.now() + expiryDays * DAY_MS;
    // The secret is made from the request's id, which exists only after the insert. So the row
    // starts without a working link, and `giveLink` sets the hash and the number within the same
    // transaction.
    const requestId = await ctx.db.insert("fileRequests", {
      matterId,
      createdByUserId: user._id,
      recipientName,
      recipientEmail,
      note: args.note || undefined,
      expiresAt,
      state: "live",
      tokenHash: "",
      linkNumber: 0,
    });
    await audit(ctx, { action: "matter.files_asked", matterId, metadata: { email: recipientEmail } });
    // Set once for the whole request: a new link made later doesn't move the day on which it ends.
    await ctx.scheduler.runAt(expiresAt, internal.fileRequests.expire, { requestId });
    return giveLink(ctx, requestId, 1);
  },
});

export const rotateLink = mutation({
  args: { requestId: v.id("fileRequests") },
  handler: async (ctx, { requestId }): Promise<{ dropUrl: string }> => {
    const request = await requireRecord(ctx, "write", requestId);
    // A request that has expired or was revoked can't be brought back by a new link.
    if (!(await matterOfRequest(ctx, request))) return refuse("NOT_FOUND", "This request has ended. Send a new one.");
    // Whoever issues the new link asks from now on.
    await ctx.db.patch(requestId, { createdByUserId: (await requireUser(ctx))._id });
    // The higher number gives another secret, whose hash takes the place of the old one. The link
    // sent before stops working at once.
    return giveLink(ctx, requestId, request.linkNumber + 1);
  },
});

async function giveLink(ctx: MutationCtx, requestId: Id<"fileRequests">, linkNumber: number) {
  await countLetter(ctx, await requireUser(ctx));
  const secret = await dropSecret(requestId, linkNumber);
  // Only the hash is stored. `findLive` hashes the secret that a visitor brings and looks for the
  // same value.
  await ctx.db.patch(requestId, { linkNumber, tokenHash: await sha256(secret) });
  // A scheduled job starts only after this mutation has been committed: if it fails, no mail goes
  // out, and otherwise the job finds the new link number in place.
  await ctx.scheduler.runAfter(0, internal.mail.deliver, { about: { kind: "file request", id: requestId } });
  return { dropUrl: dropUrl(secret) };
}

export const revoke = mutation({
  args: { requestId: v.id("fileRequests") },
  handler: async (ctx, { requestId }) => {
    const request = await requireRecord(ctx, "write", requestId);
    // A request that has already expired keeps that state. Files that came in before stay in the
    // list of those waiting.
    if (request.state === "live") await ctx.db.patch(requestId, { state: "revoked" });
  },
});

export const expire = internalMutation({
  args: { requestId: v.id("fileRequests") },
  handler: async (ctx, { requestId }) => {
    // The request may have been revoked or deleted since this was scheduled, and then there is
    // nothing to change.
    if ((await ctx.db.get(requestId))?.state === "live") await ctx.db.patch(requestId, { state: "expired" });
  },
});

/** The matter to which a link still leads: not once it is deleted, or its sender may ask for nothing there. */
export async function matterOfRequest(
  ctx: QueryCtx,
  { state, matterId, createdByUserId }: Doc<"fileRequests">,
): Promise<Doc<"projects"> | null> {
  const matter = state === "live" ? await ctx.db.get(matterId) : null;
  // The right is that of the person who asked, not of the caller: whoever opens a link has no
  // account to check.
  return matter && (await holdsRight(ctx, createdByUserId, "write", matter)) ? matter : null;
}

/** The request of a link that still works. */
async function findLive(ctx: QueryCtx, secret: string): Promise<Doc<"fileRequests"> | null> {
  const tokenHash = await sha256(secret);
  const request = await ctx.db
    .query("fileRequests")
    .withIndex("by_token", (q) => q.eq("tokenHash", tokenHash))
    .first();
  return request && (await matterOfRequest(ctx, request)) ? request : null;
}

/** Whether the firm has to look through what came over the link before it takes more. */
async function isFull(ctx: QueryCtx, requestId: Id<"fileRequests">): Promise<boolean> {
  // Reading stops at the limit, so a full list means that at least that many files wait, however
  // many there are.
  const waiting = await ctx.db
    .query("requestedUploads")
    .withIndex("by_request_state", (q) => q.eq("requestId", requestId).eq("state", "pending"))
    .take(MAX_WAITING_FILES);
  // Either limit is enough: 40 files of 5 GB fill a link as much as 1,000 small ones.
  return waiting.length === MAX_WAITING_FILES || sumOf(waiting, (file) => file.sizeBytes) >= MAX_WAITING_BYTES;
}

/** What the web site shows to whoever opens a link, and where it puts their files; null once the link has ended. */
export const forVisitor = internalQuery({
  args: { secret: v.string() },
  handler: async (ctx, { secret }) => {
    const request = await findLive(ctx, secret);
    const matter = request && (await ctx.db.get(request.matterId));
    const firm = matter && (await ctx.db.get(matter.organizationId));
    // Also null when the link has ended or the matter is gone, since each lookup above passes the
    // lack on.
    if (!firm) return null;
    const { recipientName, note = null, createdByUserId } = request;
    const until = dayOf(request.expiresAt, firm.timeZone);
    // A sender whose name comes back empty is shown under the firm's name.
    const sender = (await nameOfActor(ctx, { actorUserId: createdByUserId, organizationId: firm._id })) || firm.name;
    const senderEmail = (await ctx.db.get(createdByUserId))?.email ?? "";
    const folder = matterFolder(matter);
    const { name: firmName, edition } = firm;
    return {
      recipientName,
      note,
      until,
      sender,
      senderEmail,
      firmName,
      edition,
      folder,
      isFull: await isFull(ctx, request._id),
    };
  },
});

/** Told by the web site when somebody outside has sent a file over a link. */
export const receive = internalMutation({
  args: {
    secret: v.string(),
    filename: v.string(),
    fromName: v.string(),
    sizeBytes: v.number(),
    storageKey: v.string(),
  },
  handler: async (ctx, { secret, filename, ...upload }) => {
    // Looked up again for every file, because the link may have ended since the visitor opened the
    // page.
    const request = await findLive(ctx, secret);
    if (!request) return refuse("NOT_FOUND", "This link has ended.");
    const refused = intakeVerdictFor(filename, upload.sizeBytes);
    if (refused) return invalid(refused.message);
    refuseEndless({ filename });
    const now = Date.now();
    // `listReceived` asks only links that have this time set; without it, the files of this link
    // would be missing from a list that has to be shared out.
    await ctx.db.patch(request._id, { lastUploadAt: now });
    // The file waits as "pending" until somebody lets it in. The matter is stored along with the
    // request, so that `receivedFiles` can find what waits on a matter by one index.
    await ctx.db.insert("requestedUploads", {
      requestId: request._id,
      matterId: request.matterId,
      filename: cleanFileName(filename),
      ...upload,
      uploadedAt: now,
      state: "pending",
    });
  },
});
