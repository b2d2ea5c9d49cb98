import { strToU8, unzipSync } from "fflate";

/** Unpacked, a file may take this much; a small one can be made to fill any memory. */
const MAX_TEXT_BYTES = 30 * 1024 * 1024;
const MAX_OTHER_BYTES = 300 * 1024 * 1024;

/**
 * The same files, packed without being pressed together. An archive may say that it unpacks to little and then fill the
 * memory; here each file gets the room that was announced, and no more.
 */
export function unpackSafely(bytes: ArrayBuffer): ArrayBuffer {
  const left = { text: MAX_TEXT_BYTES, other: MAX_OTHER_BYTES };
  const files = unzipSync(new Uint8Array(bytes), {
    filter({ name, originalSize }) {
      const kind = /\.(?:xml|rels|html?)$/i.test(name) ? "text" : "other";
      left[kind] -= originalSize;
      if (left[kind] < 0) throw new Error("This file is too large to be laid out.");
      return true;
    },
  });
  return joinFiles(files);
}

const [FILE_HEAD, LISTED, END] = [30, 46, 22];

/** An archive without the files' check sums: they would take longer than all the rest, and nobody here reads them. */
function joinFiles(files: Record<string, Uint8Array>): ArrayBuffer {
  const entries = Object.entries(files).map(([name, content]) => ({ name: strToU8(name), content }));
  const listAt = entries.reduce((sum, { name, content }) => sum + FILE_HEAD + name.length + content.length, 0);
  const listSize = entries.reduce((sum, { name }) => sum + LISTED + name.length, 0);
  const archive = new Uint8Array(listAt + listSize + END);
  const view = new DataView(archive.buffer);
  /** What the head of a file and its line in the list have in common, from the version on. */
  const describe = (at: number, name: Uint8Array, size: number) => {
    view.setUint16(at, 20, true);
    view.setUint16(at + 2, 0x800, true); // the name is UTF-8
    view.setUint32(at + 14, size, true);
    view.setUint32(at + 18, size, true);
    view.setUint16(at + 22, name.length, true);
  };
  let [at, listed] = [0, listAt];
  for (const { name, content } of entries) {
    view.setUint32(listed, 0x02014b50, true);
    describe(listed + 6, name, content.length);
    view.setUint32(listed + 42, at, true);
    archive.set(name, listed + LISTED);
    listed += LISTED + name.length;

    view.setUint32(at, 0x04034b50, true);
    describe(at + 4, name, content.length);
    archive.set(name, at + FILE_HEAD);
    archive.set(content, at + FILE_HEAD + name.length);
    at += FILE_HEAD + name.length + content.length;
  }
  view.setUint32(listed, 0x06054b50, true);
  view.setUint16(listed + 8, entries.length, true);
  view.setUint16(listed + 10, entries.length, true);
  view.setUint32(listed + 12, listSize, true);
  view.setUint32(listed + 16, listAt, true);
  return archive.buffer;
}
