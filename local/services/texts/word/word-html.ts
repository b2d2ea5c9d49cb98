/** Shows a Word file as plain HTML. */
import { unzipSync, zipSync } from "fflate";
import { roomFor } from "../../../../backend/lib/word/wordFile";

/**
 * The library takes a second for each megabyte, and hundreds of times the memory. Of longer papers the words are shown
 * that were read from them.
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
