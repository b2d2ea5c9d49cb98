/** What a Word file may hold that the editor has no place for: it is refused with the reason, and never loses a word. */
import { attributeOf, childOf, contentOf, decodeXmlText, descendantsOf, parseXml, type XmlElement } from "../xml";

export const MERGED = "It has tables with merged cells.";
/** For all that has no name a lawyer would know. */
export const UNKNOWN = "Some of its text or signs can't be carried into the editor.";
/** Stands in the way only until Tolvo has built the paper itself. */
export const COURT_UNKNOWN = "It's a court paper, and its court's rules are unknown here. Ask Tolvo to rebuild it.";

export const PICTURES = ["w:drawing", "w:pict", "w:object", "w:contentPart"];
const OBSTACLES: [reason: string, ...elements: string[]][] = [
  ["It has footnotes or endnotes.", "w:footnoteReference", "w:endnoteReference"],
  ["It has pictures, drawings or text boxes.", ...PICTURES],
  [
    "It has tracked changes. Accept or reject them in Word first.",
    ..."w:ins w:del w:moveFrom w:moveTo w:rPrChange w:pPrChange w:cellIns w:cellDel w:cellMerge".split(" "),
  ],
  ["It has comments.", "w:commentReference"],
  ["It has formulas.", "m:oMath"],
  [MERGED, "w:gridSpan", "w:vMerge", "w:hMerge", "w:gridBefore", "w:gridAfter"],
  ["It has symbols of a special font.", "w:sym"],
  ["It has other documents inside.", "w:altChunk", "w:subDoc"],
  ["Its lines are numbered.", "w:lnNumType"],
];

/** Fields that draw something which stands nowhere as text. */
const DRAWN =
  /^\s*(?:FORMCHECKBOX|FORMDROPDOWN|SYMBOL|EQ|ADVANCE|MACROBUTTON|GOTOBUTTON|AUTONUM\w*|LISTNUM|\w*BARCODE)\b/i;

export function obstacles(xml: string, body: XmlElement): string[] {
  const reasons = OBSTACLES.flatMap(([reason, ...names]) =>
    names.some((name) => xml.includes(`<${name}`) && descendantsOf(body, name).length > 0) ? [reason] : [],
  );
  const fields = [
    ...descendantsOf(body, "w:instrText").map((field) => contentOf(xml, field)),
    ...descendantsOf(body, "w:fldSimple").map((field) => attributeOf(xml, field, "w:instr") ?? ""),
  ];
  if (fields.some((text) => /^\s*(?:TOC|TOA|INDEX)\b/i.test(text))) reasons.push("It has a table of contents.");
  if (fields.some((text) => DRAWN.test(text))) reasons.push("It has form fields or signs that Word draws.");
  if (descendantsOf(body, "w:tbl").some((table) => descendantsOf(table, "w:tbl").length > 0)) {
    reasons.push("It has tables inside tables.");
  }
  if (descendantsOf(body, "w:cols").some((columns) => Number(attributeOf(xml, columns, "w:num") ?? 1) > 1)) {
    reasons.push("Its text stands in columns.");
  }
  if (descendantsOf(body, "w:r").some((run) => isRaised(xml, run))) reasons.push("It has raised or lowered letters.");
  return reasons;
}

/** Word raises the letters of "9th" by itself: they say the same on the line. A note's mark has no letters of its own. */
function isRaised(xml: string, run: XmlElement): boolean {
  const align = attributeOf(xml, childOf(childOf(run, "w:rPr"), "w:vertAlign"), "w:val") ?? "baseline";
  return align !== "baseline" && !/^(?:st|nd|rd|th)?$/i.test(plainText(contentOf(xml, run)).trim());
}

export const plainText = (xml: string) =>
  [...xml.matchAll(/<w:t(?: [^>]*)?>([^<]*)<\/w:t>/g)].map(([, text = ""]) => decodeXmlText(text)).join("");

type Setting = { paper?: "legal" | "a4"; orientation?: "landscape" };

const SIZES: [paper: "letter" | "legal" | "a4", short: number, long: number][] = [
  ["letter", 12240, 15840],
  ["legal", 12240, 20160],
  ["a4", 11906, 16838],
];
/** Twentieths of a point: programs round the sizes differently. */
const TOLERANCE = 60;

/** How the pages are set, or why the editor can't set them so. */
export function readPages(xml: string, sections: readonly XmlElement[]): Setting | string {
  const settings = sections.map((section): Setting | undefined => {
    const size = childOf(section, "w:pgSz");
    if (!size) return {};
    const sides = ["w:w", "w:h"].map((name) => Number(attributeOf(xml, size, name)));
    const [width = 0, height = 0] = sides;
    const isNear = (a: number, b: number) => Math.abs(a - b) <= TOLERANCE;
    const found = SIZES.find(
      ([, short, long]) => isNear(Math.min(...sides), short) && isNear(Math.max(...sides), long),
    );
    if (!found) return undefined;
    const [paper] = found;
    return { ...(paper !== "letter" && { paper }), ...(width > height && { orientation: "landscape" as const }) };
  });
  const [first = {}, ...others] = settings;
  if (settings.includes(undefined)) return "Its pages have a size that the editor doesn't know.";
  const isSame = others.every((other) => other?.paper === first.paper && other?.orientation === first.orientation);
  return isSame ? first : "Its pages differ in size or direction.";
}

export const hasCourtHead = (lines: readonly string[]): boolean =>
  lines.some((line) => /^IN THE\b.*\bCOURT\b/.test(line) || /^CASE\s+N(?:O|UMBER)\b/i.test(line.trim()));

export const bodyOf = (xml: string): XmlElement | undefined => childOf(childOf(parseXml(xml), "w:document"), "w:body");
