/** Decides what plays the application's shell: Electron where its program is there, else an installed browser. */
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { findBrowser } from "./shell/browser";

export const ROOT = fileURLToPath(new URL("../..", import.meta.url));
const FETCH_LIMIT_MS = 120_000;

/** Node's options for files of `local/` that are loaded before the program itself. */
export const hooks = (...names: string[]): string[] =>
  names.flatMap((name) => ["--require", `${ROOT}local/${name}.cjs`]);

/** Electron's program, or none where an installed browser takes its place, and the arguments for either. */
export async function chooseShell(options: {
  headless: boolean;
  /** The browser's debugging port is open to every account of this machine, so only a start that asks for it has one. */
  debugging: boolean;
}): Promise<{ electron: string | undefined; args: string[] }> {
  const port = options.debugging ? ["--remote-debugging-port=0"] : [];
  const wanted = process.env.TOLVO_SHELL;
  if (wanted && wanted !== "electron" && wanted !== "browser") {
    throw new Error(`TOLVO_SHELL is "electron" or "browser", not "${wanted}".`);
  }
  const isBrowser = wanted === "browser" || (options.headless && wanted !== "electron");
  const electron = isBrowser ? undefined : findElectron(wanted === "electron");
  if (!electron) {
    findBrowser(); // a missing one is said here in a sentence, not by the shell's crash
    return { electron, args: port };
  }
  const asRoot = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
  return { electron, args: [...hooks("end-with-parent", "tell-ready"), ...port, ...asRoot, ROOT] };
}

/** The program's path; fetched when it was never tried before, or when it is asked for by name. */
function findElectron(isRequired: boolean): string | undefined {
  const folder = join(ROOT, "node_modules/electron");
  const triedBefore = join(folder, ".fetch-failed");
  const installed = installedElectron(folder);
  if (installed) return installed;
  if (!isRequired && (process.env.CI || existsSync(triedBefore))) return undefined;

  console.log("Fetching Electron…");
  spawnSync(process.execPath, [join(folder, "install.js")], { timeout: FETCH_LIMIT_MS, stdio: "ignore" });
  const fetched = installedElectron(folder);
  if (fetched) return fetched;
  if (isRequired)
    throw new Error(
      "Electron can't be fetched here. Without TOLVO_SHELL=electron an installed browser takes its place.",
    );
  console.log("Electron can't be fetched here; an installed browser takes its place.");
  writeFileSync(triedBefore, "");
  return undefined;
}

function installedElectron(folder: string): string | undefined {
  const pathFile = join(folder, "path.txt");
  const program = existsSync(pathFile) ? join(folder, "dist", readFileSync(pathFile, "utf8")) : undefined;
  return program && existsSync(program) ? program : undefined;
}
