/** Opens a Word file for the XML of its parts, and writes it again with some of them changed. */
import { isUtf8 } from "node:buffer";
import { reportCaught } from "../../shell/report";
import { openZip, writeZip, type ZipEntry } from "./zip";

/** What is written anew has to be held in memory. */
const MAX_PACKAGE_BYTES = 512 * 1024 * 1024;
/** The XML of a paper of several thousand pages; more is made to exhaust whoever reads it. */
const MAX_XML_BYTES = 64 * 1024 * 1024;

export type WordParts = {
  names: readonly string[];
  /** The text of a part, or nothing when it is missing or can't be read. */
  text(name: string): string | undefined;
};

export function openWordFile(bytes: Uint8Array): WordParts | undefined {
  const zip = openZip(bytes);
  return (
    zip && {
      names: zip.names,
      text: (name) => {
        const onInflateError = (error: unknown) =>
          reportCaught("deliverable-scan", (error instanceof Error && error.name) || "unknown");
        const data = zip.read(name, onInflateError, MAX_XML_BYTES);
        // Decoded anyway, it would lose the bytes that mean nothing when it is written again.
        return data && isUtf8(data) ? data.toString("utf8") : undefined;
      },
    }
  );
}

/** The same file with new texts for some parts. Nothing when another one can't be read: it would be lost. */
export function withTexts(bytes: Uint8Array, texts: ReadonlyMap<string, string>): Buffer | undefined {
  const zip = openZip(bytes);
  if (!zip) return undefined;
  let left = MAX_PACKAGE_BYTES;
  const entries: ZipEntry[] = [];
  for (const name of zip.names) {
    const text = texts.get(name);
    const data = text === undefined ? zip.read(name, undefined, left) : Buffer.from(text);
    if (!data) return undefined;
    left -= data.length;
    entries.push({ name, data });
  }
  for (const [name, text] of texts) if (!zip.names.includes(name)) entries.push({ name, data: Buffer.from(text) });
  return writeZip(entries);
}
