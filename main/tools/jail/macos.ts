/** The jail on macOS: a profile for the system's own sandbox, written anew for each run. */
import { mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { JAIL_READ_ONLY } from "../../../shared/protected-paths";
import { errorCode } from "../../../shared/reports";
import { TOLVO_DIR } from "../../../shared/workspace-paths";
import { reportCaught } from "../../shell/report";
import { bundledMediaReadRoots, interpreterReadRoots, realpathSafe } from "./shipped-programs";
import type { Environment, JailedSpawn, SandboxRunOptions } from "./types";

const SANDBOX_EXEC = "/usr/bin/sandbox-exec";

/** The users' folders are not among them: other matters, keys and the application's tokens lie there. */
const SYSTEM_READ_ROOTS = [
  "/usr",
  "/bin",
  "/sbin",
  "/System",
  "/Library",
  "/opt",
  "/usr/local",
  // The stubs of the command-line tools refer to it.
  "/Applications/Xcode.app",
  "/private/var/db",
  "/private/etc",
  "/dev",
];

/** Programs that reach outside the jail by asking others to act for them. */
const MAC_DENIED_EXECUTABLES = [
  "/usr/bin/open",
  "/usr/bin/open_with_default_app",
  "/usr/bin/osascript",
  "/usr/bin/osacompile",
  "/usr/bin/automator",
  "/usr/bin/shortcuts",
  "/bin/launchctl",
  "/usr/sbin/screencapture",
  "/usr/bin/defaults",
  "/usr/bin/pbcopy",
  "/usr/bin/pbpaste",
  "/usr/bin/say",
  "/usr/bin/xattr",
];

/**
 * While this is empty, the profile carries a remark in place of an allow rule, and "(deny
 * default)" covers the lookups. Each name added here is opened to every jailed run.
 */
const MAC_ALLOWED_MACH_SERVICES: string[] = [];

/**
 * Expects `realRoot` with its links resolved, as the rules are matched against real paths. The
 * scratch folder exists from here on, so the caller has to call `cleanUp` once the program has
 * ended.
 */
export function planSandboxExec(options: SandboxRunOptions, realRoot: string, env: Environment): JailedSpawn {
  const { command, args = [], readableRoots = [], readOnly, denyFork = false, allowNetwork = false } = options;
  // The temporary folder of macOS lies behind a link (/var leads to /private/var); a rule with the
  // unresolved path would not match.
  const scratch = realpathSync(mkdtempSync(join(tmpdir(), "tolvo-run-")));
  // Empty unless the shipped Python runs, and then no PYTHONPATH is set. Otherwise the caller's
  // folders come first: "/a" and the library folder "/lib" give "/a:/lib".
  const libraries = interpreterReadRoots(command);
  const readable = buildReadableRoots(realRoot, scratch, command, readableRoots);
  const profile = macSeatbeltProfile(realRoot, scratch, readable, denyFork, readOnly);
  // The pattern is tied to the end of the text, so it works only while "(deny network*)" is the
  // profile's last line.
  return {
    program: SANDBOX_EXEC,
    args: ["-p", allowNetwork ? profile.replace(/\(deny (network\*\))$/, "(allow $1") : profile, command, ...args],
    env: {
      ...env,
      TMPDIR: scratch,
      ...(libraries.length > 0 && { PYTHONPATH: [...readableRoots, ...libraries].join(":") }),
    },
    cleanUp: () => {
      try {
        rmSync(scratch, { recursive: true, force: true });
      } catch (error) {
        // A folder that can't be removed is reported and not thrown, so the run's result still
        // reaches its caller.
        reportCaught("sandbox-tmp", errorCode(error));
      }
    },
  };
}

export function buildReadableRoots(
  realRoot: string,
  realScratch: string,
  command: string,
  extraRoots: string[],
): string[] {
  // Only these are resolved here; the root and the scratch folder must come in resolved. A path
  // that doesn't exist stays as given.
  const further = [...interpreterReadRoots(command), ...bundledMediaReadRoots(command), ...extraRoots];
  return [...new Set([...SYSTEM_READ_ROOTS, realRoot, realScratch, ...further.map(realpathSafe)])];
}

/**
 * The order of the rules counts, as a later one overrides an earlier one: the denials of programs
 * and of writes must stay behind the broader permissions they cut into.
 */
export function macSeatbeltProfile(
  realRoot: string,
  realScratch: string,
  readableRoots: string[],
  denyFork: boolean,
  readOnly: readonly string[] = [],
): string {
  const inRoot = (path: string) => join(realRoot, path);
  // Folders are closed with everything beneath them, files by their exact path. Names are relative
  // to the root: "Memo.docx" in "/w" becomes (literal "/w/Memo.docx").
  const immutable = [
    ...JAIL_READ_ONLY.dirs.map((dir) => subpath(inRoot(dir))),
    ...[...JAIL_READ_ONLY.files, ...readOnly].map((file) => literal(inRoot(file))),
    // The folder itself can't be moved away; its other contents stay writable.
    literal(inRoot(TOLVO_DIR)),
  ];
  const services = MAC_ALLOWED_MACH_SERVICES.map((name) => `(global-name ${JSON.stringify(name)})`);
  return [
    "(version 1)",
    "(deny default)",
    "(allow process*)",
    ...(denyFork ? ["(deny process-fork)"] : []),
    `(deny process-exec ${MAC_DENIED_EXECUTABLES.map(literal).join(" ")})`,
    "(allow sysctl-read)",
    services.length > 0
      ? `(allow mach-lookup ${services.join(" ")})`
      : ";; mach-lookup: deny (default) — see MAC_ALLOWED_MACH_SERVICES",
    "(allow file-read-metadata)",
    `(allow file-read* (literal "/") ${readableRoots.map(subpath).join(" ")})`,
    `(allow file-write* ${subpath(realRoot)} ${subpath(realScratch)} (literal "/dev/null") (literal "/dev/dtracehelper"))`,
    `(deny file-write* ${immutable.join(" ")})`,
    "(deny network*)",
  ].join("\n");
}

/**
 * Quoting as JSON escapes quotes and backslashes, so a folder's name can't end the string and add
 * rules of its own.
 */
const subpath = (path: string) => `(subpath ${JSON.stringify(path)})`;
/**
 * Matches the path alone and nothing beneath it, unlike `subpath`.
 */
const literal = (path: string) => `(literal ${JSON.stringify(path)})`;
