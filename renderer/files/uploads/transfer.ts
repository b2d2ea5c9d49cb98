/** Sends the bytes of one file to the storage: whole, in parts, or from disk through the desktop process. */
import type { FunctionArgs, FunctionReference, FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { Api } from "../../../bridge/channels";
import { uploadRefusal } from "../../../shared/full-disk";
import { errName, reportCaught } from "../../kit";

/** A file that was picked in the system's own dialog: only the desktop process reads it. */
export type NativeFileRef = { native: true; absPath: string; name: string; size: number; type: "" };
export type UploadFile = File | NativeFileRef;

// biome-ignore lint/suspicious/noExplicitAny: what a reference takes and answers is read from it below
type Call<F extends FunctionReference<any>> = (args: FunctionArgs<F>) => Promise<FunctionReturnType<F>>;

/** What an upload calls; `useUploadCallers` binds them. */
export type UploadCallers = {
  requestUpload: Call<typeof backend.storage.requestUploadUrl>;
  startMultipart: Call<typeof backend.storage.startMultipartUpload>;
  signPart: Call<typeof backend.storage.signUploadPart>;
  completeMultipart: Call<typeof backend.storage.completeMultipartUpload>;
  abortMultipart: Call<typeof backend.storage.abortMultipartUpload>;
  createDocument: Call<typeof backend.documents.create>;
  nativePut?: Api["intake"]["put"];
  withdrawNativePut?: Api["intake"]["withdraw"];
};

/** Whoever chose the file has to choose it again: what was compared is no longer there. */
export class ChangedFileError extends Error {
  override name = "ChangedFileError";
}

type Headers = Readonly<Record<string, string>>;
export type Put = (
  url: string,
  body: Blob,
  headers: Headers,
  onProgress: (loaded: number, total: number) => void,
) => Promise<string | undefined>;
type Wait = (ms: number) => Promise<void>;

/** Files above the threshold go up in parts of this size. */
export const PARTS = { thresholdBytes: 200 * 1024 ** 2, sizeBytes: 64 * 1024 ** 2 };
const PART_ATTEMPTS = 3;
const PART_RETRY_DELAYS_MS = [1000, 3000];
const STALL_MS = 90_000;
const STALL_CHECK_MS = 5000;

export const isNativeRef = (file: UploadFile): file is NativeFileRef => "native" in file && file.native;

/** What one attempt to store a file needs; `onFraction` hears how much of the file has been sent. */
export type Transfer = {
  matterId: Id<"projects">;
  file: UploadFile;
  contentType: string;
  callers: UploadCallers;
  /** The files that share a few connections. */
  batch?: string;
  onFraction: (fraction: number) => void;
  /** Takes the file back while it waits to be sent. */
  withdrawal?: AbortSignal;
  put: Put;
  wait: Wait;
  partBytes: number;
};
export type Stored = {
  storageKey: string;
  fileType: FunctionReturnType<typeof backend.storage.requestUploadUrl>["fileType"];
};

/** Stores a file, a large one in parts; the storage takes no others whole. */
export const storeFile = (transfer: Transfer, thresholdBytes: number, onTicket: () => void): Promise<Stored> =>
  transfer.file.size > thresholdBytes ? uploadViaMultipart(transfer) : uploadWhole(transfer, onTicket);

async function uploadWhole(transfer: Transfer, onTicket: () => void): Promise<Stored> {
  const { matterId, file, contentType, callers, batch, onFraction, withdrawal, put } = transfer;
  const ticket = await callers.requestUpload({ matterId, filename: file.name, contentType, sizeBytes: file.size });
  withdrawal?.throwIfAborted();
  onTicket();
  if (isNativeRef(file)) {
    withdrawal?.addEventListener("abort", () => callers.withdrawNativePut?.(ticket.uploadUrl));
    const upload = { absPath: file.absPath, url: ticket.uploadUrl, headers: ticket.requiredHeaders, batch };
    await nativePutOrThrow(callers, upload, (sent) => onFraction(sent / Math.max(1, file.size)));
  } else {
    await put(ticket.uploadUrl, file, ticket.requiredHeaders, (loaded, total) =>
      onFraction(loaded / Math.max(1, total)),
    );
  }
  return { storageKey: ticket.storageKey, fileType: ticket.fileType };
}

async function uploadViaMultipart(transfer: Transfer): Promise<Stored> {
  const { matterId, file, contentType, callers, partBytes } = transfer;
  const start = { matterId, filename: file.name, contentType, sizeBytes: file.size, partBytes };
  const { uploadId, storageKey, fileType } = await callers.startMultipart(start);
  const upload = { matterId, storageKey, uploadId };
  try {
    const parts: { partNumber: number; etag: string }[] = [];
    for (let from = 0; from < file.size; from += partBytes) {
      const part = { number: parts.length + 1, from, to: Math.min(from + partBytes, file.size) };
      parts.push({ partNumber: part.number, etag: await uploadPart(transfer, upload, part) });
      transfer.onFraction(part.to / file.size);
    }
    await callers.completeMultipart({ ...upload, parts });
  } catch (error) {
    callers
      .abortMultipart(upload)
      .catch((failure: unknown) => reportCaught("upload-abort", errName(failure), { matterId }));
    throw error;
  }
  return { storageKey, fileType };
}

async function uploadPart(
  transfer: Transfer,
  upload: { matterId: Id<"projects">; storageKey: string; uploadId: string },
  part: { number: number; from: number; to: number },
): Promise<string> {
  const { file, callers, batch, onFraction, put, wait } = transfer;
  const onSent = (sent: number) => onFraction((part.from + sent) / file.size);
  for (let attempt = 1; ; attempt++) {
    try {
      const { uploadUrl } = await callers.signPart({ ...upload, partNumber: part.number });
      if (!isNativeRef(file)) return (await put(uploadUrl, file.slice(part.from, part.to), {}, onSent)) ?? "";
      const range = { absPath: file.absPath, url: uploadUrl, headers: {}, start: part.from, end: part.to - 1, batch };
      return (await nativePutOrThrow(callers, range, onSent)) ?? "";
    } catch (error) {
      if (attempt === PART_ATTEMPTS || error instanceof ChangedFileError) throw error;
      await wait(PART_RETRY_DELAYS_MS[attempt - 1] ?? 0);
    }
  }
}

async function nativePutOrThrow(
  { nativePut }: UploadCallers,
  ...[upload, onSent]: Parameters<Api["intake"]["put"]>
): Promise<string | null> {
  if (!nativePut) throw new Error("This file was picked natively but the host cannot upload from disk.");
  const reply = await nativePut(upload, onSent);
  if (reply.isChanged) throw new ChangedFileError();
  if (!reply.ok) throw uploadRefusal(reply.status, `Upload failed (${reply.status || "no response"}).`);
  return reply.etag;
}

/** A PUT from the page, given up when nothing moves any more; answers the ETag. */
export const xhrPut: Put = (url, body, headers, onProgress) =>
  new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open("PUT", url);
    for (const [name, value] of Object.entries(headers)) {
      try {
        request.setRequestHeader(name, value);
      } catch {
        reportCaught("upload-headers", "set-header-blocked");
      }
    }
    let lastMove = Date.now();
    const watchdog = setInterval(() => {
      if (Date.now() - lastMove <= STALL_MS) return;
      clearInterval(watchdog);
      reject(new Error("S3 upload stalled (no progress for 90s)"));
      request.abort();
    }, STALL_CHECK_MS);
    request.upload.onprogress = (event) => {
      lastMove = Date.now();
      if (event.lengthComputable) onProgress(event.loaded, event.total);
    };
    request.onload = () => {
      clearInterval(watchdog);
      if (request.status < 200 || request.status > 299) {
        const answer = request.responseText.slice(0, 200);
        reject(uploadRefusal(request.status, `S3 upload failed (${request.status}): ${answer}`));
        return;
      }
      onProgress(body.size, body.size);
      resolve(request.getResponseHeader("ETag") ?? undefined);
    };
    request.onerror = () => {
      clearInterval(watchdog);
      reject(new Error("S3 upload network error"));
    };
    request.send(body);
  });
