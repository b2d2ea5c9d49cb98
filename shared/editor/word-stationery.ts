/** The header and footer of a Word file, which a paper keeps as they are. */
import { readParagraphs } from "../word/paragraphs";
import { attributeOf, childOf, contentOf, decodeXmlText, descendantsOf, parseXml, type XmlElement } from "../xml";
import type { PaperSpec } from "./paper";
import { PICTURES, plainText } from "./word-obstacles";
import { readStyles } from "./word-styles";

/** The editor's own pages have a number and the title at their foot, and nothing at their head. */
export const hasOwnEdge = (edges: readonly string[], title = ""): boolean =>
  edges.some((part) => {
    const words = plainText(part)
      .replace(title, "")
      .replace(/\b(?:page|of)\b/gi, "");
    return /\p{L}/u.test(words) || hasPicture(part);
  });

const hasPicture = (part: string) => PICTURES.some((name) => part.includes(`<${name}`));

/** What stands on the first page, as the editor shows it. */
export function readStationery(readPart: (part: string) => string | undefined): NonNullable<PaperSpec["stationery"]> {
  const xml = readPart("word/document.xml") ?? "";
  const links = readPart("word/_rels/document.xml.rels") ?? "";
  const [root, linked] = [xml, links].map(parseXml);
  const sections = root ? descendantsOf(root, "w:sectPr") : [];
  const edge = (kind: "header" | "footer"): string | undefined => {
    const section = sections.find((each) => childOf(each, `w:${kind}Reference`));
    const type = childOf(section, "w:titlePg") ? "first" : "default";
    const reference = section?.children.find(
      (child) => child.name === `w:${kind}Reference` && attributeOf(xml, child, "w:type") === type,
    );
    const id = attributeOf(xml, reference, "r:id");
    const link = linked && descendantsOf(linked, "Relationship").find((each) => attributeOf(links, each, "Id") === id);
    const target = id && attributeOf(links, link, "Target");
    return target ? linesOf(readPart(`word/${target.replace(/^\/?word\//, "")}`) ?? "") : undefined;
  };
  const [header, footer] = [edge("header"), edge("footer")];
  const margins = childOf(sections[0], "w:pgMar");
  // The space that a long header pushes down has a minus sign.
  const inches = (side: string) => Math.abs(Number(attributeOf(xml, margins, `w:${side}`) ?? 1440)) / 1440;
  return {
    ...(header && { header }),
    ...(footer && { footer }),
    ...readStyles(readPart("word/styles.xml") ?? "", readPart("word/theme/theme1.xml")).face(),
    ...(margins && {
      marginsIn: { top: inches("top"), right: inches("right"), bottom: inches("bottom"), left: inches("left") },
    }),
  };
}

const PLACES: Record<string, string> = { center: "center", right: "right", end: "right" };

function linesOf(xml: string): string {
  const root = parseXml(xml);
  const lines = readParagraphs(xml, root).map(({ element: paragraph }) => {
    const text = templateText(xml, paragraph);
    const place = PLACES[attributeOf(xml, childOf(childOf(paragraph, "w:pPr"), "w:jc"), "w:val") ?? ""];
    return place && text && !text.includes("\t") ? text.replace(/^/gm, `::${place}:: `) : text;
  });
  const drawn = root ? PICTURES.flatMap((name) => descendantsOf(root, name)) : [];
  const isPicture = drawn.some((element) => descendantsOf(element, "w:txbxContent").length === 0);
  return `${isPicture ? "[Picture]\n" : ""}${lines.join("\n")}`.replace(/^\n+|\s+$/g, "");
}

const PIECES =
  /<w:t(?: [^>]*)?>([^<]*)<\/w:t>|<w:(tab|br)\/>|<w:instrText[^>]*>([^<]*)<|<w:fldChar [^>]*w:fldCharType="(\w+)"|<w:fldSimple [^>]*w:instr="([^"]*)"|(<\/w:fldSimple>)/g;

/** The paragraphs of a text box are read by themselves, and not once more with the one that holds it. */
const TEXT_BOX = /<w:txbxContent>.*?<\/w:txbxContent>/gs;

/** Page numbers stand as names: what the file says is the number of one page. */
function templateText(xml: string, paragraph: XmlElement): string {
  let text = "";
  let isNumber = false;
  for (const [, words, sign, instruction, mark, simple, end] of contentOf(xml, paragraph)
    .replace(TEXT_BOX, "")
    .matchAll(PIECES)) {
    const number = /^\s*(NUM)?PAGES?\b/.exec(instruction ?? simple ?? "");
    if (number) {
      text += number[1] ? "{pageCount}" : "{pageNumber}";
      isNumber = true;
    } else if (mark === "end" || end) isNumber = false;
    else if (sign) text += sign === "tab" ? "\t" : "\n";
    else if (words && !isNumber) text += decodeXmlText(words);
  }
  return text;
}
