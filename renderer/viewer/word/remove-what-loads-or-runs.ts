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

const ACTIVE = FORBIDDEN.join();
const LINKS = ["href", "xlink:href", "src", "action", "formaction"];
/** Whatever is no link asks for its address at once, so that lies in memory or nowhere. */
const PICTURES = /^(?:blob:|data:image\/)/i;

/** The same for elements that a library has made one by one. They are never read as markup again, so a look is enough. */
export function cleanElement(root: Element): void {
  for (const element of root.querySelectorAll(ACTIVE)) element.remove();
  for (const element of root.querySelectorAll("*")) {
    for (const { name, value } of Array.from(element.attributes)) {
      const allowed = element.localName === "a" ? ADDRESSES : PICTURES;
      const isRefused = LINKS.includes(name.toLowerCase()) && !allowed.test(value.trim());
      if (isRefused || /^on|^srcdoc$|^srcset$/i.test(name)) element.removeAttribute(name);
    }
  }
}
