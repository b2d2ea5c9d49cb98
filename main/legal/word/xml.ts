/**
 * Reads the XML of Word files by place: whoever changes an element splices its text and leaves every other byte as
 * it was. Each reader takes time in proportion to the text, whatever that holds.
 */

export type XmlTag = {
  name: string;
  kind: "open" | "close" | "empty";
  /** Half open, in the text. */
  start: number;
  end: number;
};

export type XmlElement = {
  name: string;
  start: number;
  /** Where its start tag ends and its end tag starts; both are `end` for an empty-element tag. */
  contentStart: number;
  contentEnd: number;
  end: number;
  children: readonly XmlElement[];
};

/** Deeper or larger than any paper: such a part is made to exhaust its reader. */
const MAX_DEPTH = 2_000;
const MAX_ELEMENTS = 4_000_000;

const NO_CHILDREN: readonly XmlElement[] = [];

/** The next tag from a place on; comments, declarations and character data are passed over. */
export function nextTag(xml: string, from: number): XmlTag | undefined {
  let start = xml.indexOf("<", from);
  while (start !== -1) {
    const mark = xml.charCodeAt(start + 1);
    if (mark !== BANG && mark !== QUESTION) return readTag(xml, start);
    const close = xml.startsWith("<!--", start) ? "-->" : xml.startsWith("<![CDATA[", start) ? "]]>" : ">";
    const end = xml.indexOf(close, start + 2);
    start = end === -1 ? -1 : xml.indexOf("<", end + close.length);
  }
  return undefined;
}

/** The elements of a text, or nothing when its tags don't pair up or are too many. */
export function parseXml(xml: string): XmlElement | undefined {
  type Open = { name: string; start: number; contentStart: number; children: XmlElement[] };
  const root: Open = { name: "", start: 0, contentStart: 0, children: [] };
  const open: Open[] = [root];
  let top = root;
  let count = 0;
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) {
    const { name, kind, start, end } = tag;
    if (kind === "close") {
      if (open.length === 1 || top.name !== name) return undefined;
      open.pop();
      const children = top.children.length > 0 ? top.children : NO_CHILDREN;
      const element = { name, start: top.start, contentStart: top.contentStart, contentEnd: start, end, children };
      top = open.at(-1) ?? root;
      top.children.push(element);
      continue;
    }
    if (++count > MAX_ELEMENTS || open.length > MAX_DEPTH) return undefined;
    if (kind === "open") {
      top = { name, start, contentStart: end, children: [] };
      open.push(top);
    } else {
      top.children.push({ name, start, contentStart: end, contentEnd: end, end, children: NO_CHILDREN });
    }
  }
  if (open.length > 1) return undefined;
  return { ...root, contentEnd: xml.length, end: xml.length };
}

export function childOf(element: XmlElement | undefined, name: string): XmlElement | undefined {
  return element?.children.find((child) => child.name === name);
}

/** Every element of that name inside another, in document order, also one inside a second. */
export function descendantsOf(element: XmlElement, name: string): XmlElement[] {
  const found: XmlElement[] = [];
  const left = [element.children.values()];
  for (let level = left.at(-1); level; level = left.at(-1)) {
    const { done, value } = level.next();
    if (done) {
      left.pop();
      continue;
    }
    if (value.name === name) found.push(value);
    if (value.children.length > 0) left.push(value.children.values());
  }
  return found;
}

export function contentOf(xml: string, element: XmlElement): string {
  return xml.slice(element.contentStart, element.contentEnd);
}

/** An attribute of the element's start tag as it is written, entities and all. */
export function attributeOf(xml: string, element: XmlElement | XmlTag | undefined, name: string): string | undefined {
  if (!element) return undefined;
  const end = "contentStart" in element ? element.contentStart : element.end;
  return readAttributes(xml.slice(element.start, end)).find((attribute) => attribute.name === name)?.value;
}

export type XmlAttribute = { name: string; value: string; start: number; end: number };

/** The attributes of one tag, with their places in it. */
export function readAttributes(tag: string): XmlAttribute[] {
  return Array.from(tag.matchAll(/(?<=\s)([^\s=<>"'/]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g), (match) => ({
    name: match[1] ?? "",
    value: match[2] ?? match[3] ?? "",
    start: match.index,
    end: match.index + match[0].length,
  }));
}

const NAMED: Record<string, string> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" };

/** Text as XML writes it, with its references resolved; one that means nothing stays as it is. */
export function decodeXmlText(text: string): string {
  if (!text.includes("&")) return text;
  return text.replace(/&(?:#x([0-9a-f]{1,6})|#(\d{1,7})|([a-z]{2,4}));/gi, (reference, hex, decimal, name) => {
    if (name) return NAMED[name] ?? reference;
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : reference;
  });
}

/** Escapes a text for an attribute value. */
export function xmlAttr(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll('"', "&quot;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}

const BANG = 33;
const DOUBLE_QUOTE = 34;
const SINGLE_QUOTE = 39;
const SLASH = 47;
const GREATER = 62;
const QUESTION = 63;

function readTag(xml: string, start: number): XmlTag | undefined {
  const isClose = xml.charCodeAt(start + 1) === SLASH;
  const nameStart = isClose ? start + 2 : start + 1;
  let nameEnd = nameStart;
  for (let code = xml.charCodeAt(nameEnd); code > 32 && code !== GREATER && code !== SLASH; ) {
    code = xml.charCodeAt(++nameEnd);
  }
  let end = nameEnd;
  for (let code = xml.charCodeAt(end); code !== GREATER; code = xml.charCodeAt(++end)) {
    if (code === DOUBLE_QUOTE || code === SINGLE_QUOTE) {
      end = xml.indexOf(code === DOUBLE_QUOTE ? '"' : "'", end + 1);
      if (end === -1) return undefined;
    } else if (end >= xml.length) return undefined;
  }
  const kind = isClose ? "close" : xml.charCodeAt(end - 1) === SLASH ? "empty" : "open";
  return { name: xml.slice(nameStart, nameEnd), kind, start, end: end + 1 };
}
