/**
 * What a browser, Word or Excel would load from elsewhere when it opens a text that is written in HTML or RTF, under
 * whatever name those programs take it for one.
 */
import { FETCHING_FORMULA, isOldOffice, withoutOutsideParts } from "../../../shared/documents/outside-links";
import { decodeXmlText } from "../../../shared/xml";
import { closedDrawing } from "./harmless-drawings";

const PAGE = /\.s?html?$/i;
/** A browser opens these as XML. */
const DRAWING = /\.(?:svg|xht|xhtml)$/i;
const DATA = /\.xml$/i;
/** What a browser doesn't only list, but draws. Behind words of the file's own there may be anything. */
const DRAWN_DATA = /<\?xml-stylesheet|<!(?:entity|attlist)|\/1999\/xhtml|\/2000\/svg/i;
/** A letter that is written as a number may have any count of them in front. */
const ZEROS = /(?<=&#x?)0+(?=[\da-f])/g;
/** Windows opens such data in Word or Excel. */
const OFFICE_DATA = /<\?mso-application/i;
/** LibreOffice can write all parts of a file into one text. */
const FLAT_OFFICE = /\.fod[tspg]$/i;
const FLAT_START = /^\s*(?:<\?[^>]*>\s*)*<office:document\s/;
/** Excel computes their cells as it opens them. */
const ROWS = /\.(?:csv|tsv)$/i;
const WORKBOOK = /\.xl\w+$/i;
/** Also where HTML lies under the name of a Word file or workbook, Word and Excel open it as what it is. */
const OFFICE_TEXT = /\.(?:do[ct][mx]?|rtf|xl[st][mx]?|xlsb|p(?:pt|ps|ot)[mx]?|fod[tspg]|o[dt][tspg])$/i;

export const mayLoad = (path: string) => [OFFICE_TEXT, PAGE, DRAWING, DATA, ROWS].some((kind) => kind.test(path));

/** The same text where nothing is loaded; nothing when it is so already. */
export function withoutLoading(path: string, bytes: Uint8Array): Uint8Array | undefined {
  const isOffice = OFFICE_TEXT.test(path);
  if (isOffice && isOldOffice(bytes)) return undefined;
  const rtf = isOffice ? Buffer.from(bytes).toString("latin1") : "";
  if (/^\s*\{\\rt/.test(rtf)) {
    const safe = closedRtf(rtf);
    return safe === rtf ? undefined : Buffer.from(safe, "latin1");
  }
  const text = decode(bytes);
  const safe = closedText(path, text);
  return safe === text ? undefined : new TextEncoder().encode(BYTE_ORDER + safe);
}

/** To look through more tags and signs in code would hold up the process. A long text or large picture has few. */
const MAX_MARKS = 5_000_000;

function hasEndlessMarks(text: string): boolean {
  let left = MAX_MARKS;
  for (const mark of "<&") {
    for (let at = text.indexOf(mark); at >= 0; at = text.indexOf(mark, at + 1)) if (--left < 0) return true;
  }
  return false;
}

function closedText(path: string, text: string): string {
  if (PAGE.test(path)) return closedPage(text);
  if (ROWS.test(path)) return withoutFormulas(text);
  if (hasEndlessMarks(text)) return `<html>${withoutFormulas(text.replaceAll("<", "(").replaceAll("&", "("))}`;
  if (DATA.test(path)) return closedData(text);
  if (FLAT_OFFICE.test(path) && FLAT_START.test(text)) return withoutOutsideParts(text);
  if (DRAWING.test(path)) return closedDrawing(text);
  const plain = IS_MARKUP.test(text) ? plainMarkup(text) : text;
  return WORKBOOK.test(path) ? withoutFormulas(plain) : plain;
}

function closedData(data: string): string {
  const text = OFFICE_DATA.test(data) ? withoutOutsideParts(data) : data;
  return DRAWN_DATA.test(decodeXmlText(text.replace(ZEROS, ""))) ? closedDrawing(text) : text;
}

/** Tells every program that it is UTF-8, whatever the text itself says. */
const BYTE_ORDER = "\uFEFF";
/** A page, or one that is packed with its pictures as a mail is; "<ann@firm.example>" stands in plain text, too. */
export const IS_MARKUP = /<(?![\w.+-]+@[\w.-]+>)[a-z!?]|^MIME-Version:/im;

export function decode(bytes: Uint8Array): string {
  const [first, second] = bytes;
  // Programs also know it by the zero beside the first letter.
  if ((first === 0xff && second === 0xfe) || second === 0) return new TextDecoder("utf-16le").decode(bytes);
  if ((first === 0xfe && second === 0xff) || first === 0) return new TextDecoder("utf-16be").decode(bytes);
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder("windows-1252").decode(bytes);
  }
}

// Pages

/** A browser keeps to it from here on. Scripts could call up another page, which no policy prevents. */
const POLICY = `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; media-src data:; font-src data:; style-src 'unsafe-inline'; form-action 'none'">`;

/** Behind anything but comments a doctype counts for nothing, and the browser lays the page out as in the nineties. */
const BEFORE_DOCTYPE = /\s+|<!--(?!-?>)[\s\S]*?--!?>|<\?[^>]*>/y;
const DOCTYPE = /<!doctype[^>]*>/iy;

/** Piece by piece: one expression for all gives up where there are millions of them. */
function endOfStart(page: string): number {
  let end = 0;
  const skip = (piece: RegExp) => {
    piece.lastIndex = end;
    if (!piece.test(page)) return false;
    end = piece.lastIndex;
    return true;
  };
  while (skip(BEFORE_DOCTYPE));
  skip(DOCTYPE);
  return end;
}

function closedPage(text: string): string {
  const page = text
    .replace(POLICY, "")
    // "http-equiv" may lead on to another page, and a link look up an address in spite of the policy.
    .replace(/http-equiv/gi, "data-equiv")
    .replace(/<link\b/gi, "<meta");
  const end = endOfStart(page);
  return page.slice(0, end) + POLICY + page.slice(end);
}

// Word and Excel know no such policy

/** Neither "-405" nor "+1 (305) 555-0100": there the whole cell is a number, in quotes up to the second one. */
const FORMULA_START =
  /(?:^|[\r\n,;\t">]) *(?=[=+@-])(?!(?<=" *)[+-][\d .,()$%-]*"|(?<!" *)[+-][\d .()$%-]*(?:[\r\n,;\t<]|$))/g;

