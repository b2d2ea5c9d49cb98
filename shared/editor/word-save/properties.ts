/** Changes what an element of a Word file says of a paragraph or run. Its schema wants the properties in one order. */
import { parseXml } from "../../xml";

const ORDERS = {
  "w:pPr":
    "pStyle keepNext keepLines pageBreakBefore framePr widowControl numPr suppressLineNumbers pBdr shd tabs suppressAutoHyphens kinsoku wordWrap overflowPunct topLinePunct autoSpaceDE autoSpaceDN bidi adjustRightInd snapToGrid spacing ind contextualSpacing mirrorIndents suppressOverlap jc textDirection textAlignment textboxTightWrap outlineLvl divId cnfStyle rPr sectPr pPrChange",
  "w:rPr":
    "rStyle rFonts b bCs i iCs caps smallCaps strike dstrike outline shadow emboss imprint noProof snapToGrid vanish webHidden color spacing w kern position sz szCs highlight u effect bdr shd fitText vertAlign rtl cs em lang eastAsianLayout specVanish oMath rPrChange",
};
type Group = keyof typeof ORDERS;
/**
 * Turns each list into a lookup from the prefixed name to its position: under "w:rPr", w:rStyle is
 * 0, w:rFonts 1 and w:b 2.
 */
const PLACES = Object.fromEntries(
  Object.entries(ORDERS).map(([group, names]) => [
    group,
    new Map(names.split(" ").map((name, place) => [`w:${name}`, place])),
  ]),
) as Record<Group, Map<string, number>>;

/** `properties` is what stands inside the element. An empty text takes the property out. */
export function setProperty(group: Group, properties: string, name: string, text: string): string {
  const children = parseXml(properties)?.children ?? [];
  const old = children.find((child) => child.name === name);
  // A property that is there already is swapped where it stands, so its neighbours keep their
  // bytes and their order.
  if (old) return properties.slice(0, old.start) + text + properties.slice(old.end);
  if (text === "") return properties;
  const place = PLACES[group].get(name) ?? 0;
  // The new one goes before the first child that must come later, and a child that the list
  // doesn't know counts as later than all. Between w:keepNext (1) and w:outlineLvl (30), w:jc (26)
  // lands in the middle; with nothing later it goes to the end.
  const next = children.find((child) => (PLACES[group].get(child.name) ?? Number.POSITIVE_INFINITY) > place);
  const at = next?.start ?? properties.length;
  return properties.slice(0, at) + text + properties.slice(at);
}

/**
 * Each change works on the text that the last one gave and has it parsed again, because positions
 * from an earlier parse no longer fit.
 */
export const setProperties = (group: Group, properties: string, changes: Record<string, string>): string =>
  Object.entries(changes).reduce((changed, [name, text]) => setProperty(group, changed, name, text), properties);
