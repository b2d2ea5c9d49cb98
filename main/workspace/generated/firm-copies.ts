/**
 * What the firm has of a matter's generated files. Its copy takes a file's place, or the file goes because the firm has
 * deleted it, only while the file is a version that the firm has had: what somebody wrote since stays.
 */
import { rmSync, statSync } from "node:fs";
import type { FileVersion } from "../../../bridge/records";
import { isGeneratedDocPath } from "../../../shared/workspace-paths";
import type { TransferOptions } from "../../account/transfer";
import type { KeyedJsonStore } from "../stores/keyed-json";
import type { HostWrites } from "./host-writes";

/** The last version of each path that the firm got or gave. */
export type SavedVersions = Record<string, FileVersion & { cloudUpdatedAt: number }>;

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
  return {
    /** When the firm got this very version, if it did. */
    async savedAt(matterId: string, path: string, version: FileVersion): Promise<number | undefined> {
      const saved = (await store.load(matterId))[path];
      return saved && isSame(saved, version) ? saved.cloudUpdatedAt : undefined;
    },

    async noteSaved(matterId: string, path: string, version: FileVersion, cloudUpdatedAt: number): Promise<void> {
      if (!isGeneratedDocPath(path)) throw new Error(`Not a generated document: ${path}`);
      const saved = await store.load(matterId);
      const { fileSize, modified } = version;
      saved[path] = { fileSize, modified, cloudUpdatedAt };
      await store.save(matterId, saved);
    },

    /** Puts the firm's copy in the file's place; with `replaced` only while the file is that version. */
    async pull(matterId: string, path: string, url: string, replaced?: FileVersion) {
      if (!isGeneratedDocPath(path)) throw new Error("Only a generated document can be replaced from the cloud.");
      const file = roots.resolveInWorkspace(matterId, path);
      try {
        const { bytes } = await download(url, file, {
          verifyDest: roots.matterWriteGuard(matterId, path),
          beforeCommit() {
            requireVersion(file, replaced);
            hostWrites.expect(matterId, path);
          },
        });
        return { bytes, modified: statSync(file).mtime.toISOString() };
      } catch (error) {
        hostWrites.cancel(matterId, path);
        throw error;
      }
    },
  };
}

/** Removes a file, with `version` only while it is that one: at once, so that none written since goes instead. */
export async function removeFile(file: string, version?: FileVersion): Promise<void> {
  requireVersion(file, version);
  rmSync(file, { force: true });
}

export class ChangedFileError extends Error {
  override name = "ChangedFileError";
  constructor() {
    super("The file has changed meanwhile");
  }
}

function requireVersion(file: string, version: FileVersion | undefined): void {
  if (!version) return;
  const found = statSync(file, { throwIfNoEntry: false });
  if (!found || !isSame({ fileSize: found.size, modified: found.mtime.toISOString() }, version)) {
    throw new ChangedFileError();
  }
}

const isSame = (one: FileVersion, other: FileVersion) =>
  one.fileSize === other.fileSize && one.modified === other.modified;
