/** Accepts the live connections of windows and tells them of every commit. */
import type { IncomingMessage, Server } from "node:http";
import type { Duplex } from "node:stream";
import { type WebSocket, WebSocketServer } from "ws";
import { isSentTo } from "../../../shared/own-address";
import type { Runner } from "./runner";
import type { ClientMessage } from "./sync-messages";
import { createSyncSession, type SyncSession } from "./sync-session";
import type { VerifyToken } from "./tokens";

/**
 * Exactly one path segment may stand between `api` and `sync`; a query may follow.
 */
const SYNC_PATH = /^\/api\/[^/?]+\/sync(\?|$)/;
// Clients take a minute of silence for a lost connection.
const PING_INTERVAL_MS = 15_000;

/**
 * Shares the port of the given HTTP server, which stays the caller's to close. Each socket gets a
 * session of its own, and every commit is passed to all sessions.
 */
export function startSyncServer(server: Server, runner: Runner, verifyToken: VerifyToken) {
  const sockets = new WebSocketServer({ noServer: true });
  const sessions = new Set<SyncSession>();

  server.on("upgrade", (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    if (!isSentTo("localhost", request) || !SYNC_PATH.test(request.url ?? "")) return socket.destroy();
    sockets.handleUpgrade(request, socket, head, accept);
  });

  function accept(socket: WebSocket): void {
    const session = createSyncSession(runner, verifyToken, {
      send: (text) => socket.send(text),
      close: () => socket.close(),
      fail: (error) => giveUp(socket, error),
    });
    sessions.add(session);
    // The session leaves the set only once it has ended, so a `stop` in the meantime still waits
    // for it.
    socket.on("close", async () => {
      await session.end();
      sessions.delete(session);
    });
    socket.on("error", (error) => console.error("A live connection failed:", error));
    // The socket does not wait for this handler: another message can reach `receive` before the
    // last one is done. Text that is not JSON also ends the connection.
    socket.on("message", async (data) => {
      try {
        await session.receive(JSON.parse(String(data)) as ClientMessage);
      } catch (error) {
        giveUp(socket, error);
      }
    });
  }

  /** Whatever state the client is in now, connecting again brings it back in step. */
  function giveUp(socket: WebSocket, error: unknown): void {
    console.error("A live connection is closed after a fault:", error);
    // 1011 is the WebSocket code for an unexpected condition on the server's side.
    socket.close(1011, "InternalServerError");
  }

  runner.onCommit((changes, origin) => {
    for (const session of sessions) session.note(changes, origin);
  });

  const pings = setInterval(() => {
    // An ordinary message of the sync protocol, not a WebSocket ping frame, which a browser would
    // hide from the client's code.
    for (const socket of sockets.clients) socket.send('{"type":"Ping"}');
  }, PING_INTERVAL_MS);

  // Cuts the sockets without a closing handshake, then waits for the sessions. Terminating also
  // fires `close`, so `end` may be called twice on one session and has to bear that.
  return async function stop(): Promise<void> {
    clearInterval(pings);
    for (const socket of sockets.clients) socket.terminate();
    sockets.close();
    await Promise.all([...sessions].map((session) => session.end()));
  };
}
