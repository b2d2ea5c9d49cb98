/** The backend's address, open before the backend is: whoever calls early waits until it can answer. */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";

export type Door = {
  server: Server;
  url: string;
  /** Called when the server's own listeners are there: hands them whoever waits. */
  letIn(): void;
  close(): Promise<void>;
};

export async function openDoor(port = 0): Promise<Door> {
  const server = createServer();
  // A mutation is sent once: it must not meet a connection that is just being closed for idleness.
  server.keepAliveTimeout = 60_000;
  // Nobody else listens yet, and unheard a connection that breaks off would end the process.
  server.on("upgrade", (_request, socket) => void socket.on("error", () => {}));
  const waiting: (() => void)[] = [];
  const holds = ["request", "upgrade"].map((event) => {
    const hold = (...call: unknown[]) => void waiting.push(() => server.emit(event, ...call));
    server.on(event, hold);
    return () => server.off(event, hold);
  });
  await new Promise<void>((done, fail) => server.once("error", fail).listen(port, "localhost", done));
  return {
    server,
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    letIn() {
      for (const release of holds) release();
      for (const enter of waiting.splice(0)) enter();
    },
    async close() {
      server.closeAllConnections();
      await new Promise((done) => server.close(done));
    },
  };
}
