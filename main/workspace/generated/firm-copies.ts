/**
 * What the firm has of a matter's generated files. Its copy takes a file's place, or the file goes because the firm has
 * deleted it, only while the file is a version that the firm has had: what somebody wrote since stays. Versions are told
 * apart by their content, since files that are copied or brought back keep their dates.
 */
import { readFileSync, rmSync } from "node:fs";
import { readFile } from "node:fs/promises";
import type { SavedVersion } from "../../../bridge/records";
import { errorCode } from "../../../shared/reports";
import { isGeneratedDocPath } from "../../../shared/workspace-paths";
import type { TransferOptions } from "../../account/transfer";
import { hashBytes, hashFile } from "../file-hash";
import type { KeyedJsonStore } from "../stores/keyed-json";
import type { HostWrites } from "./host-writes";

export type SavedVersions = Record<string, SavedVersion>;

export type FirmCopies = ReturnType<typeof createFirmCopies>;

export function createFirmCopies({
  store,
  roots,
  hostWrites,
  download,
}: {
  store: KeyedJsonStore<SavedVersions>;
  roots: {
    resolveInWorkspace(matterId: string, path: string): string;
    matterWriteGuard(matterId: string, path: string): () => void;
  };
  hostWrites: HostWrites;
  download: (
    url: string,
    path: string,
    options: Pick<TransferOptions, "verifyDest" | "beforeCommit">,
  ) => Promise<{ bytes: number }>;
}) {
  /** When the firm got this very content, if that is the last it got. */
  async function savedAt(matterId: string, path: string, hash: string | undefined): Promise<number | undefined> {
    const saved = (await store.load(matterId))[path];
    return hash !== undefined && saved?.hash === hash ? saved.cloudUpdatedAt : undefined;
  }

  return {
    savedAt,

    async read(matterId: string, path: string) {
      const bytes = await readFile(roots.resolveInWorkspace(matterId, path));
      const hash = hashBytes(bytes);
      return { content: bytes.toString("base64"), hash, cloudUpdatedAt: await savedAt(matterId, path, hash) };
    },

    async noteSaved(matterId: string, path: string, { hash, cloudUpdatedAt }: SavedVersion): Promise<void> {
      if (!isGeneratedDocPath(path)) throw new Error(`Not a generated document: ${path}`);
      const saved = await store.load(matterId);
      saved[path] = { hash, cloudUpdatedAt };
      await store.save(matterId, saved);
    },

    async forgetSaved(matterId: string, path: string): Promise<SavedVersion | undefined> {
      const saved = await store.load(matterId);
      const known = saved[path];
      if (!known) return undefined;
      delete saved[path];
      await store.save(matterId, saved);
      return known;
    },

    /** Puts the firm's copy in the file's place; with `replaced` only while that is the file's content. */
    async pull(matterId: string, path: string, url: string, replaced?: string) {
      if (!isGeneratedDocPath(path)) throw new Error("Only a generated document can be replaced from the cloud.");
      const file = roots.resolveInWorkspace(matterId, path);
      let hash = "";
      try {
        const { bytes } = await download(url, file, {
          verifyDest: roots.matterWriteGuard(matterId, path),
          async beforeCommit(part) {
            hash = await hashFile(part);
            requireContent(file, replaced);
            hostWrites.expect(matterId, path, hash);
          },
        });
        return { bytes, hash };
      } catch (error) {
        hostWrites.cancel(matterId, path);
        throw error;
      }
    },
  };
}

/** Removes a file, with `hash` only while that is its content: at once, so that none written since goes instead. */
export async function removeFile(file: string, hash?: string): Promise<void> {
  requireContent(file, hash);
  rmSync(file, { force: true });
}

export class ChangedFileError extends Error {
  override name = "ChangedFileError";
  constructor() {
    super("The file has changed meanwhile");
  }
}

function requireContent(file: string, hash: string | undefined): void {
  if (hash !== undefined && hashNow(file) !== hash) throw new ChangedFileError();
}

function hashNow(file: string): string | undefined {
  try {
    return hashBytes(readFileSync(file));
  } catch (error) {
    if (errorCode(error) === "ENOENT") return undefined;
    throw error;
  }
}
