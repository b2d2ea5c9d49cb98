import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

/** The project's own folder. The code may run from its source or from a bundle somewhere below it. */
export const projectFolder = findProjectFolder(dirname(fileURLToPath(import.meta.url)));

export function readJsonFile<T>(path: string): T | undefined {
  return existsSync(path) ? (JSON.parse(readFileSync(path, "utf8")) as T) : undefined;
}

/** Replaces the file in one step, readable by its owner only: a crash leaves the old one or the new one. */
export function writeJsonFile(path: string, value: unknown): void {
  const fresh = `${path}.new`;
  writeFileSync(fresh, JSON.stringify(value), { mode: 0o600, flush: true });
  renameSync(fresh, path);
}

function findProjectFolder(folder: string): string {
  if (existsSync(join(folder, "local/services/web"))) return folder;
  if (dirname(folder) === folder) throw new Error("The local services must run inside the project's folder.");
  return findProjectFolder(dirname(folder));
}
