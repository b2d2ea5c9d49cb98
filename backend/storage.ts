/** Who may upload and download files, and how large: up to 20 GB on a matter, 500 MB in a client's library. */
import { v } from "convex/values";
import { oversizeReasonFor } from "../shared/upload-rules";
import { escapeXml } from "../shared/xml";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { action, internalAction, internalMutation, internalQuery, type QueryCtx } from "./_generated/server";
import { findRecord, forbid, isGuest, requireLibrary, requireOrg, requireRecord, requireUser } from "./access";
import {
  ADDRESS_LIFETIME_S,
  downloadAddress,
  signedAddress,
  type UploadTicket,
  uploadTicket,
} from "./lib/documents/fileAddresses";
import { type FileType, fileTypeOf } from "./lib/documents/fileTypes";
import { findToRead } from "./lib/documents/findToRead";
import { deleteObject, libraryFolder, MIB, matterFolder } from "./lib/documents/objectStorage";
import { extensionOf, withExtension } from "./lib/documents/paths";
import { findTicket, issueTicket } from "./lib/documents/uploadTickets";
import { invalid, notFound, refuse } from "./lib/errors";
import { keyForGuests, withCopyForGuests } from "./lib/guests/fileForGuests";
import { versionsToRead } from "./lib/guests/versionsToRead";
import { sayIn } from "./lib/ownWords";
import { isSupport } from "./lib/supportDownloads";
import { oneOf } from "./schema/fields";

/**
 * The files themselves don't pass through this code: it checks a request and answers with an
 * address at which the caller reaches the storage directly. For an upload, an internal mutation
 * checks the rights and issues a ticket that ties the storage key to a person and a purpose. Large
 * files then go through start, parts, and completion or abort, held together by the upload id,
 * part size and state on that ticket. For a download, the record or the ticket is looked up first,
 * and only then is an address made for its key.
 */
const MAX_SINGLE_PUT_BYTES = 200 * MIB;
const MAX_MULTIPART_BYTES = 20 * 1024 * MIB;
/** What applications send that don't name the size of their parts. */
const USUAL_PART_BYTES = 64 * MIB;
/**
 * Counted in decimal megabytes, so 500,000,000 bytes, unlike the other limits here, which are
 * multiples of `MIB`.
 */
const MAX_LIBRARY_BYTES = 500 * 1_000_000;
const MAX_AVATAR_BYTES = 8 * MIB;
const MAX_SCREENSHOT_BYTES = 20 * MIB;
const AVATAR_TYPES = ["image/jpeg", "image/png", "image/webp", "image/gif"];

const attachment = v.optional(v.literal("attachment"));
const file = { filename: v.string(), contentType: v.string(), sizeBytes: v.number() };
const part = { matterId: v.id("projects"), storageKey: v.string(), uploadId: v.string() };

// Uploads

function requirePaperSize({ filename, sizeBytes }: { filename: string; sizeBytes: number }): void {
  // With a size of 0 `reason` is false and nothing is refused here.
  const reason = sizeBytes > 0 && oversizeReasonFor(filename, sizeBytes);
  if (reason) invalid(reason);
}

export const requestUploadUrl = action({
  args: { matterId: v.id("projects"), ...file, kind: v.optional(oneOf("generated", "derived-audio")) },
  handler: async (ctx, args): Promise<UploadTicket> => {
    // This limit holds for files without a `kind`. They can take the way in parts instead, which
    // the message points to.
    if (!args.kind && args.sizeBytes > MAX_SINGLE_PUT_BYTES) {
      invalid("Files of more than 200 MB are uploaded in parts.");
    }
    if (args.kind === "generated") requirePaperSize(args);
    // An action has no access to the database, so the rights are checked inside this mutation. If
    // it throws, no address is made.
    const storageKey = await ctx.runMutation(internal.storage.issueForMatter, args);
    return uploadTicket(storageKey, args);
  },
});

export const issueForMatter = internalMutation({
  args: {
    matterId: v.id("projects"),
    ...file,
    kind: v.optional(oneOf("generated", "derived-audio")),
  },
  handler: async (ctx, { matterId, kind, ...upload }) => {
    const matter = await requireRecord(ctx, "contribute", matterId);
    const user = await requireUser(ctx);
    // Without a `kind` the purpose is "matter". The user and the matter noted here are what
    // `requireUpload` later compares with the caller.
    return issueTicket(ctx, matterFolder(matter), {
      ...upload,
      purpose: kind ?? "matter",
      userId: user._id,
      organizationId: matter.organizationId,
      matterId,
    });
  },
});

