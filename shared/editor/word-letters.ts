/** The address, subject and closing of a letter that our builder made: it has a paragraph for each of their lines. */
import { attributeOf, childOf, type XmlElement } from "../xml";
import type { Piece } from "./word-blocks";
import type { Paragraph } from "./word-text";

export const LETTER_LINE = "LetterLine";

/** Puts lines that stand together into one paragraph, so that they stay together when the paper is set again. */
export function letterLines(xml: string) {
  let open: Paragraph | undefined;
  /** True when the line has gone into the paragraph before it, or is only there for its height. */
  return (element: XmlElement, paragraph: Paragraph, last: Piece | undefined): boolean => {
    const { style, content, textAlign, breaksBefore } = paragraph;
    const isLine = style === LETTER_LINE && !textAlign && !breaksBefore;
    const space = childOf(childOf(element, "w:pPr"), "w:spacing");
    const has = (side: string) => Number(attributeOf(xml, space, `w:${side}`) ?? 0) > 0;
    const before = last === open ? open : undefined;
    open = undefined;
    if (isLine && content.length === 0) return true;
    const isJoined = isLine && before !== undefined && !has("before");
    if (isJoined) before.content.push({ type: "hardBreak" }, ...content);
    if (isLine && !has("after")) open = isJoined ? before : paragraph;
    return isJoined;
  };
}
