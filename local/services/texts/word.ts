import { unzipSync } from "fflate";
import { HttpError } from "../http";

/** Far beyond any real document; a small archive may claim to hold much more. */
const MAX_TEXT_BYTES = 100 * 1024 * 1024;

const PIECE =
  /<w:t(?: [^>]*)?>([^<]*)<\/w:t>|<w:(tab|br|cr|noBreakHyphen|lastRenderedPageBreak)\b([^>]*)\/>|<\/w:(p|tc|tr)>/g;

/** The texts of a Word file, one for each page that Word noted, footnotes last. Deleted words are left out. */
export function wordText(bytes: Uint8Array): string[] {
  const [body, notes] = readParts(bytes, ["word/document.xml", "word/footnotes.xml"]);
  if (body === undefined) throw new HttpError(422, "The file is damaged: its text cannot be read.", "unreadable");
  const pages = textOf(body).split("\f");
  const footnotes = textOf(notes ?? "").trim();
  return footnotes ? [...pages, `Footnotes\n${footnotes}`] : pages;
}

function readParts(bytes: Uint8Array, names: string[]): (string | undefined)[] {
  try {
    const files = unzipSync(bytes, {
      filter: ({ name, originalSize }) => names.includes(name) && originalSize < MAX_TEXT_BYTES,
    });
    return names.map((name) => files[name] && new TextDecoder().decode(files[name]));
  } catch {
    return [];
  }
}

function textOf(xml: string): string {
  let text = "";
  // Text boxes stand twice in the file: for today's Word, and for programs that can't draw them.
  const once = xml.replace(/<mc:Fallback>.*?<\/mc:Fallback>/gs, "");
  for (const [, words, mark, attributes, end] of once.matchAll(PIECE)) {
    if (words !== undefined) text += unescapeXml(words);
    else if (mark === "tab") text += "\t";
    else if (mark === "noBreakHyphen") text += "-";
    else if (mark === "lastRenderedPageBreak") text += "\f";
    else if (mark) text += attributes?.includes('"page"') ? "\f" : "\n";
    else if (end === "tc") text = `${text.trimEnd()}\t`;
    else text += "\n";
  }
  // A break that somebody set and the one that Word noted when it drew the page are the same.
  return text.replace(/\f\s*\f/g, "\f");
}

function unescapeXml(text: string): string {
  return text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (whole, decimal, hex, name) => {
    if (decimal || hex) return String.fromCodePoint(Number.parseInt(decimal ?? hex, decimal ? 10 : 16));
    return { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" }[name as string] ?? whole;
  });
}
