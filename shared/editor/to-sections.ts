/** Turns an edited paper back into the list of sections that papers are built from. */
import { isRecord } from "../is-record";
import { type InlineMark, type InlineRun, serializeInlineRuns } from "./inline-runs";
import {
  type AuthorityItem,
  type CaptionRecord,
  type CertificateRecord,
  type FieldItem,
  type SignatureRecord,
  trimCaption,
  type WhereforeRecord,
} from "./records";

/** A block of the editor's document as it is stored. */
export type EditorNode = {
  type: string;
  attrs?: Record<string, unknown>;
  content?: EditorNode[];
  text?: string;
  marks?: { type: string; attrs?: Record<string, unknown> }[];
};

export type SpecSection = {
  heading: string;
  content: string[];
  headingLevel?: number;
  headingAlign?: string;
  pageBreak?: boolean;
  tight?: boolean;
  caption?: CaptionRecord;
  citations?: AuthorityItem[];
  wherefore?: WhereforeRecord;
  bullets?: string[];
  numbered?: string[];
  /** Only outside court papers, whose numbers run through the whole paper. */
  numberedStart?: number;
  /** Lists that name the same one are counted through. */
  numberedCount?: string;
  fields?: { columns?: number; items: FieldItem[] };
  checkboxes?: { label?: string; options: string[]; columns?: number };
  /** `unlined`: only sets its words beside each other, as for two signatures; it has no head. */
  table?: { headers: string[]; rows: string[][]; widths?: number[]; caption?: string; unlined?: boolean };
  quote?: string;
  signature?: SignatureRecord;
  certificateOfService?: CertificateRecord;
};
/**
 * The left-out keys are settings or plain text; what remains are the members that one block fills,
 * once per section.
 */
type Member = Exclude<
  keyof SpecSection,
  "heading" | "content" | "headingLevel" | "headingAlign" | "numberedStart" | "numberedCount" | "pageBreak" | "tight"
>;

/**
 * It stands as an entry of its own in `content`, so a break keeps its place among the paragraphs
 * without ending the section.
 */
export const PAGE_BREAK = "<<page-break>>";

/** A section holds its text first and then at most one block of each kind, in this order. */
const RANK: Record<string, { rank: number; member?: Member }> = {
  courtCaption: { rank: -1, member: "caption" },
  paragraph: { rank: 0 },
  pageBreak: { rank: 0 },
  authorities: { rank: 1, member: "citations" },
  courtWherefore: { rank: 1.5, member: "wherefore" },
  bulletList: { rank: 2, member: "bullets" },
  orderedList: { rank: 3, member: "numbered" },
  fieldGrid: { rank: 4, member: "fields" },
  checkboxGroup: { rank: 5, member: "checkboxes" },
  table: { rank: 6, member: "table" },
  blockquote: { rank: 7, member: "quote" },
  courtSignature: { rank: 8, member: "signature" },
  courtCertificate: { rank: 9, member: "certificateOfService" },
};

/** The words of a single line, with their marks as a paper's specification writes them. */
export const lineText = (content?: EditorNode[]): string =>
  docToSections({ type: "doc", content: [{ type: "paragraph", content }, { type: "paragraph" }] })[0]?.content[0] ?? "";

export function docToSections(doc: EditorNode): SpecSection[] {
  const blocks = doc.content ?? [];
  const sections = walk(blocks);
  const [only] = sections;
  // A paper that is just one empty paragraph yields no sections. A second block, even an empty
  // one, is enough to keep the section, which `lineText` relies on.
  const isEmpty =
    blocks.length === 1 &&
    sections.length === 1 &&
    only?.content.length === 1 &&
    only.content[0] === "" &&
    isBlankUntitled(only);
  return isEmpty ? [] : sections;
}

/**
 * `rank` is that of the block placed last, -1 while there is no heading or text yet. `isOpen`
 * holds from the start of a section with properties until its first heading or block.
 */
type Current = { section: SpecSection; rank: number; isOpen: boolean };

