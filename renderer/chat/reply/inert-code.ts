/** Code in a reply stands for itself: what looks like a citation in it is no citation. */

const CODE = /^[ \t]*(```|~~~)[\s\S]*?(?:^[ \t]*\1[ \t]*$|(?![\s\S]))|(?<!`)(`+)(?!`)[^`][\s\S]*?(?<!`)\2(?!`)/gm;
/** Private characters, which no font and no writer uses. */
const [OPEN, CLOSE] = ["\ue000", "\ue001"];
const PLACEHOLDER = new RegExp(`${OPEN}(\\d+)${CLOSE}`, "g");

/** The text with its code set aside, and the way to put it back. */
export function setCodeAside(text: string): { text: string; putBack: (changed: string) => string } {
  if (!/`|~~~/.test(text)) return { text, putBack: (changed) => changed };
  const code: string[] = [];
  const rest = text.replace(CODE, (piece) => `${OPEN}${code.push(piece) - 1}${CLOSE}`);
  return { text: rest, putBack: (changed) => changed.replace(PLACEHOLDER, (mark, at) => code[Number(at)] ?? mark) };
}
