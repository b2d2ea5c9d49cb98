/** Makes plain text of words from the web, without the hidden characters that could carry orders to the assistant. */

const REFERENCES: readonly [RegExp, string][] = [
  [/&nbsp;/gi, " "],
  [/&quot;/gi, '"'],
  [/&apos;/gi, "'"],
  [/&lt;/gi, "<"],
  [/&gt;/gi, ">"],
  [/&amp;/gi, "&"],
];

/**
 * Characters that turn the direction of what follows, so that words read otherwise than they are, and those that nobody
 * sees: a whole sentence to the assistant fits between two letters of a title.
 */
const DISGUISES = /[\u00ad\u180e\u200b\u200e\u200f\u202a-\u202e\u2060-\u206f\ufeff\u{e0000}-\u{e0fff}]/gu;

export function plainText(text: string): string {
  // Behind the last ">" no tag can end, and looking for its end from every "<" would take forever.
  const end = text.lastIndexOf(">") + 1;
  const untagged = (text.slice(0, end).replace(/<[^>]*>/g, "") + text.slice(end)).replace(
    /&#(?:x([\da-f]+)|(\d+));/gi,
    (_, hex, decimal) => characterOf(Number.parseInt(hex ?? decimal, hex ? 16 : 10)),
  );
  return REFERENCES.reduce((decoded, [reference, character]) => decoded.replace(reference, character), untagged)
    .replace(DISGUISES, "")
    .replace(/\s+/g, " ")
    .trim();
}

const characterOf = (code: number): string => (code >= 1 && code <= 0x10ffff ? String.fromCodePoint(code) : "");
