/** Makes lists of what Word copies as paragraphs with a typed number or bullet in front. */
import { Extension } from "@tiptap/core";
import { Plugin } from "@tiptap/pm/state";

export function withLists(html: string): string {
  if (!html.includes("mso-list")) return html;
  const { body } = new DOMParser().parseFromString(html, "text/html");
  /** The lists that are open at the paragraph before, the outer one first. */
  let open: HTMLElement[] = [];
  let before: Element | undefined;
  for (const paragraph of body.querySelectorAll("p")) {
    const level = Number(/mso-list:[^;]*\blevel(\d+)/.exec(paragraph.getAttribute("style") ?? "")?.[1] ?? 0);
    if (level === 0) continue;
    const marker = [...paragraph.querySelectorAll("span")].find((span) => /mso-list:\s*ignore/i.test(styleOf(span)));
    const sign = marker?.textContent?.trim() ?? "";
    marker?.remove();
    if (!before || paragraph.previousElementSibling !== before) open = [];
    open = open.slice(0, level);
    while (open.length < level) {
      const list = document.createElement(/[\p{L}\p{N}]{1,6}[.)]/u.test(sign) ? "ol" : "ul");
      const start = Number.parseInt(sign.replace("(", ""), 10);
      if (start > 1 && list.localName === "ol") list.setAttribute("start", String(start));
      const outer = open.at(-1);
      if (outer) (outer.lastElementChild ?? outer.appendChild(document.createElement("li"))).append(list);
      else paragraph.before(list);
      open.push(list);
    }
    const item = document.createElement("li");
    item.append(paragraph);
    open.at(-1)?.append(item);
    before = open[0];
  }
  return body.innerHTML;
}

const styleOf = (element: Element) => element.getAttribute("style") ?? "";

export const PastedLists = Extension.create({
  name: "pastedLists",
  addProseMirrorPlugins: () => [new Plugin({ props: { transformPastedHTML: withLists } })],
});
