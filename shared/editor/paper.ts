/** A paper as it is stored beside its Word file: how it is set, its title block, and its sections. */
import type { Node } from "@tiptap/pm/model";
import { isRecord } from "../is-record";
import { compactJson, fromStored, type StoredDocument, storedForm } from "./compact";
import { type CourtPageStyle, KINDS } from "./court-page";
import { inline, sectionsToBlocks } from "./from-sections";
import { paperSchema } from "./schema";
import { docToSections, type EditorNode, isPendingInsert, lineText, type SpecSection } from "./to-sections";
import { withoutProposals } from "./word-save/flat";

export type PaperSpec = {
  sections: SpecSection[];
  /**
   * The text as the editor has it, of a Word file that is changed in place. Sections can't say how somebody else has set
   * it; there are none then.
   */
  document?: StoredDocument;
  title_block?: { banner?: string; title?: string; byline?: string; lines?: [string, string][] };
  footer_title?: string;
  /** Its file has a page of its own, which it keeps. Here is only what the editor shows of it. */
  stationery?: {
    header?: string;
    footer?: string;
    font?: string;
    sizePt?: number;
    marginsIn?: { top: number; right: number; bottom: number; left: number };
  };
  /** Its address and closing are set closer than its text. */
  letter?: boolean;
  paper?: "letter" | "legal" | "a4";
  /** The court's rules as the builder of the Word file has read them. */
  court_record?: {
    court?: string;
    to_check?: string[];
    font?: string;
    font_size?: number;
    line_spacing?: number;
    margins?: { top: number; right: number; bottom: number; left: number; firstPageTop?: number } | null;
    single_spaced?: string[];
    quote_words?: number;
  };
  [setting: string]: unknown;
};

export function readPaper(text: string): PaperSpec | undefined {
  try {
    const spec: unknown = JSON.parse(text);
    if (!isRecord(spec) || !Array.isArray(spec.sections)) return undefined;
    const sections = spec.sections.map((section) => ({
      ...section,
      heading: section.heading ?? "",
      content: section.content ?? [],
    }));
    return { ...spec, sections };
  } catch {
    return undefined;
  }
}

/** The document to edit, or nothing when the paper holds what the editor can't carry. */
export function paperToDoc(spec: PaperSpec): Node | undefined {
  const content = (spec.document && fromStored(spec.document).content) ?? [
    ...titleBlocks(spec.title_block),
    ...sectionsToBlocks(spec.sections),
  ];
  try {
    const doc = paperSchema.nodeFromJSON({
      type: "doc",
      content: content.length > 0 ? content : [{ type: "paragraph" }],
    });
    doc.check();
    return doc;
  } catch (error) {
    if (error instanceof RangeError || error instanceof TypeError) return undefined;
    throw error;
  }
}

/** The paper with what was edited; how it is set stays. */
export function docToPaper(doc: Node, spec: PaperSpec): PaperSpec {
  if (spec.document) return { ...spec, document: storedForm(withoutProposals(compactJson(doc))) };
  const { content = [] } = doc.toJSON() as EditorNode;
  const { title_block: before, ...settings } = spec;
  const head = before ? readTitleBlock(content, before) : undefined;
  const body = content.filter((block) => !head?.blocks.has(block)).map(asText);
  const sections = docToSections({ type: "doc", content: body });
  return { ...settings, ...(head && { title_block: head.titleBlock }), sections };
}

/** A line for the paper's head that stands among its text belongs to the text: nothing typed is left out. */
const asText = (block: EditorNode): EditorNode => (block.type === "meta" ? { ...block, type: "paragraph" } : block);

type TitleBlock = NonNullable<PaperSpec["title_block"]>;

function titleBlocks({ banner, title, byline, lines = [] }: TitleBlock = {}): EditorNode[] {
  const meta = (kind: string, text: string): EditorNode => ({ type: "meta", attrs: { kind }, content: inline(text) });
  return [
    ...(banner ? [meta("banner", banner)] : []),
    ...(title ? [{ type: "heading", attrs: { level: 1 }, content: inline(title) }] : []),
    ...(byline ? [meta("byline", byline)] : []),
    ...lines.map(([label, value]) => meta("line", `${label}\t${value}`)),
  ];
}

/** "Re:" and what stands behind its tab. Who wrote no label has none. */
export function headerLine(text: string): [label: string, value: string] {
  const [label = "", ...values] = text.split("\t");
  return values.length > 0 ? [label.replaceAll("*", "").replace(/:$/, ""), values.join(" ")] : ["", label];
}

/** What was written into the lines above the text goes back to where the builder has them. */
function readTitleBlock(content: EditorNode[], before: TitleBlock) {
  const blocks = new Set<EditorNode>();
  const titleBlock: TitleBlock = {};
  const lines: [string, string][] = [];
  const textOf = (block: EditorNode) => {
    blocks.add(block);
    return lineText(block.content);
  };
  for (const block of content) {
    const { kind, level, section } = block.attrs ?? {};
    if (block.type === "heading" && level === 1 && !section && before.title && titleBlock.title === undefined) {
      titleBlock.title = textOf(block);
    } else if (block.type !== "meta" || isPendingInsert(block)) {
      if (section) break;
    } else if ((kind === "banner" || kind === "byline") && titleBlock[kind] === undefined) {
      titleBlock[kind] = textOf(block);
    } else {
      lines.push(headerLine(textOf(block)));
    }
  }
  if (lines.length > 0) titleBlock.lines = lines;
  return { blocks, titleBlock };
}

type CourtStyle = { font: string; fontSizePt: number; lineSpacing: number };

/** The page that a court paper is set on, by the rules that were kept with it. */
export function courtPage(spec: PaperSpec, style: CourtStyle): CourtPageStyle {
  const { single_spaced: singleSpaced = KINDS, quote_words: quoteWords, margins } = spec.court_record ?? {};
  return {
    paper: spec.paper ?? "letter",
    font: style.font,
    sizePt: style.fontSizePt,
    lineSpacing: style.lineSpacing,
    singleSpaced: KINDS.filter((kind) => singleSpaced.includes(kind)),
    ...(quoteWords && { quoteWords }),
    margins: margins ?? { top: 1, right: 1, bottom: 1, left: 1 },
    align: "left",
    pageNumbers: "number",
    ...(spec.footer_title && { footerTitle: spec.footer_title }),
  };
}
