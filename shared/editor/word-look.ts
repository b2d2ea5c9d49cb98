/** How the paragraphs and words of a Word file look that somebody else has set: shown as they are, and kept so. */
import { Extension, Mark } from "@tiptap/core";
import { isRecord } from "../is-record";
import { readJsonAttribute } from "./json-attribute";
import type { NumberPlace } from "./word-numbering";

/** Lengths are in points. */
export type ParagraphLook = {
  /** The form that it belongs to: 0 for text, else a heading's level. Made into another one, it looks as the editor has it. */
  of: number;
  /** Its style in the file. */
  style?: string;
  left?: number;
  right?: number;
  /** How much further its first line begins, or how much earlier. */
  first?: number;
  before?: number;
  after?: number;
  /** As a multiple of a single line, or exactly so high. */
  lines?: number;
  lineHeight?: number;
  justify?: true;
  /** Where its first tab leads to. */
  tab?: number;
  /** It begins a page. The break stands before it as a block of its own. */
  newPage?: true;
  /** The file's section ends with it, and so does the page. */
  endsSection?: true;
  shade?: string;
  font?: string;
  size?: number;
  color?: string;
  /** Of a heading, whose words have no marks for what its style says. */
  bold?: true;
  italic?: true;
  number?: NumberPlace;
  /** How its number is set otherwise than text of its form. */
  numberMarks?: { bold?: boolean; italic?: boolean; underline?: boolean };
  /** It runs from right to left. Left and right are then its beginning and its end, as the file has them. */
  rtl?: true;
};

/** What differs from its paragraph. */
export type TextLook = {
  font?: string | null;
  size?: number | null;
  color?: string | null;
  /** Behind the letters: a marker's colour, or black over what nobody may read. */
  back?: string | null;
  caps?: "all" | "small" | null;
};

/** Nobody is meant to read it: its letters are as dark as what lies over them. */
export const isBlackedOut = ({ back, color }: TextLook): boolean =>
  Boolean(back) && isDark(String(back)) && (!color || isDark(color));

/** `room`: between the cells' edges and their text, from the top clockwise; none for the usual one. */
export type TableLook = { grid?: true; room?: number[] };
export type CellLook = { shade?: string; bold?: true };

/** Where a page break stands that the file has inside a paragraph, or before it as one of its properties. */
export type BreakPlace = "above" | "below" | "both" | "before" | "section";

