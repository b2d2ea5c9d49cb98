/** Text for the inside of an HTML element. */
export const escapeHtml = (text: string): string =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;").replaceAll('"', "&quot;");

/** Copied lines as a word processor takes them: a block each, an empty one for an empty line. */
export const pdfSelectionHtml = (text: string): string =>
  text
    .split("\n")
    .map((line) => `<div>${line ? escapeHtml(line) : "<br>"}</div>`)
    .join("");
