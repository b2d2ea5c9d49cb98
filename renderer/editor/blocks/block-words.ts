/** The words of a court block, line by line, for whoever pastes them into a letter, an e-mail or Word. */
import type { Node } from "@tiptap/pm/model";
import type { CourtPageStyle } from "../../../shared/editor/court-page";
import { plainText } from "../../../shared/editor/inline-runs";
import {
  type CaptionRecord,
  type CertificateRecord,
  captionGrid,
  type SignatureRecord,
  type WhereforeRecord,
  withRecipients,
} from "../../../shared/editor/records";
import {
  CELL_PAD_IN,
  captionLeadRows,
  captionRowFields,
  DEFAULT_TERMINATOR,
  isCaption,
  PAREN_LEFT_IN,
  PAREN_MID_IN,
  parenthesisCaseStart,
  TERMINATION_LEFT_IN,
  wrapCaseLine,
  wrapRow,
} from "./caption-layout";
import { CERTIFICATE_HEADING, isCertificate } from "./certificate";
import { drawInline } from "./inline-text";
import { isTexts, textAt } from "./paths";
import { isSignature, SIGNATURE_INDENT_IN, signatureFieldProps, signatureParts } from "./signature-parts";
import { whereforeLabel } from "./wherefore";

/**
 * One paragraph, measured in inches (`In`) and points (`Pt`). The plain text uses only `text`,
 * `label` and `beforePt`; the other fields show in the elements alone.
 */
type Line = {
  text: string;
  indentIn?: number;
  /** How much further in it begins than the lines below it; a label fills what is less than nothing. */
  firstLineIn?: number;
  /**
   * Needs a negative `firstLineIn` beside it, because paragraphOf makes the label's box as wide as
   * that overhang.
   */
  label?: string;
  beforePt?: number;
  isCentered?: boolean;
  bold?: boolean;
};
/** Lines beside each other. The last column takes the room that the others leave. */
type Columns = { widthsIn: number[]; rows: Line[][] };
/**
 * The two kinds are told apart by `"rows" in part`, so a Line must not get a field of that name.
 */
type Words = (Line | Columns)[];
type Page = CourtPageStyle | null;

const BLANK: Line = { text: "" };
/**
 * Every place holds the same BLANK object, so a Line must not be changed once it is made.
 */
const blanks = (count: number): Line[] => Array(count).fill(BLANK);

/**
 * Gives the court's lines, a blank, the grid of parties and case lines, and the closing line,
 * which is left blank between parentheses. `widthsIn` names one column fewer than the rows have,
 * since tableOf works out the last.
 */
function captionWords(record: CaptionRecord, page: Page): Words {
  if (!isCaption(record)) return [];
  const isParenthesis = record.layout === "parenthesis";
  const rows = captionRows(record, page);
  return [
    ...record.court.map((text) => ({ text, isCentered: true, bold: true })),
    BLANK,
    isParenthesis
      ? { widthsIn: [PAREN_LEFT_IN, PAREN_MID_IN], rows: rows.map((row) => withParentheses(row, page)) }
      : { widthsIn: [TERMINATION_LEFT_IN], rows },
    isParenthesis ? BLANK : { text: textAt(record, { path: ["terminator"], fallback: DEFAULT_TERMINATOR }) },
  ];
}

function captionRows(record: CaptionRecord, page: Page): [Line, Line][] {
  const pairs = (left: Line[], right: Line[]) =>
    captionGrid({ left, right }).map((row): [Line, Line] => [row.left, row.right]);
  // Rows kept in the record go before anything that would be built from its parties and case
  // lines.
  if (record.rows) return pairs(record.rows.left, record.rows.right);
  const parties = captionRowFields(record).map(({ text, indent }) => ({ text, indentIn: indent }));
  const caseLines = record.caseLines ?? [];
  if (record.layout !== "parenthesis")
    return pairs(
      [...blanks(captionLeadRows(record)), ...parties],
      caseLines.map((text) => ({ text })),
    );
  // Wrapping needs the page's measures; without a page a case line stays whole. A wrapped one
  // holds a line break but still counts as one row below.
  const cases = caseLines.map((text) => ({ text: page ? wrapCaseLine(text, page) : text }));
  // Blanks push the case lines down beside the parties: one case line next to three party rows
  // starts in the second row.
  return pairs(parties, [...blanks(parenthesisCaseStart(parties.length, cases.length)), ...cases]);
}

