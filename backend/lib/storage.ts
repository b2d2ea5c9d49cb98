/*
 * Gives out storage keys and signed addresses, and reads, writes and removes the stored objects.
 * For an upload, `issueTicket` notes a fresh key in the database, `uploadTicket` turns that key
 * into an address to PUT to, and `consumeTicket` later takes the key for its user, once. The
 * file's type is read from the ending of a name or key. Every request to the storage goes through
 * `signedAddress`.
 */
import { type PresignRequest, presign } from "../../shared/presign";
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { invalid, refuse } from "./errors";
import { cleanFileName, extensionOf } from "./paths";
import { storageAccess } from "./services";

export type FileType = Doc<"documents">["fileType"];
export type UploadTicket = {
  uploadUrl: string;
  requiredHeaders: Record<string, string>;
  storageKey: string;
  fileType: FileType;
};

/**
 * One hour, the lifetime of an address unless its request brings another.
 */
export const ADDRESS_LIFETIME_S = 3600;
export const MIB = 1024 * 1024;

/**
 * Kinds that are handled alike share a type, such as "docm" with "docx". An ending that isn't
 * listed becomes "other" in `fileTypeOf`.
 */
const FILE_TYPES: Record<string, FileType> = {
  pdf: "pdf",
  docx: "docx",
  docm: "docx",
  doc: "doc",
  xlsx: "xlsx",
  xlsm: "xlsx",
  pptx: "pptx",
  eml: "eml",
  msg: "msg",
  ...Object.fromEntries(
    ["jpg", "jpeg", "png", "gif", "webp", "bmp", "tif", "tiff", "heic", "heif"].map((name) => [name, "image" as const]),
  ),
  ...Object.fromEntries(["mp3", "m4a", "wav", "aac", "ogg", "flac", "wma"].map((name) => [name, "audio" as const])),
  ...Object.fromEntries(
    ["mp4", "mov", "avi", "mkv", "webm", "m4v", "wmv", "mpg", "mpeg"].map((name) => [name, "video" as const]),
  ),
};

export const fileTypeOf = (filename: string): FileType => FILE_TYPES[extensionOf(filename)] ?? "other";

type Ticket = Omit<Doc<"uploadTickets">, "_id" | "_creationTime" | "storageKey" | "state">;

export function newKey(folder: string, filename: string): string {
  // Each run of other characters becomes one underscore, so "a (b).pdf" turns into "a _b_.pdf"
  // here.
  const name = cleanFileName(filename).replace(/[^\w.\- ]+/g, "_");
  // The random part keeps files of the same name apart. A long name is cut at the front, because
  // `uploadTicket` reads the file type from the ending of the key.
  return `${folder}/${crypto.randomUUID()}/${name.slice(-120)}`;
}

/** Gives out a new storage key. `folder` tells whose it is: callers read the matter from it. */
export async function issueTicket(ctx: MutationCtx, folder: string, ticket: Ticket): Promise<string> {
  // Zero is let through, so an empty file may be uploaded; NaN, infinity and negative sizes are
  // not.
  if (!Number.isFinite(ticket.sizeBytes) || ticket.sizeBytes < 0) invalid("The size of the file is missing.");
  const storageKey = newKey(folder, ticket.filename ?? "file");
  await ctx.db.insert("uploadTickets", { ...ticket, storageKey, state: "issued" });
  return storageKey;
}

export const matterFolder = (matter: Doc<"projects">) => `org_${matter.organizationId}/matter_${matter._id}`;
export const libraryFolder = (party: Doc<"parties">) => `org_${party.organizationId}/client_${party._id}`;

/**
 * `unique` throws if two tickets ever had the same key, in place of picking one of them.
 */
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
  // A key without a ticket ends here too, since `undefined` is no user's id; the answer doesn't
  // tell which condition failed.
  if (ticket?.userId !== userId || ticket.state !== "issued") {
    return refuse("FORBIDDEN", "This file was not uploaded for you. Please upload it again.");
  }
  // Check and change belong to one transaction, so of two calls with the same key the later one
  // finds it "registered" and is refused.
  await ctx.db.patch(ticket._id, { state: "registered" });
  return ticket;
}

/** The answer to an upload request: one PUT to a signed address. */
export async function uploadTicket(storageKey: string, contentType: string): Promise<UploadTicket> {
  // The same headers go into the signing and back to the caller, who has to send them with the
  // PUT.
  const requiredHeaders = { "content-type": contentType };
  const uploadUrl = await signedAddress({ method: "PUT", key: storageKey, headers: requiredHeaders });
  return { uploadUrl, requiredHeaders, storageKey, fileType: fileTypeOf(storageKey) };
}

/** A download address; with `saveAs` a browser saves the file under that name in place of showing it. */
export function downloadAddress(key: string, saveAs?: string): Promise<string> {
  // The name is percent-encoded as UTF-8, so "Café.pdf" is sent as "Caf%C3%A9.pdf".
  const disposition = saveAs && `attachment; filename*=UTF-8''${encodeURIComponent(saveAs)}`;
  return signedAddress({
    method: "GET",
    key,
    query: disposition ? { "response-content-disposition": disposition } : {},
  });
}

export function signedAddress(request: PresignRequest): Promise<string> {
  // The request is spread last, so a lifetime of its own would replace the default.
  return presign(storageAccess(), { expiresInSeconds: ADDRESS_LIFETIME_S, ...request });
}

export async function readObject(key: string, firstBytes?: number): Promise<ArrayBuffer> {
  // Range ends are inclusive: 512 bytes are asked for as "bytes=0-511". Without a number, or with
  // 0, the whole file is read.
  const headers: Record<string, string> = firstBytes ? { range: `bytes=0-${firstBytes - 1}` } : {};
  const response = await fetch(await signedAddress({ method: "GET", key }), { headers });
  if (!response.ok) throw new Error(`The storage answered ${response.status} when a file was read.`);
  return response.arrayBuffer();
}

export async function writeObject(key: string, body: ArrayBuffer | string, contentType: string): Promise<void> {
  const headers = { "content-type": contentType };
  // `fetch` sends exactly the headers that were signed.
  const response = await fetch(await signedAddress({ method: "PUT", key, headers }), { method: "PUT", headers, body });
  if (!response.ok) throw new Error(`The storage answered ${response.status} when a file was written.`);
}

export async function deleteObject(key: string): Promise<void> {
  const response = await fetch(await signedAddress({ method: "DELETE", key }), { method: "DELETE" });
  // An object that is already gone counts as removed, so a removal can be repeated.
  if (!response.ok && response.status !== 404) {
    throw new Error(`The storage answered ${response.status} when a file was removed.`);
  }
}
