/** The address, subject and closing of a letter: a Word file has a paragraph for each of their lines. */
import { attributeOf, childOf, type XmlElement } from "../xml";
import type { Paragraph, Piece } from "./paragraphs-to-blocks";
import type { WordFile } from "./word-file";
import { roomAt } from "./word-styles";

/** The style that our own builder gives them. */
const LETTER_LINE = "LetterLine";
/** In letters that others have written they are known by this, and by the room between them: there is none. */
const SHORT_CHARS = 60;
const SALUTATION = /^\s*(?:Dear\s.+|To whom it may concern\s*)[:,]\s*$/i;

/**
 * Puts lines that stand together into one paragraph, so that they stay together when the paper is set again. `ofOthers`:
 * also where they have no style of their own.
 */
export function letterLines({ xml, styles }: WordFile, ofOthers: boolean) {
  let open: Paragraph | undefined;
  let blanks = 0;
  let isLetter = false;

  /** True when the line has gone into the paragraph before it, or is only there for its height. */
  function take(element: XmlElement, paragraph: Paragraph, last: Piece | undefined): boolean {
    const { style, content } = paragraph;
    const isOurs = style === LETTER_LINE;
    const properties = childOf(element, "w:pPr");
    const isClose = (side: "before" | "after") => {
      const own = roomAt(xml, properties, side);
      const styleId = attributeOf(xml, childOf(properties, "w:pStyle"), "w:val") ?? "";
      // Only who says that there is no room below a line means it: most files say nothing.
      const usual = isOurs || side === "before" ? "0" : "";
      return (own ?? styles.roomOf(styleId, side) ?? usual) === "0";
    };
    const above = last === open ? open : undefined;
    const room = blanks;
    open = undefined;
    blanks = 0;
    if (!isPlain(paragraph) || !(isOurs || (ofOthers && isShort(content)))) return false;
    isLetter ||= isOurs || SALUTATION.test(content.map(({ text = " " }) => text).join(""));
    if (content.length === 0) {
      if (isOurs) return true;
      if (!above || !isClose("before") || !isClose("after")) return false;
      open = above;
      blanks = room + 1;
      return true;
    }
    // One empty line parts two blocks; several are the room to sign in.
    const isJoined = above !== undefined && room !== 1 && isClose("before");
    if (isJoined) {
      above.content.push(...Array.from({ length: room + 1 }, () => ({ type: "hardBreak" })), ...content);
      isLetter = true;
    }
    if (isClose("after")) open = isJoined ? above : paragraph;
    return isJoined;
  }
  return { take, isLetter: () => isLetter };
}

const isPlain = ({ heading, mark, textAlign, breaksBefore, content }: Paragraph) =>
  !heading && !mark && !textAlign && !breaksBefore && content.every(({ type }) => type !== "pageBreak");

const isShort = (content: Paragraph["content"]) =>
  content.reduce((length, { text = "" }) => length + text.length, 0) < SHORT_CHARS;
