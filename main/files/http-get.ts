/**
 * One download exchange. `fetch` would do, but moving a small file through its streams takes longer than everything
 * else that is done for the file, and a matter has thousands.
 */
import { get as getPlain, type IncomingMessage, type RequestOptions } from "node:http";
import { get as getSecure } from "node:https";
import { type Duplex, pipeline } from "node:stream";
import { createBrotliDecompress, createGunzip, createInflate } from "node:zlib";

export type Answer = {
  status: number;
  statusText: string;
  header: (name: string) => string | undefined;
  /** Leaving it half read closes the connection. */
  body: AsyncIterable<Uint8Array>;
  /** Closes the connection: nobody wants the body. */
  drop: () => void;
};

/** Redirects are answers like any other. */
export async function httpGet(address: string, headers: Record<string, string>, signal: AbortSignal): Promise<Answer> {
  const response = await new Promise<IncomingMessage>((resolve, reject) => {
    const options: RequestOptions = { headers, signal };
    const url = new URL(address);
    const get = url.protocol === "https:" ? getSecure : getPlain;
    get(url, options, resolve).on("error", reject);
  });
  // Whoever reads the body hears of its errors; an answer that is dropped may end in one, too.
  response.on("error", () => undefined);
  return {
    status: response.statusCode ?? 0,
    statusText: response.statusMessage ?? "",
    header: (name) => response.headers[name]?.toString(),
    body: unpacked(response),
    drop: () => response.destroy(),
  };
}

/** A storage keeps some files packed and sends them so, whatever it was asked for. */
function unpacked(response: IncomingMessage): AsyncIterable<Uint8Array> {
  const makeUnpacker = UNPACKERS[response.headers["content-encoding"] ?? ""];
  return makeUnpacker ? pipeline(response, makeUnpacker(), () => undefined) : response;
}

const UNPACKERS: Record<string, () => Duplex> = {
  gzip: createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
};
