/** What blocks carry beside their text: proposals, alignment, and where a section of the paper begins. */
import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin, PluginKey, type Transaction } from "@tiptap/pm/state";
import { isRecord } from "../is-record";
import type { CourtPageStyle } from "./court-page";
import { readAttribute, readJsonAttribute } from "./json-attribute";

declare module "@tiptap/core" {
  interface Commands<ReturnType> {
    textAlign: { setTextAlign: (alignment: "left" | "center" | "right") => ReturnType };
  }
  interface Storage {
    courtPage: { page: CourtPageStyle | null };
  }
}

const COURT_BLOCKS = ["courtCaption", "courtSignature", "courtCertificate", "courtWherefore"];
const FORM_BLOCKS = ["fieldGrid", "checkboxGroup", "authorities"];

const BLOCK_SUGGESTION_TYPES = [
  ...COURT_BLOCKS,
  "paragraph",
  "heading",
  "meta",
  "pageBreak",
  "bulletList",
  "orderedList",
  "listItem",
  "table",
  "tableRow",
  ...FORM_BLOCKS,
];

const SECTION_BLOCK_TYPES = [
  ...COURT_BLOCKS,
  "paragraph",
  "heading",
  "pageBreak",
  "bulletList",
  "orderedList",
  "table",
  ...FORM_BLOCKS,
  "blockquote",
];

const plainAttribute = (name: string, tag: string) => ({
  default: null,
  parseHTML: (element: unknown) => readAttribute(element, tag),
  renderHTML: (attributes: Record<string, unknown>) => (attributes[name] ? { [tag]: attributes[name] } : {}),
});

const jsonAttribute = (name: string, tag: string, accepts: (value: unknown) => boolean) => ({
  default: null,
  parseHTML: (element: unknown) => {
    const value = readJsonAttribute(element, tag);
    return accepts(value) ? value : null;
  },
  renderHTML: (attributes: Record<string, unknown>) =>
    attributes[name] ? { [tag]: JSON.stringify(attributes[name]) } : {},
});

export const BlockSuggestion = Extension.create({
  name: "blockSuggestion",
  addGlobalAttributes: () => [
    {
      types: BLOCK_SUGGESTION_TYPES,
      attributes: {
        // The paragraph that somebody begins below a proposed one is no part of the proposal.
        suggestion: { ...plainAttribute("suggestion", "data-suggestion"), keepOnSplit: false },
        suggestionId: { ...plainAttribute("suggestionId", "data-suggestion-id"), keepOnSplit: false },
      },
    },
  ],
});

const ALIGNED_TYPES = ["paragraph", "heading"];

export const TextAlign = Extension.create({
  name: "textAlign",
  addGlobalAttributes: () => [
    {
      types: ALIGNED_TYPES,
      attributes: {
        textAlign: {
          default: null,
          parseHTML: (element: unknown) => {
            const { textAlign } = (element as { style: { textAlign: string } }).style;
            return ["left", "center", "right"].includes(textAlign) ? textAlign : null;
          },
          renderHTML: ({ textAlign }) => (textAlign ? { style: `text-align: ${textAlign}` } : {}),
        },
      },
    },
  ],
  addCommands: () => ({
    setTextAlign:
      (alignment) =>
      ({ commands }) => {
        const textAlign = alignment === "left" ? null : alignment;
        return ALIGNED_TYPES.some((type) => commands.updateAttributes(type, { textAlign }));
      },
  }),
});

/** Marks the block with which a section begins, so that an edited paper keeps its sections. */
export const SectionBoundary = Extension.create({
  name: "sectionBoundary",
  addGlobalAttributes: () => [
    {
      types: SECTION_BLOCK_TYPES,
      attributes: { section: { ...jsonAttribute("section", "data-section", isRecord), keepOnSplit: false } },
    },
    { types: ["table"], attributes: { docxWidths: jsonAttribute("docxWidths", "data-docx-widths", Array.isArray) } },
  ],
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey("sectionBoundaryDedupe"),
      appendTransaction(transactions, _before, { doc, tr }) {
        // Whoever pasted the copy clears it; answering what arrives from others would be an edit that nobody made.
        const isOwn = (each: Transaction) => each.docChanged && each.getMeta("addToHistory") !== false;
        if (!transactions.some(isOwn)) return null;
        for (const position of repeatedSections(doc)) tr.setNodeAttribute(position, "section", null);
        return tr.docChanged ? tr : null;
      },
    }),
  ],
});

/** A pasted copy of a section's first block doesn't open that section a second time. */
function repeatedSections(doc: Node): number[] {
  const seen = new Set<unknown>();
  const repeated: number[] = [];
  doc.forEach((block, position) => {
    const id = block.attrs.section?.id;
    if (id === undefined || id === null) return;
    if (seen.has(id)) repeated.push(position);
    seen.add(id);
  });
  return repeated;
}

const flag = (name: string, tag: string) => ({
  default: false,
  keepOnSplit: false,
  parseHTML: (element: unknown) => readAttribute(element, tag) !== null,
  renderHTML: (attributes: Record<string, unknown>) => (attributes[name] ? { [tag]: "" } : {}),
});

/** A table that only sets words beside each other, as for two signatures. */
export const UnlinedTable = Extension.create({
  name: "unlinedTable",
  addGlobalAttributes: () => [{ types: ["table"], attributes: { unlined: flag("unlined", "data-unlined") } }],
});

/** A line above a table that is filed as part of it: in bold, and never on another page. */
export const TableCaption = Extension.create({
  name: "tableCaption",
  addGlobalAttributes: () => [
    {
      types: ["paragraph"],
      attributes: { tableCaption: flag("tableCaption", "data-table-caption") },
    },
  ],
});

/** Numbered lists that name the same count are counted through, as clauses are below the next heading. */
export const CommonCount = Extension.create({
  name: "commonCount",
  addGlobalAttributes: () => [{ types: ["orderedList"], attributes: { count: plainAttribute("count", "data-count") } }],
});

/** Where the views of an editor find the page that they stand on. */
export const CourtPage = Extension.create<{ page: CourtPageStyle | null }, { page: CourtPageStyle | null }>({
  name: "courtPage",
  addOptions: () => ({ page: null }),
  addStorage() {
    return { page: this.options.page };
  },
});
