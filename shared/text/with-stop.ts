/** Ends a sentence with a name: "Harlow Freight, Inc." has its full stop already. */
export const withStop = (name: string): string => (/[.!?]$/.test(name.trimEnd()) ? name.trimEnd() : `${name}.`);