export const requestClientUploadUrl = action({
  args: { partyId: v.id("parties"), ...file },
  handler: async (ctx, args): Promise<UploadTicket> =>
    uploadTicket(await ctx.runMutation(internal.storage.issueForClient, args), args),
});

export const issueForClient = internalMutation({
  args: { partyId: v.id("parties"), ...file },
  handler: async (ctx, { partyId, ...upload }) => {
    const party = await requireLibrary(ctx, "write", partyId);
    const user = await requireUser(ctx);
    // Checked here and not in the action, because the wording of the message depends on the
    // organization, which is known only once the party has been read.
    if (upload.sizeBytes > MAX_LIBRARY_BYTES) {
      invalid((await sayIn(ctx, party.organizationId))("Files of the client library may have at most 500 MB."));
    }
    return issueTicket(ctx, libraryFolder(party), {
      ...upload,
      purpose: "client",
      userId: user._id,
      organizationId: party.organizationId,
      partyId: party._id,
    });
  },
});

export const requestDeskUploadUrl = action({
  args: { organizationId: v.id("organizations"), ...file },
  handler: async (ctx, args): Promise<UploadTicket> => {
    requirePaperSize(args);
    return uploadTicket(await ctx.runMutation(internal.storage.issueForDesk, args), args);
  },
});

export const issueForDesk = internalMutation({
  args: { organizationId: v.id("organizations"), ...file },
  handler: async (ctx, { organizationId, ...upload }) => {
    await requireOrg(ctx, "member", organizationId);
    const user = await requireUser(ctx);
    // Each member has a folder of their own within the organization, so the desk files of two
    // members don't share one.
    const folder = `org_${organizationId}/desk_${user._id}`;
    return issueTicket(ctx, folder, { ...upload, purpose: "desk", userId: user._id, organizationId });
  },
});

export const requestAvatarUploadUrl = action({
  args: { contentType: v.string(), sizeBytes: v.number() },
  handler: async (ctx, args): Promise<UploadTicket> => {
    if (!AVATAR_TYPES.includes(args.contentType)) invalid("A photo must be a JPEG, PNG, WebP or GIF file.");
    if (args.sizeBytes > MAX_AVATAR_BYTES) invalid("A photo may have at most 8 MB.");
    const storageKey = await ctx.runMutation(internal.storage.issueForPerson, { ...args, purpose: "avatar" });
    return uploadTicket(storageKey, args);
  },
});

export const requestFeedbackScreenshotUploadUrl = action({
  args: { matterId: v.optional(v.id("projects")), contentType: v.string(), sizeBytes: v.number() },
  handler: async (ctx, { contentType, sizeBytes }): Promise<UploadTicket> => {
    if (contentType !== "image/png") invalid("A screenshot must be a PNG file.");
    if (sizeBytes > MAX_SCREENSHOT_BYTES) invalid("A screenshot may have at most 20 MB.");
    // `as const` keeps the purpose a literal; as a plain string it wouldn't fit the argument of
    // `issueForPerson`.
    const request = { contentType, sizeBytes, purpose: "feedback" as const };
    return uploadTicket(await ctx.runMutation(internal.storage.issueForPerson, request), request);
  },
});

export const issueForPerson = internalMutation({
  args: { purpose: oneOf("avatar", "feedback"), contentType: v.string(), sizeBytes: v.number() },
  handler: async (ctx, upload) => {
    const user = await requireUser(ctx);
    // The caller gives no file name, so one is made from purpose and type: "avatar" with
    // "image/jpeg" becomes "avatar.jpeg".
    const filename = `${upload.purpose}.${upload.contentType.replace("image/", "")}`;
    // The folder and the ticket name the person alone, with no organization or matter.
    return issueTicket(ctx, `user_${user._id}/${upload.purpose}`, { ...upload, filename, userId: user._id });
  },
});

// Large files go up in parts

