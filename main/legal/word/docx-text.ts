/** The text of a Word file's paragraphs, footnotes and endnotes, as all checks of papers read it. */

import { attributeOf, decodeXmlText, nextTag } from "../../../shared/xml";
import { openWordFile, type WordParts } from "./docx-parts";

/** What a tab and a line break inside a paragraph become. */
type Breaks = {
  tab: string;
  line: string /** Words that are struck through belong to the text no more. */;
  withoutStruck?: true;
};
const AS_SPACES: Breaks = { tab: " ", line: " " };
const AS_WRITTEN: Breaks = { tab: "\t", line: "\n" };

type NoteParagraph = { kind: "footnote" | "endnote"; note: number; text: string };

type ParagraphContent = { text: string /** What its fields compute. */; instructions: string[] };

export function paragraphTexts(xml: string): string[] {
  return readParagraphs(xml, AS_SPACES).map(({ text }) => text);
}

/** What a paper says once its redline is accepted. */
export function docxParagraphs(bytes: Uint8Array): string[] | undefined {
  const xml = openWordFile(bytes)?.text("word/document.xml");
  return xml === undefined
    ? undefined
    : readParagraphs(xml, { ...AS_SPACES, withoutStruck: true }).map(({ text }) => text);
}

/** Keeps tabs and line breaks, which part the columns of a caption. */
export function docxParagraphLines(bytes: Uint8Array): string[] | undefined {
  const xml = openWordFile(bytes)?.text("word/document.xml");
  return xml === undefined ? undefined : readParagraphs(xml, AS_WRITTEN).map(({ text }) => text);
}

/** The paragraphs of all footnotes, then of all endnotes; blank ones and the lines that part notes are left out. */
export function docxNoteParagraphs(bytes: Uint8Array): NoteParagraph[] {
  const parts = openWordFile(bytes);
  return parts ? [...readNotes(parts, "footnote"), ...readNotes(parts, "endnote")] : [];
}

const SEPARATORS = new Set(["separator", "continuationSeparator", "continuationNotice"]);

function readNotes(parts: WordParts, kind: NoteParagraph["kind"]): NoteParagraph[] {
  const xml = parts.text(`word/${kind}s.xml`) ?? "";
  const notes: NoteParagraph[] = [];
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) {
    if (tag.name !== `w:${kind}` || tag.kind !== "open") continue;
    const start = tag;
    const end = closeOf(xml, start.name, start.end);
    if (!end) break;
    tag = end;
    if (SEPARATORS.has(attributeOf(xml, start, "w:type") ?? "")) continue;
    const id = attributeOf(xml, start, "w:id") ?? "";
    const note = /^-?\d+$/.test(id) ? Number(id) : 0;
    for (const text of paragraphTexts(xml.slice(start.end, end.start))) {
      if (text.trim() !== "") notes.push({ kind, note, text });
    }
  }
  return notes;
}

function closeOf(xml: string, name: string, from: number) {
  let tag = nextTag(xml, from);
  while (tag && !(tag.kind === "close" && tag.name === name)) tag = nextTag(xml, tag.end);
  return tag;
}

const CONTENT = new Set(["w:t", "w:instrText", "w:fldSimple"]);

/**
 * A paragraph ends at the first end tag after its start: one that holds a text box takes in the box's text, and what it
 * says behind the box follows as a paragraph of its own.
 */
export function readParagraphs(xml: string, breaks: Breaks = AS_SPACES): ParagraphContent[] {
  const paragraphs: ParagraphContent[] = [];
  let current: ParagraphContent | undefined;
  let depth = 0;
  let isInProperties = false;
  let isStruck = false;
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) {
    const { name, kind } = tag;
    if (name === "w:p" && kind !== "empty") depth = Math.max(0, depth + (kind === "open" ? 1 : -1));
    if (!current) {
      const isBehindBox = depth > 0 && kind === "open" && CONTENT.has(name);
      if (!isBehindBox && (name !== "w:p" || kind === "close")) continue;
      const paragraph = { text: "", instructions: [] };
      paragraphs.push(paragraph);
      if (kind === "empty") continue;
      current = paragraph;
    }
    if (name === "w:p" && kind === "close") {
      current = undefined;
      isInProperties = false;
    } else if (name === "w:pPr") {
      isInProperties = kind === "open";
    } else if (isInProperties) {
      // Tab stops are defined here, and set no tab.
    } else if (name === "w:r") isStruck = false;
    else if ((name === "w:strike" || name === "w:dstrike") && kind !== "close") {
      isStruck = !/^(?:0|false|off)$/.test(attributeOf(xml, tag, "w:val") ?? "");
    } else if (name === "w:tab" && kind !== "close") current.text += breaks.tab;
    else if ((name === "w:br" || name === "w:cr") && kind !== "close") current.text += breaks.line;
    else if (name === "w:noBreakHyphen") current.text += "-";
    else if (name === "w:fldSimple" && kind !== "close") {
      current.instructions.push(decodeXmlText(attributeOf(xml, tag, "w:instr") ?? ""));
    } else if (kind === "open" && (name === "w:t" || name === "w:instrText")) {
      const end = nextTag(xml, tag.end)?.start ?? xml.length;
      const text = decodeXmlText(xml.slice(tag.end, end));
      if (name === "w:t") current.text += isStruck && breaks.withoutStruck ? "" : text;
      else current.instructions.push(text);
    }
  }
  return paragraphs;
}
