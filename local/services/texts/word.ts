import { HttpError } from "../http";
import { readOfficeFile, unescapeXml } from "./office";

const PIECE =
  /<w:t(?: [^>]*)?>([^<]*)<\/w:t>|<w:(tab|br|cr|noBreakHyphen|lastRenderedPageBreak)\b([^>]*)\/>|<\/w:(p|tc|tr)>/g;

/** The texts of a Word file, one for each page that Word noted, footnotes last. Deleted words are left out. */
export function wordText(bytes: Uint8Array): string[] {
  const files = readOfficeFile(bytes, /^word\/(document|footnotes)\.xml$/);
  const body = files.get("word/document.xml");
  if (body === undefined) throw new HttpError(422, "The file is damaged: its text cannot be read.", "unreadable");
  const pages = textOf(body).split("\f");
  const footnotes = textOf(files.get("word/footnotes.xml") ?? "").trim();
  return footnotes ? [...pages, `Footnotes\n${footnotes}`] : pages;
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
