/** Text copied out of a PDF arrives tidy: its raw selection is full of blanks and empty lines. */
import { escapeXml } from "../../../shared/xml";

/** Copied lines as a word processor takes them: a block each, an empty one for an empty line. */
export const pdfSelectionHtml = (text: string): string =>
  text
    .split("\n")
    .map((line) => `<div>${line ? escapeXml(line) : "<br>"}</div>`)
    .join("");

export function copyClean(event: ClipboardEvent): void {
  const selection = document.getSelection();
  if (!selection || selection.isCollapsed) return;
  const text = pdfSelectionText(selection.toString());
  if (!text || !event.clipboardData) return;
  event.preventDefault();
  event.clipboardData.setData("text/plain", text);
  event.clipboardData.setData("text/html", pdfSelectionHtml(text));
}

/** Single blanks, lines without blanks at their ends, and at most one empty line between two others. */
export const pdfSelectionText = (raw: string): string =>
  raw
    .replaceAll("\r", "")
    .split("\n")
    .map((line) => line.replace(/\s+/g, " ").trim())
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .replace(/^\n+|\n+$/g, "");
