/** Uploads bytes and files, whole or in parts: watched, and repeated after a cut. */
import { open, stat } from "node:fs/promises";
import { networkFailure, RETRYABLE_STATUSES } from "../account/network";
import { httpPut, type PutBody } from "./http-put";
import { type TransferOptions, type Watchdog, withRetries, withWatchdog } from "./transfer-attempts";
import { HttpTransferError, RedirectRefusedError } from "./transfer-errors";

/** Larger pieces are sent faster, but on a slow line each must go out within the stall limit. */
const UPLOAD_PIECE_BYTES = 256 * 1024;

type PutResult = { ok: boolean; status: number };

export async function putBytes(
  url: string,
  headers: Record<string, string>,
  body: Uint8Array,
  options: TransferOptions = {},
): Promise<PutResult> {
  const { ok, status } = await put(url, headers, body.byteLength, options, async () => ({
    body: [body],
    close: () => {},
  }));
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
      // The storage would wait for the rest.
      if (sent < end - start + 1) throw new Error("The file was cut off while it was uploading.");
    };
    return { body: chunks(), close: () => file.destroy() };
  });
}

/** The headers with the body's true length, whatever the caller had put there. */
function withContentLength(headers: Record<string, string>, bytes: number): Record<string, string> {
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== "content-length");
  return { ...Object.fromEntries(others), "content-length": String(bytes) };
}

type Body = { body: PutBody; close: () => void };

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
        const answer = await httpPut(url, withContentLength(headers, bytes), body, signal).catch((error) => {
          throw signal.aborted ? error : networkFailure(url, 1, error);
        });
        watchdog.bump();
        const { status, statusText, etag } = answer;
        // An upload goes where its address was signed for, or nowhere.
        if (status >= 300 && status <= 399) throw new RedirectRefusedError("not an allowed address");
        if (RETRYABLE_STATUSES.has(status)) throw new HttpTransferError(status, statusText);
        return { ok: status >= 200 && status <= 299, status, etag };
      } finally {
        close();
      }
    }),
  );
}
