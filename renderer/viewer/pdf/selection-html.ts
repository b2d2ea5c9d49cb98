import { escapeXml } from "../../../shared/xml";

/** Copied lines as a word processor takes them: a block each, an empty one for an empty line. */
export const pdfSelectionHtml = (text: string): string =>
  text
    .split("\n")
    .map((line) => `<div>${line ? escapeXml(line) : "<br>"}</div>`)
    .join("");
