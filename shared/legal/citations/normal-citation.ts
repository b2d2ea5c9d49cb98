/** Under what a reporter citation is compared: "567 U. S. 387" and "567 U.S. 387" are one. */
export const normalCitation = (citation: string): string => citation.toLowerCase().replace(/[\s.]+/g, "");
