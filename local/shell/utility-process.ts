/** Processes of the application's own beside its main one, with a port between the two. */
import { type ChildProcess, fork } from "node:child_process";
import { EventEmitter } from "node:events";

/** What Electron gives the started script as `process.parentPort`. */
const PARENT_PORT = `
  import { EventEmitter } from "node:events";
  process.parentPort = Object.assign(new EventEmitter(), { postMessage: (message) => process.send(message) });
  process.on("message", (data) => process.parentPort.emit("message", { data }));
  process.on("disconnect", () => process.exit());
`;

class UtilityProcess extends EventEmitter {
  constructor(private readonly child: ChildProcess) {
    super();
    child.on("message", (message) => this.emit("message", message));
    child.once("exit", (code) => this.emit("exit", code ?? 1));
    child.on("error", () => {}); // a message to a process that has just ended; its exit says so
  }
  get pid(): number | undefined {
    return this.child.exitCode === null ? this.child.pid : undefined;
  }
  postMessage = (message: unknown): void => {
    if (this.child.connected) this.child.send(message as object);
  };
  kill = (): boolean => this.child.kill();
}

export type { UtilityProcess };

export const utilityProcess = {
  fork(
    modulePath: string,
    args: string[] = [],
    options: { serviceName?: string; env?: NodeJS.ProcessEnv; stdio?: "ignore" | "inherit" } = {},
  ): UtilityProcess {
    const stdio = options.stdio ?? "inherit";
    const child = fork(modulePath, args, {
      env: options.env ?? process.env,
      execArgv: [`--import=data:text/javascript,${encodeURIComponent(PARENT_PORT)}`],
      serialization: "advanced", // sound stays bytes
      stdio: [stdio, stdio, stdio, "ipc"],
    });
    return new UtilityProcess(child);
  },
};