/** Pasted markup and colleagues' steps may say anything: only a name or a number gets into a style. */
const nameOf = (value: unknown) => String(value).replace(/[^\p{L}\p{N} .-]/gu, "");
const colorOf = (value: unknown) => (/^#[0-9a-f]{6}$/i.test(String(value)) ? String(value) : "inherit");

export const isDark = (color: string): boolean => {
  const [red = 0, green = 0, blue = 0] = (color.match(/[0-9a-f]{2}/gi) ?? []).map((part) => Number.parseInt(part, 16));
  return 0.3 * red + 0.59 * green + 0.11 * blue < 60;
};

/** Letters without a colour of their own are printed in white on a dark ground: nobody may take them for blacked out. */
const groundStyle = (shade: string): string =>
  `background: ${colorOf(shade)}${isDark(shade) ? "; color: #ffffff" : ""}`;

const SANS =
  /arial|calibri|helvet|sans|verdana|tahoma|aptos|segoe|carlito|gothic|grande|franklin|trebuchet|candara|corbel/i;

/** What stands in for a typeface that this computer lacks. */
export const fallbackFont = (name: string): string =>
  SANS.test(name) ? '"Liberation Sans", sans-serif' : '"Liberation Serif", serif';

function letterStyle({ font, size, color }: Pick<TextLook, "font" | "size" | "color">): string[] {
  // Some files name a face as its own typeface: "Times New Roman Bold".
  const [family = "", isBold] = font?.split(/ (?=Bold$)/) ?? [];
  return [
    ...(family ? [`font-family: "${nameOf(family)}", ${fallbackFont(family)}`] : []),
    ...(isBold ? ["font-weight: bold"] : []),
    ...(size ? [`font-size: ${Number(size)}pt`] : []),
    ...(color ? [`color: ${colorOf(color)}`] : []),
  ];
}

/** A single line is about this high in the faces of office programs. */
const SINGLE_LINE_EM = 1.15;

function paragraphStyle(look: ParagraphLook, textAlign: unknown): string {
  const { left = 0, right = 0, first = 0, before = 0, after = 0, lines = 1, lineHeight, justify, shade } = look;
  const { rtl, numberMarks: { bold, italic, underline } = {} } = look;
  const [start, end] = rtl ? ["right", "left"] : ["left", "right"];
  return [
    `margin: ${Number(before)}pt ${Number(rtl ? left : right)}pt ${Number(after)}pt ${Number(rtl ? right : left)}pt`,
    `text-indent: ${Number(first)}pt`,
    `line-height: ${lineHeight ? `${Number(lineHeight)}pt` : Math.round(Number(lines) * SINGLE_LINE_EM * 1000) / 1000}`,
    `text-align: ${textAlign === "center" ? textAlign : textAlign === "right" ? end : justify ? "justify" : start}`,
    ...(rtl ? ["direction: rtl"] : []),
    ...(bold === undefined ? [] : [`--tde-number-weight: ${bold ? "bold" : "normal"}`]),
    ...(italic === undefined ? [] : [`--tde-number-style: ${italic ? "italic" : "normal"}`]),
    ...(underline ? ["--tde-number-line: underline"] : []),
    ...(shade ? [groundStyle(shade)] : []),
    ...(look.tab ? [`tab-size: ${Number(look.tab)}pt`] : []),
    ...(first < 0 ? [`--tde-hanging: ${-Number(first)}pt`] : []),
    // The editor's own headings are larger than text, and bold.
    ...(look.of > 0
      ? [
          "font-size: inherit",
          `font-weight: ${look.bold ? "bold" : "normal"}`,
          `font-style: ${look.italic ? "italic" : "normal"}`,
        ]
      : []),
    ...letterStyle(look),
  ].join("; ");
}

const tableStyle = ({ grid, room }: TableLook): string =>
  [
    ...(grid ? ["--tde-grid: 1px"] : []),
    ...(Array.isArray(room) ? [`--tde-cell-room: ${room.map((side) => `${Number(side)}pt`).join(" ")}`] : []),
  ].join("; ");

const kept = (tag: string, styleOf: (look: never, attributes: Record<string, unknown>) => string | undefined) => ({
  default: null,
  parseHTML: (element: unknown) => {
    const look = readJsonAttribute(element, tag);
    return isRecord(look) ? look : null;
  },
  renderHTML: (attributes: Record<string, unknown>) => {
    const style = isRecord(attributes.look) ? styleOf(attributes.look as never, attributes) : undefined;
    return style === undefined ? {} : { [tag]: JSON.stringify(attributes.look), ...(style && { style }) };
  },
});

export const WordLook = Extension.create({
  name: "wordLook",
  addGlobalAttributes: () => {
    const ofParagraph = kept("data-look", (look: ParagraphLook, { level = 0, textAlign }) =>
      look.of === level ? paragraphStyle(look, textAlign) : undefined,
    );
    return [
      { types: ["paragraph"], attributes: { look: ofParagraph } },
      // What somebody begins below a heading is text.
      { types: ["heading"], attributes: { look: { ...ofParagraph, keepOnSplit: false } } },
      {
        types: ["table"],
        attributes: { look: kept("data-table-look", tableStyle) },
      },
      {
        types: ["tableCell", "tableHeader"],
        attributes: {
          look: kept("data-cell-look", ({ shade, bold }: CellLook) =>
            [...(shade ? [groundStyle(shade)] : []), ...(bold ? ["font-weight: bold"] : [])].join("; "),
          ),
        },
      },
      {
        types: ["pageBreak"],
        attributes: { place: { default: null, rendered: false } },
      },
    ];
  },
});

export const WordText = Mark.create({
  name: "textLook",
  addAttributes: () =>
    Object.fromEntries(
      ["font", "size", "color", "back", "caps"].map((name) => [name, { default: null, rendered: false }]),
    ),
  parseHTML: () => [
    {
      tag: "span[data-text-look]",
      getAttrs: (element) => {
        const look = readJsonAttribute(element, "data-text-look");
        return isRecord(look) ? look : false;
      },
    },
  ],
  renderHTML: ({ mark }) => {
    const { back, caps, ...look } = mark.attrs as TextLook;
    const style = [
      ...letterStyle(look),
      ...(back ? [`background: ${colorOf(back)}`] : []),
      ...(caps === "all" ? ["text-transform: uppercase"] : caps === "small" ? ["font-variant-caps: small-caps"] : []),
    ];
    const said = Object.fromEntries(Object.entries(mark.attrs).filter(([, value]) => value !== null));
    return ["span", { "data-text-look": JSON.stringify(said), style: style.join("; ") }, 0];
  },
});

/** Words that lead somewhere in the file. What is typed behind them doesn't. */
export const LinkText = Mark.create({
  name: "linkText",
  inclusive: false,
  parseHTML: () => [{ tag: "span[data-link-text]" }],
  renderHTML: () => ["span", { "data-link-text": "", style: "color: #0563c1; text-decoration: underline" }, 0],
});
