/** Counts the paragraphs of a Word file as Word does: their numbers are drawn and stand nowhere in its text. */
import { toRoman } from "../roman";
import { attributeOf, childOf, parseXml, type XmlElement } from "../xml";
import type { WordStyles } from "./word-styles";

export type Numbering = {
  /** The mark that Word draws before the paragraph, "•" for any kind of dot. Paragraphs are asked for in their order. */
  next: (styleId: string, listId: string | undefined, level: string | undefined) => Mark | undefined;
};
export type Mark = {
  listId: string;
  level: number;
  isBullet: boolean /** None: nobody here can count so. */;
  label?: string;
};

type Level = { format: string; text: string; start: number; restartsAfter: number; isDecimal: boolean };
type List = { form: string; levels: Level[]; styles: Map<string, number>; restarts: Map<number, number> };

const PLAIN: Level = { format: "decimal", text: "%1.", start: 1, restartsAfter: -1, isDecimal: false };

/**
 * Whether a paragraph becomes an item of the editor's own lists, which count 1., 2., 3. Any other mark has to be
 * written, or a paper would refer to a paragraph (c) that is none. `due`: the number that has to come next.
 */
export function isListed({ isBullet, label = "", level }: Mark, followsList: boolean, due?: number): boolean {
  if (isBullet || (level > 0 && followsList)) return true;
  return /^[1-9]\d*\.$/.test(label) && (due === undefined || Number.parseInt(label, 10) === due);
}

export function readNumbering(xml: string, styles: WordStyles): Numbering {
  const lists = readLists(xml, styles);
  /** Lists of one form go on with one count. */
  const counts = new Map<string, (number | undefined)[]>();
  const begun = new Set<string>();

  return {
    next(styleId, ownList, ownLevel) {
      const listId = ownList ?? styles.valueOf(styleId, "w:pPr", "w:numPr", "w:numId");
      if (listId === undefined || listId === "0") return undefined;
      const list = lists.get(listId);
      const styled = list?.styles.get(styleId) ?? styles.valueOf(styleId, "w:pPr", "w:numPr", "w:ilvl");
      const level = Number(ownLevel ?? styled ?? 0);
      const { levels = [], restarts = new Map<number, number>(), form = listId } = list ?? {};
      const count = counts.get(form) ?? [];
      counts.set(form, count);
      if (!begun.has(listId)) {
        begun.add(listId);
        for (const [restarted] of restarts) count[restarted] = undefined;
      }
      const levelAt = (at: number) => levels[at] ?? { ...PLAIN, text: `%${at + 1}.` };
      const startOf = (at: number) => restarts.get(at) ?? levelAt(at).start;
      const own = levelAt(level);
      count[level] = (count[level] ?? startOf(level) - 1) + 1;
      for (let deeper = level + 1; deeper < Math.max(count.length, levels.length); deeper++) {
        const { restartsAfter } = levelAt(deeper);
        if (restartsAfter === -1 || level < restartsAfter) count[deeper] = undefined;
      }
      if (own.format === "bullet") return { listId: form, level, label: "•", isBullet: true };
      let isKnown = true;
      const drawn = own.text.replace(/%([1-9])/g, (_, place) => {
        const at = Number(place) - 1;
        const number = numberAs(count[at] ?? startOf(at), own.isDecimal ? "decimal" : levelAt(at).format);
        isKnown &&= number !== undefined;
        return number ?? "";
      });
      const label = drawn.trim();
      if (!isKnown) return { listId: form, level, isBullet: false };
      return label ? { listId: form, level, label, isBullet: false } : undefined;
    },
  };
}

function readLists(xml: string, styles: WordStyles): Map<string, List> {
  const root = childOf(parseXml(xml), "w:numbering");
  const valOf = (element: XmlElement | undefined, name: string) => attributeOf(xml, childOf(element, name), "w:val");
  const named = (name: string) => (root?.children ?? []).filter((child) => child.name === name);
  const forms = new Map(named("w:abstractNum").map((form) => [attributeOf(xml, form, "w:abstractNumId"), form]));
  const numbers = new Map(named("w:num").map((list) => [attributeOf(xml, list, "w:numId") ?? "", list]));
  const readLevel = (level: XmlElement): Level => ({
    format: valOf(level, "w:numFmt") ?? "decimal",
    text: valOf(level, "w:lvlText") ?? "",
    start: Number(valOf(level, "w:start") ?? 1),
    restartsAfter: Number(valOf(level, "w:lvlRestart") ?? -1),
    isDecimal: childOf(level, "w:isLgl") !== undefined,
  });

  function readList(list: XmlElement): List {
    let formId = valOf(list, "w:abstractNumId") ?? "";
    // A form may only name the style that holds the real one.
    const link = valOf(forms.get(formId), "w:numStyleLink");
    const linked = link && numbers.get(styles.valueOf(link, "w:pPr", "w:numPr", "w:numId") ?? "");
    if (linked) formId = valOf(linked, "w:abstractNumId") ?? formId;
    const found: List = { form: formId, levels: [], styles: new Map(), restarts: new Map() };
    const take = (level: XmlElement) => {
      const place = Number(attributeOf(xml, level, "w:ilvl"));
      found.levels[place] = readLevel(level);
      const style = valOf(level, "w:pStyle");
      if (style) found.styles.set(style, place);
    };
    for (const child of forms.get(formId)?.children ?? []) if (child.name === "w:lvl") take(child);
    for (const change of list.children.filter(({ name }) => name === "w:lvlOverride")) {
      const start = valOf(change, "w:startOverride");
      if (start !== undefined) found.restarts.set(Number(attributeOf(xml, change, "w:ilvl")), Number(start));
      const level = childOf(change, "w:lvl");
      if (level) take(level);
    }
    return found;
  }
  return new Map([...numbers].map(([id, list]) => [id, readList(list)]));
}

/** Nothing for a way of counting that we don't know, such as numbers in words. */
function numberAs(count: number, format: string): string | undefined {
  switch (format) {
    case "none":
      return "";
    case "decimal":
      return String(count);
    case "decimalZero":
      return String(count).padStart(2, "0");
    case "lowerLetter":
      // After z comes aa, then bb.
      return String.fromCharCode(97 + ((count - 1) % 26)).repeat(Math.ceil(count / 26));
    case "upperLetter":
      return numberAs(count, "lowerLetter")?.toUpperCase();
    case "lowerRoman":
      return toRoman(count);
    case "upperRoman":
      return toRoman(count).toUpperCase();
    default:
      return undefined;
  }
}
