/** What is taken out of an Office file so that it loads and runs nothing when a stranger opens it. */
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import {
  attributeOf,
  type Cut,
  contentOf,
  decodeXmlText,
  elementsOf,
  localName,
  parseXml,
  readAttributes,
  without,
  type XmlAttribute,
  type XmlElement,
} from "../xml";

const MAX_TOTAL_BYTES = 100 * 1024 * 1024;
/** Parts that run something when the file is opened. */
const ACTIVE = /(?:^|\/)(?:vbaProject|vbaData|activeX|embeddings\/oleObject)/i;
/** Elements that are nothing without the file they lead to; no program opens a chart that only says that it has one. */
const LINKS_ONLY = new Set([
  "attachedTemplate",
  "subDoc",
  "altChunk",
  "externalData",
  "videoFile",
  "audioFile",
  "quickTimeFile",
]);
/** The elements whose link is followed with a click, and never before: Excel asks before it looks into another workbook. */
const CLICKED = new Set(["hyperlink", "hlinkClick", "externalBook"]);
const CLICKED_TYPE = /\/(?:hyperlink|externalLinkPath)$/;
/** Fields that fetch a file, or start a program, when they are brought up to date. */
export const FETCHING = /^\s*(?:INCLUDE|INCLUDEPICTURE|INCLUDETEXT|IMPORT|DDE|DDEAUTO|LINK|RD|DATABASE)\b/i;
/** Formulas that send what stands in other cells to an address, before anybody is asked. */
export const FETCHING_FORMULA = /\b(?:WEBSERVICE|IMAGE|RTD|IMPORT(?:DATA|XML|HTML|FEED|RANGE))\s*\(/i;
const FORMULAS = new Set(["f", "formula", "formula1", "formula2", "definedName"]);
export const OUTSIDE = /^\s*(?:[a-z][a-z\d+.-]*:|[\\/]{2})/i;
const OTHER_ENCODING = /^\s*<\?xml[^>]*encoding\s*=\s*["'](?!utf-8|us-ascii)/i;
/** Data and pictures, which Word only keeps or draws. */
const INERT = /^customXml\/|\.svg$/i;
const RELATIONSHIPS = /\/officeDocument\/(?:2006\/)?relationships$/;

const NO_RELATIONS = '<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"/>';

/** A template on the writer's own disk: Word names it in most files, and elsewhere finds nothing there. */
export const OWN_DISK = /^\s*(?:file:\/{2,3})?[a-z]:[\\/]/i;

/** `harmless` of what was dropped would have led nowhere. */
export type SafeWord = { bytes: ArrayBuffer; dropped: number; harmless: number } | { refused: string };
type Links = { outside: Set<string>; clicked: Set<string> };

/**
 * A Word file that loads nothing from elsewhere when somebody opens it: whatever is written on a letterhead is sent to
 * strangers. Links that are followed with a click stay.
 *
 * People can save a refused file anew. `isMachineMade` is for files that nobody would save anew: what is embedded stays,
 * for programs ask before they run it, and a part that can't be read stays too, while the others are cleaned.
 */
export function withoutOutsideLinks(bytes: ArrayBuffer, { isMachineMade = false } = {}): SafeWord {
  let size = 0;
  let isTooLarge = false;
  const files = unzipSync(new Uint8Array(bytes), {
    filter: ({ originalSize }) => {
      size += originalSize;
      isTooLarge ||= size > MAX_TOTAL_BYTES;
      return !isTooLarge;
    },
  });
  if (isTooLarge) return { refused: "This file unpacks to more than 100 MB. Make its pictures smaller." };
  if (!isMachineMade && Object.keys(files).some((name) => ACTIVE.test(name))) {
    return { refused: "This file holds macros or embedded objects. Save it again without them." };
  }
  const cleaned = cleanParts(files, isMachineMade);
  if (!cleaned) {
    return { refused: "This file can't be read as a Word document. Save it again in Word and upload it anew." };
  }
  return { bytes: cleaned.dropped > 0 ? pack(files).slice().buffer : bytes, ...cleaned };
}

/** Cleans the parts in place; nothing when people have to save the file anew. Pictures and the like may be left out. */
export function cleanParts(
  files: Record<string, Uint8Array>,
  isMachineMade: boolean,
): { dropped: number; harmless: number } | undefined {
  let dropped = 0;
  let harmless = 0;
  const links = new Map<string, Links>();
  const clean = (name: string, cutsOf: (xml: string, root: XmlElement) => { cuts: Cut[]; count: number }): boolean => {
    const content = files[name] ?? new Uint8Array();
    const xml = isMachineMade ? decodePart(content) : strFromU8(content);
    const root = parseXml(xml);
    // Word also reads other encodings and definitions of its own, in which anything could hide.
    if (!root || xml === "" || xml.includes("\0") || xml.includes("<!DOCTYPE") || OTHER_ENCODING.test(xml)) {
      if (isMachineMade && isRelations(name)) {
        files[name] = strToU8(NO_RELATIONS);
        dropped++;
      }
      return isMachineMade;
    }
    const { cuts, count } = cutsOf(xml, root);
    if (cuts.length > 0) files[name] = strToU8(without(xml, cuts));
    dropped += count;
    return true;
  };
  const names = Object.keys(files);
  const isReadable =
    names.filter(isRelations).every((name) =>
      clean(name, (xml, root) => {
        const { cuts, ownDisk, ...found } = outsideRelations(xml, root);
        harmless += ownDisk;
        links.set(name.replace(/_rels\/([^/]+)\.rels$/i, "$1").toLowerCase(), found);
        return { cuts, count: cuts.length };
      }),
    ) &&
    names
      // By their content: a part may have any name.
      .filter((name) => !isRelations(name) && !INERT.test(name) && isXml(files[name]))
      .every((name) => clean(name, (xml, root) => fetchingParts(xml, root, links.get(name.toLowerCase()))));
  return isReadable ? { dropped, harmless } : undefined;
}

export const isRelations = (name: string): boolean => /\.rels$/i.test(name);

/** OpenDocument files begin with a part that says what they are, and that every program has to find unpacked. */
const pack = ({ mimetype, ...files }: Record<string, Uint8Array>) =>
  zipSync(mimetype ? { mimetype: [mimetype, { level: 0 }], ...files } : files);

/** The same for an Office file that is one text with all its parts in it. */
export function withoutOutsideParts(xml: string): string {
  const root = parseXml(xml);
  if (!root) return xml;
  const { cuts, ...links } = outsideRelations(xml, root);
  cuts.push(...fetchingParts(xml, root, links).cuts);
  return without(xml, cuts);
}

/** The text of a part in whatever encoding it names, as far as that is known here. */
function decodePart(content: Uint8Array): string {
  const [first, second] = content;
  const head = strFromU8(content.subarray(0, 200), true).replaceAll("\0", "");
  const named = /<\?xml[^>]*encoding\s*=\s*["']([\w-]+)/i.exec(head)?.[1] ?? "utf-8";
  const isWide = second === 0 || first === 0 || first === 0xff || first === 0xfe;
  const encoding = isWide ? (second === 0 || first === 0xff ? "utf-16le" : "utf-16be") : named.toLowerCase();
  if (encoding === "utf-8") return strFromU8(content);
  try {
    // What is changed is written in UTF-8, which needs no declaration.
    return new TextDecoder(encoding).decode(content).replace(/^\s*<\?xml[^>]*\?>/, "");
  } catch {
    return strFromU8(content);
  }
}

/** Also a file in which anything could hide counts as one that does. */
export function loadsFromOutside(bytes: ArrayBuffer): boolean {
  if (isOldOffice(new Uint8Array(bytes, 0, Math.min(2, bytes.byteLength)))) return namesOutside(new Uint8Array(bytes));
  try {
    const safe = withoutOutsideLinks(bytes);
    return "refused" in safe || safe.dropped > safe.harmless;
  } catch {
    return true; // Word opens some files that nobody else can unpack.
  }
}

/** By its first bytes, a file of Word's, Excel's or PowerPoint's own format from before 2007. */
export const isOldOffice = ([first, second]: Uint8Array) => first === 0xd0 && second === 0xcf;

const ADDRESS = /(?:https?|ftp|file):\/\/[^\s\0-\x20"<>\x7f-\uffff]+|\\\\[\w.-]+\\[\w$.-]+/gi;
const CLICKED_FIELD = /HYPERLINK\s+(?:\\\w\s+)*"([^"\0-\x1f]+)"/gi;
const FETCHING_FIELD = /\x13\s*(?:INCLUDE|IMPORT|DDE|LINK|RD|DATABASE)/i;
/** Addresses that only name a format: nothing is loaded from them. */
const NAMESPACE =
  /^https?:\/\/(?:schemas\.(?:openxmlformats|microsoft)\.(?:org|com)|ns\.adobe\.com|www\.w3\.org|purl\.org)\//i;

/**
 * The formats from before 2007 can't be changed in place. Whatever such a file names that nobody clicks may be the address
 * of a picture, a template or another file.
 */
function namesOutside(bytes: Uint8Array): boolean {
  const texts = ["latin1", "utf-16le"].map((encoding) => new TextDecoder(encoding).decode(bytes));
  texts.push(new TextDecoder("utf-16le").decode(bytes.subarray(1)));
  const clicked = new Set(
    texts.flatMap((text) => [...text.matchAll(CLICKED_FIELD)].map(([, address = ""]) => address)),
  );
  const isClicked = (address: string) => NAMESPACE.test(address) || clicked.has(address);
  return texts.some(
    (text) => FETCHING_FIELD.test(text) || (text.match(ADDRESS) ?? []).some((each) => !isClicked(each)),
  );
}

function outsideRelations(xml: string, root: XmlElement): Links & { cuts: Cut[]; ownDisk: number } {
  const found = { outside: new Set<string>(), clicked: new Set<string>(), cuts: [] as Cut[], ownDisk: 0 };
  for (const element of elementsOf(root)) {
    if (localName(element.name) !== "Relationship") continue;
    const value = (name: string) => decodeXmlText(attributeOf(xml, element, name) ?? "");
    if (value("TargetMode").trim().toLowerCase() !== "external" && !OUTSIDE.test(value("Target"))) continue;
    if (CLICKED_TYPE.test(value("Type").trim())) found.clicked.add(value("Id"));
    else {
      found.outside.add(value("Id"));
      found.cuts.push(element);
      if (OWN_DISK.test(value("Target"))) found.ownDisk++;
    }
  }
  return found;
}

/** What loads something from elsewhere in a part: uses of links that are gone, addresses beside them, and fields. */
function fetchingParts(xml: string, root: XmlElement, links?: Links): { cuts: Cut[]; count: number } {
  const fields = fetchingFields(xml, root);
  const cuts = fields.cuts;
  let count = fields.count;
  const prefixes = new Set(["r"]);
  for (const element of elementsOf(root)) {
    const name = localName(element.name);
    const tag = xml.slice(element.start, element.contentStart);
    const attributes = readAttributes(tag);
    for (const { name: declared, value } of attributes) {
      if (declared.startsWith("xmlns:") && RELATIONSHIPS.test(value)) prefixes.add(declared.slice("xmlns:".length));
    }
    const isDead = ({ name: attribute, value }: XmlAttribute) => {
      if (!links || !prefixes.has(attribute.split(":")[0] ?? "")) return false;
      const id = decodeXmlText(value);
      return links.outside.has(id) || (links.clicked.has(id) && !CLICKED.has(name));
    };
    const dead = attributes.filter(isDead);
    // A link that is gone was counted where it stood.
    const deadClicks = dead.filter(({ value }) => links?.clicked.has(decodeXmlText(value))).length;
    if (name === "mailMerge" || (LINKS_ONLY.has(name) && dead.length > 0)) {
      count += name === "mailMerge" ? 1 : deadClicks;
      cuts.push(element);
      continue;
    }
    // The cell keeps what it last showed. No program writes a comment or the like into a formula.
    const formula = FORMULAS.has(name) ? ownText(xml, element) : "";
    if (formula.includes("<") || FETCHING_FORMULA.test(decodeXmlText(formula))) {
      count++;
      cuts.push(element);
      continue;
    }
    const direct = attributes.filter((attribute) => fetchesDirectly(name, attribute));
    count += direct.length + deadClicks;
    for (const { start, end } of [...dead, ...direct]) {
      cuts.push({ start: element.start + start - 1, end: element.start + end });
    }
  }
  return { cuts, count };
}

/** Drawings of older files, and all of OpenDocument, name what they load without a relation. */
function fetchesDirectly(element: string, { name, value }: XmlAttribute): boolean {
  const local = localName(name);
  if (/^formula$/i.test(local)) return FETCHING_FORMULA.test(decodeXmlText(value));
  const isLink = local === "src" || (local === "href" && name !== local && element !== "a");
  return isLink && OUTSIDE.test(decodeXmlText(value));
}

/** Without its elements: in Word a fraction is an "f" too, and Excel wraps the formula of a cell's list in another. */
function ownText(xml: string, { contentStart, contentEnd, children }: XmlElement): string {
  const ends = [contentStart, ...children.map(({ end }) => end)];
  return ends.map((end, i) => xml.slice(end, children[i]?.start ?? contentEnd)).join("");
}

/** Leaves of such a field what it last showed, as Word does when a field is unlinked. */
function fetchingFields(xml: string, root: XmlElement): { cuts: Cut[]; count: number } {
  type Field = { code: string; marks: Cut[]; isCode: boolean };
  const open: Field[] = [];
  const cuts: Cut[] = [];
  let count = 0;
  for (const element of elementsOf(root)) {
    const name = localName(element.name);
    const attribute = (local: string) => {
      const tag = xml.slice(element.start, element.contentStart);
      return decodeXmlText(readAttributes(tag).find((each) => localName(each.name) === local)?.value ?? "");
    };
    const field = open.at(-1);
    // What a field within the code of another one shows is part of that code.
    const coded = open.findLast(({ isCode }) => isCode);
    if (name === "fldSimple" && FETCHING.test(attribute("instr"))) {
      count++;
      cuts.push({ start: element.start, end: element.contentStart }, { start: element.contentEnd, end: element.end });
    } else if (name === "fldChar" && attribute("fldCharType") === "begin") {
      open.push({ code: "", marks: [element], isCode: true });
    } else if (name === "fldChar" && field) {
      field.marks.push(element);
      field.isCode = false;
      if (attribute("fldCharType") !== "end") continue;
      open.pop();
      if (FETCHING.test(field.code)) {
        count++;
        cuts.push(...field.marks);
      } else if (open.at(-1)?.isCode) open.at(-1)?.marks.push(...field.marks);
    } else if (coded && /^(?:instrText|delInstrText|t)$/.test(name)) {
      coded.code += decodeXmlText(contentOf(xml, element));
      coded.marks.push(element);
    }
  }
  // A field that never ends is none to Word, but others may read on.
  const unended = open.filter(({ code }) => FETCHING.test(code));
  return { cuts: [...cuts, ...unended.flatMap(({ marks }) => marks)], count: count + unended.length };
}

const BLANKS = new Set([0, 9, 10, 13, 32, 0xef, 0xbb, 0xbf, 0xfe, 0xff]);

/** Whether it begins with a tag, in whatever encoding. Of a part's head with nothing but blanks nobody can tell. */
export function isXml(content: Uint8Array = new Uint8Array(), isHead = false): boolean {
  const start = content.findIndex((sign, at) => !BLANKS.has(sign) || (sign === 0 && content[at + 1] === 0));
  return start === -1 ? isHead && content.length > 0 : content[start] === "<".charCodeAt(0);
}