/** A name stays whole, with a parenthesis beside each line that it takes. */
function withParentheses([left, right]: [Line, Line], page: Page): Line[] {
  // The wrapped lines are only counted. The name itself goes out in one piece, for the program it
  // is pasted into to wrap.
  const lines = wrapRow({ text: left.text, indent: left.indentIn ?? 0, suffix: "" }, page?.sizePt ?? 12);
  // The taller side decides: a case line in two parts beside an empty left cell gives two
  // parentheses. An empty right text still splits into one line, so there is at least one.
  const count = Math.max(lines.length, right.text.split("\n").length);
  return [left, { text: Array(count).fill(")").join("\n") }, right];
}

/**
 * signatureParts settles which parts there are and in what order; here each becomes a paragraph,
 * or a row of two columns when it has two fields, such as the date beside the closing.
 */
function signatureWords(record: SignatureRecord): Words {
  if (!isSignature(record)) return [];
  const indent = record.indentIn ?? SIGNATURE_INDENT_IN;
  return signatureParts(record).map((part): Line | Columns => {
    const { fields, text, prefix = "", fallback, beforeSizes, atMargin, indentIn = atMargin ? 0 : indent } = part;
    // The space is counted in type sizes and reckoned at 12 points whatever the page uses: 2
    // becomes 24pt.
    const beforePt = beforeSizes * 12;
    // A part without fields leaves `first` empty, so that its `text` or `prefix` stands alone.
    const [first = "", second] = fields.map((field) => textAt(record, { ...signatureFieldProps([], field), fallback }));
    if (second !== undefined)
      return { widthsIn: [indent], rows: [[first, second].map((each) => ({ text: each, beforePt }))] };
    // A closing in a paragraph of its own keeps to the signature's indent, even where its part is
    // set at the margin.
    const isClosing = fields.some((field) => "key" in field && field.key === "closing");
    return {
      text: text ?? prefix + first,
      beforePt,
      indentIn: isClosing ? indent : indentIn,
      ...(part.firstLine && { firstLineIn: 0.5 }),
    };
  });
}

function certificateWords(given: CertificateRecord): Words {
  // Has to come first, since the code below reads `lines` from each recipient.
  const record = withRecipients(given);
  if (!isCertificate(record)) return [];
  const { served = [], serviceList = [], serviceListStyle, signature } = record;
  // `index` counts within one recipient, so only the first line of each gets the bullet, or the
  // space that sets it off from the one before.
  const recipient = (text: string, index: number): Line => {
    if (serviceListStyle !== "bullets") return { text, indentIn: 1, beforePt: index === 0 ? 8 : 0 };
    return { text, indentIn: 0.5, ...(index === 0 && { label: "•", firstLineIn: -0.25 }) };
  };
  return [
    {
      text: textAt(record, { path: ["heading"], fallback: CERTIFICATE_HEADING }),
      isCentered: true,
      bold: true,
      beforePt: 24,
    },
    { text: textAt(record, { path: ["text"] }), firstLineIn: 0.5, beforePt: 12 },
    ...served.map((text, index) => labelled(text, `${index + 1}.`)),
    ...serviceList.flatMap(({ lines }) => lines.map(recipient)),
    ...(signature ? signatureWords({ ...signature, kind: "filer" }) : []),
  ];
}

/**
 * The text stands 1in in and its first line starts half an inch earlier; the label fills that half
 * inch, so the text begins flush with the lines below it.
 */
const labelled = (text: string, label: string): Line => ({ text, label, indentIn: 1, firstLineIn: -0.5 });

function whereforeWords(record: WhereforeRecord): Words {
  const { items, style } = record;
  if (!isTexts(items)) return [];
  return [
    { text: textAt(record, { path: ["lead"] }), firstLineIn: 0.5 },
    ...items.map((text, index) => labelled(text, whereforeLabel(index, style))),
  ];
}

