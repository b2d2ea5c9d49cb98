/**
 * Reads the XML of Word files by place: whoever changes an element splices its text and leaves every other byte as
 * it was. Each reader takes time in proportion to the text, whatever that holds.
 */

type XmlTag = {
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
const MAX_ELEMENTS = 2_000_000;

/** Shared by all elements without any, which are most. */
const NO_CHILDREN: XmlElement[] = [];

/** Each ends at a mark of its own. Whoever took an earlier place for the end would see other tags than programs do. */
const PASSED_OVER = [
  ["<!--", "-->"],
  ["<![CDATA[", "]]>"],
  ["<?", "?>"],
] as const;

/** The next tag from a place on; comments, declarations and character data are passed over. */
export function nextTag(xml: string, from: number): XmlTag | undefined {
  let start = xml.indexOf("<", from);
  while (start !== -1) {
    const mark = xml.charCodeAt(start + 1);
    if (mark !== BANG && mark !== QUESTION) return readTag(xml, start);
    const [opening, close] = PASSED_OVER.find(([each]) => xml.startsWith(each, start)) ?? ["<!", ">"];
    const end = xml.indexOf(close, start + opening.length);
    start = end === -1 ? -1 : xml.indexOf("<", end + close.length);
  }
  return undefined;
}

/** The elements of a text, or nothing when its tags don't pair up or are too many. */
export function parseXml(xml: string): XmlElement | undefined {
  type Growing = { -readonly [Key in keyof XmlElement]: XmlElement[Key] } & { children: XmlElement[] };
  const grow = ({ name, start, end }: Omit<XmlTag, "kind">): Growing => {
    return { name, start, contentStart: end, contentEnd: end, end, children: NO_CHILDREN };
  };
  const root = grow({ name: "", start: 0, end: 0 });
  const parents: Growing[] = [];
  let current = root;
  let count = 0;
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) {
    if (tag.kind === "close") {
      const parent = parents.pop();
      if (!parent || current.name !== tag.name) return undefined;
      current.contentEnd = tag.start;
      current.end = tag.end;
      current = parent;
      continue;
    }
    if (++count > MAX_ELEMENTS || parents.length > MAX_DEPTH) return undefined;
    const element = grow(tag);
    if (current.children === NO_CHILDREN) current.children = [element];
    else current.children.push(element);
    if (tag.kind === "open") {
      parents.push(current);
      current = element;
    }
  }
  if (current !== root) return undefined;
  root.contentEnd = xml.length;
  root.end = xml.length;
  return root;
}

export function childOf(element: XmlElement | undefined, name: string): XmlElement | undefined {
  return element?.children.find((child) => child.name === name);
}

/** Every element of that name inside another, in document order, also one inside a second. */
export function descendantsOf(element: XmlElement, name: string): XmlElement[] {
  const found: XmlElement[] = [];
  const visit = ({ children }: XmlElement): void => {
    for (const child of children) {
      if (child.name === name) found.push(child);
      if (child.children.length > 0) visit(child);
    }
  };
  visit(element);
  return found;
}

export function contentOf(xml: string, element: XmlElement): string {
  return xml.slice(element.contentStart, element.contentEnd);
}

/** An attribute of the element's start tag as it is written, entities and all. */
export function attributeOf(xml: string, element: XmlElement | XmlTag | undefined, name: string): string | undefined {
  if (!element) return undefined;
  const tag = xml.slice(element.start, "contentStart" in element ? element.contentStart : element.end);
  let attribute = nextAttribute(tag, 0);
  while (attribute && attribute.name !== name) attribute = nextAttribute(tag, attribute.end);
  return attribute?.value;
}

export type XmlAttribute = { name: string; value: string /** Half open, in the tag. */; start: number; end: number };

export function readAttributes(tag: string): XmlAttribute[] {
  const attributes: XmlAttribute[] = [];
  for (let next = nextAttribute(tag, 0); next; next = nextAttribute(tag, next.end)) attributes.push(next);
  return attributes;
}

function nextAttribute(tag: string, from: number): XmlAttribute | undefined {
  const equals = tag.indexOf("=", from);
  if (equals === -1) return undefined;
  let nameEnd = equals;
  while (tag.charCodeAt(nameEnd - 1) <= SPACE) nameEnd--;
  let start = nameEnd;
  while (start > from && tag.charCodeAt(start - 1) > SPACE) start--;
  let quote = equals + 1;
  while (tag.charCodeAt(quote) <= SPACE) quote++;
  const end = tag.indexOf(tag.charAt(quote), quote + 1);
  if (end === -1) return undefined;
  return { name: tag.slice(start, nameEnd), value: tag.slice(quote + 1, end), start, end: end + 1 };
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

/** A text for the inside of an element or attribute, of HTML too. XML has no place for most control characters. */
export function escapeXml(text: string): string {
  return text
    .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f]/g, "")
    .replaceAll("&", "&amp;")
    .replaceAll('"', "&quot;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;");
}

const BANG = 33;
const DOUBLE_QUOTE = 34;
const SINGLE_QUOTE = 39;
const SPACE = 32;
const SLASH = 47;
const GREATER = 62;
const QUESTION = 63;

function readTag(xml: string, start: number): XmlTag | undefined {
  const isClose = xml.charCodeAt(start + 1) === SLASH;
  const nameStart = isClose ? start + 2 : start + 1;
  let nameEnd = nameStart;
  for (let code = xml.charCodeAt(nameEnd); code > SPACE && code !== GREATER && code !== SLASH; ) {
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

/** Every element inside another, in document order. */
export function elementsOf(root: XmlElement): XmlElement[] {
  const found: XmlElement[] = [];
  const visit = ({ children }: XmlElement): void => {
    for (const child of children) {
      found.push(child);
      visit(child);
    }
  };
  visit(root);
  return found;
}

/** Whatever prefix stands for its namespace. */
export const localName = (name: string) => name.slice(name.indexOf(":") + 1);

export type Cut = { start: number; end: number };

/** The text without these places, which may lie in each other. */
export function without(xml: string, cuts: Cut[]): string {
  let kept = "";
  let place = 0;
  for (const { start, end } of cuts.sort((a, b) => a.start - b.start)) {
    if (start > place) kept += xml.slice(place, start);
    place = Math.max(place, end);
  }
  return kept + xml.slice(place);
}
