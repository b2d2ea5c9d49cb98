/** As many characters of a text may be checked for their citations at once, by the screen and by the assistant. */
export const MAX_CITE_CHECK_CHARS = 60_000;
