/** Reads and writes the ZIP containers that Word files are, held whole in memory. */
import { constants, crc32, deflateRawSync, inflateRawSync } from "node:zlib";

export { crc32 };

const LOCAL_SIG = 0x04034b50;
const LOCAL_SIZE = 30;
const CDIR_SIG = 0x02014b50;
const CDIR_SIZE = 46;
const EOCD_SIG = 0x06054b50;
const EOCD_SIZE = 22;
const MAX_COMMENT = 0xffff;

const STORED = 0;
const DEFLATED = 8;
/** So much of a packed entry tells how it begins. */
const HEAD_BYTES = 1024;
const ENCRYPTED_FLAG = 1;
const UTF8_NAME_FLAG = 0x0800;
const VERSION = 20;
const FIRST_ZIP_DAY = 33; // 1980-01-01: the same entries always give the same bytes

/** A few kilobytes can be made to inflate to gigabytes. No part of an honest paper is this large. */
const MAX_ENTRY_BYTES = 256 * 1024 * 1024;

export type ZipEntry = { name: string; data: Uint8Array };

export type ZipPackage = {
  /** In the order of the central directory. */
  names: readonly string[];
  /** The first entry of that name, or nothing when it is absent, damaged, encrypted or larger than allowed. */
  read(name: string, onInflateError?: (error: unknown) => void, maxBytes?: number): Buffer | undefined;
  /** As the package says: it may unpack to more. */
  sizeOf(name: string): number;
  /** The beginning of an entry, however much it would unpack to. */
  head(name: string): Buffer | undefined;
  /** The package with other contents of some entries. All others are copied as they are packed. */
  replace(changed: ReadonlyMap<string, Uint8Array>): Buffer;
};

/** An entry as it stands in the package. */
type PackedEntry = { name: string; method: number; crc: number; size: number; packed: Uint8Array };

export function readZipEntry(
  bytes: Uint8Array,
  name: string,
  onInflateError?: (error: unknown) => void,
): Buffer | undefined {
  return openZip(bytes)?.read(name, onInflateError);
}

export function listZipEntries(bytes: Uint8Array): readonly string[] | undefined {
  return openZip(bytes)?.names;
}

/** Reads the directory once, for callers that need several entries. Nothing when the container is damaged. */
export function openZip(bytes: Uint8Array): ZipPackage | undefined {
  const buffer = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const end = findEndRecord(buffer);
  if (end === undefined) return undefined;

  const names: string[] = [];
  const places = new Map<string, number>();
  let place = buffer.readUInt32LE(end + 16);
  for (let left = buffer.readUInt16LE(end + 10); left > 0; left--) {
    if (place + CDIR_SIZE > buffer.length || buffer.readUInt32LE(place) !== CDIR_SIG) return undefined;
    const nameEnd = place + CDIR_SIZE + buffer.readUInt16LE(place + 28);
    const name = buffer.toString("utf8", place + CDIR_SIZE, nameEnd);
    if (leavesFolder(name)) return undefined;
    names.push(name);
    if (!places.has(name)) places.set(name, place);
    place = nameEnd + buffer.readUInt16LE(place + 30) + buffer.readUInt16LE(place + 32);
  }
  return {
    names,
    read(name, onInflateError, maxBytes = MAX_ENTRY_BYTES) {
      const entry = places.get(name);
      return entry === undefined ? undefined : readData(buffer, entry, maxBytes, onInflateError);
    },
    sizeOf(name) {
      const entry = places.get(name);
      return entry === undefined ? 0 : buffer.readUInt32LE(entry + 24);
    },
    head(name) {
      const entry = places.get(name);
      const found = entry === undefined ? undefined : packedEntry(buffer, name, entry);
      const start = found?.packed.subarray(0, HEAD_BYTES);
      if (!start || found?.method === STORED) return start && Buffer.from(start);
      try {
        return inflateRawSync(start, { finishFlush: constants.Z_SYNC_FLUSH });
      } catch {
        return undefined;
      }
    },
    replace: (changed) =>
      writePacked(
        Array.from(places, ([name, entry]) => {
          const data = changed.get(name);
          const kept = data ? packEntry({ name, data }) : packedEntry(buffer, name, entry);
          if (!kept) throw new Error("An entry of the package is damaged");
          return kept;
        }),
      ),
  };
}

