/** Reads one address of the public web without cookies, following redirects only to other public addresses. */
import { type IncomingMessage, request as requestPlain } from "node:http";
import { request as requestSecure } from "node:https";
import { isIP } from "node:net";
import type { Readable, Transform } from "node:stream";
import { createBrotliDecompress, createGunzip, createInflate } from "node:zlib";
import { HttpError } from "../../../http";
import { type FindPlace, RefusedAddress } from "./public-addresses";

export type WebFile = {
  /** Where the redirects ended. */
  url: string;
  /**
   * The status of the last answer, errors included; requireShown decides what they mean.
   */
  status: number;
  /** Such as "text/html", in small letters and without its parameters. */
  type: string;
  charset: string;
  /**
   * Already unpacked, and at most MAX_FILE_BYTES long.
   */
  body: Buffer;
};

/**
 * Hops count from 0 to 8, so up to nine requests go out; a redirect in the ninth answer is an
 * error.
 */
const MAX_REDIRECTS = 8;
const READ_LIMIT_MS = 20_000;
export const MAX_FILE_BYTES = 15 * 1024 * 1024;
/** Many sites turn away whoever doesn't say what they are. */
const HEADERS = {
  "user-agent": "Mozilla/5.0 (compatible; TolvoLaw/1.0)",
  accept: "text/html,application/xhtml+xml,application/pdf,text/plain;q=0.9,*/*;q=0.5",
  "accept-language": "en-US,en;q=0.8",
  "accept-encoding": "gzip, deflate, br",
};
/**
 * Matches the encodings offered in "accept-encoding". A body in any other encoding is passed on as
 * it came.
 */
const DECODERS: Record<string, () => Transform> = {
  gzip: createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
};

export async function readWeb(address: string, findPlace: FindPlace): Promise<WebFile> {
  // One deadline for the whole chain of redirects, not a new one for each hop.
  const signal = AbortSignal.timeout(READ_LIMIT_MS);
  try {
    return await follow(address, findPlace, signal);
  } catch (error) {
    // These already carry the status and code meant for the caller, so they must get past the
    // general answer below.
    if (error instanceof HttpError) throw error;
    if (error instanceof RefusedAddress) throw new HttpError(403, error.message, "not_public");
    const problem = signal.aborted ? "The page took too long to answer." : "The page couldn't be reached.";
    throw new HttpError(501, problem, "page_unreachable");
  }
}

async function follow(address: string, findPlace: FindPlace, signal: AbortSignal): Promise<WebFile> {
  let url = parse(address);
  for (let hops = 0; hops <= MAX_REDIRECTS; hops++) {
    // Each hop asks findPlace again, so a redirect to a private address is refused before anything
    // connects to it.
    const response = await open(url, findPlace, signal);
    const { statusCode: status = 0, headers } = response;
    // A 3xx answer without a location is returned like a page.
    if (status >= 300 && status < 400 && headers.location) {
      response.destroy();
      url = parse(headers.location, url.href);
      continue;
    }
    // 'Text/HTML; Charset="UTF-8"' gives the type "text/html" and the charset "utf-8". Without the
    // header the answer counts as HTML in utf-8.
    const [type = "", ...parameters] = (headers["content-type"] ?? "text/html").toLowerCase().split(";");
    const charset = /charset="?([\w-]+)/.exec(parameters.join(";"))?.[1] ?? "utf-8";
    return { url: url.href, status, type: type.trim(), charset, body: await readAll(response) };
  }
  throw new HttpError(501, "The page leads from one address to the next without an end.", "page_unreachable");
}

function parse(address: string, base?: string): URL {
  // Checked first because the constructor would throw a TypeError, which readWeb would report as
  // an unreachable page.
  if (!URL.canParse(address, base)) throw new HttpError(400, "This is not a web address.", "bad_request");
  const url = new URL(address, base);
  // A name and password in an address are a secret of whoever wrote it.
  url.username = url.password = "";
  return url;
}

async function open(url: URL, findPlace: FindPlace, signal: AbortSignal): Promise<IncomingMessage> {
  const { address, port, isOwnWeb } = await findPlace(url);
  // The web on this machine is spoken to in plain HTTP, even when the address says https.
  const isSecure = url.protocol === "https:" && !isOwnWeb;
  return new Promise((done, fail) => {
    // Connects to the address that was checked, while the host header and the TLS server name
    // still carry the name from the URL. An IP address can't serve as a TLS server name, so it is
    // left out then.
    const request = (isSecure ? requestSecure : requestPlain)({
      host: address,
      port,
      path: url.pathname + url.search,
      headers: { ...HEADERS, host: url.host },
      signal,
      agent: false,
      ...(isSecure && !isIP(url.hostname.replace(/^\[|\]$/g, "")) && { servername: url.hostname }),
    });
    request.once("response", done).once("error", fail).end();
  });
}

async function readAll(response: IncomingMessage): Promise<Buffer> {
  const decoder = DECODERS[response.headers["content-encoding"]?.toLowerCase() ?? ""]?.();
  // pipe doesn't hand on errors: without this, a connection that breaks off would leave the loop
  // below waiting for the decoder.
  response.once("error", (error) => decoder?.destroy(error));
  const body: Readable = decoder ? response.pipe(decoder) : response;
  const chunks: Buffer[] = [];
  let size = 0;
  // What a few packed bytes unfold to counts, not what was sent.
  for await (const chunk of body as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > MAX_FILE_BYTES) {
      // Stops the download, which would otherwise go on feeding the decoder.
      response.destroy();
      throw new HttpError(501, "The page is too large.", "page_too_large");
    }
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
