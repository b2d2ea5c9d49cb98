/** Finds the programs that ship with the application and publishes their places to the tools that run them. */
import { existsSync, realpathSync } from "node:fs";
import { createRequire } from "node:module";
import { join, sep } from "node:path";
import { app } from "electron";
import { messageOf } from "../../shared/reports";
import { reportCaught } from "./report";

const FETCH_HINT = "See scripts/set-up.mjs for what a development machine needs.";

/**
 * The facts that the search depends on, gathered in one value so that a caller can describe
 * another system than the running one. File names follow this platform, not process.platform.
 */
export type Installation = {
  isPackaged: boolean;
  platform: NodeJS.Platform;
  arch: string;
  /** Where the application's own package lies. */
  appFolder: string;
  /** The folder that ships beside it. */
  resources: string;
  /** The folder of the running main module. */
  mainFolder: string;
};

/** A program that is not found leaves its variable as the environment had it. */
export function configurePrograms(place = thisInstallation(), env = process.env): void {
  // Each of these writes only variables of its own, and a miss is logged rather than thrown, so
  // one missing program doesn't keep the others from being found.
  configureRipgrep(place, env);
  configureSkillRuntime(place, env);
  configureSkillFfmpeg(place, env);
  configureSandboxRunner(place, env);
}

function configureRipgrep(place: Installation, env: NodeJS.ProcessEnv): void {
  const { candidates, failure } = ripgrepCandidates(place);
  // Electron's file functions also see files inside the archive, so existence alone would let
  // through a program that can't be started.
  const program = candidates.find((path) => !isPacked(path) && existsSync(path));
  if (program) {
    env.TOLVO_RIPGREP_PATH = program;
    console.log(`[ripgrep] using ${program}`);
    return;
  }
  // Only a failed module resolution gives a reason here; a missing package folder has already been
  // logged by the search itself.
  const why = failure ? ` (${failure})` : "";
  console.error(
    `[ripgrep] binary NOT found — full-text search will be unavailable. Tried: ${candidates.join(", ")}${why}`,
  );
}

function configureSkillRuntime(place: Installation, env: NodeJS.ProcessEnv): void {
  const file = place.platform === "win32" ? "python/python.exe" : "python/bin/python3";
  // The shipped program wins over one named in the environment. A named path that doesn't exist
  // counts as not found, though the variable keeps it.
  const program = findShipped(place, file) ?? inherited(env.TOLVO_SKILL_PYTHON);
  if (program) {
    env.TOLVO_SKILL_PYTHON = program;
    console.log(`[skill-runtime] using ${program}`);
    return;
  }
  console.error(
    `[skill-runtime] sealed Python NOT found — python-based tools (document generation, local extraction, page rendering) fail closed; there is no system-python fallback. ${FETCH_HINT}`,
  );
  // A development machine without Python gets only the log line; an installed build also sends a
  // report.
  if (place.isPackaged) reportCaught("skill-runtime", "python-missing");
}

/**
 * Looks for the two programs separately, so one can be published while the other is missing. A
 * miss is only a warning and isn't reported.
 */
function configureSkillFfmpeg(place: Installation, env: NodeJS.ProcessEnv): void {
  for (const [name, variable] of [
    ["ffmpeg", "TOLVO_SKILL_FFMPEG"],
    ["ffprobe", "TOLVO_SKILL_FFPROBE"],
  ] as const) {
    const file = place.platform === "win32" ? `${name}.exe` : name;
    const program = findShipped(place, file) ?? inherited(env[variable]);
    if (program) {
      env[variable] = program;
      console.log(`[skill-runtime] ${file}: ${program}`);
    } else {
      console.warn(
        `[skill-runtime] bundled ${file} not found — video tools will fail closed; there is no fallback to a system copy. ${FETCH_HINT}`,
      );
    }
  }
}

