/** What counts as a reason for acting in spite of a possible conflict of interest. */

const MIN_REASON_LENGTH = 3;

export const isReason = (text = ""): boolean => text.trim().length >= MIN_REASON_LENGTH;
