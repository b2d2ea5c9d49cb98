/** Puts other words in the place of some words of a paragraph, which may run over several pieces of text. */
import { escapeXml, type XmlElement } from "../xml";
import type { Edit } from "../xml-edits";
import type { WordPiece } from "./paragraphs";

export type WordSplice = {
  /** Half open, in the words of the pieces. */
  start: number;
  end: number;
  /** What stands there instead, as the inside of the run in which the old words begin. */
  write: (run: XmlElement) => string;
};

/** The splices are in order and don't overlap. Whatever stands beside them keeps its place and look. */
export function spliceWords(pieces: readonly WordPiece[], splices: readonly WordSplice[]): Edit[] {
  const edits: Edit[] = [];
  const written = new Set<WordSplice>();
  let start = 0;
  for (const { element, text, inside } of pieces) {
    const end = start + text.length;
    const touched = splices.filter((splice) => splice.start < end && splice.end > start);
    const run = inside.at(-1);
    const kept = (from: number, to: number) =>
      element.name === "w:t" ? textXml(text.slice(from - start, to - start)) : "";
    let place = start;
    let news = "";
    for (const splice of touched) {
      news += kept(place, Math.max(place, splice.start));
      if (!written.has(splice) && run?.name === "w:r") {
        news += splice.write(run);
        written.add(splice);
      }
      place = Math.min(splice.end, end);
    }
    if (touched.length > 0) edits.push({ start: element.start, end: element.end, text: news + kept(place, end) });
    start = end;
  }
  return edits;
}

export const textXml = (text: string): string => (text ? `<w:t xml:space="preserve">${escapeXml(text)}</w:t>` : "");
