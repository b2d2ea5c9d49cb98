/**
 * The blocks that court papers have beside ordinary text: caption, signature, certificate, relief, forms, table of
 * authorities.
 */
import { Node } from "@tiptap/core";
import { childrenOf, readAttribute, readJsonAttribute, textIn } from "./json-attribute";
import type { AuthorityItem, FieldItem } from "./records";

/**
 * Only tells the compiler of the command; PageBreak below supplies it.
 */
declare module "@tiptap/core" {
  interface Commands<ReturnType> {
    pageBreak: { insertPageBreak: () => ReturnType };
  }
}

/** Holds all of its content as one record; a view lays it out and edits it. */
const courtBlock = (name: string, tag: string) =>
  Node.create({
    name,
    group: "block",
    atom: true,
    selectable: true,
    // Kept out of the attributes that Tiptap renders by itself, since renderHTML below writes the
    // record under its own tag.
    addAttributes: () => ({
      data: { default: null, parseHTML: (element) => readJsonAttribute(element, `data-${tag}`), rendered: false },
    }),
    parseHTML: () => [{ tag: `div[data-${tag}]` }],
    // The record is written as JSON into the attribute that addAttributes reads, so both must keep
    // the same tag. The element has no content: the words of the block stand in the attribute
    // alone.
    renderHTML: ({ node }) => ["div", { [`data-${tag}`]: JSON.stringify(node.attrs.data), class: `tde-${tag}` }],
  });

/**
 * The extensions for proposals and sections list these four blocks by name. A block renamed here
 * must be renamed there, or it loses those attributes.
 */
export const CourtCaption = courtBlock("courtCaption", "court-caption");
export const CourtSignature = courtBlock("courtSignature", "court-signature");
export const CourtCertificate = courtBlock("courtCertificate", "court-certificate");
export const CourtWherefore = courtBlock("courtWherefore", "court-wherefore");

export const PageBreak = Node.create({
  name: "pageBreak",
  group: "block",
  atom: true,
  selectable: true,
  parseHTML: () => [{ tag: "div[data-page-break]" }],
  // The words are there for the eye. As the node is a leaf, they are not taken for text when the
  // element is read again.
  renderHTML: () => [
    "div",
    { "data-page-break": "", class: "tde-page-break", contenteditable: "false" },
    ["span", {}, "Page break"],
  ],
  // A method and not an arrow function, because the command needs `this` for the name of the node.
  addCommands() {
    return {
      insertPageBreak:
        () =>
        ({ commands }) =>
          commands.insertContent({ type: this.name }),
    };
  },
});

/** A line that stands outside the paper's sections, such as the byline of a memo. */
export const Meta = Node.create({
  name: "meta",
  group: "block",
  content: "inline*",
  defining: true,
  // A missing or empty data-meta makes the line a "note". The kind is not rendered by itself,
  // since renderHTML needs it twice, in the attribute and in the class.
  addAttributes: () => ({
    kind: { default: "note", parseHTML: (element) => readAttribute(element, "data-meta") || "note", rendered: false },
  }),
  // Before the plain paragraph, which would take the element as well.
  parseHTML: () => [{ tag: "p[data-meta]", priority: 60 }],
  // The attributes passed in come first, so the kind and the class set here win over them. The 0
  // marks where the line's own text goes.
  renderHTML: ({ HTMLAttributes, node: { attrs } }) => [
    "p",
    { ...HTMLAttributes, "data-meta": attrs.kind, class: `tde-meta tde-meta-${attrs.kind}` },
    0,
  ],
});

