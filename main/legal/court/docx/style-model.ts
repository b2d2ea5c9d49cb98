/** The styles of a Word file, and the typeface, size and spacing that follow from them as Word applies them. */
import { attributeOf, childOf, decodeXmlText, descendantsOf, type XmlElement } from "../../../../shared/xml";
import type { CourtPaper } from "./paper";

/** One layer of character formatting: either a face or the theme's slot for one. */
export type RunProps = { font?: string; themeFont?: string; sizeHalfPt?: number };
/**
 * Fields that the file doesn't set are left out, not set to undefined, since `mergePara` copies
 * whatever keys a layer has. `outline` is true or absent.
 */
export type ParaProps = { line?: number; lineRule?: string; outline?: boolean };

type DocxStyle = {
  type: string;
  basedOn?: string;
  run: RunProps;
  para: ParaProps;
  heading: boolean;
};

/**
 * What a paragraph or run looks like is put together from these layers: `defaults` first, then a
 * style's `chain`, merged by `mergeRun` and `mergePara`. `theme` comes in last, when `faceOf`
 * turns a slot into a face.
 */
export type DocxStyleModel = {
  defaults: { run: RunProps; para: ParaProps };
  styles: ReadonlyMap<string, DocxStyle>;
  defaultParaStyle?: string;
  theme: { major?: string; minor?: string };
};

/**
 * Undefined means that the styles part is missing or no XML. A part that parses but holds no
 * styles still gives a model, with an empty map.
 */
export function readModel(paper: CourtPaper): DocxStyleModel | undefined {
  const part = paper.part("word/styles.xml");
  if (!part) return undefined;
  const { xml, root } = part;
  const sheet = childOf(root, "w:styles");
  const defaults = childOf(sheet, "w:docDefaults");
  const styles = new Map<string, DocxStyle>();
  let defaultParaStyle: string | undefined;
  for (const element of sheet?.children ?? []) {
    // Children that are no `w:style`, such as `w:docDefaults`, and styles without an id are passed
    // over, as nothing could refer to them.
    const id = element.name === "w:style" ? attributeOf(xml, element, "w:styleId") : undefined;
    if (id === undefined) continue;
    const style = readStyle(xml, element, id);
    // Of two styles with one id the later replaces the earlier.
    styles.set(id, style);
    const isDefault = /^(?:1|true)$/.test(attributeOf(xml, element, "w:default") ?? "");
    // Character and table styles can be marked as default too, so the type is asked for as well.
    // If several paragraph styles are marked, the last one counts.
    if (isDefault && style.type === "paragraph") defaultParaStyle = id;
  }
  return {
    defaults: {
      run: runPropsOf(xml, childOf(childOf(defaults, "w:rPrDefault"), "w:rPr")),
      para: paraPropsOf(xml, childOf(childOf(defaults, "w:pPrDefault"), "w:pPr")),
    },
    styles,
    ...(defaultParaStyle !== undefined && { defaultParaStyle }),
    theme: readTheme(paper),
  };
}

function readStyle(xml: string, element: XmlElement, id: string): DocxStyle {
  const basedOn = childValue(xml, element, "w:basedOn");
  const name = childValue(xml, element, "w:name") ?? "";
  return {
    type: attributeOf(xml, element, "w:type") ?? "paragraph",
    ...(basedOn !== undefined && { basedOn }),
    run: runPropsOf(xml, childOf(element, "w:rPr")),
    para: paraPropsOf(xml, childOf(element, "w:pPr")),
    heading: /^(?:heading\s*\d|title)$/i.test(name) || /^(?:Heading\d|Title)$/.test(id),
  };
}

function readTheme(paper: CourtPaper): DocxStyleModel["theme"] {
  const part = paper.part("word/theme/theme1.xml");
  if (!part) return {};
  // The Latin face of the first such element counts. A slot without one, or with an empty name, is
  // left out of the theme, and `faceOf` then has no face to give.
  const faceOfSlot = (slot: string) => {
    const fonts = descendantsOf(part.root, slot)[0];
    return attributeOf(part.xml, childOf(fonts, "a:latin"), "typeface");
  };
  const [major, minor] = [faceOfSlot("a:majorFont"), faceOfSlot("a:minorFont")];
  return { ...(major && { major }), ...(minor && { minor }) };
}

