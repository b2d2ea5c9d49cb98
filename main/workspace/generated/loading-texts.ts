/**
 * Whether Word or Excel load something from elsewhere when they open a text that lies under the name of one of their files:
 * many programs write a .doc in RTF or as a page.
 */
import { FETCHING, OUTSIDE, OWN_DISK } from "../../../shared/documents/outside-links";
import { decodeXmlText } from "../../../shared/xml";
import { decode, IS_MARKUP, PICTURE_FILE, withoutFormulas } from "./harmless-texts";

/** What is written in a way in which anything could hide counts as loading. */
export function loadsAsText(bytes: Uint8Array): boolean {
  const rtf = Buffer.from(bytes).toString("latin1");
  if (/^\s*\{\\rt/.test(rtf)) return loadsAsRtf(rtf);
  const text = decode(bytes);
  // No text, and perhaps a file that only Word can open.
  if (text.includes("\0")) return true;
  return withoutFormulas(text) !== text || (IS_MARKUP.test(text) && loadsAsPage(text));
}

/** Programs name the template in most papers, and give each drawing a name; both mostly lead nowhere. */
const TEMPLATE = /\\template(?![a-z]) ?([^}]*)/g;
const NAMED_FILE = /^\\sn ?(\w+)\}\s*\{\\sv ?([^}]*)\}/;

/** What a field does, as far as its first word, which may stand in pieces between settings. */
const FIELD = /\\fldinst(?=([\s\S]{0,2000}))/g;
const SETTING = /\\[a-z]+-?\d* ?|\\[^a-z]|[{}\r\n]/gi;
/** Another field, letters that are written as numbers, and what some programs pass over. */
const DISGUISED = /^(?:[\s{}]|\\(?!field|u-?\d)[a-z]+-?\d*)*(?:[a-z]{0,20}(?:\\['*]|\\u-?\d)|\\field)/i;

function fetches(part: string): boolean {
  const [code = ""] = part.split("\\fldrslt");
  const words = code.replace(SETTING, "");
  return DISGUISED.test(code) || FETCHING.test(words) || (code.length === 2000 && words.trim() === "");
}

/** Letters can be written as numbers, and words in pieces. */
function isOpen(written = "{"): boolean {
  const address = written.replaceAll("\\\\", "/");
  return !OWN_DISK.test(address) && (/[{\\]/.test(address) || OUTSIDE.test(address));
}

function loadsAsRtf(rtf: string): boolean {
  const drawn = [...rtf.matchAll(PICTURE_FILE)].map(({ index }) => NAMED_FILE.exec(rtf.slice(index, index + 2000)));
  return (
    [...rtf.matchAll(FIELD)].some(([, part = ""]) => fetches(part)) ||
    /\\(?:objautlink|objlink|objupdate|mailmerge)(?![a-z])/.test(rtf) ||
    [...rtf.matchAll(TEMPLATE)].some(([, address]) => isOpen(address)) ||
    drawn.some((found) => found?.[1] !== "wzName" && isOpen(found?.[2]))
  );
}

/** Followed with a click. */
const LINK = /<a\s[^<>]*/gi;
const TARGET = /\bhref\s*=\s*(?:"[^"]*"|'[^']*'|[^\s>]+)/gi;
/** Addresses that only name where a page or a form of writing comes from. */
const NAMING = /\bxmlns(?::\w+)?\s*=\s*(?:"[^"]*"|'[^']*')|<!doctype[^<>]*>|<!-- saved from url=\S+ -->/gi;
/** What nobody reads on the page. What has no end goes on to that of the text, which is so gone through only once. */
const UNREAD = /<(style|script|xml)\b(?:[\s\S]*?<\/\1|[\s\S]*)|<!--(?:[\s\S]*?-->|[\s\S]*)|<[^>]*>?/gi;
const ADDRESS = /\b(?:https?|ftp|file):(?!\/{2,3}[a-z]:)|["'=(\s][\\/]{2}\w/i;
const FIELD_OF_PAGE = /\b(?:INCLUDE(?:PICTURE|TEXT)?|IMPORT|DDE(?:AUTO)?|LINK|RD|DATABASE)\s+(?:["\\]|&quot;)/i;

function loadsAsPage(text: string): boolean {
  // The parts of a packed page may be encoded.
  if (/^MIME-Version:/im.test(text)) return true;
  if (/mso-element\s*:\s*field/i.test(text) && FIELD_OF_PAGE.test(text)) return true;
  const bare = text.replace(LINK, (tag) => tag.replace(TARGET, "")).replace(NAMING, "");
  const unread = bare.match(UNREAD) ?? [];
  return unread.some((part) => ADDRESS.test(decodeXmlText(part).replace(/[\t\r\n]/g, "")));
}
