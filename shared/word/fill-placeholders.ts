/** Fills the placeholders of a letterhead, such as "[Client Name]". Word may have cut one into several pieces. */
import { descendantsOf, parseXml } from "../xml";
import { applyEdits } from "../xml-edits";
import { AS_PRINTED, piecesOf, readParagraph } from "./paragraphs";
import { spliceWords, textXml, type WordSplice } from "./splice-words";

export function fillPlaceholders(xml: string, values: Readonly<Record<string, string>>): string {
  const root = parseXml(xml);
  if (!root) return xml;
  // Also those that only older programs are shown.
  const edits = descendantsOf(root, "w:p").flatMap((element) => {
    const pieces = piecesOf(xml, readParagraph(xml, element), AS_PRINTED);
    return spliceWords(pieces, findPlaceholders(pieces.map(({ text }) => text).join(""), values));
  });
  return applyEdits(xml, edits);
}

function findPlaceholders(words: string, values: Readonly<Record<string, string>>): WordSplice[] {
  const found = Object.entries(values).flatMap(([placeholder, value]) => {
    const splices: WordSplice[] = [];
    for (let start = words.indexOf(placeholder); start >= 0; start = words.indexOf(placeholder, start + 1)) {
      splices.push({ start, end: start + placeholder.length, write: () => textXml(value) });
    }
    return splices;
  });
  return found.sort((a, b) => a.start - b.start);
}