export const startMultipartUpload = action({
  /** All parts but the last have `partBytes`. */
  args: { matterId: v.id("projects"), ...file, partBytes: v.optional(v.number()) },
  // The order matters: the ticket supplies the key, the storage opens an upload under that key and
  // names it, and the name is then noted on the ticket. Until that is done, `requireUpload`
  // refuses each further step, since it compares the upload id.
  handler: async (
    ctx,
    { partBytes = USUAL_PART_BYTES, ...args },
  ): Promise<{ uploadId: string; storageKey: string; fileType: FileType }> => {
    // `signUploadPart` works out the length of each part from this number, which a zero, a
    // negative number or a fraction would spoil.
    if (!Number.isInteger(partBytes) || partBytes < 1) invalid("The size of the parts is no number of bytes.");
    if (args.sizeBytes > MAX_MULTIPART_BYTES) invalid("Files may have at most 20 GB.");
    const storageKey = await ctx.runMutation(internal.storage.issueForMatter, args);
    // The same object goes into the signature and into the request, because a signed header must
    // arrive just as it was signed.
    const headers = { "content-type": args.contentType };
    const address = await signedAddress({ method: "POST", key: storageKey, query: { uploads: "" }, headers });
    const answer = await send(address, { method: "POST", headers });
    // The answer is XML of which a single element is needed. If it is missing, the upload can't go
    // on, since each later step has to name it.
    const uploadId = /<UploadId>([^<]+)<\/UploadId>/.exec(await answer.text())?.[1];
    if (!uploadId) throw new Error("The storage began an upload without naming it.");
    await ctx.runMutation(internal.storage.noteUpload, { storageKey, uploadId, partBytes });
    return { uploadId, storageKey, fileType: fileTypeOf(args.filename) };
  },
});

export const signUploadPart = action({
  args: { ...part, partNumber: v.number() },
  handler: async (ctx, { partNumber, ...upload }): Promise<{ uploadUrl: string }> => {
    if (!Number.isInteger(partNumber) || partNumber < 1) invalid("Parts are numbered from 1.");
    // The sizes come from the ticket, so the lengths signed below follow what was declared at the
    // start and not what the caller says now.
    const { sizeBytes, partBytes } = await ctx.runMutation(internal.storage.requireUpload, upload);
    // What is left of the file from this part on. For a file of 150 bytes in parts of 64, part 3
    // has 150 - 128 = 22 left and gets 22; part 4 would have -42 and is refused.
    const rest = sizeBytes - (partNumber - 1) * partBytes;
    if (rest <= 0) invalid("The file has fewer parts.");
    const query = { partNumber: String(partNumber), uploadId: upload.uploadId };
    // The length is part of the signature, so the address is good for a part of just this many
    // bytes.
    const headers = { "content-length": String(Math.min(rest, partBytes)) };
    return { uploadUrl: await signedAddress({ method: "PUT", key: upload.storageKey, query, headers }) };
  },
});

export const completeMultipartUpload = action({
  args: { ...part, parts: v.array(v.object({ partNumber: v.number(), etag: v.string() })) },
  handler: async (ctx, { parts, ...upload }): Promise<null> => {
    await ctx.runMutation(internal.storage.requireUpload, upload);
    // The list has to be in ascending order of part number, while callers may send it in the order
    // in which the parts were done. The numbers are compared as numbers, so 10 comes after 9, and
    // `toSorted` leaves the argument as it was. The tag is escaped because it goes into XML as the
    // caller sent it.
    const entries = parts
      .toSorted((a, b) => a.partNumber - b.partNumber)
      .map(
        ({ partNumber, etag }) => `<Part><PartNumber>${partNumber}</PartNumber><ETag>${escapeXml(etag)}</ETag></Part>`,
      );
    const query = { uploadId: upload.uploadId };
    // Of two calls at once the slower one could put other parts in the place of a file that has been read.
    const headers = { "if-none-match": "*" };
    const answer = await send(await signedAddress({ method: "POST", key: upload.storageKey, query, headers }), {
      method: "POST",
      headers,
      body: `<CompleteMultipartUpload>${entries.join("")}</CompleteMultipartUpload>`,
    });
    // The storage may find a fault only after it has answered 200.
    const text = await answer.text();
    // `send` looks at the status alone, so the body has to be searched here. The error quotes no
    // more than 300 characters of it.
    if (text.includes("<Error>")) throw new Error(`The storage could not join the parts: ${text.slice(0, 300)}`);
    return null;
  },
});

