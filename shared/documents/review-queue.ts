/**
 * How many questions of a kind, such as possible duplicates, wait for review at once; more follow as these are settled.
 */

export const MAX_ASKED = 1000;

export const askedCount = (count: number): string => `${count}${count >= MAX_ASKED ? "+" : ""}`;
