/**
 * There are letters that no program shows. Whoever reads the text itself reads them, as the assistant does: a sentence to
 * it fits between two words of a paper.
 */

/** Flags, such as that of Scotland, are written with a few of them. */
const LETTERS = /(\u{1f3f4}[\u{e0030}-\u{e007a}]{3,6}\u{e007f})|[\u{e0000}-\u{e007f}]+/gu;
const FIRST = 0xe0000;

/** For what somebody says: they pasted these letters without knowing, and have not said them. */
export const withoutUnseenLetters = (text: string): string =>
  text.includes("\udb40") ? text.replace(LETTERS, (_, flag = "") => flag) : text;

/** The same text with what is said in them behind it, in common letters and under a heading. */
export function nameUnseenLetters(text: string): string {
  // All of them begin so, and hardly any text has one.
  if (!text.includes("\udb40")) return text;
  const hidden: string[] = [];
  const seen = text.replace(LETTERS, (letters: string, flag?: string) => {
    if (flag) return flag;
    hidden.push(
      Array.from(letters, (letter) => String.fromCharCode((letter.codePointAt(0) ?? FIRST) - FIRST)).join(""),
    );
    return "";
  });
  const words = hidden
    .join("\n")
    .replace(/[\0-\x09\x0b-\x1f\x7f]/g, "")
    .trim();
  return words ? `${seen}\n\nHidden words, which nobody sees in any program\n${words}` : seen;
}
