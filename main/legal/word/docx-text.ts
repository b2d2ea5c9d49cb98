/** The text of a Word file's paragraphs, footnotes and endnotes, as all checks of papers read it: its redline accepted. */
import { ACCEPTED, readLines, readParagraphs, wordsOf } from "../../../shared/word/paragraphs";
import { attributeOf, descendantsOf, parseXml } from "../../../shared/xml";
import { openWordFile, type WordParts } from "./docx-parts";

type NoteParagraph = { kind: "footnote" | "endnote"; note: number; text: string };

export const docxParagraphs = (bytes: Uint8Array): string[] | undefined => docxParagraphLines(bytes)?.map(onOneLine);

/** Keeps tabs and line breaks, which part the columns of a caption. */
export function docxParagraphLines(bytes: Uint8Array): string[] | undefined {
  const xml = openWordFile(bytes)?.text("word/document.xml");
  return xml === undefined ? undefined : readLines(xml, ACCEPTED);
}

/** The paragraphs of all footnotes, then of all endnotes; blank ones and the lines that part notes are left out. */
export function docxNoteParagraphs(bytes: Uint8Array): NoteParagraph[] {
  const parts = openWordFile(bytes);
  return parts ? [...readNotes(parts, "footnote"), ...readNotes(parts, "endnote")] : [];
}

const onOneLine = (text: string) => text.replace(/[\t\n\f]/g, " ");

const SEPARATORS = new Set(["separator", "continuationSeparator", "continuationNotice"]);

function readNotes(parts: WordParts, kind: NoteParagraph["kind"]): NoteParagraph[] {
  const xml = parts.text(`word/${kind}s.xml`) ?? "";
  const root = parseXml(xml);
  const notes = root ? descendantsOf(root, `w:${kind}`) : [];
  return notes.flatMap((element) => {
    if (SEPARATORS.has(attributeOf(xml, element, "w:type") ?? "")) return [];
    const id = attributeOf(xml, element, "w:id") ?? "";
    const note = /^-?\d+$/.test(id) ? Number(id) : 0;
    const texts = readParagraphs(xml, element).map((paragraph) => onOneLine(wordsOf(xml, paragraph, ACCEPTED)));
    return texts.filter((text) => text.trim() !== "").map((text) => ({ kind, note, text }));
  });
}
