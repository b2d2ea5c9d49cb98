/** A court's opinion as paragraphs, with the pages of the printed reporter marked in it. */

export type OpinionParagraph = { key: number; text: string; isPinpoint: boolean };

/** `pinpointOffset` is the place in the text where the cited page begins. */
export function paragraphsOf(text: string, pinpointOffset?: number): OpinionParagraph[] {
  const paragraphs: OpinionParagraph[] = [];
  for (const { index, 0: piece } of text.matchAll(/(?:(?!(?:\r?\n){2})[\s\S])+/g)) {
    const isPinpoint = pinpointOffset !== undefined && pinpointOffset >= index && pinpointOffset < index + piece.length;
    const trimmed = piece.trim();
    if (trimmed) paragraphs.push({ key: index, text: trimmed, isPinpoint });
  }
  return paragraphs;
}

/** Parts a paragraph at its page marks, "*123". */
export function pageMarksOf(text: string): { key: number; text: string; page?: string }[] {
  const pieces: { key: number; text: string; page?: string }[] = [];
  let cursor = 0;
  for (const { index, 0: mark, 1: page } of text.matchAll(/\*(\d{1,5})\b/g)) {
    if (index > cursor) pieces.push({ key: cursor, text: text.slice(cursor, index) });
    pieces.push({ key: index, text: mark, page });
    cursor = index + mark.length;
  }
  if (cursor < text.length) pieces.push({ key: cursor, text: text.slice(cursor) });
  return pieces;
}
