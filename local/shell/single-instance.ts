/** One instance a folder: the first listens on a socket there, a later one hands its command line over and gives up. */
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

const LONGEST_SOCKET_PATH = 100;

/** Runs in a program of its own, because the caller needs the answer at once and Node connects only later. */
const HAND_OVER = `
const [path, message] = process.argv.slice(1);
const socket = require("node:net").connect(path, () => socket.end(message, () => process.exit(0)));
socket.on("error", () => process.exit(1));`;

/** The release of the lock, or nothing when another instance has it. */
export function lockInstance(
  folder: string,
  argv: string[],
  onSecond: (argv: string[]) => void,
): (() => void) | undefined {
  const path = socketPath(folder);
  const server = createServer((connection) => {
    let text = "";
    connection.setEncoding("utf8").on("data", (data) => (text += data));
    connection.on("error", () => {});
    connection.on("end", () => {
      if (text) onSecond(JSON.parse(text));
    });
  });
  server.on("error", () => {});
  server.unref();
  server.listen(path);
  if (server.listening) return () => server.close();

  const handOver = spawnSync(process.execPath, ["-e", HAND_OVER, path, JSON.stringify(argv)], { timeout: 10_000 });
  if (handOver.status === 0) return undefined;
  // Nobody answers: the socket was left by an instance that was killed.
  rmSync(path, { force: true });
  server.listen(path);
  return () => server.close();
}

function socketPath(folder: string): string {
  const name = createHash("sha256").update(folder).digest("hex").slice(0, 16);
  if (process.platform === "win32") return `\\\\.\\pipe\\tolvo-law-${name}`;
  const path = join(folder, "instance.sock");
  return path.length <= LONGEST_SOCKET_PATH ? path : join(tmpdir(), `tolvo-law-${name}.sock`);
}