/** "Image (front)", "Image (2)": no address, nor a cell that could hold one. */
const NAMED_PICTURE = /\bimage ?\((?:\d+|(?!rc\b)[a-z]{2,}(?: (?!rc\b)[a-z]{2,})*)\)/gi;

/** If one cell would ask an address, all formulas become text: one may run over several lines. */
export const withoutFormulas = (rows: string): string =>
  FETCHING_FORMULA.test(rows.replace(NAMED_PICTURE, "")) ? rows.replace(FORMULA_START, "$&'") : rows;

/**
 * Fields that look nothing up; those of numbers and headings show nothing, or the same on each page, when they are gone.
 * Only the first word tells what a field does, and it may be split, or be what another field shows.
 */
const LOADING_FIELD =
  /\\fldinst(?!(?:[\s{]|\\(?!field)[a-z]+-?\d*){0,60}(?:HYPERLINK|PAGE|PAGEREF|NUMPAGES|SECTIONPAGES|REF|NOTEREF|TOC|TC|TOA|TA|XE|INDEX|SEQ|AUTONUM|AUTONUMLGL|AUTONUMOUT|LISTNUM|EQ|SECTION|STYLEREF|MERGEFIELD|DATE|TIME|SYMBOL|FORMTEXT|FORMCHECKBOX|FORMDROPDOWN)\b)/g;

/** Drawings name the file of a picture among their properties. Under another name none has a meaning. */
export const PICTURE_FILE = /\\sn(?![a-z])(?! ?(?:x|(?!\w*Name\})\w+\}))/g;

const closedRtf = (text: string): string =>
  text
    .replace(LOADING_FIELD, "\\fldnone")
    .replace(PICTURE_FILE, "\\sn x")
    .replace(/\\(template|objautlink|objlink|objupdate|mailmerge)(?![a-z])/g, "\\no$1");

const KEPT_TAGS = new Set(
  (
    "head title body div span p br hr h1 h2 h3 h4 h5 h6 b strong i em u s sub sup small blockquote pre code " +
    "center font ul ol li dl dt dd table caption colgroup col thead tbody tfoot tr th td a " +
    "del ins strike mark big q cite address section article header footer main aside figure figcaption"
  ).split(" "),
);
/** Neither brackets nor signs by which an address could be written in another way. */
const KEPT_ATTRIBUTE =
  /\s(?:(?:style|class|id|name|align|valign|width|height|border|colspan|rowspan|color|size|face|bgcolor|lang|dir)\s*=\s*(?:"[\w\s:;.,%#'-]*"|'[\w\s:;.,%#-]*')|href\s*=\s*"(?:https?|mailto):[^"<>]*")(?=[\s>/])/gi;
const LOADING_STYLE = /url|import|image|src|behaviou?r|expression|[\\<&]/i;

/** Each "<" that is left begins one of a few tags, so that no reading of the rest can make it load anything. */
function plainMarkup(text: string): string {
  const styles: string[] = [];
  const bare = cutOut(
    cutOut(text, /<!--/, /-->/),
    /<(?=(?:script|xml|object|svg)\b)/i,
    /<\/(?:script|xml|object|svg)\s*>/i,
  );
  const markup = cutOut(bare, /<style\b[^<>]*>/i, /<\/style\s*>/i, (css) => {
    if (!LOADING_STYLE.test(css)) styles.push(css);
  }).replace(/<(\/?)([a-z][\w:-]*)?([^<>]*)(>?)/gi, (tag, slash: string, name = "", rest: string, end: string) => {
    if (!name && !/^[!?]/.test(rest)) return tag.replace("<", "&lt;");
    const kept = name.toLowerCase();
    if (!end || !KEPT_TAGS.has(kept)) return "";
    return `<${slash}${kept}${slash ? "" : (`${rest}>`.match(KEPT_ATTRIBUTE) ?? []).join("")}>`;
  });
  return `<html>${styles.length > 0 ? `<style>${styles.join("\n")}</style>` : ""}${markup}`;
}

/** What stands between two marks; the text is gone through once, however often it begins something that never ends. */
function cutOut(text: string, from: RegExp, to: RegExp, onCut?: (part: string) => void): string {
  const [before = "", ...parts] = text.split(from);
  const kept = parts.map((part) => {
    const end = to.exec(part);
    if (end) onCut?.(part.slice(0, end.index));
    return end ? part.slice(end.index + end[0].length) : part;
  });
  return [before, ...kept].join("");
}
