/**
 * Reads what a part of a Word file says, paragraph by paragraph, and where in its XML each letter stands. Body, tables,
 * text boxes, notes, headers and footers are read alike.
 */
import { attributeOf, childOf, contentOf, decodeXmlText, descendantsOf, parseXml, type XmlElement } from "../xml";

export type WordParagraph = {
  element: XmlElement;
  /** Everything that it holds beside its properties, in order, so that it can be put together again. */
  pieces: readonly WordPiece[];
};

/** A text, a sign such as a tab, or something without words of its own, such as a bookmark. */
export type WordPiece = {
  element: XmlElement;
  /** As it reads: "\t", "\n" for a new line, "\f" for a new page or column, "‑" for a hyphen that doesn't break. */
  text: string;
  /** What stands around it in its paragraph, from the outside: links, fields, tracked changes, and at last its run. */
  inside: readonly XmlElement[];
};

/** Which words count. Whoever reads a paper has to say so: a redline says two things. */
export type Wording = {
  /** Words with a line through them, as redlines are made by hand. */
  struck: "kept" | "left out";
  /** Tracked changes that nobody has accepted or rejected yet. */
  changes: "accepted" | "rejected";
};

/** A paper as it reads once its redline is accepted. */
export const ACCEPTED: Wording = { struck: "left out", changes: "accepted" };
/** Every word that is printed, also those with a line through them. */
export const AS_PRINTED: Wording = { struck: "kept", changes: "accepted" };

/** All paragraphs of a part, those of a text box behind the one that holds it. None: the part is no XML. */
export function readParagraphs(xml: string, root: XmlElement | undefined = parseXml(xml)): WordParagraph[] {
  const paragraphs: WordParagraph[] = [];
  const visit = (element: XmlElement): void => {
    if (element.name === "w:p") paragraphs.push(readParagraph(xml, element));
    for (const child of shownChildren(element)) if (child.children.length > 0 || child.name === "w:p") visit(child);
  };
  if (root) visit(root);
  return paragraphs;
}

export function readParagraph(xml: string, element: XmlElement): WordParagraph {
  const pieces: WordPiece[] = [];
  const visit = (parent: XmlElement, inside: readonly XmlElement[]): void => {
    for (const child of parent.children) {
      if (PROPERTIES.has(child.name)) continue;
      const before = pieces.length;
      if (AROUND_WORDS.has(child.name)) visit(child, [...inside, child]);
      // Also a link around nothing is something that the paragraph holds.
      if (pieces.length === before) pieces.push({ element: child, text: signOf(xml, child), inside });
    }
  };
  visit(element, []);
  return { element, pieces };
}

/** The paragraph's words in one piece, with a plain hyphen, as people search and compare them. */
export function wordsOf(xml: string, paragraph: WordParagraph, wording: Wording): string {
  const counted = piecesOf(xml, paragraph, wording);
  return counted.map(({ text }) => (text === "\u2011" ? "-" : text)).join("");
}

/** What each paragraph of a part says, or nothing when the part is no XML. */
export function readLines(xml: string, wording: Wording): string[] | undefined {
  const root = parseXml(xml);
  return root && readParagraphs(xml, root).map((paragraph) => wordsOf(xml, paragraph, wording));
}

/** What the paragraph's words are made of. */
export const piecesOf = (xml: string, { pieces }: WordParagraph, wording: Wording): WordPiece[] =>
  pieces.filter(({ text, inside }) => text !== "" && counts(xml, inside, wording));

/** What the fields of a paragraph compute, such as " DATE ". */
export function fieldsOf(xml: string, { pieces }: WordParagraph): string[] {
  const simple = new Set(pieces.flatMap(({ element, inside }) => [...inside, element]));
  return [...simple].flatMap((element) => {
    if (element.name === "w:instrText") return decodeXmlText(contentOf(xml, element));
    return element.name === "w:fldSimple" ? decodeXmlText(attributeOf(xml, element, "w:instr") ?? "") : [];
  });
}

/** Whether an element such as `w:b` says yes: without a value it does. */
export function isOn(xml: string, element: XmlElement | undefined): boolean {
  return element !== undefined && !/^(?:0|false|none|off)$/.test(attributeOf(xml, element, "w:val") ?? "1");
}

/** They stand around runs. A run stands around its words. */
const AROUND_WORDS = new Set(
  "w:r w:hyperlink w:fldSimple w:sdt w:sdtContent w:smartTag w:customXml w:bdo w:dir w:ins w:del w:moveFrom w:moveTo".split(
    " ",
  ),
);
const PROPERTIES = new Set("w:pPr w:rPr w:sdtPr w:sdtEndPr w:smartTagPr w:customXmlPr".split(" "));

/** Newer and older programs are told the same thing twice: the newer form is the one that is shown. */
const shownChildren = ({ name, children }: XmlElement): readonly XmlElement[] =>
  name === "mc:AlternateContent" && children.some((child) => child.name === "mc:Choice")
    ? children.filter((child) => child.name !== "mc:Fallback")
    : children;

function signOf(xml: string, element: XmlElement): string {
  switch (element.name) {
    case "w:t":
    case "w:delText":
      // Lines and tabs have elements of their own: these come from a program that laid out the XML.
      return decodeXmlText(contentOf(xml, element)).replace(/[\r\n\t\f]/g, " ");
    case "w:tab":
    case "w:ptab":
      return "\t";
    case "w:cr":
      return "\n";
    case "w:br":
      return /^(?:page|column)$/.test(attributeOf(xml, element, "w:type") ?? "") ? "\f" : "\n";
    case "w:noBreakHyphen":
      return "\u2011";
    case "mc:AlternateContent":
      // A sign that older programs are given as a letter.
      return descendantsOf(element, "w:p").length > 0
        ? ""
        : descendantsOf(element, "w:t")
            .map((text) => decodeXmlText(contentOf(xml, text)))
            .join("");
    default:
      return "";
  }
}

function counts(xml: string, inside: readonly XmlElement[], { struck, changes }: Wording): boolean {
  const gone = changes === "accepted" ? ["w:del", "w:moveFrom"] : ["w:ins", "w:moveTo"];
  if (inside.some(({ name }) => gone.includes(name))) return false;
  const look = struck === "left out" ? childOf(inside.at(-1), "w:rPr") : undefined;
  return !["w:strike", "w:dstrike"].some((name) => isOn(xml, childOf(look, name)));
}
