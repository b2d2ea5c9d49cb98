/** Takes out of a document's markup whatever could run, load or ask for something. */
import DOMPurify from "dompurify";

const FORBIDDEN = [
  "script",
  "style",
  "iframe",
  "frame",
  "object",
  "embed",
  "form",
  "input",
  "button",
  "textarea",
  "select",
  "link",
  "meta",
  "base",
];
/** Pictures lie in the window's memory; links lead to the web, to a mail program or to a place in the document. */
const ADDRESSES = /^(?:https?:|mailto:|#|blob:|data:image\/)/i;

const RULES = { FORBID_TAGS: FORBIDDEN, ALLOWED_URI_REGEXP: ADDRESSES, ADD_TAGS: ["section", "article"] };

export const cleanHtml = (html: string): string => DOMPurify.sanitize(html, RULES);

/** Cleans elements where they are, which for a long document takes a fraction of reading it anew. */
export function cleanElement(element: HTMLElement): void {
  DOMPurify.sanitize(element, { ...RULES, IN_PLACE: true });
}
