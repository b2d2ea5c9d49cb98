/** Reads an ordinary Word document as a paper that can be edited, or says what in it the editor can't carry. */
import { strFromU8, unzipSync } from "fflate";
import { contentOf, descendantsOf } from "../xml";
import { storedForm } from "./compact";
import type { PaperSpec } from "./paper";
import { docToSections } from "./to-sections";
import { isLine, type WordBlock } from "./word-blocks";
import { readWordFile, shownBlocks, type WordFile } from "./word-file";
import type { ParagraphLook } from "./word-look";
import { COURT_UNKNOWN, hasCourtHead, obstacles, plainText, readPages, UNKNOWN } from "./word-obstacles";
import type { KnownPaper } from "./word-records";
import { saveInWord } from "./word-save";
import { ownBlocks } from "./word-sections";
import { hasOwnEdge, readStationery } from "./word-stationery";

type Read = { ok: true; paper: PaperSpec } | { ok: false; reasons: string[] };

/** Far beyond any draft; a small file may claim to hold much more. */
const MAX_PART_BYTES = 20 * 1024 * 1024;
/**
 * Paragraphs and pieces of text in one look. A thousand pages have fewer, and the backend serves nobody else while it
 * reads them.
 */
const MAX_PIECES = 100_000;
const WANTED =
  /^word\/(?:(?:document|styles|numbering|header\d*|footer\d*|theme\/theme1)\.xml|_rels\/document\.xml\.rels)$/;

/** `known`: what the file says of itself, when our builder made it and somebody has changed it since. */
export function wordToPaper(bytes: ArrayBuffer, known?: KnownPaper): Read {
  const { parts, isSigned } = readParts(bytes);
  const pieces = Object.values(parts).reduce((sum, part) => sum + (part.match(/<w:[pr][\s/>]/g)?.length ?? 0), 0);
  if (pieces > MAX_PIECES) return { ok: false, reasons: ["It is too long."] };
  const textOf = (name: string) => parts[name];
  const file = readWordFile(textOf, known);
  if (!file) return { ok: false, reasons: ["The file is damaged or no Word document."] };
  const { xml, body } = file;
  const sections = descendantsOf(body, "w:sectPr");
  const pages = readPages(xml, sections);
  const own = known && ownBlocks(file, sections, known.spec);
  const title = own ? (own.head.title ?? known.spec.footer_title) : titleOf(file.blocks[0]);
  const edges = Object.keys(parts).filter((name) => /header|footer/.test(name));
  const hasEdge =
    known?.spec.stationery !== undefined ||
    hasOwnEdge(
      edges.map((name) => parts[name] ?? ""),
      title,
    );
  const reasons = [
    ...(isSigned ? ["It has a digital signature, which every change breaks."] : []),
    ...obstacles(xml, body),
    // Only one page is kept, and a court's page is set by its rules.
    ...(hasEdge && (sections.length > 1 || known?.spec.court_record) ? ["It has several headers or footers."] : []),
    ...(typeof pages === "string" ? [pages] : []),
    ...(file.records?.isChanged() ? ["Its caption, signature or certificate was changed in Word."] : []),
    ...(!known && isForCourt(file) ? [COURT_UNKNOWN] : []),
  ];
  reasons.push(...[...file.problems].filter((problem) => !reasons.includes(problem) && problem !== UNKNOWN));
  // Whatever stands around a text that we don't know: it shows here that it was passed over.
  const isWhole = !file.problems.has(UNKNOWN) && file.taken === plainText(contentOf(xml, body)).length;
  if (reasons.length === 0 && !isWhole) reasons.push(UNKNOWN);
  if (reasons.length > 0 || typeof pages === "string") return { ok: false, reasons };
  const stationery = readStationery(textOf);
  if (own) {
    const { title_block: _, ...settings } = known.spec;
    const more = {
      ...(own.head.title && { title_block: own.head }),
      ...((hasEdge || own.isLetter) && { stationery }),
      ...(own.isLetter && { letter: true }),
    };
    const content = docToSections({ type: "doc", content: own.blocks });
    return { ok: true, paper: { ...settings, ...pages, ...more, sections: content } };
  }
  const document = { type: "doc", content: shownBlocks(file) };
  // What can't be saved again is refused before somebody writes in it.
  const saved = saveInWord(textOf, document);
  if (!saved.ok || saved.changed.size > 0) return { ok: false, reasons: [UNKNOWN] };
  return { ok: true, paper: { ...pages, stationery, sections: [], document: storedForm(document) } };
}

const FIRST_LINES = 25;

const isForCourt = ({ xml, body }: WordFile): boolean =>
  hasCourtHead(
    descendantsOf(body, "w:p")
      .slice(0, FIRST_LINES)
      .map((paragraph) => plainText(contentOf(xml, paragraph))),
  );

/** Our own footers say it beside the page's number. */
const titleOf = (first: WordBlock | undefined): string | undefined =>
  first && isLine(first) && (first.node.attrs?.look as ParagraphLook | undefined)?.style === "Title"
    ? (first.node.content ?? []).map(({ text = " " }) => text).join("")
    : undefined;

function readParts(bytes: ArrayBuffer): { parts: Record<string, string>; isSigned: boolean } {
  let isSigned = false;
  try {
    const files = unzipSync(new Uint8Array(bytes), {
      filter({ name, originalSize }) {
        isSigned ||= name.startsWith("_xmlsignatures/") && name.endsWith(".xml");
        return WANTED.test(name) && originalSize <= MAX_PART_BYTES;
      },
    });
    return {
      parts: Object.fromEntries(Object.entries(files).map(([name, data]) => [name, strFromU8(data)])),
      isSigned,
    };
  } catch {
    return { parts: {}, isSigned };
  }
}
