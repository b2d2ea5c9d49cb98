/** Moves file bytes between allowed addresses and this machine: watched, repeated after a cut, and resumed. */
import { constants, renameSync, utimesSync } from "node:fs";
import { type FileHandle, mkdir, open, rm, stat } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { ReadableStream } from "node:stream/web";
import { errorCode } from "../../shared/reports";
import { gatherWrites } from "./gathered-writes";
import { type Answer, httpGet } from "./http-get";
import { networkFailure, RETRYABLE_STATUSES, resilientFetch } from "./network";
import { type TransferOptions, type Watchdog, withRetries, withWatchdog } from "./transfer-attempts";
import { HttpTransferError, RedirectRefusedError, TransferTooLargeError } from "./transfer-errors";

const MAX_REDIRECTS = 5;
const MAX_NAME_BYTES = 255;
/** Larger pieces are sent faster, but on a slow line each must go out within the stall limit. */
const UPLOAD_PIECE_BYTES = 256 * 1024;

type PutResult = { ok: boolean; status: number };

/** Downloads into a file, which appears only when it is whole. */
export async function streamToFile(
  url: string,
  dest: string,
  options: TransferOptions = {},
): Promise<{ bytes: number }> {
  const part = partFileOf(dest);
  const verifyDest = async () => options.verifyDest?.();
  await verifyDest();
  try {
    const version: FileVersion = {};
    const bytes = await withRetries(options, () =>
      withWatchdog(options.stallMs, "Download", options.signal, (watchdog) =>
        downloadPart(url, part, version, watchdog, options),
      ),
    );
    await verifyDest();
    if (options.modified !== undefined) utimesSync(part, options.modified / 1000, options.modified / 1000);
    await options.beforeCommit?.(part);
    // At once: what was just found in the place may not change before it is replaced.
    renameSync(part, dest);
    return { bytes };
  } catch (error) {
    await rm(part, { force: true }).catch(() => undefined);
    throw error;
  }
}

/** Beside the file, under a name that a disk takes even where the file's own leaves no room for an ending. */
function partFileOf(dest: string): string {
  const excess = Buffer.byteLength(`${basename(dest)}.part`) - MAX_NAME_BYTES;
  return `${excess > 0 ? dest.slice(0, -excess) : dest}.part`;
}

/** Downloads the whole body into memory. */
export function fetchAllBytes(url: string, options: TransferOptions = {}): Promise<Buffer> {
  return withRetries(options, () =>
    withWatchdog(options.stallMs, "Download", options.signal, async (watchdog) => {
      const response = await requestOk(url, WHOLE, watchdog, options);
      checkDeclaredLength(response, 0, options);
      const chunks: Uint8Array[] = [];
      const count = await readBody(response, 0, watchdog, options, async (chunk) => void chunks.push(chunk));
      return Buffer.concat(chunks, count);
    }),
  );
}

export async function putBytes(
  url: string,
  headers: Record<string, string>,
  body: Uint8Array,
  options: TransferOptions = {},
): Promise<PutResult> {
  const { ok, status } = await put(url, headers, body.byteLength, options, async () => ({ body, close: () => {} }));
  return { ok, status };
}

export async function putFile(
  url: string,
  headers: Record<string, string>,
  absPath: string,
  options: TransferOptions = {},
): Promise<PutResult> {
  const { size } = await stat(absPath);
  // A range needs a last byte, which an empty file has not.
  if (size === 0) return putBytes(url, headers, new Uint8Array(), options);
  const { ok, status } = await putFileRange(url, headers, absPath, 0, size - 1, options);
  return { ok, status };
}

