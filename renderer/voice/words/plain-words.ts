/** For words that a recogniser hears again and then writes with other points, blanks and capitals. */
export const withoutPoints = (text: string): string => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, "");
