/** Takes a field of a record that somebody else made: a text as it is, anything else as none. */
export const textOrEmpty = (value: unknown): string => (typeof value === "string" ? value : "");
