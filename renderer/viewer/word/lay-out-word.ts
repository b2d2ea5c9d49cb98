/** Lays a Word file out as pages. Nothing that the file links to is loaded, and nothing in it runs. */
import { renderAsync } from "docx-preview";
import { cleanElement } from "./clean-markup";

/** Unpacked, a file may take this much; a small one can be made to fill any memory. */
const MAX_UNPACKED_BYTES = 400 * 1024 * 1024;

export type WordLayout = { body: HTMLElement; styles: HTMLElement };

export async function layOutWord(bytes: ArrayBuffer, options: { isForPrint?: boolean } = {}): Promise<WordLayout> {
  if (unpackedSize(new DataView(bytes)) > MAX_UNPACKED_BYTES) throw new Error("This file is too large to be laid out.");
  const [body, styles] = [document.createElement("div"), document.createElement("div")];
  await renderAsync(bytes, body, styles, {
    inWrapper: !options.isForPrint,
    breakPages: true,
    ignoreLastRenderedPageBreak: false,
    ignoreWidth: false,
    ignoreHeight: false,
    renderHeaders: true,
    renderFooters: true,
    // A page of the web inside the file.
    renderAltChunks: false,
    useBase64URL: options.isForPrint === true,
  });
  cleanElement(body);
  return { body, styles };
}

const [DIRECTORY_ENTRY, DIRECTORY_END] = [0x02014b50, 0x06054b50];

/** What the archive says that its files take when they are unpacked. */
export function unpackedSize(archive: DataView): number {
  let end = archive.byteLength - 22;
  while (end >= 0 && archive.getUint32(end, true) !== DIRECTORY_END) end--;
  if (end < 0) return 0;
  let total = 0;
  let entry = archive.getUint32(end + 16, true);
  while (entry + 46 <= end && archive.getUint32(entry, true) === DIRECTORY_ENTRY) {
    total += archive.getUint32(entry + 24, true);
    const [name, extra, comment] = [28, 30, 32].map((place) => archive.getUint16(entry + place, true));
    entry += 46 + (name ?? 0) + (extra ?? 0) + (comment ?? 0);
  }
  return total;
}
