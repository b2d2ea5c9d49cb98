/** Serves the window's page with its headers and carries the channels between page and desktop process. */
import { randomBytes } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { extname, join, normalize, sep } from "node:path";
import { Packr } from "msgpackr";
import { type WebSocket, WebSocketServer } from "ws";
import { isSentTo } from "../../shared/own-address";
import { type FromPage, LARGE_BYTES, type PageConfig, SHELL_PATH, type ToPage } from "./wire";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
  ".mp3": "audio/mpeg",
};

/** A page that is open in the browser, as its window sees it. */
export type PagePort = {
  config: () => PageConfig;
  preload?: string;
  onMessage: (message: FromPage) => void;
  onConnect: (send: (message: ToPage) => void) => void;
  onDisconnect: () => void;
};

export type PageServerOptions = {
  /** Where the port is kept: what the page stores in the browser belongs to its origin, so the port must not change. */
  portFile: string;
  /** The runtime that plays `electron` for preload scripts. */
  runtimeFile: string;
  responseHeaders: (url: string, headers: Record<string, string[]>) => Record<string, string[]>;
  findPage: (windowId: number) => PagePort | undefined;
  /** Called for a page that somebody opened by its address, as tests do; answers its new window's number. */
  adoptPage: (address: string) => number | undefined;
  /** Orders of a test that directs the application; nothing answers them otherwise. */
  direct?: (order: unknown) => unknown;
};

export type PageServer = Awaited<ReturnType<typeof startPageServer>>;

