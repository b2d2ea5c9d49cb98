/** Reads how the paragraphs and words of a Word file look, as far as the editor can show it. */
import { isOn } from "../word/paragraphs";
import { attributeOf, childOf, contentOf, type XmlElement } from "../xml";
import type { EditorNode } from "./to-sections";
import { type CellLook, isDark, type ParagraphLook, type TextLook } from "./word-look";
import type { Numbering, NumberPlace } from "./word-numbering";
import { halfPoints, type Reading, type WordStyles } from "./word-styles";

type Marks = NonNullable<EditorNode["marks"]>;

export type Looks = {
  paragraph: (properties: XmlElement | undefined, heading: number, number: NumberPlace | undefined) => ParagraphLook;
  /** The marks of a run's words in a paragraph of that look. */
  words: (run: XmlElement | undefined, paragraph: ParagraphLook) => Marks;
  /** By the cell's own properties, or what the table's style says of its place. */
  cell: (properties: XmlElement | undefined) => CellLook | undefined;
};

const TWIPS_PER_PT = 20;
const points: (...names: string[]) => Reading<number> =
  (...names) =>
  (xml, element) => {
    const value = names.map((name) => attributeOf(xml, element, name)).find((each) => each !== undefined);
    return value === undefined ? undefined : Math.round((Number(value) / TWIPS_PER_PT) * 10) / 10 || 0;
  };
const [leftOf, rightOf] = [points("w:left", "w:start"), points("w:right", "w:end")];
const firstOf: Reading<number> = (xml, element) => {
  const hanging = points("w:hanging")(xml, element);
  return hanging ? -hanging : points("w:firstLine")(xml, element);
};
const saidOf: Reading<string> = (xml, element) => attributeOf(xml, element, "w:val");
const lineOf: Reading<Pick<ParagraphLook, "lines" | "lineHeight">> = (xml, element) => {
  const height = Number(attributeOf(xml, element, "w:line") ?? 0);
  if (!(height > 0)) return undefined;
  const rule = attributeOf(xml, element, "w:lineRule") ?? "auto";
  if (rule === "auto") return { lines: Math.round((height / 240) * 100) / 100 };
  // At least so high: most are there to keep signs from parting the lines.
  return rule === "exact" || height > HIGH_LINE_TWIPS ? { lineHeight: height / TWIPS_PER_PT } : { lines: 1 };
};
const HIGH_LINE_TWIPS = 300;
/** What programs that think of web pages put between paragraphs. */
const AUTO_SPACE_PT = 14;
const spaceOf =
  (side: "before" | "after"): Reading<number> =>
  (xml, element) => {
    const isAuto = /^(?:1|true|on)$/.test(attributeOf(xml, element, `w:${side}Autospacing`) ?? "");
    return isAuto ? AUTO_SPACE_PT : points(`w:${side}`)(xml, element);
  };
/** How far from the paragraph's edge the first column of its words stands. */
function firstTab(xml: string, tabs: XmlElement, left: number): number | undefined {
  const places = tabs.children
    .filter((tab) => /^(?:left|start|num)$/.test(attributeOf(xml, tab, "w:val") ?? ""))
    .map((tab) => Number(attributeOf(xml, tab, "w:pos")) / TWIPS_PER_PT - left);
  return places.find((place) => place > 0);
}

const inHex = (color: string | undefined) =>
  color && /^[0-9a-f]{6}$/i.test(color) ? `#${color.toLowerCase()}` : undefined;
const colorOf: Reading<string> = (xml, element) => inHex(saidOf(xml, element)) ?? AUTO;
/** The reader's own choice: black on white, white on black. */
const AUTO = "auto";

const fillOf: Reading<string> = (xml, element) => {
  // A full pattern hides the ground below it.
  const isFull = attributeOf(xml, element, "w:val") === "solid";
  const color = attributeOf(xml, element, isFull ? "w:color" : "w:fill");
  return inHex(color) ?? (isFull ? "#000000" : undefined);
};

