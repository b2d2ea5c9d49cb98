/** Turns a paper's list of sections into the editor's document. */
import { type InlineMark, parseInlineRuns } from "./inline-runs";
import { withRecipients } from "./records";
import { type EditorNode, PAGE_BREAK, type SpecSection } from "./to-sections";

/**
 * The first block of a section carries the section's properties in its `section` attribute and the
 * blocks after it carry none, so the attribute marks where a section begins. Ids follow the place
 * in the list, from s1, and shift when a section is put in before.
 */
export function sectionsToBlocks(sections: readonly SpecSection[]): EditorNode[] {
  return sections.flatMap((section, index) => {
    const blocks = blocksOf(section);
    const { pageBreak, tight } = section;
    const properties = { id: `s${index + 1}`, ...(pageBreak && { pageBreak }), ...(tight && { tight }) };
    // A page break goes before the section's blocks and so carries its properties. A section
    // without blocks gets a paragraph to hold them, marked as empty below; with a page break it
    // needs none.
    const opener = pageBreak ? block("pageBreak") : blocks.length === 0 ? block("paragraph") : undefined;
    const [first, ...rest] = opener ? [opener, ...blocks] : blocks;
    const isEmpty = first?.type === "paragraph" && opener !== undefined;
    if (!first) return [];
    return [
      { ...first, attrs: { ...first.attrs, section: { ...properties, ...(isEmpty && { empty: true }) } } },
      ...rest,
    ];
  });
}

const block = (type: string, attrs?: Record<string, unknown>, content?: EditorNode[]): EditorNode => ({
  type,
  ...(attrs && { attrs }),
  ...(content && { content }),
});

function blocksOf(section: SpecSection): EditorNode[] {
  const {
    heading,
    headingLevel: level = 2,
    headingAlign: textAlign,
    content,
    caption,
    citations,
    wherefore,
    bullets,
    numbered,
  } = section;
  const { fields, checkboxes, table, quote, signature, certificateOfService } = section;
  // The order here is the order in the document. A missing part leaves a falsy value, which the
  // filter at the end drops. The quote is compared with undefined instead, so an empty one still
  // gives a blockquote with an empty paragraph.
  return [
    caption && block("courtCaption", { data: caption }),
    heading && block("heading", { level, ...(textAlign && { textAlign }) }, inline(heading)),
    ...content.map(paragraph),
    citations && block("authorities", { items: citations }),
    wherefore && block("courtWherefore", { data: wherefore }),
    bullets && list("bulletList", bullets),
    numbered && list("orderedList", numbered, countOf(section)),
    fields && block("fieldGrid", { columns: fields.columns ?? null, items: fields.items }),
    checkboxes &&
      block("checkboxGroup", {
        label: checkboxes.label ?? null,
        options: checkboxes.options,
        columns: checkboxes.columns ?? null,
      }),
    table?.caption && block("paragraph", { tableCaption: true }, inline(table.caption)),
    table && tableOf(table),
    quote !== undefined && block("blockquote", undefined, lines(quote)),
    signature && block("courtSignature", { data: signature }),
    certificateOfService && block("courtCertificate", { data: withRecipients(certificateOfService) }),
  ].filter((each): each is EditorNode => Boolean(each));
}

/**
 * A zero counts as not set. With neither number the result is undefined, and the list gets no
 * attributes.
 */
const countOf = ({ numberedCount: count, numberedStart: start }: SpecSection) =>
  count || start ? { ...(start && { start }), ...(count && { count }) } : undefined;

function paragraph(text: string): EditorNode {
  if (text === PAGE_BREAK) return block("pageBreak");
  // "::center:: Title" gives the marker with its one space, which is cut off, and "center".
  // Without a match the marker is empty and the text stays whole.
  const [marker = "", textAlign] = /^::(left|center|right):: ?/.exec(text) ?? [];
  return block("paragraph", textAlign ? { textAlign } : undefined, inline(text.slice(marker.length)));
}

/**
 * Markup is read line by line here, so a mark opened on one line can't be closed on the next. An
 * empty text still gives one empty paragraph.
 */
const lines = (text: string) => text.split("\n").map((line) => block("paragraph", undefined, inline(line)));

const list = (type: string, items: string[], attrs?: Record<string, unknown>) =>
  block(
    type,
    attrs,
    // A list without an item can't stand in the document.
    (items.length > 0 ? items : [""]).map((item) => block("listItem", undefined, lines(item))),
  );

function tableOf({ headers, rows, widths, unlined }: NonNullable<SpecSection["table"]>): EditorNode {
  const row = (texts: string[], type: string) =>
    block(
      "tableRow",
      undefined,
      texts.map((text) => block(type, undefined, lines(text))),
    );
  const content = [row(headers, "tableHeader"), ...rows.map((texts) => row(texts, "tableCell"))];
  const attrs = { ...(widths && { docxWidths: widths }), ...(unlined && { unlined }) };
  return block("table", attrs, content);
}

const MARK_NAMES: Record<InlineMark, string> = {
  bold: "bold",
  italic: "italic",
  underline: "underline",
  strikethrough: "strike",
};

/**
 * A line break inside a run becomes a node between the pieces, which keep the run's marks. Empty
 * pieces are dropped, since the editor allows no empty text node: bold "a\n" gives "a" and a
 * break.
 */
export function inline(text: string): EditorNode[] {
  return parseInlineRuns(text).flatMap((run) => {
    const marks = run.marks.map(({ type }) => ({ type: MARK_NAMES[type] }));
    return run.text
      .split("\n")
      .flatMap((line, index): EditorNode[] => [
        ...(index > 0 ? [{ type: "hardBreak" }] : []),
        ...(line ? [{ type: "text", text: line, ...(marks.length > 0 && { marks }) }] : []),
      ]);
  });
}