export async function startPageServer(options: PageServerOptions) {
  const packr = new Packr({ structuredClone: true });
  const large = new Map<string, Uint8Array>();
  // Every account of this machine can reach the port; only our browser has the cookie.
  const key = randomBytes(32).toString("base64url");
  let folder = "";

  const server = createServer((request, response) => {
    respond(request, response).catch((error) => {
      console.error("[shell] page server:", error);
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });
  const port = await listenOnLastPort(server, options.portFile);
  const origin = `http://localhost:${port}`;
  const cookie = { name: `shell-${port}`, value: key };

  const sockets = new WebSocketServer({ noServer: true, maxPayload: 2 ** 30, perMessageDeflate: false });
  server.on("upgrade", (request, socket, head) => {
    const page = options.findPage(windowOf(request));
    if (!page || !isOurs(request) || request.headers.origin !== origin) return socket.destroy();
    sockets.handleUpgrade(request, socket, head, (connection) => connect(page, connection));
  });

  return {
    origin,
    cookie,
    /** What a new window waits for, and never gets: it stays empty until it is told to load another page. */
    emptyPage: `${origin}${SHELL_PATH}empty`,
    serveFolder(path: string) {
      folder = path;
    },
    stop() {
      for (const client of sockets.clients) client.terminate();
      server.close();
      server.closeAllConnections();
    },
  };

  function connect(page: PagePort, connection: WebSocket) {
    connection.on("message", (data) => page.onMessage(packr.unpack(data as Buffer)));
    connection.on("close", page.onDisconnect);
    page.onConnect((message) => {
      const packed = packr.pack(message);
      if (message.kind !== "reply" || packed.length <= LARGE_BYTES) return connection.send(packed);
      const download = randomBytes(8).toString("hex");
      large.set(download, packed);
      connection.send(packr.pack({ kind: "large", id: message.id, key: download } satisfies ToPage));
    });
  }

  async function respond(request: IncomingMessage, response: ServerResponse) {
    if (!isSentTo("localhost", request)) return response.writeHead(421).end();
    const url = new URL(request.url ?? "/", origin);
    // An answer would keep the browser busy with a blank page just when it is to load the application's.
    if (request.url === `${SHELL_PATH}empty`) return;
    if (!isOurs(request)) return response.writeHead(403).end("This page opens only in the application's window.");
    if (url.pathname.startsWith(SHELL_PATH)) return respondAsShell(request, response, url);
    // A browser asks for it by itself, and would log a miss as an error of the page.
    if (url.pathname === "/favicon.ico") return response.writeHead(204).end();

    const path = normalize(join(folder, decodeURIComponent(url.pathname === "/" ? "/index.html" : url.pathname)));
    if (!folder || !path.startsWith(folder + sep) || !existsSync(path)) return response.writeHead(404).end();
    if (extname(path) !== ".html") {
      // Read first: a build may just be taking it away, and the browser would keep an empty one.
      const content = await readFile(path);
      response.writeHead(200, headersFor(url, TYPES[extname(path)] ?? "application/octet-stream"));
      return response.end(content);
    }
    const windowId = windowOf(request) || options.adoptPage(url.href);
    if (!windowId || !options.findPage(windowId)) return response.writeHead(404).end();
    if (!url.searchParams.has("window")) {
      url.searchParams.set("window", String(windowId));
      return response.writeHead(302, { location: url.href }).end();
    }
    const script = `<script src="${SHELL_PATH}preload.js?window=${windowId}"></script>`;
    return sendPage(
      response,
      url,
      (await readFile(path, "utf8")).replace(/<head[^>]*>/, (head) => head + script),
    );
  }

  async function respondAsShell(request: IncomingMessage, response: ServerResponse, url: URL) {
    const page = options.findPage(windowOf(request));
    const [name, downloadKey = ""] = url.pathname.slice(SHELL_PATH.length).split("/");
    if (name === "preload.js" && page) {
      response.writeHead(200, headersFor(url, "text/javascript; charset=utf-8"));
      return response.end(preloadScript(page));
    }
    if (name === "call" && page && request.method === "POST" && request.headers.origin === origin) {
      const message = packr.unpack(await readBody(request));
      response.writeHead(204).end();
      return page.onMessage(message);
    }
    if (name === "direct" && options.direct && request.method === "POST") {
      const answer = options.direct(JSON.parse((await readBody(request)).toString("utf8")));
      return response.writeHead(200, headersFor(url, "application/json")).end(JSON.stringify(answer ?? null));
    }
    const value = large.get(downloadKey);
    if (name !== "large" || !value) return response.writeHead(404).end();
    large.delete(downloadKey);
    response.writeHead(200, headersFor(url, "application/octet-stream"));
    return response.end(value);
  }

  function preloadScript(page: PagePort): string {
    if (!page.preload) return "";
    const runtime = readFileSync(options.runtimeFile, "utf8");
    const preload = readFileSync(page.preload, "utf8");
    return `(() => { ${runtime}
const { require, process } = shellPage.createPreloadWorld(${JSON.stringify(page.config())});
((module, exports) => { ${preload}
})({ exports: {} }, {}); })();`;
  }

  function sendPage(response: ServerResponse, url: URL, html: string) {
    response.writeHead(200, headersFor(url, "text/html; charset=utf-8"));
    response.end(html);
  }

  function headersFor(url: URL, type: string) {
    // The build names these files after what they hold. Scripts that the browser keeps, it keeps compiled.
    const caching = url.pathname.startsWith("/assets/") ? "max-age=31536000, immutable" : "no-store";
    return options.responseHeaders(url.href, { "Content-Type": [type], "Cache-Control": [caching] });
  }

  function isOurs(request: IncomingMessage): boolean {
    return (request.headers.cookie ?? "").split("; ").includes(`${cookie.name}=${cookie.value}`);
  }
}

async function readBody(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  for await (const part of request) parts.push(part);
  return Buffer.concat(parts);
}

function windowOf(request: IncomingMessage): number {
  return Number(new URL(request.url ?? "/", "http://localhost").searchParams.get("window") ?? 0);
}

const LOWEST_FREE_PORT = 1024;

async function listenOnLastPort(server: Server, portFile: string): Promise<number> {
  const last = existsSync(portFile) ? Number(readFileSync(portFile, "utf8")) : 0;
  // A number that was only half written may be a port that no browser opens.
  const port = await listen(server, last >= LOWEST_FREE_PORT ? last : 0).catch(() => listen(server, 0));
  if (port !== last) writeFileSync(portFile, String(port));
  return port;
}

function listen(server: Server, port: number): Promise<number> {
  return new Promise((done, fail) => {
    server.once("error", fail);
    server.listen(port, "localhost", () => {
      server.off("error", fail);
      done((server.address() as AddressInfo).port);
    });
  });
}
