/** Text copied out of a PDF arrives tidy: its raw selection is full of blanks and empty lines. */
import { escapeXml } from "../../../shared/xml";
import { tellFailure } from "../../kit";

/** Copied lines as a word processor takes them: a block each, an empty one for an empty line. */
export const pdfSelectionHtml = (text: string): string =>
  text
    .split("\n")
    .map((line) => `<div>${line ? escapeXml(line) : "<br>"}</div>`)
    .join("");

/** Whether all pages are selected, also those that are not drawn. */
export function isAllSelected(pages: Element): boolean {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = document.getSelection() ?? {};
  return anchorNode === pages && focusNode === pages && anchorOffset === 0 && focusOffset === pages.childNodes.length;
}

export function copyClean(event: ClipboardEvent): void {
  const selection = document.getSelection();
  if (!selection || selection.isCollapsed) return;
  const text = pdfSelectionText(selection.toString());
  if (!text || !event.clipboardData) return;
  event.preventDefault();
  for (const [type, words] of Object.entries(copied(text))) event.clipboardData.setData(type, words);
}

/** Of a long document only the pages near the visible part are there to be copied; `read` knows them all. */
export async function copyAll(read: () => Promise<string>): Promise<void> {
  const reading = read().then((text) => copied(pdfSelectionText(text)));
  const blob = async (type: keyof ReturnType<typeof copied>) => new Blob([(await reading)[type]], { type });
  const item = new ClipboardItem({ "text/plain": blob("text/plain"), "text/html": blob("text/html") });
  await navigator.clipboard.write([item]).catch(tellFailure("pdf-copy", {}, NOT_COPIED));
}

const copied = (text: string) => ({ "text/plain": text, "text/html": pdfSelectionHtml(text) });

const NOT_COPIED = "The document’s text could not be copied. Try again.";

/** Single blanks, lines without blanks at their ends, and at most one empty line between two others. */
export const pdfSelectionText = (raw: string): string =>
  raw
    .replaceAll("\r", "")
    .split("\n")
    .map((line) => line.replace(/\s+/g, " ").trim())
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .replace(/^\n+|\n+$/g, "");
