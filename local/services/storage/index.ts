/*
 * Serves stored files over HTTP in the manner of an S3 bucket, with the keys and the objects kept
 * in one data folder. A request under /local/ that has a worker goes to it; the rest must carry a
 * valid presigned address before answer sees them, and its method and uploadId then choose between
 * reading, storing, uploads in parts and removal. Errors are thrown as HttpError with the code an
 * S3 client expects. The clock is passed in, so that expiry follows the services' time.
 */
import { randomBytes } from "node:crypto";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { type StorageKeys, verifyPresigned } from "../../../shared/presign";
import type { Clock } from "../clock";
import { readJsonFile, writeJsonFile } from "../files";
import { bodyOf, type Exchange, HttpError, readBody, type Server, sendJson, serve } from "../http";
import { type ObjectInfo, type Objects, openObjects } from "./objects";

/**
 * The keys go out with the server so that whoever signs addresses uses the same pair that the
 * storage checks them with.
 */
export type Storage = Server & { keys: StorageKeys; objects: Objects };

/** The documents bucket: objects behind presigned addresses, speaking as an S3 bucket does. */
export async function startStorage(options: { data: string; clock: Clock; port?: number }): Promise<Storage> {
  // The folder has to be there before the key file is written into it.
  mkdirSync(options.data, { recursive: true });
  const objects = openObjects(options.data);
  const keys = openKeys(join(options.data, "keys.json"));
  const server = await serve(
    "the storage",
    async (exchange) => {
      const { request, response, url } = exchange;
      // It stands on large libraries, which no start should wait for.
      const { findWork } = url.pathname.startsWith("/local/") ? await import("./file-work") : {};
      // Undefined for an ordinary path, and also for one under /local/ that the table doesn't
      // know; both go on to the signature check.
      const work = findWork?.(url.pathname);
      if (work) return sendJson(exchange, await work(objects, exchange));
      // Set before the checks, so that these headers already stand on the response when one of
      // them throws.
      allowPages(exchange);
      // A browser's preflight comes as OPTIONS, while the address was signed for the method that
      // follows, so it is answered before the signature is checked.
      if (request.method === "OPTIONS") return response.writeHead(204).end();
      const verdict = await verifyPresigned(keys, {
        method: request.method ?? "",
        url,
        header: (name) => request.headers[name]?.toString(),
        now: options.clock.now(),
      });
      if (verdict === "expired") throw new HttpError(403, "Request has expired", "AccessDenied");
      if (verdict === "invalid") throw new HttpError(403, "The signature does not match.", "SignatureDoesNotMatch");
      // The key is the path without its leading slash: /a%20b.pdf means "a b.pdf".
      await answer(exchange, objects, decodeURIComponent(url.pathname.slice(1)));
    },
    options.port,
  );
  return { ...server, keys, objects };
}

async function answer(exchange: Exchange, objects: Objects, key: string): Promise<unknown> {
  const { request, response, url } = exchange;
  const contentType = request.headers["content-type"] ?? "application/octet-stream";
  const uploadId = url.searchParams.get("uploadId");
  // Asks that an existing object not be overwritten. It applies to a whole object, in one go or at
  // the end of an upload, but not to a single part.
  const isOnce = request.headers["if-none-match"] === "*";
  switch (request.method) {
    case "GET":
    case "HEAD":
      return sendObject(exchange, objects, key);
    case "PUT": {
      const part = Number(url.searchParams.get("partNumber"));
      const body = bodyOf(request);
      // With an uploadId the body is one part and the key plays no role yet; it comes in when the
      // upload is finished.
      const stored = uploadId ? objects.putPart(uploadId, part, body) : objects.put(key, body, contentType, isOnce);
      // The headers wait for the etag, so a 200 is sent only once the store has succeeded. A
      // client that uploads in parts needs these etags to finish.
      return response.writeHead(200, { etag: (await stored).etag }).end();
    }
    case "POST": {
      // The first POST opens an upload and fixes its content type; a second one, with the
      // uploadId, joins the parts listed in its body.
      if (!uploadId) return sendXml(exchange, `<UploadId>${await objects.startUpload(contentType)}</UploadId>`);
      const parts = readParts((await readBody(exchange)).toString("utf8"));
      const { etag } = await objects.finishUpload(key, uploadId, parts, isOnce);
      return sendXml(exchange, `<ETag>${etag}</ETag>`);
    }
    case "DELETE":
      await (uploadId ? objects.dropUpload(uploadId) : objects.remove(key));
      return response.writeHead(204).end();
    default:
      throw new HttpError(405, "The method is not allowed.", "MethodNotAllowed");
  }
}