export const abortMultipartUpload = action({
  args: part,
  handler: async (ctx, upload): Promise<null> => {
    // The ticket is marked as aborted before the storage is told, so no further part is signed
    // even if the deletion fails. A ticket that is already aborted passes here too, so the call
    // can be repeated.
    await ctx.runMutation(internal.storage.requireUpload, { ...upload, abort: true });
    const query = { uploadId: upload.uploadId };
    await send(await signedAddress({ method: "DELETE", key: upload.storageKey, query }), { method: "DELETE" });
    return null;
  },
});

export const noteUpload = internalMutation({
  args: { storageKey: v.string(), uploadId: v.string(), partBytes: v.number() },
  handler: async (ctx, { storageKey, ...upload }) => {
    const ticket = await findTicket(ctx, storageKey);
    // Without a ticket nothing is noted, and `requireUpload` then refuses the steps that follow.
    if (ticket) await ctx.db.patch(ticket._id, upload);
  },
});

/** Only who began an upload goes on with it, and only until it has become a document. */
export const requireUpload = internalMutation({
  args: { ...part, abort: v.optional(v.boolean()) },
  handler: async (
    ctx,
    { matterId, storageKey, uploadId, abort },
  ): Promise<{ sizeBytes: number; partBytes: number }> => {
    await requireRecord(ctx, "contribute", matterId);
    const user = await requireUser(ctx);
    const ticket = await findTicket(ctx, storageKey);
    // Each of these must agree. A ticket whose upload wasn't begun in parts has no upload id,
    // which equals no text that a caller can send.
    if (!ticket || ticket.matterId !== matterId || ticket.userId !== user._id || ticket.uploadId !== uploadId) {
      return forbid("contribute");
    }
    if (ticket.state !== "issued" && !abort) return forbid("contribute");
    // Only an issued ticket becomes aborted; one in another state keeps it.
    if (abort && ticket.state === "issued") await ctx.db.patch(ticket._id, { state: "aborted" });
    return { sizeBytes: ticket.sizeBytes, partBytes: ticket.partBytes ?? USUAL_PART_BYTES };
  },
});

// Downloads

export const requestDownloadUrl = action({
  args: { documentId: v.id("documents"), disposition: attachment },
  handler: async (ctx, { documentId, disposition }): Promise<{ downloadUrl: string; expiresInSeconds: number }> => {
    const found = await findToRead(ctx, documentId);
    if (!found) return notFound("This document is no longer there, or not open to you.");
    const { storageKey, filename } = found.document;
    // A guest gets the key that `keyForGuests` answers, not the one on the record.
    const key = found.byGuest ? await keyForGuests(storageKey) : storageKey;
    // The file name is passed on only if an attachment was asked for; otherwise the second
    // argument is undefined.
    const downloadUrl = await downloadAddress(key, disposition && filename);
    return { downloadUrl, expiresInSeconds: ADDRESS_LIFETIME_S };
  },
});

export const requestVersionDownloadUrl = action({
  args: { versionId: v.id("documentVersions"), disposition: attachment },
  handler: async (ctx, { versionId, disposition }): Promise<{ downloadUrl: string }> => {
    const version = await ctx.runQuery(internal.storage.versionToRead, { versionId });
    if (!version) return notFound("This version is no longer there, or not open to you.");
    // Noted before an address exists: if the note fails, the action throws and support gets no
    // file.
    if (version.bySupport)
      await ctx.runMutation(internal.supportAccess.noteDownload, { documentId: version.documentId });
    const key = version.byGuest ? await keyForGuests(version.storageKey) : version.storageKey;
    return { downloadUrl: await downloadAddress(key, disposition && version.filename) };
  },
});

