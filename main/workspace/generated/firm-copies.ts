/**
 * What the firm has of a matter's generated files. Its copy takes a file's place, or the file goes because the firm has
 * deleted it, only while the file is a version that the firm has had: what somebody wrote since stays. Versions are told
 * apart by their content, since files that are copied or brought back keep their dates.
 */
import { readFileSync, rmSync, statSync } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import type { SavedVersion, SentVersion } from "../../../bridge/records";
import { copyTime } from "../../../shared/documents/text-mirror";
import { errorCode } from "../../../shared/reports";
import { isGeneratedDocPath } from "../../../shared/workspace-paths";
import { flushFile } from "../../files/replace-file";
import type { TransferOptions } from "../../files/transfer-attempts";
import { hashBytes, hashFile, measureFile } from "../file-hash";
import { ChangedFileError, MAX_IN_MEMORY_BYTES, requireHash, sendFile, type Uploads } from "../send-file";
import type { KeyedJsonStore } from "../stores/keyed-json";
import { formerPath } from "./former-path";
import { hashPaper } from "./hash-paper";
import type { HostWrites } from "./host-writes";
import { isOpenElsewhere } from "./open-elsewhere";
import type { PaperWriters } from "./paper-writers";

const MAX_HELD = 8;

export type SavedVersions = Record<string, SavedVersion>;

export type FirmCopies = ReturnType<typeof createFirmCopies>;

export function createFirmCopies({
  store,
  roots,
  hostWrites,
  isTurnRunning,
  paperWriters,
  download,
  ...uploads
}: {
  store: KeyedJsonStore<SavedVersions>;
  roots: {
    resolveInWorkspace(matterId: string, path: string): string;
    matterWriteGuard(matterId: string, path: string): () => void;
  };
  hostWrites: HostWrites;
  /** What the assistant has read it writes back: no file that is here may change in between. */
  isTurnRunning: (matterId: string) => boolean;
  paperWriters: Pick<PaperWriters, "note">;
  download: (
    url: string,
    path: string,
    options: Pick<TransferOptions, "verifyDest" | "beforeCommit" | "modified">,
  ) => Promise<{ bytes: number }>;
} & Uploads) {
  /** When the firm got this very content, if that is the last it got. */
  async function savedAt(matterId: string, path: string, hash: string | undefined): Promise<number | undefined> {
    const saved = (await store.load(matterId))[path];
    return hash !== undefined && saved?.hash === hash && !saved.sent ? saved.cloudUpdatedAt : undefined;
  }

  /** What was just read and is to be sent: a paper that is renamed or changed meanwhile still goes up as it was. */
  const held = new Map<string, Buffer>();
  function hold(hash: string, bytes: Buffer): void {
    held.set(hash, bytes);
    const [oldest] = held.keys();
    if (held.size > MAX_HELD && oldest) held.delete(oldest);
  }

  const isInUse = (matterId: string, file: string) =>
    (isTurnRunning(matterId) && lookNow(file) !== undefined) || isOpenElsewhere(file);

  /** Whose work comes from the firm: a program that runs meanwhile has not written it. */
  const colleagues = {};

  return {
    savedAt,

    /** The name under which the firm got this content, where the file has another one since. */
    async formerPath(matterId: string, path: string, hash: string): Promise<string | undefined> {
      const saved = Object.entries(await store.load(matterId)).map(
        ([other, version]) => [other, version.hash] as const,
      );
      return formerPath(saved, path, hash, (other) => roots.resolveInWorkspace(matterId, other));
    },

    async read(matterId: string, path: string) {
      const file = roots.resolveInWorkspace(matterId, path);
      const bytes = (await stat(file)).size <= MAX_IN_MEMORY_BYTES ? await readFile(file) : undefined;
      const { hash, sizeBytes } = bytes ? { hash: hashBytes(bytes), sizeBytes: bytes.length } : await measureFile(file);
      const base = (await store.load(matterId))[path];
      const cloudUpdatedAt = await savedAt(matterId, path, hash);
      if (bytes && cloudUpdatedAt === undefined) hold(hash, bytes);
      return { sizeBytes, hash, cloudUpdatedAt, base };
    },

    async send(matterId: string, path: string, hash: string, url: string, headers: Record<string, string>) {
      requireGenerated(path);
      const file = roots.resolveInWorkspace(matterId, path);
      const bytes = held.get(hash);
      held.delete(hash);
      return bytes ? uploads.uploadBytes(url, headers, bytes) : sendFile(uploads, file, hash, url, headers);
    },

    async savedCopy(matterId: string, path: string): Promise<SavedVersion | undefined> {
      const hash = await hashPaper(roots.resolveInWorkspace(matterId, path));
      const cloudUpdatedAt = await savedAt(matterId, path, hash);
      return hash !== undefined && cloudUpdatedAt !== undefined ? { hash, cloudUpdatedAt } : undefined;
    },

    async noteSending(matterId: string, path: string, { hash, storageKey }: SentVersion): Promise<void> {
      requireGenerated(path);
      const saved = await store.load(matterId);
      const { sent = [], ...base } = saved[path] ?? NOTHING_SAVED;
      if (sent.some((other) => other.storageKey === storageKey)) return;
      saved[path] = { ...base, sent: [...sent, { hash, storageKey }] };
      await store.save(matterId, saved);
    },

    async noteSaved(matterId: string, path: string, { hash, cloudUpdatedAt, sent }: SavedVersion): Promise<void> {
      requireGenerated(path);
      const saved = await store.load(matterId);
      saved[path] = { hash, cloudUpdatedAt, ...(sent && { sent }) };
      await store.save(matterId, saved);
    },

    /** The paper has gone from here. What is written here next still names what its writer had before him. */
    async forgetSaved(matterId: string, path: string): Promise<SavedVersion | undefined> {
      const saved = await store.load(matterId);
      const known = saved[path];
      if (!known) return undefined;
      const sent = known.sent?.map(({ storageKey }) => ({ hash: "", storageKey }));
      saved[path] = { hash: "", cloudUpdatedAt: known.cloudUpdatedAt, ...(sent && { sent }) };
      await store.save(matterId, saved);
      return known;
    },

    /**
     * Puts the firm's copy in the file's place; with `replaced` only while that is the file's content. Null while
     * somebody works on the file: what he saves next would look as if it were made from the new text. The copy
     * bears the time of its version, as the text does that the server has read in it: an older text passes for outdated.
     */
    async pull(matterId: string, path: string, url: string, savedAt: number, replaced?: string) {
      if (!isGeneratedDocPath(path)) throw new Error("Only a generated document can be replaced from the cloud.");
      const file = roots.resolveInWorkspace(matterId, path);
      if (isInUse(matterId, file)) return null;
      let hash = "";
      try {
        const { bytes } = await download(url, file, {
          modified: copyTime(savedAt),
          verifyDest: roots.matterWriteGuard(matterId, path),
          async beforeCommit(part) {
            // The note of what was saved here outlives a power cut. With nothing in it the paper would look changed.
            await flushFile(part);
            hash = await hashFile(part);
            await requireContent(file, replaced);
            if (isInUse(matterId, file)) throw new FileInUseError();
            hostWrites.expect(matterId, path, hash);
          },
        });
        paperWriters.note(file, colleagues);
        return { bytes, hash };
      } catch (error) {
        hostWrites.cancel(matterId, path);
        if (error instanceof FileInUseError) return null;
        throw error;
      }
    },
  };
}