/** Uploads the bytes from `start` to `end`, both included: one part of an upload in parts. */
export function putFileRange(
  url: string,
  headers: Record<string, string>,
  absPath: string,
  start: number,
  end: number,
  options: TransferOptions = {},
): Promise<PutResult & { etag: string | null }> {
  return put(url, headers, end - start + 1, options, async (watchdog) => {
    // Opened first: a stream that can't open its file says so before anybody listens, which would end the process.
    const handle = await open(absPath);
    const file = handle.createReadStream({ start, end, highWaterMark: UPLOAD_PIECE_BYTES });
    file.on("error", () => undefined);
    let sent = 0;
    const chunks = async function* () {
      for await (const chunk of file) {
        sent += chunk.length;
        watchdog.bump();
        options.onProgress?.(sent);
        yield chunk as Uint8Array;
      }
    };
    return { body: ReadableStream.from(chunks()), close: () => file.destroy() };
  });
}

/** The headers with the body's true length, whatever the caller had put there. */
export function withContentLength(headers: Record<string, string>, bytes: number): Record<string, string> {
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== "content-length");
  return { ...Object.fromEntries(others), "content-length": String(bytes) };
}

/** Asks for a file, and follows it to where it has moved: each new address is checked before anything is sent there. */
export async function request(
  url: string,
  headers: Record<string, string>,
  watchdog: Watchdog,
  { checkRedirect }: Pick<TransferOptions, "checkRedirect">,
): Promise<Answer> {
  let address = url;
  for (let hop = 0; ; hop++) {
    const response = await httpGet(address, headers, watchdog.signal).catch((error) => {
      throw watchdog.signal.aborted ? error : networkFailure(address, 1, error);
    });
    const location = response.header("location");
    if (response.status < 300 || response.status > 399 || !location) return response;
    response.drop();
    if (hop === MAX_REDIRECTS) throw new RedirectRefusedError("too many redirects");
    if (!URL.canParse(location, address)) throw new RedirectRefusedError("not an address");
    address = new URL(location, address).href;
    try {
      checkRedirect?.(address);
    } catch {
      throw new RedirectRefusedError("not an allowed address");
    }
    watchdog.bump();
  }
}

async function requestOk(
  url: string,
  headers: Record<string, string>,
  watchdog: Watchdog,
  options: TransferOptions,
): Promise<Answer> {
  const response = await request(url, headers, watchdog, options);
  watchdog.bump();
  if (response.status >= 200 && response.status <= 299) return response;
  response.drop();
  throw new HttpTransferError(response.status, response.statusText);
}

/** Offsets count the file's own bytes. */
const WHOLE = { "accept-encoding": "identity" };

/** The version of the file that the part on disk belongs to, as the server names it. */
type FileVersion = { etag?: string };

/** Goes on where the part file ends, or begins anew when the server has another version of the file by now. */
async function downloadPart(
  url: string,
  part: string,
  version: FileVersion,
  watchdog: Watchdog,
  options: TransferOptions,
): Promise<number> {
  let offset = version.etag ? await sizeOf(part) : 0;
  const rest = { ...WHOLE, range: `bytes=${offset}-`, "if-range": version.etag ?? "" };
  let response = await requestOk(url, offset > 0 ? rest : WHOLE, watchdog, options);
  if (offset > 0 && response.status === 206 && !goesOn(response, offset, version)) {
    response.drop();
    response = await requestOk(url, WHOLE, watchdog, options);
    offset = 0;
  }
  if (response.status !== 206) offset = 0;

  checkDeclaredLength(response, offset, options);
  await options.verifyDest?.();
  const file = offset > 0 ? await open(part, APPEND) : await openFresh(part, options);
  if (offset === 0) version.etag = strongEtag(response);
  const writes = gatherWrites(file);
  try {
    // What has arrived before a cut is written as well: the next attempt goes on from there.
    return await readBody(response, offset, watchdog, options, writes.write).finally(writes.finish);
  } finally {
    await file.close().catch(() => undefined);
  }
}

/** Never through a link that somebody put in the part file's place. */
const WRITE = constants.O_WRONLY | (constants.O_NOFOLLOW ?? 0);
const APPEND = WRITE | constants.O_APPEND;
const CREATE = WRITE | constants.O_CREAT | constants.O_EXCL;