/** Reads the formatting in force: what tracked changes keep of the earlier one lies a level deeper. */
export function runPropsOf(xml: string, properties: XmlElement | undefined): RunProps {
  // Within one `w:rFonts` a theme slot beats a face that is named outright. `||` rather than `??`
  // lets an empty `w:ascii` fall through to `w:hAnsi`.
  const fonts = childOf(properties, "w:rFonts");
  const themeFont = attributeOf(xml, fonts, "w:asciiTheme");
  const font = attributeOf(xml, fonts, "w:ascii") || attributeOf(xml, fonts, "w:hAnsi");
  const size = numberOf(childValue(xml, properties, "w:sz"));
  return {
    ...(themeFont ? { themeFont } : font && { font: decodeXmlText(font) }),
    ...(size !== undefined && { sizeHalfPt: size }),
  };
}

export function paraPropsOf(xml: string, properties: XmlElement | undefined): ParaProps {
  const spacing = childOf(properties, "w:spacing");
  const line = numberOf(attributeOf(xml, spacing, "w:line"));
  const lineRule = attributeOf(xml, spacing, "w:lineRule");
  return {
    ...(line !== undefined && { line }),
    ...(lineRule && { lineRule }),
    ...(childOf(properties, "w:outlineLvl") && { outline: true }),
  };
}

/** The `w:val` of an element's child. */
export function childValue(xml: string, element: XmlElement | undefined, child: string): string | undefined {
  return attributeOf(xml, childOf(element, child), "w:val");
}

export function numberOf(text: string | undefined): number | undefined {
  // Empty text is sorted out first because `Number("")` is 0, which would pass for a real size or
  // spacing. Text that is no number, or an infinite one, gives undefined.
  const number = text ? Number(text) : Number.NaN;
  return Number.isFinite(number) ? number : undefined;
}

/** A style after those that it is based on, the root first. A missing or repeated one ends the chain. */
export function chain(model: DocxStyleModel, styleId: string | undefined): DocxStyle[] {
  // The map keeps the order of insertion and also tells which ids were visited, so styles based on
  // each other in a circle end the loop. Where Deep is based on Heading1 and that on Normal, it
  // fills as Deep, Heading1, Normal and is returned as Normal, Heading1, Deep, ready for merging.
  const found = new Map<string, DocxStyle>();
  for (let id = styleId; id !== undefined && !found.has(id); ) {
    const style = model.styles.get(id);
    if (!style) break;
    found.set(id, style);
    id = style.basedOn;
  }
  return [...found.values()].reverse();
}

/** Later layers win, field by field; of face and theme slot the nearest one counts. */
export function mergeRun(layers: readonly RunProps[]): RunProps {
  const merged: RunProps = {};
  for (const { font, themeFont, sizeHalfPt } of layers) {
    // A layer that names either kind clears both, so that `merged` never holds a face and a slot
    // at once. A layer of Arial at 24 half-points followed by one with the slot minorHAnsi gives
    // minorHAnsi at 24: the size stays, the face goes.
    if (font !== undefined || themeFont !== undefined) {
      delete merged.font;
      delete merged.themeFont;
      if (font !== undefined) merged.font = font;
      else merged.themeFont = themeFont;
    }
    if (sizeHalfPt !== undefined) merged.sizeHalfPt = sizeHalfPt;
  }
  return merged;
}

export function mergePara(layers: readonly ParaProps[]): ParaProps {
  return Object.assign({}, ...layers);
}

export function faceOf({ theme }: DocxStyleModel, { font, themeFont }: RunProps): string | undefined {
  if (font !== undefined) return font;
  if (themeFont === undefined) return undefined;
  // A slot name without "major" in it, such as minorHAnsi, is taken for the minor face. The result
  // is undefined when the theme lacks that face.
  return /major/i.test(themeFont) ? theme.major : theme.minor;
}
