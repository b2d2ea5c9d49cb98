/** What a scan of a finished paper asks of its Word file besides the text: font, changing dates, missing pictures. */
import { fieldsOf, readParagraphs } from "../../../shared/word/paragraphs";
import {
  attributeOf,
  decodeXmlText,
  descendantsOf,
  nextTag,
  parseXml,
  readAttributes,
  type XmlElement,
} from "../../../shared/xml";
import { openWordFile, type WordParts } from "./docx-parts";

export type DocxFont = { name?: string; sizePt?: number };

/** The face and size of ordinary text, as the file's styles name them; theme fonts are not looked up. */
export function docxBodyFont(bytes: Uint8Array): DocxFont | undefined {
  const xml = openWordFile(bytes)?.text("word/styles.xml");
  const root = xml === undefined ? undefined : parseXml(xml);
  if (xml === undefined || !root) return undefined;
  const normal = descendantsOf(root, "w:style").find((style) => attributeOf(xml, style, "w:styleId") === "Normal");
  const fonts = [normal, descendantsOf(root, "w:rPrDefault")[0]].map((block) => readFont(xml, block));
  const name = fonts.find((font) => font.name)?.name;
  const sizePt = fonts.find((font) => font.sizePt !== undefined)?.sizePt;
  return { ...(name && { name }), ...(sizePt !== undefined && { sizePt }) };
}

function readFont(xml: string, block: XmlElement | undefined): DocxFont {
  if (!block) return {};
  const faces = descendantsOf(block, "w:rFonts")[0];
  const name = attributeOf(xml, faces, "w:ascii") || attributeOf(xml, faces, "w:hAnsi");
  const halfPoints = attributeOf(xml, descendantsOf(block, "w:sz")[0], "w:val");
  return {
    ...(name && { name: decodeXmlText(name) }),
    ...(halfPoints && /^\d+$/.test(halfPoints) && { sizePt: Number(halfPoints) / 2 }),
  };
}

const DATE_FIELD_NAMES = new Set(["DATE", "TIME", "CREATEDATE", "SAVEDATE", "PRINTDATE", "EDITTIME"]);

/** The numbers, from 1, of the paragraphs whose date changes whenever the paper is opened. */
type DateFieldScan = { paragraphs: number[]; sampleInstruction?: string };

export function docxDateFields(bytes: Uint8Array): DateFieldScan | undefined {
  const xml = openWordFile(bytes)?.text("word/document.xml");
  if (xml === undefined) return undefined;
  const live = readParagraphs(xml).flatMap((paragraph, place) => {
    const found = fieldsOf(xml, paragraph)
      .map((text) => text.trim())
      .find(isDateField);
    return found === undefined ? [] : [{ number: place + 1, found }];
  });
  return { paragraphs: live.map(({ number }) => number), ...(live[0] && { sampleInstruction: live[0].found }) };
}

function isDateField(instruction: string): boolean {
  return DATE_FIELD_NAMES.has(instruction.split(/\s/, 1)[0]?.toUpperCase() ?? "");
}

const PICTURE_PARTS = ["document", ...[1, 2, 3, 4, 5, 6].flatMap((number) => [`header${number}`, `footer${number}`])];

/** How many pictures point at an image that the file doesn't hold. */
export function docxDanglingPictureCount(bytes: Uint8Array): number | undefined {
  const parts = openWordFile(bytes);
  if (!parts?.names.includes("word/document.xml")) return undefined;
  const counts = PICTURE_PARTS.map((part) => danglingPicturesOf(parts, part));
  // Without a readable body nothing can be said about the file.
  if (counts[0] === undefined) return undefined;
  return counts.reduce<number>((sum, count) => sum + (count ?? 0), 0);
}

/** Whether the body shows anything but text. */
export function docxHasPictures(bytes: Uint8Array): boolean {
  const xml = openWordFile(bytes)?.text("word/document.xml") ?? "";
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) if (PICTURES.has(tag.name)) return true;
  return false;
}

const PICTURES = new Set(["w:drawing", "w:pict"]);
const PICTURE_TARGETS = new Set(["r:embed", "r:link", "r:id"]);
/** Only these have to name an image: a logo may also lead to a web site, and a drawing may hold a chart. */
const IMAGE_ELEMENT = /:(?:blip|svgBlip|imagedata|fill)$/;

function danglingPicturesOf(parts: WordParts, part: string): number | undefined {
  const xml = parts.text(`word/${part}.xml`);
  if (xml === undefined) return undefined;
  let relations: ReadonlyMap<string, boolean> | undefined;
  let count = 0;
  let picture: string | undefined;
  let isDangling = false;
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) {
    if (!picture) {
      if (tag.kind !== "open" || !PICTURES.has(tag.name)) continue;
      picture = tag.name;
      isDangling = false;
      relations ??= readRelations(parts.text(`word/_rels/${part}.xml.rels`) ?? "");
    }
    if (tag.kind === "close") {
      if (tag.name !== picture) continue;
      picture = undefined;
      if (isDangling) count++;
    } else if (!isDangling) {
      const needsImage = IMAGE_ELEMENT.test(tag.name);
      isDangling = readAttributes(xml.slice(tag.start, tag.end)).some(({ name, value }) => {
        if (!PICTURE_TARGETS.has(name) || value === "") return false;
        const isImage = relations?.get(value);
        return isImage === undefined || (needsImage && !isImage);
      });
    }
  }
  return count;
}

/** Whether each is an image. */
function readRelations(xml: string): ReadonlyMap<string, boolean> {
  const relations = new Map<string, boolean>();
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) {
    if (tag.name !== "Relationship" || tag.kind === "close") continue;
    const id = attributeOf(xml, tag, "Id");
    const type = attributeOf(xml, tag, "Type");
    if (id && type) relations.set(id, type.endsWith("/image"));
  }
  return relations;
}
