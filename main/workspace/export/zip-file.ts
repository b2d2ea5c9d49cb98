/** Writes a ZIP archive of any size straight to a file. Small files are packed several at a time, ahead of their turn. */
import { createReadStream } from "node:fs";
import { type FileHandle, readFile, stat } from "node:fs/promises";
import { promisify } from "node:util";
import { crc32, createDeflateRaw, deflateRaw } from "node:zlib";
import { uint16, uint32 } from "../../legal/word/zip";

/**
 * `name` is the path inside the archive and is written as it stands; `path` is where the bytes are
 * read from.
 */
export type ZipSource = {
  name: string;
  path: string;
  /** What is packed of the file, which is held in memory for it. */
  change?: (bytes: Uint8Array) => Uint8Array;
};

/**
 * Files up to and including this size are read whole. Larger ones are streamed, unless they have a
 * `change`, which needs all the bytes at once.
 */
const SMALL_BYTES = 1024 ** 2;
const PACKED_AHEAD = 8;
const DEFLATED = 8;
const UTF8_NAMES = 0x0800;
/**
 * Version 4.5 of the format brought the 64-bit fields. It is stated for every entry, whether it
 * uses them or not.
 */
const VERSION_WITH_64_BITS = 45;
const UNIX = 3;
/**
 * In a 32-bit field this value tells the reader to look for the real number in the 64-bit field.
 */
const MAX_32 = 0xffffffff;
const MAX_16 = 0xffff;
/** A file that does not pack grows a little, so the wide form starts below its limit. */
const WIDE_FROM_BYTES = 0xf0000000;

/**
 * The sizes, the checksum and the offset are filled in along the way. `bytes` is the size of what
 * is packed, which for a changed file isn't the size on disk.
 */
type Entry = {
  name: Buffer;
  modified: Date;
  mode: number;
  bytes: number;
  packedBytes: number;
  crc: number;
  offset: number;
};

export class FileChangedError extends Error {
  override name = "FileChangedError";
  constructor() {
    super("A file changed while it was being packed");
  }
}

/**
 * Writes each file's header and data in turn, then the directory that lists them, then the records
 * by which readers find the directory. `place` is the end of what has been written and supplies
 * the offsets for all of these.
 */
export async function writeZipFile(file: FileHandle, sources: readonly ZipSource[]): Promise<void> {
  const entries: Entry[] = [];
  let place = 0;
  const append = async (...pieces: Buffer[]) => {
    const { bytesWritten } = await file.writev(pieces, place);
    const expected = pieces.reduce((sum, piece) => sum + piece.length, 0);
    if (bytesWritten !== expected) throw new Error("The disk took only a part of the archive");
    place += bytesWritten;
  };

  for await (const { source, entry, packed } of packInOrder(sources)) {
    entry.offset = place;
    await append(localHeader(entry), ...(packed ? [packed] : []));
    if (!packed) {
      await packStream(source.path, entry, append);
      // Only now are its sizes and its checksum known.
      const header = localHeader(entry);
      // The final header must have the length of the one it overwrites, or it would run into the
      // data. It does, because its length depends only on the name and on `bytes`, and neither
      // changes during streaming.
      await file.write(header, 0, header.length, entry.offset);
    }
    entries.push(entry);
  }
  const start = place;
  for (const entry of entries) await append(directoryEntry(entry));
  await append(endRecords(entries.length, start, place - start));
}

type Prepared = { source: ZipSource; entry: Entry; packed?: Buffer };

/**
 * Starts packing up to eight files at once but hands them out in the given order. With ten
 * sources, the first is handed out once eight are started, the next two as the ninth and tenth
 * start, and the remaining seven at the end. While the consumer is writing, no further file is
 * started, which bounds the memory in use.
 */
async function* packInOrder(sources: readonly ZipSource[]): AsyncGenerator<Prepared> {
  const ahead: Promise<Prepared>[] = [];
  for (const source of sources) {
    const prepared = prepare(source);
    // Without a handler, a file that fails before its turn would count as an unhandled rejection,
    // which by default ends a Node process.
    prepared.catch(() => undefined); // It is thrown when its turn comes.
    ahead.push(prepared);
    const first = ahead.length >= PACKED_AHEAD && ahead.shift();
    if (first) yield await first;
  }
  for (const prepared of ahead) yield await prepared;
}

async function prepare(source: ZipSource): Promise<Prepared> {
  const { size, mtime, mode } = await stat(source.path);
  const entry: Entry = {
    name: Buffer.from(source.name),
    modified: mtime,
    mode,
    bytes: size,
    packedBytes: 0,
    crc: 0,
    offset: 0,
  };
  if (size > SMALL_BYTES && !source.change) return { source, entry };
  const found = await readFile(source.path);
  // The file grew or shrank between the two calls.
  if (found.length !== size) throw new FileChangedError();
  const content = source.change?.(found) ?? found;
  entry.bytes = content.length;
  const packed = await promisify<Uint8Array, Buffer>(deflateRaw)(content);
  entry.packedBytes = packed.length;
  entry.crc = crc32(content);
  return { source, entry, packed };
}

/**
 * Packs a large file piece by piece, adding up its checksum and packed size in `entry`. The next
 * piece is taken only when the last is on disk, so memory use stays low however large the file is.
 */
