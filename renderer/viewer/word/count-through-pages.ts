/**
 * The numbers of paragraphs are counted by the browser, and a page that is laid out only when it comes near counts by
 * itself: each has to be told where the pages before it have ended.
 */

const MARK = /(?:^| )docx-num-(\S+)-(\d+)(?= |$)/;

/** `styles` hold where each list begins. */
export function countThroughPages(body: HTMLElement, styles: HTMLElement): void {
  const starts = new Map(
    Array.from((styles.textContent ?? "").matchAll(/ (docx-num-\S+-\d+) (-?\d+)/g), ([, name = "", start]) => [
      name,
      Number(start),
    ]),
  );
  const counts = new Map(starts);
  for (const page of body.querySelectorAll<HTMLElement>("section > article")) {
    const before = new Map(counts);
    const lists = new Set<string>();
    for (const paragraph of page.querySelectorAll('p[class*="docx-num-"]')) {
      const [, list = "", level = ""] = MARK.exec(paragraph.className) ?? [];
      const name = (at: number) => `docx-num-${list}-${at}`;
      const [own, inner] = [name(Number(level)), name(Number(level) + 1)];
      lists.add(list);
      counts.set(own, (counts.get(own) ?? 0) + 1);
      const start = starts.get(inner);
      if (start !== undefined) counts.set(inner, start);
    }
    const held = [...before].filter(([name]) => lists.has(name.replace(/^docx-num-|-\d+$/g, "")));
    if (held.length > 0) page.style.setProperty("counter-reset", held.map((each) => each.join(" ")).join(" "));
  }
}
