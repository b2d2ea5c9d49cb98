/** Case numbers that courts write in three words, as in "2021 DRB 001874"; the first alone would be any case of that year. */
export const CASE_NUMBER_IN_WORDS = String.raw`(?:19|20)?\d\d[^\S\n]+[A-Za-z]{1,4}[^\S\n]+\d{3,8}\b`;
