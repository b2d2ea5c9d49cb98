/** Lays a Word file out as pages. Nothing that the file links to is loaded, and nothing in it runs. */
import { parseAsync, renderDocument } from "docx-preview";
import { strFromU8, strToU8, type Unzipped, unzipSync, zipSync } from "fflate";
import { readStyles } from "../../../shared/editor/word-styles";
import { isOn } from "../../../shared/word/paragraphs";
import { hangLabels } from "./hang-labels";
import { inheritEdges, type SectionedText } from "./inherit-edges";
import { closeUp, hangNumbers, type ListLevel, mendSigns, nameStyles } from "./mend-look";
import { mendElements, numberFootnotes, type WordElement } from "./mend-notes";
import { NUMBERS_STYLE, numberParagraphs } from "./number-paragraphs";
import { openWrappers } from "./open-wrappers";
import { markPageNumbers, putPageNumbers } from "./page-numbers";
import { cleanElement } from "./remove-what-loads-or-runs";
import { frameTextBoxes } from "./text-boxes";

/** Unpacked, a file may take this much; a small one can be made to fill any memory. */
const MAX_TEXT_BYTES = 30 * 1024 * 1024;
const MAX_OTHER_BYTES = 300 * 1024 * 1024;

/** Underlined and struck words are common enough in a file that nobody has changed. */
const CHANGES_STYLE = ".docx ins { color: #1a6b3c } .docx del { color: #b3261e }";

const NUMBERING = ["word/numbering.xml", "word/styles.xml", "word/settings.xml"];
const WITH_WORDS = /^word\/(?:document|header|footer|footnotes|endnotes)\d*\.xml$/;
const AT_EDGES = /^word\/(?:header|footer)/;

export type WordLayout = { body: HTMLElement; styles: HTMLElement };

export async function layOutWord(bytes: ArrayBuffer, options: { isForPrint?: boolean } = {}): Promise<WordLayout> {
  const [body, styles] = [document.createElement("div"), document.createElement("div")];
  const rules = {
    inWrapper: !options.isForPrint,
    breakPages: true,
    ignoreLastRenderedPageBreak: false,
    ignoreWidth: false,
    ignoreHeight: false,
    renderHeaders: true,
    renderFooters: true,
    // What the other side has put in and struck out: without its marks, it would pass for the agreed text.
    renderChanges: true,
    // A page of the web inside the file.
    renderAltChunks: false,
    useBase64URL: options.isForPrint === true,
  };
  const files = unpackSafely(bytes);
  for (const [name, content] of Object.entries(files)) {
    if (!WITH_WORDS.test(name)) continue;
    const xml = strFromU8(content);
    const mended = frameTextBoxes(openWrappers(AT_EDGES.test(name) ? markPageNumbers(xml) : xml));
    if (mended !== xml) files[name] = strToU8(mended);
  }
  const file = await parseAsync(zipSync(files, { level: 0 }).buffer, rules);
  const elements = file.parts.flatMap(({ body, rootElement, notes }: Part) => body ?? rootElement ?? notes ?? []);
  mendElements(elements);
  nameStyles(elements, file.stylesPart?.styles ?? []);
  const lists: ListLevel[] = file.numberingPart?.domNumberings ?? [];
  mendSigns(elements, lists);
  hangNumbers(lists);
  const [numbering = "", wordStyles = "", settings = ""] = NUMBERING.map((name) =>
    strFromU8(files[name] ?? new Uint8Array()),
  );
  const ownStyles = readStyles(wordStyles);
  closeUp(elements, (style) => ownStyles.first(style, "w:pPr", "w:contextualSpacing", isOn) ?? false);
  const setLabels = hangLabels(elements, ownStyles);
  const text = file.parts.flatMap(({ body }: Part) => body ?? []);
  text.forEach(inheritEdges);
  const putNumbers = numberParagraphs(text, numbering, ownStyles);
  for (const node of await renderDocument(file, rules)) (node.nodeName === "STYLE" ? styles : body).append(node);
  styles.append(Object.assign(document.createElement("style"), { textContent: CHANGES_STYLE + NUMBERS_STYLE }));
  putNumbers(body);
  setLabels(body);
  putPageNumbers(body, strFromU8(files["word/document.xml"] ?? new Uint8Array()));
  const startsNotesAnew = settings.includes('<w:numRestart w:val="eachPage"');
  if (!startsNotesAnew) numberFootnotes(body);
  cleanElement(body);
  return { body, styles };
}

/** The text itself, a header or footer, or all notes. */
type Part = { body?: WordElement & SectionedText; rootElement?: WordElement; notes?: WordElement[] };

/**
 * An archive may say that it unpacks to little and then fill the memory; here each file gets the room that was
 * announced, and no more.
 */
export function unpackSafely(bytes: ArrayBuffer): Unzipped {
  const left = { text: MAX_TEXT_BYTES, other: MAX_OTHER_BYTES };
  return unzipSync(new Uint8Array(bytes), {
    filter({ name, originalSize }) {
      const kind = /\.(?:xml|rels|html?)$/i.test(name) ? "text" : "other";
      left[kind] -= originalSize;
      if (left[kind] < 0) throw new Error("This file is too large to be laid out.");
      return true;
    },
  });
}
