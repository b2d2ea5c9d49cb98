"use node";

import { unzipSync, zipSync } from "fflate";
import { escapeXml } from "../../../shared/xml";
import { roomFor } from "./wordFile";

/**
 * Nobody else is served while the library works, a second for each megabyte, and it takes hundreds of times the memory.
 * Of longer papers the words are shown that were read from them.
 */
const MAX_BYTES = 4 * 1024 * 1024;
const PICTURES_LEFT_OUT = "Pictures and drawings are left out here.";

/** A Word file as plain HTML for reading, without anything that could run in the window. */
export async function toHtml(bytes: ArrayBuffer): Promise<{ html: string; warnings: string[] }> {
  // The library takes its time to load, and few ever need it.
  const { default: mammoth } = await import("mammoth");
  let hasPictures = false;
  try {
    const { value } = await mammoth.convertToHtml(
      { buffer: textsOf(bytes) },
      {
        // Law is cited underlined.
        styleMap: ["u => u", "p[style-name='Title'] => h1:fresh"],
        // A file's own rules could ask for any element.
        includeEmbeddedStyleMap: false,
        externalFileAccess: false,
        convertImage: async () => {
          hasPictures = true;
          return [];
        },
      },
    );
    return { html: withSafeLinks(value), warnings: hasPictures ? [PICTURES_LEFT_OUT] : [] };
  } catch {
    return { html: "", warnings: ["This file can't be read as a Word document."] };
  }
}

/** Words that were read from a file in some other way, a paragraph for each line. */
export function textToHtml(pages: readonly string[]): string {
  const lines = pages.flatMap((page) => page.split(/[\n\f]/)).filter((line) => line.trim() !== "");
  // In running text a tab is no wider than a blank, and the cells of a table would run together.
  return lines.map((line) => `<p>${escapeXml(line.trimEnd()).replaceAll("\t", "\u2003")}</p>`).join("");
}

/** The file without its pictures, and without parts that would fill the memory once unpacked. */
function textsOf(bytes: ArrayBuffer): Uint8Array {
  const fits = roomFor(MAX_BYTES);
  const parts = unzipSync(new Uint8Array(bytes), {
    filter: (part) => /^(?!customXml\/).*\.(?:xml|rels)$/i.test(part.name) && fits(part),
  });
  return zipSync(parts, { level: 0 });
}

const withSafeLinks = (html: string) =>
  html.replace(/<a\b[^>]*>/g, (link) => link.replace(/ href="(?!https?:|mailto:|#)[^"]*"/i, ""));
