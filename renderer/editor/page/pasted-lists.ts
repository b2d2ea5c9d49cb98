/** Makes lists of what Word copies as paragraphs with a typed number or bullet in front. */
import { Extension } from "@tiptap/core";
import { Plugin } from "@tiptap/pm/state";

export function withLists(html: string): string {
  if (!html.includes("mso-list")) return html;
  const { body } = new DOMParser().parseFromString(html, "text/html");
  /** The lists that are open at the paragraph before, the outer one first. */
  let open: { level: number; list: HTMLElement }[] = [];
  for (const paragraph of body.querySelectorAll("p")) {
    const level = Number(/mso-list:[^;]*\blevel(\d+)/.exec(styleOf(paragraph))?.[1] ?? 0);
    if (level === 0) continue;
    const marker = [...paragraph.querySelectorAll("span")].find((span) => /mso-list:\s*ignore/i.test(styleOf(span)));
    const sign = marker?.textContent?.trim() ?? "";
    marker?.remove();
    if (paragraph.previousElementSibling !== open[0]?.list) open = [];
    const outer = open.filter((each) => each.level < level);
    const outerItem = outer.at(-1)?.list.lastElementChild;
    const kind = kindOf(sign);
    if (!kind) {
      // Any other mark is written: counted as 1., 2., 3. it would be another paragraph's.
      paragraph.prepend(`${sign} `);
      outerItem?.append(paragraph);
      open = outer;
      continue;
    }
    const number = kind === "ol" ? Number.parseInt(sign, 10) : 1;
    let list = open.find((each) => each.level === level)?.list;
    if (list?.localName !== kind || (kind === "ol" && number !== nextIn(list))) {
      list = document.createElement(kind);
      if (number > 1) list.setAttribute("start", String(number));
      if (outerItem) outerItem.append(list);
      else paragraph.before(list);
    }
    open = [...outer, { level, list }];
    const item = document.createElement("li");
    item.append(paragraph);
    list.append(item);
  }
  return body.innerHTML;
}

/** A list of the editor has dots, or counts 1., 2., 3. Word's dots are letters of its sign fonts. */
function kindOf(sign: string): "ul" | "ol" | undefined {
  if (/^[1-9]\d*\.$/.test(sign)) return "ol";
  return /^[^A-Z\d]?$/.test(sign) ? "ul" : undefined;
}

const nextIn = (list: HTMLElement) => Number(list.getAttribute("start") ?? 1) + list.childElementCount;

const styleOf = (element: Element) => element.getAttribute("style") ?? "";

export const PastedLists = Extension.create({
  name: "pastedLists",
  addProseMirrorPlugins: () => [new Plugin({ props: { transformPastedHTML: withLists } })],
});