export const FieldGrid = Node.create({
  name: "fieldGrid",
  group: "block",
  atom: true,
  // Both are read together in getAttrs below, because the items stand in child elements and not in
  // an attribute.
  addAttributes: () => ({ columns: { default: 2 }, items: { default: [] } }),
  parseHTML: () => [
    {
      tag: "div[data-field-grid]",
      // A missing, zero or unreadable number of columns becomes 1, although a grid made without
      // HTML starts with 2. A blank value becomes undefined and is written as an empty one again.
      getAttrs: (element) => ({
        columns: Number(readAttribute(element, "data-columns")) || 1,
        items: childrenOf(element, ".tde-field").map((item) => ({
          label: textIn(item, ".tde-field-label"),
          value: textIn(item, ".tde-field-value") || undefined,
        })),
      }),
    },
  ],
  // The class names are those by which getAttrs finds the parts, so a change here needs the same
  // change there.
  renderHTML: ({ node: { attrs } }) => [
    "div",
    { "data-field-grid": "", "data-columns": String(attrs.columns) },
    ...(attrs.items as FieldItem[]).map(({ label, value = "" }) => [
      "div",
      { class: "tde-field" },
      ["span", { class: "tde-field-label" }, label],
      // Pasted elsewhere the two would read as one word.
      " ",
      ["span", { class: "tde-field-value" }, value],
    ]),
  ],
  // Gives the block its words in plain text, one field to a line, since an atom has no text
  // content of its own.
  renderText: ({ node: { attrs } }) =>
    (attrs.items as FieldItem[]).map(({ label, value = "" }) => `${label} ${value}`).join("\n"),
});

/**
 * Box and blank are put before an option when it is written and taken off when it is read;
 * otherwise each reading would add another box.
 */
const BALLOT_BOX = "☐ ";

export const CheckboxGroup = Node.create({
  name: "checkboxGroup",
  group: "block",
  atom: true,
  addAttributes: () => ({ label: { default: null }, options: { default: [] }, columns: { default: 1 } }),
  parseHTML: () => [
    {
      tag: "div[data-checkbox-group]",
      // An empty label becomes null, so no empty line is drawn for it. Only the first box is
      // removed from an option: "☐ Yes" becomes "Yes".
      getAttrs: (element) => ({
        label: textIn(element, ".tde-check-label") || null,
        options: childrenOf(element, ".tde-check").map(({ textContent }) =>
          (textContent ?? "").replace(BALLOT_BOX, ""),
        ),
      }),
    },
  ],
  renderHTML: ({ node: { attrs } }) => [
    "div",
    { "data-checkbox-group": "" },
    ...(attrs.label ? [["div", { class: "tde-check-label" }, attrs.label]] : []),
    ...(attrs.options as string[]).map((option) => ["div", { class: "tde-check" }, BALLOT_BOX + option]),
  ],
  // A label that is null turns into an empty list, which flat() drops, so no blank line comes
  // first. The label "Service" with "Mail" and "Fax" gives "Service", "☐ Mail" and "☐ Fax" on
  // three lines.
  renderText: ({ node: { attrs } }) =>
    [attrs.label ?? [], (attrs.options as string[]).map((option) => BALLOT_BOX + option)].flat().join("\n"),
});

export const Authorities = Node.create({
  name: "authorities",
  group: "block",
  atom: true,
  addAttributes: () => ({ items: { default: [] } }),
  parseHTML: () => [
    {
      tag: "div[data-authorities]",
      // Dash and quotation marks belong to the display and not to the record. The pattern is bound
      // to the beginning and the end, so marks within the quotation stay; it needs the g flag to
      // match at both ends.
      getAttrs: (element) => ({
        items: childrenOf(element, ".tde-authority").map((item) => ({
          cite: textIn(item, ".tde-cite"),
          quote: textIn(item, ".med-quote").replace(/^ — “|”$/g, ""),
        })),
      }),
    },
  ],
  renderHTML: ({ node: { attrs } }) => [
    "div",
    { "data-authorities": "" },
    ...(attrs.items as AuthorityItem[]).map(({ cite, quote }) => [
      "div",
      { class: "tde-authority" },
      ["span", { class: "tde-cite" }, cite],
      ["span", { class: "med-quote" }, ` — “${quote}”`],
    ]),
  ],
  // The same form as on the screen, one authority to a line.
  renderText: ({ node: { attrs } }) =>
    (attrs.items as AuthorityItem[]).map(({ cite, quote }) => `${cite} — “${quote}”`).join("\n"),
});
