/** Takes the marks of printed pages out of an opinion: "*560" may stand in the middle of a quoted sentence. */
export const withoutPageMarks = (opinion: string): string => opinion.replace(/\*\d{1,5}\b ?/g, "");