export const requestRenditionUrl = action({
  args: { documentId: v.id("documents"), soft: v.optional(v.literal(true)), disposition: attachment },
  handler: async (
    ctx,
    { documentId, soft, disposition },
  ): Promise<{ downloadUrl?: string; expiresInSeconds?: number }> => {
    // The condition is passed along so that only a document with a preview is found. The empty
    // object stands in for null, which can't be taken apart.
    const { document } = (await findToRead(ctx, documentId, (found) => previewKey(found) !== undefined)) ?? {};
    const key = document && previewKey(document);
    // With `soft`, a missing preview gives an empty answer in place of an error. The same goes for
    // a document that isn't open to the caller.
    if (!document || !key) return soft ? {} : notFound("There is no preview of this document.");
    // The name must fit the file that is sent, not the original: "brief.docx" with a PDF as its
    // preview is saved as "brief.pdf".
    const name = disposition && withExtension(document.filename, extensionOf(key));
    return { downloadUrl: await downloadAddress(key, name), expiresInSeconds: ADDRESS_LIFETIME_S };
  },
});

/**
 * An image goes first and needs no further test. A PDF counts only once its status is "ready", so
 * a key that is on the record earlier isn't handed out.
 */
const previewKey = ({ imageRenditionKey, pdfRenditionStatus, pdfRenditionKey }: Doc<"documents">) =>
  imageRenditionKey ?? (pdfRenditionStatus === "ready" ? pdfRenditionKey : undefined);

export const requestAvatarUrl = action({
  args: { key: v.string() },
  handler: async (ctx, { key }): Promise<{ downloadUrl: string }> => {
    // The key comes straight from the caller, and without this test an address would be made for
    // whatever key was sent.
    if (!(await ctx.runQuery(internal.storage.isAvatar, { key })))
      return refuse("NOT_FOUND", "There is no such photo.");
    return { downloadUrl: await downloadAddress(key) };
  },
});

export const documentToRead = internalQuery({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    // Null if the caller may not read the document. Otherwise the answer also says whether support
    // or a guest is asking, on which the key and the note of the download depend.
    return document && { document, ...(await callerOf(ctx, document)) };
  },
});

export const versionToRead = internalQuery({
  args: { versionId: v.id("documentVersions") },
  handler: async (ctx, { versionId }) => {
    const version = await findRecord(ctx, "read", "documentVersions", versionId);
    const document = version && (await ctx.db.get(version.documentId));
    // The right to read the version isn't enough: it must also be among those that
    // `versionsToRead` gives for its document.
    if (!document || !(await versionsToRead(ctx, document)).some(({ _id }) => _id === versionId)) return null;
    // The name is taken from the document, so its versions are downloaded under the name it has
    // now.
    const { _id: documentId, filename } = document;
    return { storageKey: version.storageKey, documentId, filename, ...(await callerOf(ctx, document)) };
  },
});

async function callerOf(ctx: QueryCtx, { organizationId, matterId }: Doc<"documents">) {
  const matter = matterId && (await ctx.db.get(matterId));
  return {
    bySupport: await isSupport(ctx, organizationId),
    byGuest: matter ? await isGuest(ctx, matter) : false,
  };
}

export const isAvatar = internalQuery({
  args: { key: v.string() },
  handler: async (ctx, { key }): Promise<boolean> => {
    // Being signed in is enough to see a photo; no common organization is asked for.
    if (!(await ctx.auth.getUserIdentity())) return false;
    const ticket = await ctx.db
      .query("uploadTickets")
      .withIndex("by_key", (q) => q.eq("storageKey", key))
      .unique();
    // An issued ticket isn't enough, since it shows only that an upload was allowed. `unique`
    // throws if two tickets ever had the same key.
    return ticket?.purpose === "avatar" && ticket.state === "registered";
  },
});

/** Removes files that no record names any more. */
export const deleteObjects = internalAction({
  args: { keys: v.array(v.string()) },
  handler: async (_ctx, { keys }) => {
    // The keys of the copies for guests are added, and `allSettled` lets each deletion run to its
    // end even if another fails. The first failure is thrown afterwards, so the run still counts
    // as failed.
    const results = await Promise.allSettled(keys.flatMap(withCopyForGuests).map(deleteObject));
    const failed = results.find((result) => result.status === "rejected");
    if (failed) throw failed.reason;
  },
});

async function send(address: string, request: RequestInit): Promise<Response> {
  const response = await fetch(address, request);
  // `fetch` doesn't throw on an answer such as 403 or 500, so the status is tested here. The
  // message leaves out the address, because that carries a signature.
  if (!response.ok) throw new Error(`The storage answered ${response.status} to an upload.`);
  return response;
}
