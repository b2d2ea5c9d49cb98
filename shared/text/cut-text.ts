/** Shortens texts for storage and for narrow places on the screen, without cutting a character in half. */

/** The first `length` characters, or one less where the cut would leave half an emoji: no store takes halves. */
export function cutText(text: string, length: number): string {
  if (text.length <= length) return text;
  const lastKept = text.charCodeAt(length - 1);
  const splitsPair = lastKept >= 0xd800 && lastKept <= 0xdbff;
  return text.slice(0, splitsPair ? length - 1 : length);
}

/** A text as it is shown where space is short: its first `length` characters, and "…" for the rest. */
export const shorten = (text: string, length: number): string =>
  text.length <= length + 1 ? text : `${cutText(text, length).trimEnd()}…`;

/** As `shorten`, ending with a whole word: what is left of one reads like a slip of the writer. */
export function shortenAtWord(text: string, length: number): string {
  if (text.length <= length) return text;
  const kept = cutText(text, length);
  const end = /\s/.test(text.charAt(kept.length)) ? kept.length : kept.search(/\s\S*$/);
  return `${kept.slice(0, end > 0 ? end : undefined).trimEnd()}…`;
}
