/**
 * The only door of the browser that captures pages. Every connection of a page, its redirects, pictures, frames and
 * sockets, comes through here, is resolved here, and goes on to a public address or not at all.
 */
import { createServer, type IncomingMessage, request, type ServerResponse } from "node:http";
import { type AddressInfo, connect } from "node:net";
import type { Duplex } from "node:stream";
import type { FindPlace } from "./public-addresses";

/**
 * Runs a proxy on the local machine for as long as one capture lasts. Plain requests go through
 * pass, which sends them on itself, and CONNECT requests through tunnel, which joins two sockets
 * and moves their bytes unread. Both ask findPlace before they connect, and both feed one shared
 * byte count that shuts the whole guard down once it exceeds maxBytes. The caller has to call stop
 * at the end.
 */
export type Guard = { url: string; stop: () => void };

export async function startGuard(findPlace: FindPlace, maxBytes: number): Promise<Guard> {
  let bytes = 0;
  const open = new Set<Duplex>();
  const stop = () => {
    server.close();
    server.closeAllConnections();
    // The server no longer tracks sockets handed over by CONNECT, and never knew the outgoing
    // ones, so they are destroyed from this set.
    for (const socket of open) socket.destroy();
  };
  const keep = <Socket extends Duplex>(socket: Socket): Socket => {
    open.add(socket);
    socket.on("error", () => socket.destroy()).once("close", () => open.delete(socket));
    return socket;
  };
  const count = (chunk: Buffer) => {
    bytes += chunk.length;
    if (bytes > maxBytes) stop();
  };

  const pass = async (asked: IncomingMessage, answer: ServerResponse) => {
    const url = new URL(asked.url ?? "");
    const { address, port } = await findPlace(url);
    const { "proxy-connection": _, "proxy-authorization": __, ...headers } = asked.headers;
    // Connects to the very address findPlace returned, so the name isn't resolved a second time
    // with another result. The host header still carries the name the site expects.
    const onward = request({
      host: address,
      port,
      method: asked.method,
      path: url.pathname + url.search,
      headers: { ...headers, host: url.host },
      agent: false,
    });
    onward.on("socket", keep).on("error", () => answer.destroy());
    onward.on("response", (response) => {
      response.on("data", count);
      answer.writeHead(response.statusCode ?? 502, response.headers);
      response.on("error", () => answer.destroy()).pipe(answer);
    });
    asked.pipe(onward);
  };

  const tunnel = async (asked: IncomingMessage, client: Duplex, head: Buffer) => {
    const { address, port } = await findPlace(new URL(`https://${asked.url}`));
    const onward = keep(connect(port, address));
    onward.once("connect", () => {
      client.write("HTTP/1.1 200 Connection established\r\n\r\n");
      onward.write(head);
      onward.on("data", count).pipe(client);
      client.pipe(onward);
    });
    // Either side's end closes the other, so no half of a tunnel stays open.
    onward.once("close", () => client.destroy());
    client.once("close", () => onward.destroy());
  };

  const server = createServer((asked, answer) => {
    // A rejection by findPlace or an unreadable address ends here as a 403, unless an answer has
    // already begun.
    pass(asked, answer).catch(() => answer.headersSent || answer.writeHead(403).end());
  });
  server.on("connect", (asked: IncomingMessage, client: Duplex, head: Buffer) => {
    keep(client);
    tunnel(asked, client, head).catch(() => client.end("HTTP/1.1 403 Forbidden\r\n\r\n"));
  });
  server.on("upgrade", (_, client: Duplex) => client.destroy());
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, stop };
}
