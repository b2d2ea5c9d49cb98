/** Starts the programs that read and convert files, each within bounds of time, memory and output. */
import { AsyncLocalStorage } from "node:async_hooks";
import { type ChildProcess, spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { availableParallelism } from "node:os";
import { delimiter, join } from "node:path";
import type { Readable } from "node:stream";
import { projectFolder } from "../../files";
import { createShares } from "../../shares";
import { watchForStall } from "./stalled";

const PACKAGES: Record<string, string> = {
  pdftotext: "poppler-utils",
  pdfimages: "poppler-utils",
  pdftoppm: "poppler-utils",
  tesseract: "tesseract-ocr",
  "heif-convert": "libheif-examples",
};

/** For one matter. Somebody is working on this machine meanwhile. */
const AT_ONCE = Math.max(2, Math.floor(availableParallelism() / 2));
/** Twenty thousand full pages. All of it lies in the memory of these services for a moment, several times over. */
export const MAX_OUTPUT_BYTES = 64 * 1024 * 1024;
/** Where many work at once, a program gets only a part of the processor. */
const WALL_FACTOR = 4;
/** Whoever waits for its turn would wait for a program that hangs, too. */
const STALLED_SECONDS = 30;
const NOT_FOUND = 127;

/**
 * The shell sets the bounds and becomes the program. `timeout` also ends it, with all that it started, when these
 * services were killed and nobody is left to do so. The size of files is given in blocks of 512 bytes.
 */
const BOUNDED = `
ulimit -t "$1"; ulimit -f 4194304; ulimit -v "$2" 2>/dev/null; wall=$3; shift 3
command -v timeout >/dev/null && set -- timeout -s KILL "$wall" "$@"
exec nice "$@"`;

export type Outcome = {
  code: number | null;
  output: string;
  problem: string;
  /** The program was ended because it took too much. */
  isOverLimit: boolean;
};

/** Where the system finds the program. */
export const folderOf = (program: string): string | undefined =>
  (process.env.PATH ?? "").split(delimiter).find((folder) => existsSync(join(folder, program)));

export const isOnPath = (program: string): boolean => folderOf(program) !== undefined;

export class MissingProgram extends Error {
  constructor(program: string) {
    super(`The program ${program} is missing. Install it (Debian: ${PACKAGES[program] ?? program}).`);
  }
}

export type Options = {
  input?: Readable | string;
  /** Of the processor's time. */
  seconds?: number;
  megabytes?: number;
  /** How long it may go without working at all. */
  stalledSeconds?: number;
  settings?: NodeJS.ProcessEnv;
};

const running = new Set<ChildProcess>();
process.on("exit", () => running.forEach(end));

/** Whose file the programs work on that are started within. */
export const fileOwner = new AsyncLocalStorage<string>();
const shares = createShares(AT_ONCE * 2);
let waiting: { owner: string; start: () => void }[] = [];

/**
 * Runs a program on files from outside. It waits for its turn: a large import must not take the whole machine, nor a few
 * files that take as long as they may everybody else's time.
 */
export async function runProgram(program: string, args: string[], options: Options = {}): Promise<Outcome> {
  const owner = fileOwner.getStore() ?? "";
  if (!shares.take(owner)) await new Promise<void>((start) => waiting.push({ owner, start }));
  try {
    return await run(program, args, options);
  } finally {
    shares.end(owner);
    waiting = waiting.filter((next) => {
      const hasPlace = shares.take(next.owner);
      if (hasPlace) next.start();
      return !hasPlace;
    });
  }
}

/** Runs one of the Python programs for texts; its name has the folder it lies in. */
export function runScript(name: string, args: string[], options?: Options): Promise<Outcome> {
  return runProgram("/usr/bin/python3", ["-I", join(projectFolder, "local/services/texts", name), ...args], options);
}

async function run(program: string, args: string[], options: Options) {
  const { input, seconds = 60, megabytes = 1500, stalledSeconds = STALLED_SECONDS, settings } = options;
  const wall = seconds * WALL_FACTOR;
  const bounds = [seconds, megabytes * 1024, wall].map(String);
  const child = spawn("/bin/sh", ["-c", BOUNDED, "sh", ...bounds, program, ...args], {
    stdio: "pipe",
    // A group of its own, so that whatever it starts ends with it.
    detached: true,
    env: { ...process.env, OMP_THREAD_LIMIT: "1", LC_ALL: "C.UTF-8", ...settings },
  });
  running.add(child);
  let isOverLimit = false;
  const stop = () => {
    isOverLimit = true;
    end(child);
  };
  const timer = setTimeout(stop, (wall + 5) * 1000);
  const endWatch = child.pid ? watchForStall(child.pid, stalledSeconds, stop) : undefined;
  try {
    const ended = new Promise<number | null>((done, fail) => child.on("error", fail).on("close", done));
    // A damaged file may end the program before it has read everything; its exit code tells.
    child.stdin.on("error", () => {});
    if (typeof input === "string" || !input) child.stdin.end(input);
    else input.on("error", stop).pipe(child.stdin);
    const [code, output, problem] = await Promise.all([
      ended,
      readOutput(child.stdout, stop),
      readOutput(child.stderr, stop),
    ]);
    if (code === NOT_FOUND) throw new MissingProgram(program);
    // Ended by a signal, which a shell or `timeout` in between reports as a number above 128.
    return { code, output, problem, isOverLimit: isOverLimit || code === null || code > 128 };
  } finally {
    clearTimeout(timer);
    endWatch?.();
    running.delete(child);
  }
}

async function readOutput(stream: Readable, stop: () => void): Promise<string> {
  const texts: string[] = [];
  let size = 0;
  for await (const text of stream.setEncoding("utf8")) {
    size += text.length;
    if (size <= MAX_OUTPUT_BYTES) texts.push(text);
    else {
      texts.length = 0;
      stop();
    }
  }
  return texts.join("");
}

function end({ pid }: ChildProcess): void {
  try {
    if (pid) process.kill(-pid, "SIGKILL");
  } catch {
    // It has ended by itself.
  }
}