async function packStream(path: string, entry: Entry, append: (piece: Buffer) => Promise<void>): Promise<void> {
  let bytes = 0;
  const input = createReadStream(path, { highWaterMark: 256 * 1024 });
  const packer = createDeflateRaw({ chunkSize: 256 * 1024 });
  input.on("data", (piece) => {
    bytes += piece.length;
    entry.crc = crc32(piece, entry.crc);
  });
  // `pipe` doesn't pass errors on. Destroying the packer makes the loop below throw instead of
  // waiting for data that won't come.
  input.on("error", (error) => packer.destroy(error));
  input.pipe(packer);
  try {
    for await (const piece of packer) {
      entry.packedBytes += piece.length;
      await append(piece);
    }
  } finally {
    input.destroy();
  }
  // The first header was laid out for the size found by `stat`, so a file that has another length
  // by now can't be kept.
  if (bytes !== entry.bytes) throw new FileChangedError();
}

const isWide = ({ bytes }: Entry) => bytes >= WIDE_FROM_BYTES;

function localHeader(entry: Entry): Buffer {
  const sizes = isWide(entry) ? wideField(entry.bytes, entry.packedBytes) : Buffer.alloc(0);
  return Buffer.concat([uint32(0x04034b50), sharedFields(entry, isWide(entry), sizes.length), entry.name, sizes]);
}

function directoryEntry(entry: Entry): Buffer {
  // An entry needs the wide field for its size or for its place: a small file that starts beyond 4
  // GiB has one here, though not in its local header.
  const isFar = isWide(entry) || entry.offset >= MAX_32;
  const extra = isFar ? wideField(entry.bytes, entry.packedBytes, entry.offset) : Buffer.alloc(0);
  const rest = Buffer.alloc(14);
  // The file's mode belongs in the upper half. Shifting sets the sign bit for regular files, and
  // `>>> 0` makes the number positive again, as `writeUInt32LE` refuses negative ones.
  rest.writeUInt32LE((entry.mode << 16) >>> 0, 6);
  rest.writeUInt32LE(isFar ? MAX_32 : entry.offset, 10);
  return Buffer.concat([
    uint32(0x02014b50),
    uint16((UNIX << 8) | VERSION_WITH_64_BITS),
    sharedFields(entry, isFar, extra.length),
    rest,
    entry.name,
    extra,
  ]);
}

/** What a file's header and its entry in the directory say in the same words. */
function sharedFields({ modified, crc, packedBytes, bytes, name }: Entry, isInWideField: boolean, extraBytes: number) {
  const fields = Buffer.alloc(26);
  fields.writeUInt16LE(VERSION_WITH_64_BITS, 0);
  fields.writeUInt16LE(UTF8_NAMES, 2);
  fields.writeUInt16LE(DEFLATED, 4);
  // The year has seven bits counted from 1980, so dates outside 1980 to 2107 are moved to the
  // nearest year that fits.
  const year = Math.min(Math.max(modified.getFullYear(), 1980), 2107) - 1980;
  // Seconds are kept in steps of two: 13:45:31 is stored with 15 and read back as 13:45:30.
  fields.writeUInt16LE((modified.getHours() << 11) | (modified.getMinutes() << 5) | (modified.getSeconds() >> 1), 6);
  fields.writeUInt16LE((year << 9) | ((modified.getMonth() + 1) << 5) | modified.getDate(), 8);
  fields.writeUInt32LE(crc, 10);
  fields.writeUInt32LE(isInWideField ? MAX_32 : packedBytes, 14);
  fields.writeUInt32LE(isInWideField ? MAX_32 : bytes, 18);
  fields.writeUInt16LE(name.length, 22);
  fields.writeUInt16LE(extraBytes, 24);
  return fields;
}

function endRecords(count: number, start: number, bytes: number): Buffer {
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50, 0);
  end.writeUInt16LE(Math.min(count, MAX_16), 8);
  end.writeUInt16LE(Math.min(count, MAX_16), 10);
  end.writeUInt32LE(Math.min(bytes, MAX_32), 12);
  end.writeUInt32LE(Math.min(start, MAX_32), 16);
  // The short record is enough while the count and the end of the directory stay below the limits.
  // Otherwise the 64-bit record and its locator come before it, and the capped values send the
  // reader there.
  if (count < MAX_16 && start + bytes < MAX_32) return end;

  const wide = Buffer.alloc(56);
  wide.writeUInt32LE(0x06064b50, 0);
  // The record's size leaves out its first twelve bytes: 56 − 12 = 44.
  wide.writeBigUInt64LE(44n, 4);
  wide.writeUInt16LE((UNIX << 8) | VERSION_WITH_64_BITS, 12);
  wide.writeUInt16LE(VERSION_WITH_64_BITS, 14);
  for (const [index, value] of [count, count, bytes, start].entries()) {
    wide.writeBigUInt64LE(BigInt(value), 24 + index * 8);
  }
  const locator = Buffer.alloc(20);
  locator.writeUInt32LE(0x07064b50, 0);
  // The 64-bit record directly follows the directory, so it begins where the directory ends.
  locator.writeBigUInt64LE(BigInt(start + bytes), 8);
  locator.writeUInt32LE(1, 16);
  return Buffer.concat([wide, locator, end]);
}

/**
 * Builds the 64-bit extra field: its id 1, the length of what follows, then eight bytes a value.
 * Three values make 4 + 24 = 28 bytes. The order is fixed by the format: size, packed size,
 * offset.
 */
function wideField(...values: number[]): Buffer {
  const field = Buffer.alloc(4 + values.length * 8);
  field.writeUInt16LE(1, 0);
  field.writeUInt16LE(values.length * 8, 2);
  for (const [index, value] of values.entries()) field.writeBigUInt64LE(BigInt(value), 4 + index * 8);
  return field;
}
