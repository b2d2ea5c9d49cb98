/** What the styles of a Word file say about the paragraphs that are set in them. */
import { attributeOf, childOf, parseXml, type XmlElement } from "../xml";

export type WordStyles = {
  /** 1 to 6, also for a style that is made from a heading's. */
  headingLevel: (styleId: string) => number | undefined;
  /** The first value that the style, or one it is based on, gives for an element of its paragraph or text. */
  valueOf: (styleId: string, group: "w:pPr" | "w:rPr", ...path: string[]) => string | undefined;
};

/** A style that is based on itself would never end. */
const MAX_DEPTH = 20;

export function readStyles(xml: string): WordStyles {
  const root = childOf(parseXml(xml), "w:styles");
  const byId = new Map<string, XmlElement>();
  for (const style of root?.children ?? []) {
    const id = attributeOf(xml, style, "w:styleId");
    if (style.name === "w:style" && id) byId.set(id, style);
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

  return {
    headingLevel(styleId) {
      const names = [styleId, ...ancestry(styleId).map((style) => valOf(style, "w:name") ?? "")];
      const level = names.map((name) => /^(?:Tolvo )?heading ?([1-6])$/i.exec(name)?.[1]).find(Boolean);
      return level ? Number(level) : undefined;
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
}