function configureSandboxRunner({ platform, ...place }: Installation, env: NodeJS.ProcessEnv): void {
  if (platform !== "win32") return;
  const file = "sandbox-runner/tolvo-sandbox-runner.exe";
  const own = "native/tolvo-sandbox-runner/target/release/tolvo-sandbox-runner.exe";
  // An installed build looks in one place. A development run prefers a copy in resources over the
  // one built in the source tree; with a main folder of /src/out/main, the latter is sought under
  // /src/native.
  const candidates = place.isPackaged
    ? [join(place.resources, file)]
    : [join(place.appFolder, "resources", file), join(place.mainFolder, "../..", own)];
  const program = candidates.find((path) => existsSync(path));
  if (program) {
    env.TOLVO_SANDBOX_RUNNER = program;
    console.log(`[sandbox] Windows jail runner: ${program}`);
    return;
  }
  console.error(
    "[sandbox] tolvo-sandbox-runner.exe NOT found — the shell tool fails closed on Windows (exec-based skills unavailable). Build native/tolvo-sandbox-runner.",
  );
}

/**
 * Gives the first existing copy below a skill-runtime folder, or undefined. An installed build
 * looks only in its own resources; a development run also tries the tree above the main folder, so
 * /src/out/main leads to /src/resources.
 */
function findShipped(place: Installation, file: string): string | undefined {
  const folders = place.isPackaged
    ? [place.resources]
    : [join(place.appFolder, "resources"), join(place.mainFolder, "../../resources")];
  return folders.map((folder) => join(folder, "skill-runtime", file)).find((path) => existsSync(path));
}

/** A machine without the shipped programs names its own in the environment. */
const inherited = (path: string | undefined) => (path && existsSync(path) ? path : undefined);

/** Everywhere that a packager may have put ripgrep, the likeliest place first. */
function ripgrepCandidates(place: Installation): { candidates: string[]; failure?: string } {
  const file = place.platform === "win32" ? "rg.exe" : "rg";
  // For linux and x64 this gives ripgrep-linux-x64, the package that holds the binary for that
  // system alone.
  const platformPackage = `ripgrep-${place.platform}-${place.arch}`;
  const candidates: string[] = [];
  let failure: string | undefined;
  try {
    // The package folder may be a link. Its platform package is sought beside the real folder, so
    // the link has to be resolved before stepping up with "..". A missing folder throws, and the
    // search goes on.
    const installed = realpathSync(join(place.appFolder, "node_modules/@vscode/ripgrep"));
    candidates.push(join(installed, "..", platformPackage, "bin", file), join(installed, "bin", file));
  } catch (error) {
    console.error(`[ripgrep] app-root link not found: ${firstLineOf(error)}`);
  }
  try {
    // Node's own resolution also climbs to node_modules folders further up. The package.json
    // serves only as the starting point and need not exist.
    const require = createRequire(join(place.appFolder, "package.json"));
    candidates.push(require.resolve(`@vscode/${platformPackage}/bin/${file}`));
  } catch (error) {
    failure = firstLineOf(error);
  }
  // These are added whether or not they exist, so the list is never empty even when both searches
  // above fail.
  candidates.push(
    join(place.resources, "app.asar.unpacked/node_modules/@vscode", platformPackage, "bin", file),
    join(place.resources, "rg", file),
  );
  // Rewriting comes before the Set, so a packed path and its unpacked twin become one candidate.
  // The Set keeps the order, and with it the preference.
  return { candidates: [...new Set(candidates.map(unpacked))], ...(failure && { failure }) };
}

/** The system can't start a program that lies inside the application's archive. */
const unpacked = (path: string) => path.replace(`app.asar${sep}`, `app.asar.unpacked${sep}`);
/**
 * The separator matters: app.asar.unpacked/ doesn't contain app.asar/, so a rewritten path isn't
 * taken for a packed one.
 */
const isPacked = (path: string) => path.includes(`app.asar${sep}`);

function thisInstallation(): Installation {
  return {
    isPackaged: app.isPackaged,
    platform: process.platform,
    arch: process.arch,
    appFolder: app.getAppPath(),
    // Only Electron's own process has such a folder.
    resources: process.resourcesPath ?? join(app.getAppPath(), "resources"),
    mainFolder: import.meta.dirname,
  };
}

/**
 * Node's resolution errors go on with a require stack over several lines, which would swamp the
 * log message.
 */
const firstLineOf = (error: unknown) => messageOf(error).split("\n")[0] ?? "";
