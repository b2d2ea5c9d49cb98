/** Where the verdicts on each matter's citations lie, and the key of this installation that seals them. */
import { randomBytes } from "node:crypto";
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { app } from "electron";
import { errorCode } from "../../../shared/reports";
import { reportCaught } from "../../shell/report";
import { createFileVerdictCache } from "./verdict-cache";

/** Where verdicts are kept: outside every matter's folder, so that the assistant can't write them. */
export function createVerdictFiles(userData: string) {
  const folder = join(userData, "Tolvo");
  const keyFile = join(folder, "citation-cache.key");
  let secret: Buffer | undefined;

  const path = (id: string) => {
    const name = id.replace(/[^A-Za-z0-9_-]/g, "");
    if (!name) throw new Error(`Invalid citation cache id: ${JSON.stringify(id)}`);
    return join(folder, "citation-cache", `${name}.json`);
  };
  /** The key of this installation, made when it is first needed. It never leaves the machine. */
  const installKey = () => {
    secret ??= readKey(keyFile) ?? createKey(folder, keyFile);
    return secret;
  };

  return {
    path,
    secret: installKey,
    open: (id: string) => createFileVerdictCache(path(id), { secret: installKey() }),
    remove(id: string) {
      try {
        rmSync(path(id), { force: true });
      } catch (error) {
        reportCaught("citation-cache", errorCode(error));
      }
    },
  };
}

function readKey(file: string): Buffer | undefined {
  try {
    const text = readFileSync(file, "utf8").trim();
    if (/^[0-9a-f]{64}$/.test(text)) return Buffer.from(text, "hex");
    reportCaught("citation-cache-key", "malformed");
  } catch (error) {
    const code = errorCode(error);
    if (code !== "ENOENT") reportCaught("citation-cache-key", code);
  }
  return undefined;
}

function createKey(folder: string, file: string): Buffer {
  const key = randomBytes(32);
  try {
    mkdirSync(folder, { recursive: true });
    // Written over, a file would keep its old rights, and others might read the new key.
    rmSync(file, { force: true });
    writeFileSync(file, key.toString("hex"), { mode: 0o600, flag: "wx" });
  } catch (error) {
    reportCaught("citation-cache-key", errorCode(error));
  }
  return key;
}

let files: ReturnType<typeof createVerdictFiles> | undefined;

function verdictFiles() {
  files ??= createVerdictFiles(app.getPath("userData"));
  return files;
}

export const deleteCitationCache = (matterId: string): void => verdictFiles().remove(matterId);
/** The verdicts of a matter, or of a screen that checks texts of its own. */
export const openCitationCache = (id: string) => verdictFiles().open(id);
