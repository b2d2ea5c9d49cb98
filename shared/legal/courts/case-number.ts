/** How case numbers are written, and the words that stand before them. */

/** Case numbers that courts write in three words, as in "2021 DRB 001874"; the first alone would be any case of that year. */
export const CASE_NUMBER_IN_WORDS = String.raw`(?:19|20)?\d\d[^\S\n]+[A-Za-z]{1,4}[^\S\n]+\d{3,8}\b`;

const CASES = String.raw`case|cause|docket|index|civil(?:\s+action)?|c\.\s?a\.|criminal|estate|probate|guardianship|bankruptcy|bankr\.|adv(?:\.|ersary)(?:\s*pro(?:c(?:eeding)?)?\.?)?|appeal|lower\s+tribunal|l\.\s?t\.|misc(?:\.|ellaneous)?|sc`;
/** In "Criminal No Contact Order" the "no" is none. */
const NO = String.raw`\s*(?:(?:numbers?|num|nos?)(?![a-z]|[^\S\n]+[a-z]+[^\S\n]+[a-z])|#)`;

/** "Case No", "Estate Number" or "Docket #", to be matched in any case of letters. */
export const CASE_LABEL = String.raw`\b(?:${CASES})${NO}`;
/** In a caption also "File No" and "Claim No", which in a letter are a law firm's own number and an insurer's. */
export const CAPTION_LABEL = String.raw`\b(?:${CASES}|file|claim)${NO}`;
