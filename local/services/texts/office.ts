import { unzipSync } from "fflate";
import { HttpError } from "../http";

/** Far beyond any real document; a small archive may claim to hold much more. */
const MAX_TEXT_BYTES = 100 * 1024 * 1024;

/** The XML files of an Office document whose names fit, by name. */
export function readOfficeFile(bytes: Uint8Array, names: RegExp): Map<string, string> {
  try {
    const files = unzipSync(bytes, {
      filter: ({ name, originalSize }) => names.test(name) && originalSize < MAX_TEXT_BYTES,
    });
    return new Map(Object.entries(files).map(([name, content]) => [name, new TextDecoder().decode(content)]));
  } catch {
    throw new HttpError(422, "The file is damaged: its text cannot be read.", "unreadable");
  }
}

export function unescapeXml(text: string): string {
  return text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (whole, decimal, hex, name) => {
    if (decimal || hex) return String.fromCodePoint(Number.parseInt(decimal ?? hex, decimal ? 10 : 16));
    return { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" }[name as string] ?? whole;
  });
}