/** The colours that words can be highlighted in. */
export const MARKERS: Record<string, string> = {
  black: "#000000",
  blue: "#0000ff",
  cyan: "#00ffff",
  green: "#00ff00",
  magenta: "#ff00ff",
  red: "#ff0000",
  yellow: "#ffff00",
  white: "#ffffff",
  darkBlue: "#000080",
  darkCyan: "#008080",
  darkGreen: "#008000",
  darkMagenta: "#800080",
  darkRed: "#800000",
  darkYellow: "#808000",
  darkGray: "#808080",
  lightGray: "#c0c0c0",
};
const shadeOf = (xml: string, from: XmlElement | undefined) => {
  const shading = childOf(from, "w:shd");
  return shading && fillOf(xml, shading);
};

const compact = <Look extends object>(look: Look): Look =>
  Object.fromEntries(Object.entries(look).filter(([, value]) => value !== undefined && value !== 0)) as Look;

/** `ofWords`: without what a table's style says. That is no property of the words there. */
export function readLooks(xml: string, styles: WordStyles, numbering: Numbering, ofWords = styles): Looks {
  const usual = styles.face();
  const known = new Map<string, Marks>();
  /** Marks that look the same are one and the same list: neighbours are told by it. */
  const lists = new Map<string, Marks>();

  return {
    cell(properties) {
      const shade = childOf(properties, "w:shd")
        ? shadeOf(xml, properties)
        : styles.first("", "w:tcPr", "w:shd", fillOf);
      const isBold = [styles, ofWords].map((from) => from.first("", "w:rPr", "w:b", isOn) ?? false);
      const look = compact({ shade, bold: isBold[0] && !isBold[1] ? (true as const) : undefined });
      return Object.keys(look).length > 0 ? look : undefined;
    },
    paragraph(properties, of, number) {
      const style = attributeOf(xml, childOf(properties, "w:pStyle"), "w:val") ?? "";
      const said = <Found>(name: string, read: Reading<Found>, fromList?: Reading<Found>): Found | undefined => {
        const own = childOf(properties, name);
        const found = own && read(xml, own);
        if (found !== undefined) return found;
        // A list that the paragraph names itself goes before its style, and the style before its own list.
        const isOwnList = childOf(properties, "w:numPr") !== undefined;
        const listed = () => (number && fromList ? numbering.indentOf(number, fromList) : undefined);
        const styled = () => styles.first(style, "w:pPr", name, read);
        return isOwnList ? (listed() ?? styled()) : (styled() ?? listed());
      };
      const indent = (read: Reading<number>) => said("w:ind", read, read);
      const mark = childOf(properties, "w:rPr");
      const ofText = <Found>(name: string, read: Reading<Found>) => styles.first(style, "w:rPr", name, read);
      const size = ofText("w:sz", halfPoints);
      const font = ofText("w:rFonts", styles.fontOf);
      const color = ofText("w:color", colorOf);
      const height = childOf(mark, "w:sz");
      const left = indent(leftOf);
      const numberMark = (name: string, usual = false): boolean | undefined => {
        if (!number) return undefined;
        const own = childOf(mark, name);
        const isSet = numbering.markOf(number, name, isOn) ?? (own ? isOn(xml, own) : ofText(name, isOn)) ?? false;
        return isSet === usual ? undefined : isSet;
      };
      const [bold, italic] = ["w:b", "w:i"].map((name) => (of > 0 && ofText(name, isOn) ? (true as const) : undefined));
      const numberMarks = compact({
        bold: numberMark("w:b", bold),
        italic: numberMark("w:i", italic),
        underline: numberMark("w:u"),
      });
      return {
        of,
        ...compact({
          style: style || undefined,
          left,
          right: indent(rightOf),
          first: indent(firstOf),
          before: said("w:spacing", spaceOf("before")),
          after: said("w:spacing", spaceOf("after")),
          ...said("w:spacing", lineOf),
          newPage: isOn(xml, childOf(properties, "w:pageBreakBefore")) || undefined,
          justify: said("w:jc", saidOf) === "both" ? (true as const) : undefined,
          shade: childOf(properties, "w:shd")
            ? shadeOf(xml, properties)
            : styles.first(style, "w:pPr", "w:shd", fillOf),
          font: font === usual.font ? undefined : font,
          // An empty line is as high as its end is set.
          size: (height && halfPoints(xml, height)) ?? (size === usual.sizePt ? undefined : size),
          color: color === AUTO ? undefined : color,
          bold,
          italic,
          tab: said("w:tabs", (from, tabs) => firstTab(from, tabs, left ?? 0)),
          number,
          numberMarks: Object.keys(numberMarks).length > 0 ? numberMarks : undefined,
          rtl: said("w:bidi", isOn) ? (true as const) : undefined,
        }),
      };
    },

    words(run, paragraph) {
      const look = childOf(run, "w:rPr");
      const key = `${look ? contentOf(xml, look) : ""} ${paragraph.of} ${paragraph.style} ${paragraph.font} ${paragraph.size} ${paragraph.color}`;
      const found = known.get(key) ?? readMarks(look, paragraph);
      const marks = lists.get(JSON.stringify(found)) ?? found;
      lists.set(JSON.stringify(marks), marks);
      known.set(key, marks);
      return marks;
    },
  };

  function readMarks(look: XmlElement | undefined, paragraph: ParagraphLook): Marks {
    const style = attributeOf(xml, childOf(look, "w:rStyle"), "w:val") ?? "";
    const said = <Found>(name: string, read: Reading<Found>): Found | undefined => {
      const own = childOf(look, name);
      return (own && read(xml, own)) ?? (style ? styles.firstOfWords(style, name, read) : undefined);
    };
    /** The run's own word counts before that of its style, and this before the paragraph's. A heading is bold by itself. */
    const has = (name: string) =>
      said(name, isOn) ??
      ((paragraph.of === 0 || name === "w:caps") && ofWords.first(paragraph.style ?? "", "w:rPr", name, isOn));
    const isLink = /^hyperlink$/i.test(style);
    const back = backOf(look, said);
    const color = said("w:color", colorOf);
    const ink = color === AUTO ? paragraph.color && "#000000" : color;
    // Letters that have no colour of their own stand out from a dark ground, unless a marker was drawn over them.
    const isTurned = back !== undefined && !ink && isDark(back) && childOf(look, "w:highlight") === undefined;
    const text: TextLook = compact({
      font: differing(said("w:rFonts", styles.fontOf), paragraph.font ?? usual.font),
      size: differing(said("w:sz", halfPoints), paragraph.size ?? usual.sizePt),
      color: isLink ? undefined : isTurned ? "#ffffff" : differing(ink, paragraph.color),
      back,
      caps: has("w:caps") ? "all" : has("w:smallCaps") ? "small" : undefined,
    });
    return [
      ...(has("w:b") ? [{ type: "bold" }] : []),
      ...(has("w:i") ? [{ type: "italic" }] : []),
      ...(has("w:u") && !isLink ? [{ type: "underline" }] : []),
      ...(has("w:strike") || has("w:dstrike") ? [{ type: "strike" }] : []),
      ...(Object.keys(text).length > 0 ? [{ type: "textLook", attrs: text as Record<string, unknown> }] : []),
      ...(isLink ? [{ type: "linkText" }] : []),
    ];
  }

  function backOf(look: XmlElement | undefined, said: (name: string, read: Reading<string>) => string | undefined) {
    const marker = said("w:highlight", saidOf);
    // Whoever took the black off words whose style has it wants them to be read.
    return (marker && MARKERS[marker]) ?? (childOf(look, "w:shd") ? shadeOf(xml, look) : said("w:shd", fillOf));
  }
}

const differing = <Value>(value: Value | undefined, from: Value | undefined) => (value === from ? undefined : value);
