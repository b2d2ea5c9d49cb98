/** Ends processes, and reads the table that tells which are left. */
import { execFile, spawnSync } from "node:child_process";
import { errorCode } from "../../../shared/reports";
import { reportCaught } from "../../shell/report";

const PS = "/bin/ps";
const PS_ARGS = ["-A", "-o", "pid=,ppid=,pgid=,stat="];
const TABLE_BYTES = 8 * 1024 * 1024;

export type ProcessRow = { pid: number; ppid: number; pgid: number };

/** Takes a process id, or a group's as a negative number. True when something was there to kill. */
export function sigkill(id: number): boolean {
  return signal(id, "SIGKILL");
}

export function killGroup(groupId: number): boolean {
  return signal(-groupId, "SIGKILL");
}

export function groupAlive(groupId: number): boolean {
  return signal(-groupId, 0);
}

function signal(id: number, kind: "SIGKILL" | 0): boolean {
  try {
    return process.kill(id, kind);
  } catch (error) {
    const code = errorCode(error);
    if (code !== "ESRCH") reportCaught("sandbox-kill", code);
    return false;
  }
}

/** Zombies are left out: they run no more. */
export function parseProcessTable(text: string): ProcessRow[] {
  return text.split("\n").flatMap((line) => {
    const [pid, ppid, pgid, state] = line.trim().split(/\s+/);
    if (state === undefined || state.includes("Z")) return [];
    const row = {
      pid: Number.parseInt(pid ?? "", 10),
      ppid: Number.parseInt(ppid ?? "", 10),
      pgid: Number.parseInt(pgid ?? "", 10),
    };
    return row.pid > 0 && row.ppid >= 0 && row.pgid > 0 ? [row] : [];
  });
}

export function processTable(): Promise<ProcessRow[] | null> {
  return new Promise((resolve) => {
    execFile(PS, PS_ARGS, { timeout: 5000, maxBuffer: TABLE_BYTES }, (error, stdout) => {
      if (error) reportCaught("sandbox-track", String(error.code ?? error.name));
      resolve(error ? null : parseProcessTable(stdout));
    });
  });
}

/** For the moment at which the application exits and nothing can be awaited. */
export function processTableSync(): ProcessRow[] | null {
  const { status, stdout, error } = spawnSync(PS, PS_ARGS, { timeout: 3000, maxBuffer: TABLE_BYTES, encoding: "utf8" });
  if (!error && status === 0 && stdout) return parseProcessTable(stdout);
  reportCaught("sandbox-track", error ? errorCode(error) : "ps-sync-failed");
  return null;
}