/**
 * Keyed by the node's type name. Each function takes a record type of its own, hence `never`; the
 * cast in wordsOf checks nothing, so each function has to test the shape itself and give no words
 * for a record it can't read.
 */
const WORDS: Record<string, (record: never, page: Page) => Words> = {
  courtCaption: captionWords,
  courtSignature: signatureWords,
  courtCertificate: certificateWords,
  courtWherefore: whereforeWords,
};

export const COURT_BLOCKS = Object.keys(WORDS);

const wordsOf = ({ type, attrs }: Node, page: Page): Words =>
  attrs.data ? (WORDS[type.name]?.(attrs.data as never, page) ?? []) : [];

export const wordsAsText = (block: Node, page: Page): string =>
  wordsOf(block, page)
    .flatMap((part) => ("rows" in part ? part.rows.flatMap(rowAsText) : lineAsText(part)))
    .join("\n");

/**
 * Any space before, be it 8 or 24 points, becomes one empty line.
 */
const lineAsText = ({ text, label, beforePt }: Line) =>
  (beforePt ? "\n" : "") + (label ? `${label} ` : "") + plainText(text);

/**
 * Cells are split into lines first, because a space before or a wrapped case line puts breaks
 * inside them. "Dated:" and "Yours," with space before give an empty line and then
 * "Dated:\tYours,"; shorter cells are filled up with empty text.
 */
function rowAsText(row: Line[]): string[] {
  const cells = row.map((line) => lineAsText(line).split("\n"));
  const height = Math.max(...cells.map((lines) => lines.length));
  return Array.from({ length: height }, (_, at) =>
    cells
      .map((lines) => lines[at] ?? "")
      .join("\t")
      .trimEnd(),
  );
}

/** Each element says itself how it looks: a word processor or an e-mail knows no style sheet of this window. */
export const wordsAsElements = (block: Node, page: Page): HTMLElement[] =>
  wordsOf(block, page).map((part) => ("rows" in part ? tableOf(part) : paragraphOf(part)));

function paragraphOf({ text, label, indentIn = 0, firstLineIn = 0, beforePt = 0, isCentered, bold }: Line) {
  const paragraph = document.createElement("p");
  // Outside of this window an empty line has no height, and several spaces are one.
  drawInline(paragraph, text.replace(/ (?= )/g, "\u00a0") || "\u00a0");
  if (label) {
    const mark = document.createElement("span");
    mark.textContent = `${label} `;
    // An inline-block inherits the paragraph's negative indent, which would pull the label out of
    // its own box, so it is set back to 0.
    Object.assign(mark.style, { display: "inline-block", width: `${-firstLineIn}in`, textIndent: "0" });
    paragraph.prepend(mark);
  }
  Object.assign(paragraph.style, {
    margin: `${beforePt}pt 0 0 ${indentIn}in`,
    ...(firstLineIn !== 0 && { textIndent: `${firstLineIn}in` }),
    ...(isCentered && { textAlign: "center" }),
    ...(bold && { fontWeight: "bold" }),
  });
  return paragraph;
}

/**
 * The width that a table's columns share; the margins of the page are not consulted.
 */
const TEXT_WIDTH_IN = 6.5;

function tableOf({ widthsIn, rows }: Columns) {
  // The last column gets the rest: with `widthsIn` of [3] the widths are 3 and 3.5.
  const widths = [...widthsIn, TEXT_WIDTH_IN - widthsIn.reduce((sum, width) => sum + width, 0)];
  const gap = 2 * CELL_PAD_IN;
  const table = document.createElement("table");
  table.style.borderCollapse = "collapse";
  for (const lines of rows) {
    const row = table.insertRow();
    for (const [column, line] of lines.entries()) {
      const cell = row.insertCell();
      cell.append(paragraphOf(line));
      // The padding stands on the right side only and is taken off the width below, so that column
      // and gap together fill the measure.
      Object.assign(cell.style, { padding: `0 ${gap}in 0 0`, verticalAlign: "top" });
      // Word processors go by this attribute, which counts in pixels, and not by a style.
      cell.width = String(Math.round(((widths[column] ?? 0) - gap) * 96));
    }
  }
  return table;
}
