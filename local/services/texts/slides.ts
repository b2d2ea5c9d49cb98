/*
 * Sorts the slides by number, since slide10 would come before slide2 by name, and joins the pieces
 * of a paragraph without a space, as one word may be split between them.
 */
import { readOfficeFile, unescapeXml } from "./office";

/** The words of a PowerPoint file, one page a slide. */
export function slidesText(bytes: Uint8Array): string[] {
  const files = readOfficeFile(bytes, /^ppt\/slides\/slide\d+\.xml$/);
  const numberOf = (path: string) => Number(/(\d+)\.xml$/.exec(path)?.[1]);
  return [...files]
    .sort(([a], [b]) => numberOf(a) - numberOf(b))
    .map(([, xml]) =>
      [...xml.matchAll(/<a:p>(.*?)<\/a:p>/gs)]
        .map(([, paragraph = ""]) => [...paragraph.matchAll(/<a:t>([^<]*)<\/a:t>/g)].map(([, text]) => text).join(""))
        .map(unescapeXml)
        .join("\n"),
    );
}