async function sendObject(exchange: Exchange, objects: Objects, key: string): Promise<unknown> {
  const { request, response, url } = exchange;
  const info = await objects.find(key);
  if (!info) throw new HttpError(404, "The file does not exist.", "NoSuchKey");

  const range = readRange(request.headers.range, info);
  // In a file of 100 bytes, "bytes=100-" gives start 100 and end 99, so it is refused with the
  // real size in the header. An empty file refuses any range for the same reason.
  if (range && range.start > range.end) {
    response.setHeader("content-range", `bytes */${info.size}`);
    throw new HttpError(416, "The requested range is not satisfiable.", "InvalidRange");
  }
  // The end is the last byte itself, not the one after it, so an empty file gets end -1 and a
  // length of 0.
  const { start, end } = range ?? { start: 0, end: info.size - 1 };
  const disposition = url.searchParams.get("response-content-disposition");
  // For "bytes=0-9" of 100 bytes this sends 206, a length of 10 and "bytes 0-9/100". The type and
  // the file name in the address win over what was stored.
  response.writeHead(range ? 206 : 200, {
    "content-type": url.searchParams.get("response-content-type") ?? info.contentType,
    "content-length": end - start + 1,
    "accept-ranges": "bytes",
    etag: info.etag,
    ...(range && { "content-range": `bytes ${start}-${end}/${info.size}` }),
    ...(disposition && { "content-disposition": disposition }),
  });
  // HEAD gets the same headers without a body, and an empty file has no byte that could be read.
  if (request.method === "HEAD" || info.size === 0) return response.end();
  await pipeline(objects.read(key, start, end), response);
}

/** One range of bytes. Several ranges, or none that can be read, count as no range: the standard allows it. */
function readRange(header: string | undefined, { size }: ObjectInfo): { start: number; end: number } | undefined {
  const [, from = "", to = ""] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  if (!from && !to) return undefined;
  // Only a last number means that many bytes from the end: "bytes=-500" of 2000 gives 1500 to
  // 1999, and of 300 the whole file.
  if (!from) return { start: Math.max(0, size - Number(to)), end: size - 1 };
  // An end past the file is cut back: "bytes=1900-5000" of 2000 gives 1900 to 1999.
  return { start: Number(from), end: to ? Math.min(Number(to), size - 1) : size - 1 };
}

/**
 * Reads the list in the order it was sent. Clients write the quotes around an etag plainly,
 * escaped or not at all, so they are stripped and put back in one form that can be compared.
 */
function readParts(xml: string): { partNumber: number; etag: string }[] {
  return [...xml.matchAll(/<Part>(.*?)<\/Part>/gs)].map(([, part = ""]) => ({
    partNumber: Number(/<PartNumber>(\d+)</.exec(part)?.[1]),
    etag: `"${/<ETag>(?:"|&quot;|&#34;)?([\w-]+)/.exec(part)?.[1]}"`,
  }));
}

/**
 * The content goes in unescaped, so a caller has to pass text that is already valid XML.
 */
function sendXml({ response }: Exchange, content: string): void {
  response.writeHead(200, { "content-type": "application/xml" });
  response.end(`<?xml version="1.0" encoding="UTF-8"?>\n<Result>${content}</Result>`);
}

/** Any page may ask: what lets it in is the signature in the address, never a cookie. */
function allowPages({ request, response }: Exchange): void {
  response.setHeader("access-control-allow-origin", "*");
  // Without this a page's script could not read the etag of what it stored.
  response.setHeader("access-control-expose-headers", "ETag, Content-Length, Content-Range, Accept-Ranges");
  if (request.method !== "OPTIONS") return;
  response.setHeader("access-control-allow-methods", "GET, HEAD, PUT");
  response.setHeader("access-control-allow-headers", request.headers["access-control-request-headers"] ?? "*");
  response.setHeader("access-control-max-age", "3600");
}

/**
 * The keys are made once and kept, so addresses signed before a restart still hold after it. The
 * secret's 30 random bytes become 40 characters.
 */
function openKeys(file: string): StorageKeys {
  const stored = readJsonFile<StorageKeys>(file);
  if (stored) return stored;
  const keys = {
    accessKeyId: `TOLVO${randomBytes(8).toString("hex").toUpperCase()}`,
    secretAccessKey: randomBytes(30).toString("base64url"),
    region: "us-east-1",
  };
  writeJsonFile(file, keys);
  return keys;
}
