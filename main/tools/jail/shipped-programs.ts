/** The programs that ship with the application, which alone may read documents from outside. */
import { spawnSync } from "node:child_process";
import { realpathSync } from "node:fs";
import { dirname } from "node:path";
import { errorCode } from "../../../shared/reports";
import { reportCaught } from "../../shell/report";

/** What the assistant may run. A bare name never reaches a program that the user installed. */
export const ALLOWED_BINARIES: ReadonlySet<string> = new Set(["python3", "python", "ffmpeg", "ffprobe"]);

const PROBE_TIMEOUT_MS = 10_000;
const PYTHON_NAMES: ReadonlySet<string> = new Set(["python3", "python", "python3.12"]);
const MEDIA_VARIABLES: Record<string, string> = {
  ffmpeg: "TOLVO_SKILL_FFMPEG",
  ffprobe: "TOLVO_SKILL_FFPROBE",
};

/** The program to start for a command. Throws when the shipped one is not configured. */
export function resolveInterpreter(command: string): string {
  const base = (command.split(/[\\/]/).at(-1) ?? "").toLowerCase().replace(/\.exe$/, "");
  if (PYTHON_NAMES.has(base)) {
    const python = process.env.TOLVO_SKILL_PYTHON;
    if (python) return python;
    throw new Error(
      `${base} unavailable: the app's bundled Python is not configured (TOLVO_SKILL_PYTHON unset). Refusing to fall back to a system or workspace python — the sandbox runs only the sealed runtime (scripts/fetch-skill-runtime).`,
    );
  }
  const variable = MEDIA_VARIABLES[base];
  if (!variable) return command;
  const program = process.env[variable];
  if (program) return program;
  throw new Error(
    `${base} unavailable: the app's bundled build is not configured (${variable} unset). Refusing to fall back to a system ${base} — it parses untrusted evidence media and must be the pinned, checksum-verified build (scripts/fetch-skill-runtime).`,
  );
}

/** Runs an inline script without the caller's environment, user packages or working folder on its search path. */
export function isolatedPythonArgs(script: string, ...args: string[]): string[] {
  return ["-I", "-c", script, ...args];
}

const LIBRARY_PROBE = `import os, sys
paths = [p for p in sys.path if p and os.path.isdir(p)] + [sys.base_prefix, sys.prefix]
print("\\n".join(sorted({os.path.realpath(p) for p in paths})))`;

const libraryRoots = new Map<string, string[]>();

/** The folders that the shipped Python reads its libraries from. */
export function interpreterReadRoots(command: string): string[] {
  if (command !== process.env.TOLVO_SKILL_PYTHON || !/(^|\/)python(3(\.\d+)?)?$/.test(command)) return [];
  const known = libraryRoots.get(command);
  if (known) return known;
  const { status, stdout, error } = spawnSync(command, isolatedPythonArgs(LIBRARY_PROBE), {
    env: { PATH: "/usr/bin:/bin", PYTHONUTF8: "1" },
    cwd: dirname(command),
    timeout: PROBE_TIMEOUT_MS,
    encoding: "utf8",
  });
  const roots = (stdout ?? "").split("\n").flatMap((line) => line.trim() || []);
  if (error || status !== 0 || roots.length === 0) {
    reportCaught("sandbox-interpreter", error ? errorCode(error) : "probe-failed");
    return [];
  }
  libraryRoots.set(command, roots);
  return roots;
}

/** The folder of the shipped ffmpeg or ffprobe, when that is what runs. */
export function bundledMediaReadRoots(command: string): string[] {
  return Object.values(MEDIA_VARIABLES)
    .filter((variable) => process.env[variable] === command)
    .map(() => dirname(realpathSafe(command)));
}

export function realpathSafe(path: string): string {
  try {
    return realpathSync(path);
  } catch (error) {
    const code = errorCode(error);
    if (code !== "ENOENT") reportCaught("sandbox-profile", code);
    return path;
  }
}
