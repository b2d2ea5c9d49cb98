/** The files that keep a sign-in between two starts. Their names carry the deployment, so that builds never share one. */
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { ReportCaught } from "../../shared/reports";
import { errorCode } from "../../shared/reports";
import type { BlobStorage } from "./sealed-store";

export function createTokenFiles(folder: string, slug: string, reportCaught: ReportCaught) {
  const at = (name: string) => join(folder, name);

  /** Owner only, also when the file was there before with wider rights. */
  const writePrivate = (path: string, content: string | Uint8Array, area = "token-store-perms") => {
    mkdirSync(folder, { recursive: true });
    writeFileSync(path, content, { mode: 0o600 });
    try {
      chmodSync(path, 0o600);
    } catch (error) {
      reportCaught(area, errorCode(error), { severity: "high" });
    }
  };

  /** Zeros first: a removed file's bytes stay on the disk until something else needs the room. */
  const erase = (path: string, area = "token-store-erase") => {
    if (!existsSync(path)) return;
    try {
      writeFileSync(path, Buffer.alloc(Math.max(1, statSync(path).size)), { mode: 0o600 });
    } catch {
      // The removal below is what counts.
    }
    try {
      rmSync(path);
    } catch (error) {
      reportCaught(area, errorCode(error));
    }
  };

  const blobPath = (name: string) => {
    if (/[/\\]|\.\./.test(name)) throw new Error(`token-store: refusing blob name "${name}"`);
    const entry = /^token-(.+\.bin)$/.exec(name);
    if (entry) return at(`token-${slug}-${entry[1]}`);
    const dot = name.lastIndexOf(".");
    return at(dot > 0 ? `${name.slice(0, dot)}-${slug}${name.slice(dot)}` : `${name}-${slug}`);
  };

  const storage: BlobStorage = {
    read: async (name) => (existsSync(blobPath(name)) ? readFileSync(blobPath(name)) : undefined),
    write: async (name, bytes) => writePrivate(blobPath(name), bytes),
    delete: async (name) => erase(blobPath(name)),
  };

  return {
    writePrivate,
    erase,
    blobPath,
    storage,
    sealedPair: at(`token-${slug}-session.bin`),
    keyRecord: at(`se-key-${slug}.json`),
    accountRecord: at(`safe-storage-${slug}.bin`),
    hint: at(`session-hint-${slug}.json`),
    protectionOff: at(`protection-off-${slug}.json`),
    tokenFile: at(`auth-state-${slug}.json`),
    /** Written by earlier versions, before names carried the deployment. */
    oldTokenFile: at("auth-state.json"),
  };
}
