/** Stops a running program at its limits of time, output and disk, and when the turn is stopped. */
import type { ChildProcessWithoutNullStreams } from "node:child_process";
import { guardDisk } from "./disk-guard";
import type { KilledReason } from "./types";

export type Limits = { timeoutMs: number; maxOutputBytes: number; signal?: AbortSignal };

export type Watch = {
  stdout: string;
  stderr: string;
  truncated: boolean;
  timedOut: boolean;
  floodedDisk: boolean;
  /** Why the program was stopped; the first reason stands. */
  killedReason: KilledReason | null;
  /** The program has ended by itself or been stopped: only its output may still come. */
  programEnded(): void;
  release(): void;
};

export function watchProgram(
  child: ChildProcessWithoutNullStreams,
  endTree: () => void,
  folder: string,
  { timeoutMs, maxOutputBytes, signal }: Limits,
): Watch {
  let hasEnded = false;
  let bytes = 0;
  const stop = (reason: KilledReason) => {
    watch.killedReason ??= reason;
    endTree();
  };
  const abort = () => (hasEnded ? endTree() : stop("aborted"));
  const timer = setTimeout(() => {
    watch.timedOut = true;
    stop("timeout");
  }, timeoutMs);
  const stopGuard = guardDisk(folder, () => {
    watch.floodedDisk = true;
    stop("output-limit");
  });
  const watch: Watch = {
    stdout: "",
    stderr: "",
    truncated: false,
    timedOut: false,
    floodedDisk: false,
    killedReason: null,
    programEnded: () => {
      hasEnded = true;
      clearTimeout(timer);
      stopGuard();
    },
    release: () => {
      watch.programEnded();
      signal?.removeEventListener("abort", abort);
    },
  };
  signal?.addEventListener("abort", abort, { once: true });
  for (const stream of ["stdout", "stderr"] as const) {
    child[stream].setEncoding("utf8").on("data", (text: string) => {
      watch[stream] += text;
      bytes += Buffer.byteLength(text);
      if (bytes <= maxOutputBytes || watch.truncated) return;
      watch.truncated = true;
      stop("output-limit");
    });
  }
  return watch;
}
