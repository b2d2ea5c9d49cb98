/** What a jailed run is asked for, and what it answers. */

/** Each one that Linux mounts takes longer than the one before it: 500 take half a second, 2,000 six. */
export const MAX_READ_ONLY_FILES = 500;

export type SandboxRunOptions = {
  /** The workspace root: all that the program may write to. */
  root: string;
  /** "python3", "python", "ffmpeg" and "ffprobe" mean the builds that ship with the application. */
  command: string;
  /** Passed one by one: there is no shell in between. */
  args?: string[];
  /** Relative to the root, which it is by default. */
  cwd?: string;
  /** Written to standard input, which is then closed. */
  input?: string;
  timeoutMs?: number;
  /** Standard output and standard error together. */
  maxOutputBytes?: number;
  allowNetwork?: boolean;
  /** Further folders that the program may read. */
  readableRoots?: string[];
  /** Files of the workspace that the program may read and not write, `MAX_READ_ONLY_FILES` at most. */
  readOnly?: readonly string[];
  /** Linux: the program finds copies in the place of the papers, which were laid there before. */
  onCopies?: boolean;
  signal?: AbortSignal;
  /** macOS: the program may start no other. Saves following its processes. */
  denyFork?: boolean;
};

export type KilledReason = "timeout" | "aborted" | "output-limit" | "sandbox-unavailable";

/** A program's own failure is a result too: only a working folder outside the root rejects a run. */
export type SandboxResult = {
  /** Null when the program was killed, did not start or was refused. */
  code: number | null;
  stdout: string;
  /** With the jail's own notes at its end. */
  stderr: string;
  timedOut: boolean;
  truncated: boolean;
  killedReason: KilledReason | null;
  networkEnforced: boolean;
  jailEnforced: boolean;
  /** It was filling the disk, and what it had written is of no use. */
  floodedDisk?: boolean;
  /** Processes that the program left behind were killed. */
  stragglersKilled?: boolean;
};

export type RunInSandbox = (options: SandboxRunOptions) => Promise<SandboxResult>;

export type Environment = Record<string, string>;

export type JailedSpawn = {
  program: string;
  args: string[];
  env: Environment;
  /** What the jail reads from its fourth stream. */
  settings?: Buffer;
  /** The jail itself ends whatever the program left running. */
  endsWithProgram?: boolean;
  cleanUp?: () => void;
};
