/** Puts right what the library loses of a Word file: hyphens that hold a line together, and the numbers of footnotes. */

/** As the library reads the file, where it matters here. */
export type WordElement = {
  type: string;
  id?: string;
  text?: string;
  /** Of a sign: its place in a typeface of signs. */
  char?: number;
  font?: string;
  verticalAlign?: string;
  className?: string;
  cssStyle?: Record<string, string>;
  styleName?: string;
  numbering?: { id: string; level?: number | undefined };
  children?: WordElement[];
};

const FOOTNOTE_ID = "tl-footnote-";

/** To be called before the pages are made. */
export function mendElements(roots: readonly WordElement[]): void {
  const open = [...roots];
  let footnotes = 0;
  for (let element = open.pop(); element; element = open.pop()) {
    const { children = [] } = element;
    // "§ 2000e-2" without it is another section.
    if (element.type === "noBreakHyphen") Object.assign(element, { type: "text", text: "\u2011" });
    const has = (type: string) => children.some((child) => child.type === type);
    if (has("footnoteReference")) element.id = `${FOOTNOTE_ID}${++footnotes}`;
    // A raised run is made twice, and its note would stand there twice. The mark of a note is raised by itself.
    if (has("footnoteReference") || has("endnoteReference")) delete element.verticalAlign;
    for (const child of children) open.push(child);
  }
}

/** The library begins with 1 on every page. */
export function numberFootnotes(body: HTMLElement): void {
  let number = 0;
  for (const page of body.querySelectorAll("section")) {
    const marks = page.querySelectorAll(`[id^="${FOOTNOTE_ID}"] > sup`);
    if (marks.length > 0) page.querySelector(":scope > ol")?.setAttribute("start", String(number + 1));
    for (const mark of marks) mark.textContent = String(++number);
  }
}