/** Thousands of files may come one after another: their folder is made, and their place cleared, only where it must be. */
async function openFresh(part: string, { verifyDest }: TransferOptions): Promise<FileHandle> {
  try {
    return await open(part, CREATE);
  } catch (error) {
    if (errorCode(error) === "ENOENT") {
      await mkdir(dirname(part), { recursive: true });
      await verifyDest?.();
    } else if (errorCode(error) === "EEXIST") await rm(part, { force: true });
    else throw error;
    return open(part, CREATE);
  }
}

/** Hands the body on chunk by chunk and gives the count, which starts at `offset`. */
async function readBody(
  response: Answer,
  offset: number,
  watchdog: Watchdog,
  options: TransferOptions,
  take: (chunk: Uint8Array) => Promise<void>,
): Promise<number> {
  const { maxBytes = Number.POSITIVE_INFINITY, onProgress } = options;
  let count = offset;
  for await (const chunk of response.body) {
    watchdog.bump();
    count += chunk.length;
    if (count > maxBytes) throw new TransferTooLargeError(count, maxBytes);
    await take(chunk);
    onProgress?.(count);
  }
  // What had arrived unread when the exchange was given up is gone, and the body then seems to end early.
  watchdog.signal.throwIfAborted();
  return count;
}

function checkDeclaredLength(response: Answer, offset: number, { maxBytes }: TransferOptions): void {
  const total = offset + Number(response.header("content-length") ?? 0);
  if (maxBytes === undefined || total <= maxBytes) return;
  response.drop();
  throw new TransferTooLargeError(total, maxBytes);
}

type Body = { body: Uint8Array | ReadableStream; close: () => void };

async function put(
  url: string,
  headers: Record<string, string>,
  bytes: number,
  options: TransferOptions,
  openBody: (watchdog: Watchdog) => Promise<Body>,
): Promise<PutResult & { etag: string | null }> {
  return withRetries(options, () =>
    withWatchdog(options.stallMs, "Upload", options.signal, async (watchdog) => {
      const { body, close } = await openBody(watchdog);
      try {
        const { signal } = watchdog;
        const init = { ...SENT_ONCE, method: "PUT", headers: withContentLength(headers, bytes), body, signal };
        const response = await resilientFetch(url, init as RequestInit, SENT_BY_US).catch(refuseRedirect);
        watchdog.bump();
        await response.body?.cancel().catch(() => undefined);
        const { ok, status, statusText } = response;
        if (RETRYABLE_STATUSES.has(status)) throw new HttpTransferError(status, statusText);
        return { ok, status, etag: response.headers.get("etag") };
      } finally {
        close();
      }
    }),
  );
}

/**
 * An upload goes where its address was signed for, or nowhere. Only with these options does `fetch` know that the body
 * is sent once: for a redirect, or for a question of the server's to the user, it would keep all of it in memory.
 */
const SENT_ONCE = { redirect: "error", window: null, duplex: "half" };

/** The attempts and their time limits are counted here. */
const SENT_BY_US = { attempts: 1, attemptTimeoutMs: 0 };

function refuseRedirect(error: unknown): never {
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    if (cause.message === "unexpected redirect") throw new RedirectRefusedError("not an allowed address");
  }
  throw error;
}

/** Not every server heeds the condition: the rest may be that of another version. */
function goesOn(response: Answer, offset: number, { etag }: FileVersion): boolean {
  const isRest = response.header("content-range")?.startsWith(`bytes ${offset}-`) ?? false;
  return isRest && (response.header("etag") ?? etag) === etag;
}

/** None for a packed file: the part on disk is not, so that no range of the one fits the other. */
function strongEtag(response: Answer): string | undefined {
  if (response.header("content-encoding")) return undefined;
  const etag = response.header("etag");
  return etag?.startsWith('"') ? etag : undefined;
}

async function sizeOf(path: string): Promise<number> {
  return (await stat(path).catch(() => undefined))?.size ?? 0;
}
