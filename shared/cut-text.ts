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