/** A name that ends in "/" makes a folder. */
export const writeZip = (entries: readonly ZipEntry[]): Buffer => writePacked(entries.map(packEntry));

function packEntry({ name, data }: ZipEntry): PackedEntry {
  if (name.endsWith("/")) return { name, method: STORED, crc: 0, size: 0, packed: new Uint8Array() };
  return { name, method: DEFLATED, crc: crc32(data), size: data.length, packed: deflateRawSync(data) };
}

function writePacked(entries: readonly PackedEntry[]): Buffer {
  const locals: Uint8Array[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const { method, crc, size, packed, ...entry } of entries) {
    const name = Buffer.from(entry.name);
    if (offset + LOCAL_SIZE + name.length + packed.length > 0xffffffff) throw tooLarge();

    // Both records of an entry hold these fields in this order.
    const fields = Buffer.alloc(26);
    fields.writeUInt16LE(VERSION, 0);
    fields.writeUInt16LE(UTF8_NAME_FLAG, 2);
    fields.writeUInt16LE(method, 4);
    fields.writeUInt16LE(FIRST_ZIP_DAY, 8);
    fields.writeUInt32LE(crc, 10);
    fields.writeUInt32LE(packed.length, 14);
    fields.writeUInt32LE(size, 18);
    fields.writeUInt16LE(name.length, 22);

    locals.push(uint32(LOCAL_SIG), fields, name, packed);
    const rest = Buffer.alloc(14);
    rest.writeUInt32LE(offset, 10);
    directory.push(uint32(CDIR_SIG), uint16(VERSION), fields, rest, name);
    offset += LOCAL_SIZE + name.length + packed.length;
  }

  const directorySize = directory.reduce((size, piece) => size + piece.length, 0);
  if (entries.length > 0xffff || offset > 0xffffffff || directorySize > 0xffffffff) throw tooLarge();
  const end = Buffer.alloc(EOCD_SIZE);
  end.writeUInt32LE(EOCD_SIG, 0);
  end.writeUInt16LE(entries.length, 8);
  end.writeUInt16LE(entries.length, 10);
  end.writeUInt32LE(directorySize, 12);
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...locals, ...directory, end]);
}

function findEndRecord(buffer: Buffer): number | undefined {
  const last = buffer.length - EOCD_SIZE;
  for (let place = last; place >= Math.max(0, last - MAX_COMMENT); place--) {
    if (buffer.readUInt32LE(place) === EOCD_SIG) return place;
  }
  return undefined;
}

function readData(
  buffer: Buffer,
  entry: number,
  maxBytes: number,
  onInflateError?: (error: unknown) => void,
): Buffer | undefined {
  const found = packedEntry(buffer, "", entry);
  if (!found) return undefined;
  const { method, packed } = found;
  if (method === STORED) return packed.length > maxBytes ? undefined : Buffer.from(packed);
  if (method !== DEFLATED) return undefined;
  try {
    return inflateRawSync(packed, { maxOutputLength: maxBytes });
  } catch (error) {
    onInflateError?.(error);
    return undefined;
  }
}

function packedEntry(buffer: Buffer, name: string, entry: number): PackedEntry | undefined {
  const local = buffer.readUInt32LE(entry + 42);
  if (local + LOCAL_SIZE > buffer.length || buffer.readUInt32LE(local) !== LOCAL_SIG) return undefined;
  if (buffer.readUInt16LE(entry + 8) & ENCRYPTED_FLAG) return undefined;
  const start = local + LOCAL_SIZE + buffer.readUInt16LE(local + 26) + buffer.readUInt16LE(local + 28);
  return {
    name,
    method: buffer.readUInt16LE(entry + 10),
    crc: buffer.readUInt32LE(entry + 16),
    size: buffer.readUInt32LE(entry + 24),
    packed: buffer.subarray(start, start + buffer.readUInt32LE(entry + 20)),
  };
}

/** Whoever unpacks such a package by its names writes over files outside it. */
function leavesFolder(name: string): boolean {
  return name.includes("..") && name.split(/[/\\]/).includes("..");
}

function tooLarge(): Error {
  return new Error("docx too large to write");
}

export function uint16(value: number): Buffer {
  const bytes = Buffer.alloc(2);
  bytes.writeUInt16LE(value);
  return bytes;
}

export function uint32(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(value);
  return bytes;
}
