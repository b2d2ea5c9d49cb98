/**
 * One upload exchange. `fetch` would do, but it needs three times the work for the same file, and a matter has
 * thousands.
 */
import { type IncomingMessage, type RequestOptions, request as requestPlain } from "node:http";
import { request as requestSecure } from "node:https";
import { pipeline } from "node:stream/promises";

export type PutBody = Iterable<Uint8Array> | AsyncIterable<Uint8Array>;
export type PutAnswer = { status: number; statusText: string; etag: string | null };

/** The body must be as long as the headers say. Redirects are answers like any other. */
export async function httpPut(
  address: string,
  headers: Record<string, string>,
  body: PutBody,
  signal: AbortSignal,
): Promise<PutAnswer> {
  const url = new URL(address);
  const options: RequestOptions = { method: "PUT", headers, signal };
  const request = url.protocol === "https:" ? requestSecure(url, options) : requestPlain(url, options);
  const answered = new Promise<IncomingMessage>((resolve, reject) => {
    request.once("response", resolve).on("error", reject);
    // What goes wrong while sending ends the request, too, which tells of it.
    pipeline(telling(body, reject), request).catch(() => undefined);
  });
  const response = await answered;
  response.on("error", () => undefined).resume();
  // Who refuses a file doesn't want the rest of it.
  if (!request.writableFinished) request.destroy();
  const { statusCode: status = 0, statusMessage: statusText = "" } = response;
  return { status, statusText, etag: response.headers.etag ?? null };
}

/** A request whose body fails would only say that its line was cut. */
async function* telling(body: PutBody, tell: (error: unknown) => void): AsyncGenerator<Uint8Array> {
  try {
    yield* body;
  } catch (error) {
    tell(error);
    throw error;
  }
}