function walk(blocks: EditorNode[]): SpecSection[] {
  const sections: SpecSection[] = [];
  const seenIds = new Set<string>();
  // Sections that no block has opened by its properties; only these may be dropped at the end when
  // they are blank.
  const ownUntitled = new Set<SpecSection>();
  const isComposed = blocks.some(({ type }) => type === "meta");
  let current: Current | undefined;

  const begin = (properties?: Record<string, unknown>, isSplit = false): Current => {
    const section: SpecSection = { heading: "", content: [] };
    if (properties) {
      // `id` only tells sections apart and `empty` only describes the opening block, so neither
      // reaches the paper.
      const { id: _id, empty: _empty, ...settings } = properties;
      Object.assign(section, settings);
    } else {
      ownUntitled.add(section);
      // The rest of a section that had to be split stays as tight as its beginning. This reads
      // `current` before it is replaced below.
      if (isSplit && current?.section.tight) section.tight = true;
    }
    sections.push(section);
    current = { section, rank: -1, isOpen: properties !== undefined };
    return current;
  };
  // Finds the section that a block belongs in and moves its rank forward. It may begin a section,
  // so call it only for a block that is really going to be written.
  const place = (type: string): SpecSection => {
    const { rank, member } = RANK[type] ?? { rank: 0 };
    // Ranks may only rise within a section. After a table (6), a bullet list (2) needs a new one;
    // a second bullet list has the same rank as the first, but finds `bullets` filled. Paragraphs
    // have no member, so any number of them can follow each other.
    const isTaken = current && (current.rank > rank || (member && current.section[member] !== undefined));
    const target = !current || isTaken ? begin(undefined, isTaken) : current;
    Object.assign(target, { rank, isOpen: false });
    return target.section;
  };

  /** Waits for its table. */
  let caption: EditorNode | undefined;
  for (const [index, block] of blocks.entries()) {
    // This comes before the id is noted: a proposed block that is skipped does not use up its
    // section's id for a later block.
    if (block.type === "meta" || isPendingInsert(block)) continue;
    const properties = block.attrs?.section;
    const id = isRecord(properties) ? properties.id : undefined;
    // A section is opened by the first block with its id. Another block with the same id just
    // continues the current section.
    const opens = isRecord(properties) && typeof id === "string" && !seenIds.has(id);
    if (opens) {
      seenIds.add(id);
      begin(properties);
    }
    if (block.type === "heading") {
      const level = Number(block.attrs?.level ?? 2);
      // In a composed paper, a first-level heading ahead of all sections is left out, unless it
      // opens a section itself.
      if (isComposed && level === 1 && !opens && !current) continue;
      // A court caption leaves the rank at -1, so the heading after it joins the caption's section
      // instead of beginning another.
      const isUntouched = current && current.rank === -1 && current.section.heading === "";
      const target = current && (opens || current.isOpen || isUntouched) ? current : begin();
      target.section.heading = inlineText(block);
      if (block.attrs?.textAlign) target.section.headingAlign = String(block.attrs.textAlign);
      // Level 2 goes without saying. A level 2 heading is written out only where the section's
      // settings name another level, such as 3.
      if (level !== (target.section.headingLevel ?? 2)) target.section.headingLevel = level;
      // From here on a court caption, with its rank of -1, no longer fits in and begins a new
      // section.
      Object.assign(target, { rank: 0, isOpen: false });
    } else if (isCaptionOf(block, blocks[index + 1])) {
      // `isCaptionOf` has made sure that the next block is a table that will be filed, so the
      // caption cannot end up at a later one.
      caption = block;
    } else if (!(opens && standsForSection(block, properties))) {
      addBlock(block, place, caption && inlineText(caption));
      caption = undefined;
    }
  }
  // Blank lines at the end of a draft would otherwise leave untitled sections behind. The first
  // section stays in any case, and so do those opened with properties.
  while (sections.length > 1) {
    const last = sections.at(-1);
    if (!last || !ownUntitled.has(last) || !isBlankUntitled(last)) break;
    sections.pop();
  }
  return sections;
}

/** An aligned line, or one that has lost its table, is a paragraph: a table's own caption is always set left. */
const isCaptionOf = ({ type, attrs = {} }: EditorNode, next: EditorNode | undefined): boolean =>
  type === "paragraph" &&
  Boolean(attrs.tableCaption) &&
  !attrs.textAlign &&
  next?.type === "table" &&
  !isPendingInsert(next);

/** The block is only there to open the section: it is none of its text. */
const standsForSection = ({ type, content = [] }: EditorNode, properties: Record<string, unknown>) =>
  (type === "paragraph" && Boolean(properties.empty) && content.length === 0) ||
  (type === "pageBreak" && Boolean(properties.pageBreak));

function addBlock(block: EditorNode, place: (type: string) => SpecSection, caption?: string): void {
  const { type, attrs = {} } = block;
  switch (type) {
    case "paragraph":
      place(type).content.push(paragraphText(block));
      break;
    case "pageBreak":
      place(type).content.push(PAGE_BREAK);
      break;
    case "bulletList":
      place(type).bullets = listItems(block);
      break;
    case "orderedList": {
      // A list that starts at 1 gets no `numberedStart`.
      const start = startOf(block);
      Object.assign(place(type), {
        numbered: listItems(block),
        ...(start !== 1 && { numberedStart: start }),
        ...(attrs.count ? { numberedCount: String(attrs.count) } : {}),
      });
      break;
    }
    case "fieldGrid":
      place(type).fields = { ...columnsOf(attrs), items: (attrs.items ?? []) as FieldItem[] };
      break;
    case "checkboxGroup":
      place(type).checkboxes = {
        ...(attrs.label ? { label: String(attrs.label) } : {}),
        options: (attrs.options ?? []) as string[],
        ...columnsOf(attrs),
      };
      break;
    case "table": {
      const rows = (block.content ?? []).filter((row) => !isPendingInsert(row));
      // The first row that is not merely proposed serves as the head, whatever its cells are. A
      // table without such a row is left out, and `place` is not called for it.
      const [headers, ...others] = rows.map((row) => (row.content ?? []).map(innerText));
      const widths = attrs.docxWidths as number[] | null | undefined;
      if (headers) {
        place(type).table = {
          headers,
          rows: others,
          ...(widths && { widths }),
          ...(caption && { caption }),
          ...(attrs.unlined === true && { unlined: true }),
        };
      }
      break;
    }
    case "blockquote":
      place(type).quote = innerText(block);
      break;
    case "authorities":
      place(type).citations = (attrs.items ?? []) as AuthorityItem[];
      break;
    default:
      // A block of another type is filed only if it has a record as its data; otherwise it is
      // passed over.
      if (isRecord(attrs.data)) addCourtBlock(type, attrs.data, place);
  }
}