/** Removes a file, with `hash` only while that is its content: at once, so that none written since goes instead. */
export async function removeFile(file: string, hash?: string): Promise<void> {
  await requireContent(file, hash);
  rmSync(file, { force: true });
}

/** What is made from no version of the firm's. */
const NOTHING_SAVED: SavedVersion = { hash: "", cloudUpdatedAt: 0 };

function requireGenerated(path: string): void {
  if (!isGeneratedDocPath(path)) throw new Error(`Not a generated document: ${path}`);
}

class FileInUseError extends Error {}

/** Nothing may happen between this and the next step. A packet of exhibits takes too long to be read at one go. */
async function requireContent(file: string, hash: string | undefined): Promise<void> {
  if (hash === undefined) return;
  const look = lookNow(file);
  if (!look || look.size <= MAX_IN_MEMORY_BYTES) {
    if (hashNow(file) !== hash) throw new ChangedFileError();
    return;
  }
  await requireHash(file, hash);
  const { ino, size, mtimeNs, ctimeNs } = lookNow(file) ?? {};
  const isSame = ino === look.ino && size === look.size && mtimeNs === look.mtimeNs && ctimeNs === look.ctimeNs;
  if (!isSame) throw new ChangedFileError();
}

const lookNow = (file: string) => statSync(file, { bigint: true, throwIfNoEntry: false });

function hashNow(file: string): string | undefined {
  try {
    return hashBytes(readFileSync(file));
  } catch (error) {
    if (errorCode(error) === "ENOENT") return undefined;
    throw error;
  }
}
