/** Uploads bytes and files, whole or in parts: watched, and repeated after a cut. */
import { open, stat } from "node:fs/promises";
import { networkFailure, RETRYABLE_STATUSES } from "../account/network";
import { httpPut, type PutBody } from "./http-put";
import { type TransferOptions, type Watchdog, withRetries, withWatchdog } from "./transfer-attempts";
import { HttpTransferError, RedirectRefusedError } from "./transfer-errors";

/** Larger pieces are sent faster, but on a slow line each must go out within the stall limit. */
const UPLOAD_PIECE_BYTES = 256 * 1024;

const ALREADY_THERE = 412;

type PutResult = { ok: boolean; status: number };

export async function putBytes(
  url: string,
  headers: Record<string, string>,
  body: Uint8Array,
  options: TransferOptions = {},
): Promise<PutResult> {
  const source = { read: () => [body], close: () => {} };
  const { ok, status } = await put(url, headers, body.byteLength, options, async () => source);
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
  return put(url, headers, end - start + 1, options, async () => {
    // Opened first: a stream that can't open its file says so before anybody listens, which would end the process.
    const handle = await open(absPath);
    const file = handle.createReadStream({ start, end, highWaterMark: UPLOAD_PIECE_BYTES });
    file.on("error", () => undefined);
    file.read(0); // The first piece is there when the connection is.
    let sent = 0;
    const read = async function* (onPiece: () => void) {
      for await (const chunk of file) {
        sent += chunk.length;
        onPiece();
        options.onProgress?.(sent);
        yield chunk as Uint8Array;
      }
      // The storage would wait for the rest.
      if (sent < end - start + 1) throw new Error("The file was cut off while it was uploading.");
    };
    return { read, close: () => file.destroy() };
  });
}

/** The headers with the body's true length, whatever the caller had put there. */
function withContentLength(headers: Record<string, string>, bytes: number): Record<string, string> {
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== "content-length");
  return { ...Object.fromEntries(others), "content-length": String(bytes) };
}

/** What is sent; `onPiece` hears that it goes on. */
type Source = { read: (onPiece: () => void) => PutBody; close: () => void };

async function put(
  url: string,
  headers: Record<string, string>,
  bytes: number,
  options: TransferOptions,
  openSource: () => Promise<Source>,
): Promise<PutResult & { etag: string | null }> {
  const { connect = (send) => send() } = options;
  return withRetries(options, async (attempt) => {
    const source = await openSource();
    try {
      const answer = await connect(() =>
        withWatchdog(options.stallMs, "Upload", options.signal, (watchdog) => send(source, watchdog)),
      );
      // Each address takes one file: an earlier attempt had arrived, and only its answer was lost.
      return attempt > 1 && answer.status === ALREADY_THERE ? { ...answer, ok: true, status: 200 } : answer;
    } finally {
      source.close();
    }
  });

  async function send({ read }: Source, { signal, bump }: Watchdog) {
    const answer = await httpPut(url, withContentLength(headers, bytes), read(bump), signal).catch((error) => {
      throw signal.aborted ? error : networkFailure(url, 1, error);
    });
    const { status, statusText, etag } = answer;
    // An upload goes where its address was signed for, or nowhere.
    if (status >= 300 && status <= 399) throw new RedirectRefusedError("not an allowed address");
    if (RETRYABLE_STATUSES.has(status)) throw new HttpTransferError(status, statusText);
    return { ok: status >= 200 && status <= 299, status, etag };
  }
}
