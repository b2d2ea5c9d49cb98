/** What the styles of a Word file say about the paragraphs that are set in them. */
import { isOn } from "../word/paragraphs";
import { attributeOf, childOf, decodeXmlText, descendantsOf, parseXml, type XmlElement } from "../xml";

export type WordStyles = {
  /** 1 to 6, also for a style that is made from a heading's. */
  headingLevel: (styleId: string) => number | undefined;
  idOfHeading: (level: number) => string | undefined;
  /** The first value that the style, or one it is based on, gives for an element of its paragraph or text. */
  valueOf: (styleId: string, group: "w:pPr" | "w:rPr", ...path: string[]) => string | undefined;
  /** The room that a paragraph of the style has at one of its sides, in twentieths of a point. */
  roomOf: (styleId: string, side: Side) => string | undefined;
  /** Whether a table in this style has any line. */
  hasTableLines: (styleId: string) => boolean;
  /**
   * The same styles for what stands in a table, whose own style counts before the file's defaults. `parts`: what else it
   * says of the cell's place, such as "firstRow", the most important first.
   */
  inTable: (styleId: string, parts?: readonly string[]) => WordStyles;
  /** What ordinary text is set in. */
  face: () => { font?: string; sizePt?: number };
  /**
   * What the paragraph's style, one it is based on, or the file's defaults say first. The path leads to an element of
   * its paragraph or text; `read` takes what it needs from that.
   */
  first: <Found>(styleId: string, group: Group, name: string, read: Reading<Found>) => Found | undefined;
  /** The same of a style for single words, which has no defaults behind it. */
  firstOfWords: <Found>(styleId: string, name: string, read: Reading<Found>) => Found | undefined;
  /** The typeface that `w:rFonts` names, also by its place in the file's theme. */
  fontOf: Reading<string>;
};

/** What a style says of paragraphs, of their text, of a table and of its cells. */
type Group = "w:pPr" | "w:rPr" | "w:tblPr" | "w:tcPr";

export type Reading<Found> = (xml: string, element: XmlElement) => Found | undefined;

/** Whether borders of a table, a cell or a table's style are drawn anywhere in it. */
export const hasLines = (xml: string, element: XmlElement): boolean =>
  ["w:tblBorders", "w:tcBorders"]
    .flatMap((name) => descendantsOf(element, name))
    .flatMap(({ children }) => children)
    .some((line) => !/^(?:nil|none)?$/.test(attributeOf(xml, line, "w:val") ?? ""));

export type Side = "before" | "after" | "left" | "right";

/** Files say "start" and "end", too: for a text that runs from left to right it is the same. */
const NAMES: Record<Side, [element: string, ...attributes: string[]]> = {
  before: ["w:spacing", "w:before"],
  after: ["w:spacing", "w:after"],
  left: ["w:ind", "w:left", "w:start"],
  right: ["w:ind", "w:right", "w:end"],
};

/** What the properties of a paragraph or style say themselves. */
export function roomAt(xml: string, properties: XmlElement | undefined, side: Side): string | undefined {
  const [name, ...attributes] = NAMES[side];
  const element = childOf(properties, name);
  return attributes.map((attribute) => attributeOf(xml, element, attribute)).find((value) => value !== undefined);
}

/** A style that is based on itself would never end. */
const MAX_DEPTH = 20;

