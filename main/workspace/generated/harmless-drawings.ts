/** What a browser would load from elsewhere, or run, when it opens a drawing (SVG) or a page that is written in XML. */
import { decodeXmlText, escapeXml, localName, nextTag, readAttributes } from "../../../shared/xml";

/** They run something, or change where every other address leads. */
const ACTIVE = /^(?:script|handler|listener|i?frame|object|embed|applet|base)$/i;
const LOADING_ATTRIBUTE =
  /^(?:on.*|href|src|srcset|imagesrcset|srcdoc|data|poster|background|action|formaction|ping|manifest|archive|codebase|classid|code|http-equiv|base)$/i;
const OWN_ADDRESS = /^\s*(?:#|data:image\/(?:png|jpe?g|gif|webp|bmp)[;,])/i;
const CLICKED_ADDRESS = /^\s*(?:https?|mailto):/i;
/** What lies in the file itself; a drawing that is used as a picture loads nothing. */
const OWN_STYLE = /url\(\s*["']?(?:#|data:(?:image|font|application)\/)[^)\\]*\)/gi;
const LOADING_STYLE = /url\s*\(|(?:image|image-set|src|expression)\s*\(|@import|\\/i;

/** Nothing in it is drawn or run, and it may stand anywhere. */
const NOTHING = "desc";

const loadsAsStyle = (text: string) => LOADING_STYLE.test(text.replace(OWN_STYLE, ""));

/** The same drawing where nothing is loaded and nothing runs. */
export function closedDrawing(text: string): string {
  const { plain, isOdd } = toPlainXml(text);
  let [closed, at] = ["", 0];
  const replace = (start: number, end: number, by = "") => {
    closed += plain.slice(at, start) + by;
    at = end;
  };
  for (let tag = nextTag(plain, 0), from = 0; tag; tag = nextTag(plain, from)) {
    const { name, kind, start, end } = tag;
    const local = localName(name).toLowerCase();
    from = end;
    if (ACTIVE.test(local))
      replace(start, end, `<${kind === "close" ? "/" : ""}${NOTHING}${kind === "empty" ? "/" : ""}>`);
    else if (kind !== "close") {
      for (const part of loadingAttributes(plain.slice(start, end), local))
        replace(start + part.start, start + part.end);
    }
    if (kind !== "open" || (local !== "style" && local !== "script")) continue;
    const close = plain.indexOf(`</${name}`, end);
    from = close === -1 ? plain.length : close;
    const inside = plain.slice(end, from);
    if (local === "script" || inside.includes("<") || loadsAsStyle(decodeXmlText(inside))) replace(end, from);
  }
  return isOdd || at > 0 ? closed + plain.slice(at) : text;
}

const loadingAttributes = (tag: string, element: string) =>
  readAttributes(tag).filter((attribute) => {
    const [name, value] = [localName(attribute.name), decodeXmlText(attribute.value)];
    if (attribute.name.startsWith("xmlns")) return false;
    // It would give another element its address later.
    if (name === "attributeName") return /href|src/i.test(value);
    if (!LOADING_ATTRIBUTE.test(name)) return loadsAsStyle(value);
    return !OWN_ADDRESS.test(value) && !(element === "a" && name === "href" && CLICKED_ADDRESS.test(value));
  });

/** Drawing programs write their namespaces so. */
const OWN_WORD = /<!ENTITY\s+([\w:.-]+)\s+(?:"([^"<&%]{0,200})"|'([^'<&%]{0,200})')\s*>/g;
const WORD_IN_TEXT = /&(?!(?:amp|lt|gt|quot|apos);)([\w:.-]+);/g;

/** Without comments and instructions. `isOdd`: it names styles, or words of its own, in which anything could hide. */
function toPlainXml(text: string): { plain: string; isOdd: boolean } {
  let [plain, at, isOdd] = ["", 0, false];
  const takeUntil = (close: string, from: number): string => {
    const end = text.indexOf(close, from);
    at = end === -1 ? text.length : end + close.length;
    return text.slice(from, end === -1 ? undefined : end);
  };
  const words = new Map<string, string>();
  const mark = /<(?:!--|!\[CDATA\[|[!?])/g;
  for (let found = mark.exec(text); found; found = mark.exec(text)) {
    const [opening] = found;
    plain += text.slice(at, found.index);
    if (opening === "<!--") takeUntil("-->", mark.lastIndex);
    else if (opening === "<![CDATA[") plain += escapeXml(takeUntil("]]>", mark.lastIndex));
    else if (opening === "<?") {
      const instruction = takeUntil("?>", mark.lastIndex);
      isOdd ||= /^xml-stylesheet|encoding\s*=\s*["'](?!utf-8|us-ascii)/i.test(instruction);
    } else if (takeUntil(">", mark.lastIndex).includes("[")) {
      isOdd = true;
      const [close] = /\]\s*>/.exec(text.slice(mark.lastIndex)) ?? ["]>"];
      for (const [, name = "", ...values] of takeUntil(close, mark.lastIndex).matchAll(OWN_WORD))
        words.set(name, escapeXml(values.join("")));
    }
    mark.lastIndex = at;
  }
  plain += text.slice(at);
  // A browser shows nothing at all of a drawing with a word that it doesn't know.
  return { plain: isOdd ? plain.replace(WORD_IN_TEXT, (_, name) => words.get(name) ?? "") : plain, isOdd };
}