function addCourtBlock(type: string, data: Record<string, unknown>, place: (type: string) => SpecSection): void {
  const member = RANK[type]?.member;
  // Returning before `place` keeps an unknown type from beginning a section.
  if (!member) return;
  Object.assign(place(type), { [member]: type === "courtCaption" ? trimCaption(data as CaptionRecord) : data });
}

/**
 * Zero is kept; only a missing or null number of columns is left out.
 */
const columnsOf = ({ columns }: Record<string, unknown>) =>
  columns === null || columns === undefined ? {} : { columns: Number(columns) };

/** Nobody has taken it up yet. Words that people have written into a proposed block are filed, and the block with them. */
export function isPendingInsert(block: EditorNode): boolean {
  const words = textsOf(block).filter(({ text }) => text?.trim());
  const proposed = words.filter(isProposedText).length;
  // A list item counts as proposed by its words alone, even without the attribute.
  const isProposed = block.attrs?.suggestion === "insert" || (block.type === "listItem" && proposed > 0);
  // If all three texts of an inserted block are marked, it is pending. A fourth one typed by
  // somebody makes it 3 of 4, and the block is filed. Without any words, as in an inserted page
  // break, it is pending, too.
  return isProposed && (proposed === 0 || proposed === words.length);
}

export const isProposedText = ({ marks = [] }: EditorNode) => marks.some(({ type }) => type === "suggestionInsert");

const textsOf = (node: EditorNode): EditorNode[] =>
  node.text === undefined ? (node.content ?? []).flatMap(textsOf) : [node];

/**
 * `tight` is set aside because `begin` may have passed it on to a split section. Any other setting
 * or block makes the section count as filled.
 */
function isBlankUntitled({ heading, content, tight: _tight, ...others }: SpecSection): boolean {
  return heading === "" && content.every((text) => text.trim() === "") && Object.keys(others).length === 0;
}

/**
 * Marks that are not named here, such as cites and proposed removals, are dropped while their text
 * stays.
 */
const MARK_NAMES: Record<string, InlineMark> = {
  bold: "bold",
  italic: "italic",
  underline: "underline",
  strike: "strikethrough",
};

function inlineRuns({ content = [] }: EditorNode): InlineRun[] {
  return content.flatMap((child): InlineRun[] => {
    if (child.type === "hardBreak") return [{ text: "\n", marks: [] }];
    if (child.text === undefined) return inlineRuns(child);
    // In a block that is filed for people's own words, the proposed ones still stay out. Words
    // proposed for removal remain in the paper until they are really gone.
    if (isProposedText(child)) return [];
    const names = (child.marks ?? []).map(({ type }) => type);
    const marks = names.flatMap((name) => MARK_NAMES[name] ?? []).map((type) => ({ type }));
    return [{ text: child.text, marks }];
  });
}

const inlineText = (block: EditorNode) => serializeInlineRuns(inlineRuns(block));

function paragraphText(paragraph: EditorNode): string {
  const { textAlign } = paragraph.attrs ?? {};
  // A centred line comes out as "::center:: " and its text. An empty aligned line is therefore not
  // blank to `isBlankUntitled`.
  return (textAlign ? `::${textAlign}:: ` : "") + inlineText(paragraph);
}

const listItems = ({ content = [] }: EditorNode): string[] =>
  content.filter((item) => !isPendingInsert(item)).map(innerText);

const startOf = ({ attrs }: EditorNode): number => Number(attrs?.start ?? 1);

/** All lines of a list item, quotation or cell; a list inside it keeps its marks, since the paper has no place for it. */
function innerText({ content = [] }: EditorNode): string {
  return content
    .filter((block) => !isPendingInsert(block))
    .flatMap(linesOf)
    .join("\n");
}

function linesOf(block: EditorNode): string[] {
  // The bullet stands only before an item's first line. An item "a" with an inner item "b" gives
  // the lines "• a" and "• b", so depth is not shown.
  if (block.type === "bulletList") return listItems(block).map((item) => `• ${item}`);
  // Pending items are gone before the counting, so the numbers have no gaps: a list from 3 with
  // two filed items gives "3." and "4.".
  if (block.type === "orderedList") return listItems(block).map((item, index) => `${startOf(block) + index}. ${item}`);
  return block.type === "paragraph" || block.type === "heading" ? [inlineText(block)] : [innerText(block)];
}
