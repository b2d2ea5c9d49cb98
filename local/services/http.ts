/**
 * How every local service takes requests: only at its own address, up to a size, and with refusals that callers can
 * read.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { Duplex } from "node:stream";
import { FULL_DISK, FULL_DISK_STATUS } from "../../shared/full-disk";
import { isRecord } from "../../shared/is-record";
import { isSentTo } from "../../shared/own-address";

export type Exchange = { request: IncomingMessage; response: ServerResponse; url: URL };
export type Route = (exchange: Exchange) => unknown;
/** Takes a connection that wants to become a socket. */
export type Upgrade = (request: IncomingMessage, socket: Duplex, head: Buffer) => unknown;
export type Server = { url: string; stop: () => Promise<void> };

/** A refusal that the caller should read: thrown anywhere in a route, answered as JSON. */
export class HttpError extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly code?: string,
  ) {
    super(message);
  }
}

/** Serves `route` on loopback. `name` is how the service is called in the log, such as "the gateway". */
export async function serve(name: string, route: Route, port = 0, upgrade?: Upgrade): Promise<Server> {
  const server = createServer(async (request, response) => {
    try {
      if (!isSentTo("localhost", request)) throw new HttpError(421, "This service answers only to its own address.");
      await route({ request, response, url: new URL(request.url ?? "/", `http://${request.headers.host}`) });
    } catch (error) {
      answerFailure(name, response, error);
      // The caller may still be sending, and would never read an answer on a connection cut under its hands.
      request.resume();
    }
  });
  // Uploads of many gigabytes may take longer than the five minutes a request gets by default.
  server.requestTimeout = 0;
  // A service that closes a quiet connection may do so in the instant in which its caller sends again.
  server.keepAliveTimeout = 0;
  const sockets = new Set<Duplex>();
  if (upgrade) {
    server.on("upgrade", (request, socket, head) => {
      if (!isSentTo("localhost", request)) return socket.destroy();
      sockets.add(socket);
      socket.once("close", () => sockets.delete(socket));
      upgrade(request, socket, head);
    });
  }
  await new Promise<void>((done, fail) => {
    server.once("error", fail);
    server.listen(port, "localhost", done);
  });
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    stop: () =>
      new Promise((done) => {
        server.close(() => done());
        server.closeAllConnections();
        for (const socket of sockets) socket.destroy();
      }),
  };
}

export function sendJson({ response }: Exchange, body: unknown, status = 200): void {
  response.writeHead(status, { "content-type": "application/json; charset=utf-8", "cache-control": "no-store" });
  response.end(JSON.stringify(body));
}

/** Browsers name the page that asks, also where it hides from the answer: `/local/` routes are not for pages. */
export function requireProgram({ request }: Exchange): void {
  if (request.headers.origin !== undefined) throw new HttpError(403, "Only programs on this machine may ask this.");
}

/** A form comes from a page of this very service: to a browser all ports of this computer are one site, cookies and all. */
export function requireOwnPage({ request }: Exchange): void {
  const { origin, host } = request.headers;
  if (origin !== undefined && origin !== `http://${host}`)
    throw new HttpError(403, "This form came from another page.");
}

/** The body in pieces. Whoever stops reading leaves the connection open for the answer. */
export function bodyOf(request: IncomingMessage): AsyncIterable<Buffer> {
  return request.iterator({ destroyOnReturn: false });
}

export async function readBody({ request }: Exchange, limitBytes = 64 * 1024 * 1024): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of bodyOf(request)) {
    size += chunk.length;
    if (size > limitBytes) throw new HttpError(413, "The request is too large.", "too_large");
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

export async function readJson(exchange: Exchange): Promise<unknown> {
  return parseJson(await readBody(exchange));
}

export function parseJson(body: Buffer): unknown {
  try {
    return JSON.parse(body.toString("utf8"));
  } catch {
    throw new HttpError(400, "The request is not valid JSON.", "bad_request");
  }
}

export function errorCode(error: unknown): string | undefined {
  return isRecord(error) && typeof error.code === "string" ? error.code : undefined;
}

function answerFailure(name: string, response: ServerResponse, error: unknown): void {
  const refusal =
    error instanceof HttpError
      ? error
      : errorCode(error) === "ENOSPC"
        ? new HttpError(FULL_DISK_STATUS, FULL_DISK, "disk_full")
        : undefined;
  // A caller who hangs up in the middle is not a fault of the service.
  if (!refusal && !response.destroyed) console.error(`[services] ${name} failed:`, error);
  if (response.headersSent) {
    response.destroy();
    return;
  }
  const { status, message, code } = refusal ?? new HttpError(500, "Something went wrong in the local service.");
  response.writeHead(status, { "content-type": "application/json; charset=utf-8" });
  response.end(JSON.stringify({ ...(code && { code }), error: message }));
}
