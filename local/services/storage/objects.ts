/** Keeps uploaded files on disk, each whole or not at all, and decides when an unfinished upload is thrown away. */
import { createHash, randomBytes, randomUUID } from "node:crypto";
import { createReadStream, mkdirSync, readdirSync, rmSync, statSync } from "node:fs";
import { type FileHandle, link, mkdir, mkdtemp, open, rename, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { gatherWrites } from "../../../main/files/gathered-writes";
import { DAY_MS } from "../../../shared/day-ms";
import { errorCode, HttpError } from "../http";

export type ObjectInfo = {
  contentType: string;
  etag: string;
  size: number;
  /** SHA-256 in hex. Objects of earlier versions lack it. */
  contentHash?: string;
};
export type UploadedPart = { partNumber: number; etag: string };
type Source = AsyncIterable<Uint8Array> | Iterable<Uint8Array>;

/** Every file begins with a block that describes it, so that description and content change in one step. */
const HEAD_BYTES = 1024;
const UPLOAD_LIFETIME_MS = 7 * DAY_MS;

export type Objects = ReturnType<typeof openObjects>;

/** The objects of the bucket on disk. Bytes pass through: a file of any size needs the same little memory. */
export function openObjects(folder: string) {
  const incoming = join(folder, "incoming");
  const uploads = join(folder, "uploads");
  clearAbandoned();

  const pathOf = (key: string) => {
    const name = createHash("sha256").update(key).digest("hex");
    return join(folder, "objects", name.slice(0, 2), name);
  };
  const uploadFolder = (uploadId: string) => {
    if (!/^[0-9a-f]{32}$/.test(uploadId)) throw new HttpError(404, "There is no such upload.", "NoSuchUpload");
    return join(uploads, uploadId);
  };
  const partPath = (uploadId: string, part: number) => join(uploadFolder(uploadId), `part-${part}`);

  /** Stores the whole source or nothing. */
  const store = async (
    path: string,
    source: Source,
    contentType: string,
    { etag, isOnce }: { etag?: string; isOnce?: boolean } = {},
  ): Promise<ObjectInfo> => {
    const fresh = join(incoming, randomUUID());
    try {
      const info = await writeObject(fresh, source, contentType, etag);
      await (isOnce ? placeOnce(fresh, path) : rename(fresh, path));
      return info;
    } catch (error) {
      await rm(fresh, { force: true });
      throw error;
    }
  };

  function clearAbandoned() {
    // Whatever lies in `incoming` was cut off by the end of an earlier run.
    rmSync(incoming, { recursive: true, force: true });
    for (const path of [incoming, uploads]) mkdirSync(path, { recursive: true });
    for (const name of readdirSync(uploads)) {
      const path = join(uploads, name);
      if (Date.now() - statSync(path).mtimeMs > UPLOAD_LIFETIME_MS) rmSync(path, { recursive: true, force: true });
    }
  }

  return {
    /** With `isOnce` the first one stays, also when two arrive together. */
    async put(key: string, source: Source, contentType: string, isOnce = false): Promise<ObjectInfo> {
      const path = pathOf(key);
      if (isOnce && (await readInfo(path))) throw isThere();
      await mkdir(dirname(path), { recursive: true });
      return store(path, source, contentType, { isOnce });
    },

    find: (key: string) => readInfo(pathOf(key)),

    /** The bytes from `start` to `end`, both included; the object must exist. */
    read: (key: string, start = 0, end = Number.POSITIVE_INFINITY) => readContent(pathOf(key), start, end),

    /** What is really there, whatever the sender said about it. */
    async measure(key: string): Promise<{ sizeBytes: number; contentHash: string }> {
      const info = await readInfo(pathOf(key));
      if (!info) throw new HttpError(404, "The file does not exist.", "not_found");
      if (info.contentHash) return { sizeBytes: info.size, contentHash: info.contentHash };
      const hash = createHash("sha256");
      for await (const chunk of readContent(pathOf(key))) hash.update(chunk);
      return { sizeBytes: info.size, contentHash: hash.digest("hex") };
    },

    remove: (key: string) => rm(pathOf(key), { force: true }),

    /** A new folder for work on objects. Left behind by a kill, it goes with the next start. */
    workFolder: () => mkdtemp(join(incoming, "work-")),

    async startUpload(contentType: string): Promise<string> {
      const uploadId = randomBytes(16).toString("hex");
      await mkdir(uploadFolder(uploadId));
      await store(partPath(uploadId, 0), [], contentType);
      return uploadId;
    },

    async putPart(uploadId: string, part: number, source: Source): Promise<ObjectInfo> {
      if (!(await readInfo(partPath(uploadId, 0))))
        throw new HttpError(404, "There is no such upload.", "NoSuchUpload");
      return store(partPath(uploadId, part), source, "");
    },

    /** Makes the object from its parts, which must be those that were stored last under their numbers. */
    async finishUpload(key: string, uploadId: string, parts: UploadedPart[], isOnce = false): Promise<ObjectInfo> {
      const start = await readInfo(partPath(uploadId, 0));
      if (!start) throw new HttpError(404, "There is no such upload.", "NoSuchUpload");
      const hash = createHash("md5");
      for (const { partNumber, etag } of parts) {
        const stored = await readInfo(partPath(uploadId, partNumber));
        if (!stored || stored.etag !== etag) throw new HttpError(400, `Part ${partNumber} is missing.`, "InvalidPart");
        hash.update(Buffer.from(etag.replaceAll('"', ""), "hex"));
      }
      const content = async function* () {
        for (const { partNumber } of parts) yield* readContent(partPath(uploadId, partNumber));
      };
      await mkdir(dirname(pathOf(key)), { recursive: true });
      const info = await store(pathOf(key), content(), start.contentType, {
        etag: `"${hash.digest("hex")}-${parts.length}"`,
        isOnce,
      });
      await rm(uploadFolder(uploadId), { recursive: true, force: true });
      return info;
    },

    dropUpload: (uploadId: string) => rm(uploadFolder(uploadId), { recursive: true, force: true }),
  };
}

const isThere = () => new HttpError(412, "There is a file at this address already.", "PreconditionFailed");

/** A second name for the same file can't take the place of another one, as a new name would. */
async function placeOnce(fresh: string, path: string): Promise<void> {
  await link(fresh, path).catch((error) => {
    throw errorCode(error) === "EEXIST" ? isThere() : error;
  });
  await rm(fresh);
}

function readContent(path: string, start = 0, end = Number.POSITIVE_INFINITY) {
  return createReadStream(path, { start: HEAD_BYTES + start, end: HEAD_BYTES + end });
}

async function readInfo(path: string): Promise<ObjectInfo | undefined> {
  let file: FileHandle;
  try {
    file = await open(path);
  } catch (error) {
    if (errorCode(error) === "ENOENT") return undefined;
    throw error;
  }
  try {
    const { buffer } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
    return JSON.parse(buffer.toString("utf8")) as ObjectInfo;
  } finally {
    await file.close();
  }
}

async function writeObject(path: string, source: Source, contentType: string, etag?: string): Promise<ObjectInfo> {
  const file = await open(path, "wx");
  try {
    const [md5, sha256] = [createHash("md5"), createHash("sha256")];
    const writes = gatherWrites(file);
    await writes.write(Buffer.alloc(HEAD_BYTES));
    let size = 0;
    for await (const chunk of source) {
      if (!etag) md5.update(chunk);
      sha256.update(chunk);
      size += chunk.length;
      await writes.write(chunk);
    }
    await writes.finish();
    const info = {
      contentType: contentType.slice(0, 200),
      etag: etag ?? `"${md5.digest("hex")}"`,
      size,
      contentHash: sha256.digest("hex"),
    };
    // In place of bytes that are there already, so that a full disk can't cut it short.
    await file.write(Buffer.from(JSON.stringify(info).padEnd(HEAD_BYTES)), 0, HEAD_BYTES, 0);
    await file.datasync();
    return info;
  } finally {
    await file.close();
  }
}
