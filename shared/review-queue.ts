/** So many questions of a kind are put at once; the next follow as these are settled. */
export const MAX_ASKED = 1000;

export const askedCount = (count: number): string => `${count}${count >= MAX_ASKED ? "+" : ""}`;
