/** Puts a reply on the clipboard as it reads: for a word processor or an e-mail, and as plain text beside it. */
import { errName, isNavigableHref, reportCaught } from "../../kit";

/** Nothing that acts, loads or only makes sense on this screen goes along. */
const DROP_ELEMENTS = new Set([
  "IMG",
  "PICTURE",
  "SOURCE",
  "VIDEO",
  "AUDIO",
  "TRACK",
  "IFRAME",
  "FRAME",
  "OBJECT",
  "EMBED",
  "LINK",
  "STYLE",
  "SCRIPT",
  "META",
  "BASE",
  "TEMPLATE",
  "NOSCRIPT",
  "CANVAS",
  "MAP",
  "AREA",
  "FORM",
  "INPUT",
  "BUTTON",
  "SELECT",
  "TEXTAREA",
  "SVG",
  "MATH",
  "DIALOG",
]);
const KEEP_ATTRS: Record<string, string[]> = {
  A: ["href"],
  TD: ["colspan", "rowspan"],
  TH: ["colspan", "rowspan"],
  OL: ["start"],
};

/** Mail programs drop style sheets and keep what an element says of itself. */
const TABLE_STYLE = "border-collapse: collapse; margin: 8px 0";
const CELL_STYLE = "border: 1px solid #b0aca4; padding: 4px 10px; text-align: left";
const PRE_STYLE =
  "font-family: Consolas, Menlo, monospace; font-size: 90%; background: #f4f2ee; padding: 8px 10px; border: 1px solid #dad5cc";
const CODE_STYLE = "font-family: Consolas, Menlo, monospace; font-size: 90%";

export const turnHtmlFromDom = (areas: Element[]): string =>
  `<div>${areas.map((area) => mailHtml(area.cloneNode(true) as Element)).join("\n")}</div>`;

/**
 * Words that the reader has marked in a reply leave it as the whole reply does: without the colours of this screen, and
 * with their sources by name, where "$4,120" and the number 1 would read "$4,1201".
 */
export function copyMarked(event: Pick<ClipboardEvent, "clipboardData" | "preventDefault">): void {
  const selection = document.getSelection();
  if (!selection || selection.isCollapsed || !event.clipboardData) return;
  const range = selection.getRangeAt(0);
  const marked = document.createElement("div");
  marked.append(range.cloneContents());
  for (const unmarked of marked.querySelectorAll(".select-none")) unmarked.remove();
  const marks = [...marked.querySelectorAll("button.cite")];
  const around = elementAround(range);
  if (marks.length === 0 && !around?.closest("[data-reply-prose]")) return;
  keepSurroundings(marked, around);
  event.clipboardData.setData("text/plain", plainWords(selection.toString(), marks));
  event.clipboardData.setData("text/html", mailHtml(marked));
  event.preventDefault();
}

const elementAround = ({ commonAncestorContainer: node }: Range): Element | null =>
  node instanceof Element ? node : node.parentElement;

/** Rows are nothing without their table, and the name of a case is in italics. */
function keepSurroundings(marked: Element, around: Element | null): void {
  for (
    let each = around;
    each?.matches("em, strong, code, ul, ol, tr, thead, tbody, table");
    each = each.parentElement
  ) {
    const copy = each.cloneNode() as Element;
    copy.append(...marked.childNodes);
    marked.append(copy);
  }
}

function plainWords(text: string, marks: Element[]): string {
  let rest = text;
  let words = "";
  for (const mark of marks) {
    const number = `\u2060${mark.textContent}`;
    const at = rest.indexOf(number);
    if (at < 0) continue;
    const before = rest.slice(0, at);
    const cited = mark.getAttribute("data-cited");
    words += before.replace(/\u2060$/, cited ? " " : "") + (cited ? `[${cited}]` : "");
    rest = rest.slice(at + number.length);
  }
  // What ties a section sign to its number on the screen would hide the two from a search elsewhere.
  return (words + rest).replaceAll("\u2060", "").replaceAll("\u00a0", " ");
}

function mailHtml(copy: Element): string {
  // The number of a source means nothing elsewhere.
  for (const mark of copy.querySelectorAll("[data-cited]")) mark.replaceWith(`[${mark.getAttribute("data-cited")}]`);
  cleanForEmail(copy);
  inlineEmailStyles(copy);
  // Two joiners stand where a space would have parted a mark from its word.
  return copy.innerHTML.replaceAll("\u2060<span>\u2060[", " <span>[").replaceAll("\u2060", "");
}

export function cleanForEmail(root: Element): void {
  for (const element of Array.from(root.children)) {
    const tag = element.tagName.toUpperCase();
    if (DROP_ELEMENTS.has(tag)) {
      const alt = tag === "IMG" ? element.getAttribute("alt")?.trim() : undefined;
      if (alt) element.replaceWith(`[${alt}]`);
      else element.remove();
      continue;
    }
    for (const name of element.getAttributeNames()) {
      if (!KEEP_ATTRS[tag]?.includes(name.toLowerCase())) element.removeAttribute(name);
    }
    cleanForEmail(element);
    if (tag === "A" && !isNavigableHref(element.getAttribute("href"))) unwrapToSpan(element);
  }
}

/** The words stay as they are written: the name of a case is in italics. */
export function unwrapToSpan(element: Element): void {
  const span = element.ownerDocument.createElement("span");
  span.append(...element.childNodes);
  element.replaceWith(span);
}

export function inlineEmailStyles(root: Element): void {
  for (const table of root.querySelectorAll("table")) table.setAttribute("style", TABLE_STYLE);
  for (const cell of root.querySelectorAll("th, td")) cell.setAttribute("style", CELL_STYLE);
  for (const pre of root.querySelectorAll("pre")) pre.setAttribute("style", PRE_STYLE);
  for (const code of root.querySelectorAll("code")) {
    if (code.parentElement?.tagName !== "PRE") code.setAttribute("style", CODE_STYLE);
  }
}

/** True when something was copied; without the rich form at least the words. */
export async function copyRichText(plain: string, html: string | undefined): Promise<boolean> {
  const clipboard: Clipboard | undefined = navigator.clipboard;
  if (!clipboard) return false;
  if (html && typeof ClipboardItem !== "undefined" && typeof clipboard.write === "function") {
    const forms = { "text/html": html, "text/plain": plain };
    const blobs = Object.entries(forms).map(([type, text]) => [type, new Blob([text], { type })]);
    try {
      await clipboard.write([new ClipboardItem(Object.fromEntries(blobs))]);
      return true;
    } catch (error) {
      reportCaught("copy-rich", errName(error));
    }
  }
  try {
    await clipboard.writeText(plain);
    return true;
  } catch (error) {
    reportCaught("copy-plain", errName(error));
    return false;
  }
}
