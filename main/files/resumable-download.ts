/** Downloads files: watched, repeated after a cut, and resumed. */
import { constants, renameSync, utimesSync } from "node:fs";
import { type FileHandle, mkdir, open, rm, stat } from "node:fs/promises";
import { dirname } from "node:path";
import { errorCode } from "../../shared/reports";
import { networkFailure } from "../account/network";
import { gatherWrites } from "./gathered-writes";
import { type Answer, httpGet } from "./http-get";
import { placeBeside } from "./replace-file";
import { type TransferOptions, type Watchdog, withRetries, withWatchdog } from "./transfer-attempts";
import { HttpTransferError, RedirectRefusedError, TransferTooLargeError } from "./transfer-errors";

const MAX_REDIRECTS = 5;

/** Downloads into a file, which appears only when it is whole. */
export async function streamToFile(
  url: string,
  dest: string,
  options: TransferOptions = {},
): Promise<{ bytes: number }> {
  const part = placeBeside(dest);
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

/** Asks for a file, and follows it to where it has moved: each new address is checked before anything is sent there. */
async function request(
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