export function readStyles(xml: string, themeXml = ""): WordStyles {
  const root = childOf(parseXml(xml), "w:styles");
  const byId = new Map<string, XmlElement>();
  let usual = "";
  for (const style of root?.children ?? []) {
    const id = attributeOf(xml, style, "w:styleId");
    if (style.name !== "w:style" || !id) continue;
    byId.set(id, style);
    const isUsual = attributeOf(xml, style, "w:default") === "1" && attributeOf(xml, style, "w:type") === "paragraph";
    if (isUsual) usual = id;
  }
  const valOf = (element: XmlElement | undefined, name: string) => attributeOf(xml, childOf(element, name), "w:val");

  function ancestry(styleId: string): XmlElement[] {
    const found: XmlElement[] = [];
    for (let style = byId.get(styleId); style && found.length < MAX_DEPTH; ) {
      found.push(style);
      style = byId.get(valOf(style, "w:basedOn") ?? "");
    }
    return found;
  }

  const defaults = childOf(root, "w:docDefaults");
  const fontOf = readFonts(themeXml);
  const firstIn = <Found>(from: (XmlElement | undefined)[], name: string, read: Reading<Found>): Found | undefined => {
    for (const properties of from) {
      const element = childOf(properties, name);
      const found = element && read(xml, element);
      if (found !== undefined) return found;
    }
    return undefined;
  };
  const firstOf =
    (table: readonly XmlElement[]): WordStyles["first"] =>
    (styleId, group, name, read) => {
      const own = [...ancestry(byId.has(styleId) ? styleId : usual), ...table];
      const from = [...own, childOf(defaults, `${group}Default`)].map((each) => childOf(each, group));
      return firstIn(from, name, read);
    };
  const partsOf = (style: XmlElement, part: string) =>
    style.children.filter((each) => each.name === "w:tblStylePr" && attributeOf(xml, each, "w:type") === part);
  const styles: WordStyles = {
    first: firstOf([]),
    inTable(styleId, parts = []) {
      const table = ancestry(styleId);
      const ofPlace = parts.flatMap((part) => table.flatMap((style) => partsOf(style, part)));
      return { ...styles, first: firstOf([...ofPlace, ...table]) };
    },
    firstOfWords: (styleId, name, read) =>
      firstIn(
        ancestry(styleId).map((style) => childOf(style, "w:rPr")),
        name,
        read,
      ),
    fontOf,
    face() {
      const font = styles.first("", "w:rPr", "w:rFonts", fontOf);
      const size = styles.first("", "w:rPr", "w:sz", halfPoints);
      return { ...(font && { font }), ...(size && { sizePt: size }) };
    },
    hasTableLines: (styleId) => ancestry(styleId).some((style) => hasLines(xml, style)),
    roomOf(styleId, side) {
      const given = [...ancestry(styleId || usual), childOf(defaults, "w:pPrDefault")].map((from) =>
        roomAt(xml, childOf(from, "w:pPr"), side),
      );
      return given.find((value) => value !== undefined);
    },
    idOfHeading: (level) =>
      [...byId].find(([, style]) => valOf(style, "w:name")?.toLowerCase() === `heading ${level}`)?.[0],
    headingLevel(styleId) {
      const names = [styleId, ...ancestry(styleId).map((style) => valOf(style, "w:name") ?? "")];
      const level = names.map((name) => /^(?:Tolvo )?heading ?([1-6])$/i.exec(name)?.[1]).find(Boolean);
      // "Heading 2 Numbered" is one as well, while "Heading 2 Text" stands below it: only a heading keeps to the next.
      const keepsToNext = styles.first(styleId, "w:pPr", "w:keepNext", isOn);
      const own = keepsToNext && names.map((name) => /^heading ?([1-6])\b/i.exec(name)?.[1]).find(Boolean);
      return level || own ? Number(level || own) : undefined;
    },
    valueOf(styleId, group, ...path) {
      for (const style of ancestry(styleId)) {
        const element = path.reduce(childOf, childOf(style, group));
        // An element without a value says yes.
        if (element) return attributeOf(xml, element, "w:val") ?? "1";
      }
      return undefined;
    },
  };
  return styles;
}

/** From `w:sz`, in points. */
export const halfPoints: Reading<number> = (xml, element) =>
  Number(attributeOf(xml, element, "w:val")) / 2 || undefined;

function readFonts(themeXml: string): Reading<string> {
  const theme = themeXml ? parseXml(themeXml) : undefined;
  const named = (name: string) => {
    const font = theme && descendantsOf(theme, name)[0];
    return attributeOf(themeXml, childOf(font, "a:latin"), "typeface") || undefined;
  };
  const [major, minor] = [named("a:majorFont"), named("a:minorFont")];
  return (xml, element) => {
    const place = attributeOf(xml, element, "w:asciiTheme");
    const font = (place && (place.startsWith("major") ? major : minor)) || attributeOf(xml, element, "w:ascii");
    return font ? decodeXmlText(font) : undefined;
  };
}
