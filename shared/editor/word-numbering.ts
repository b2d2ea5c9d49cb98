/** Counts the paragraphs of a Word file as Word does: their numbers are drawn and stand nowhere in its text. */
import { toRoman } from "../text/roman";
import { attributeOf, childOf, decodeXmlText, parseXml, type XmlElement } from "../xml";
import type { Reading, WordStyles } from "./word-styles";

export type Numbering = {
  /** The list that a paragraph belongs to, by its own word or that of its style. */
  placeOf: (styleId: string, listId?: string, level?: string) => NumberPlace | undefined;
  /** Of each list of the file the deepest place, which tells all levels. */
  lists: () => NumberPlace[];
  /** What the list says of its paragraphs' indents, in `w:ind`. */
  indentOf: <Found>(place: NumberPlace, read: Reading<Found>) => Found | undefined;
  /** What the list says of how the number itself is set, in an element of its text. */
  markOf: <Found>(place: NumberPlace, name: string, read: Reading<Found>) => Found | undefined;
  /** The mark that Word draws before the paragraph. Paragraphs are asked for in their order. */
  next: (styleId: string, listId?: string, level?: string) => Mark | undefined;
};
export type Mark = {
  listId: string;
  level: number;
  /** "•" stands for any kind of dot. */
  isBullet: boolean /** None: nobody here can count so. */;
  label?: string;
};

/** All that is needed to count a paragraph. Lists of one form go on with one count. */
export type NumberPlace = {
  list: string;
  form: string;
  /** From the outermost one to its own. Those that an earlier paragraph has told may be left out. */
  levels: (Level | null)[];
  /** Levels at which this list begins anew, and with which number. */
  restarts?: [level: number, start: number][];
};

/** All levels of what goes by one name. Each paragraph tells only some, and the first to tell of a level counts. */
function mergeLevels(places: readonly NumberPlace[], nameOf: (place: NumberPlace) => string) {
  const told = new Map<string, NumberPlace["levels"]>();
  for (const place of places) {
    const known = told.get(nameOf(place)) ?? [];
    told.set(nameOf(place), known);
    place.levels.forEach((level, at) => {
      known[at] ??= level;
    });
  }
  return told;
}

/** All levels of a paragraph's list, as these paragraphs tell them. */
export function levelsTold(by: readonly NumberPlace[]): (place: NumberPlace) => NumberPlace["levels"] {
  const nameOf = ({ list, form, restarts = [] }: NumberPlace) => JSON.stringify([list, form, restarts]);
  const told = mergeLevels(by, nameOf);
  return (place) => told.get(nameOf(place)) ?? [];
}

/** One place for each form, with all that these tell of its levels. */
export const formsTold = (by: readonly NumberPlace[]): NumberPlace[] =>
  [...mergeLevels(by, ({ form }) => form)].map(([form, levels]) => ({ list: form, form, levels }));

/** Whether a paragraph is counted together with some of the others. */
export function isCountedWith(others: readonly NumberPlace[]): (place: NumberPlace) => boolean {
  const told = levelsTold(others);
  return (place) => {
    const known = told(place);
    return place.levels.every((level, at) => {
      const other = known[at];
      if (!level || !other) return Boolean(other) || at < place.levels.length - 1;
      return level.text === other.text && level.format === other.format;
    });
  };
}

type Level = {
  format: string;
  text: string;
  start?: number;
  /** None: after any level above it. */
  restartsAfter?: number;
  isDecimal?: true;
};
type List = {
  form: string;
  levels: Level[];
  elements: XmlElement[];
  styles: Map<string, number>;
  restarts: [number, number][];
};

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
  const count = countNumbers();
  const placeOf: Numbering["placeOf"] = (styleId, ownList, ownLevel) => {
    const list = ownList ?? styles.valueOf(styleId, "w:pPr", "w:numPr", "w:numId");
    if (list === undefined || list === "0") return undefined;
    const { levels = [], restarts = [], form = list, styles: styled } = lists.get(list) ?? {};
    const level = Number(
      ownLevel ?? styled?.get(styleId) ?? styles.valueOf(styleId, "w:pPr", "w:numPr", "w:ilvl") ?? 0,
    );
    const plain = (at: number): Level => ({ format: "decimal", text: `%${at + 1}.` });
    return {
      list,
      form,
      levels: Array.from({ length: level + 1 }, (_, at) => levels[at] ?? plain(at)),
      ...(restarts.length > 0 && { restarts }),
    };
  };
  const levelOf = ({ list, levels: { length } }: NumberPlace) => lists.get(list)?.elements[length - 1];
  return {
    placeOf,
    lists: () => [...lists.keys()].flatMap((list) => placeOf("", list, String(MOST_LEVELS - 1)) ?? []),
    indentOf(place, read) {
      const indent = childOf(childOf(levelOf(place), "w:pPr"), "w:ind");
      return indent && read(xml, indent);
    },
    markOf(place, name, read) {
      const mark = childOf(childOf(levelOf(place), "w:rPr"), name);
      return mark && read(xml, mark);
    },
    next(styleId, listId, level) {
      const place = placeOf(styleId, listId, level);
      return place && count(place);
    },
  };
}

/** Counts paragraphs in their order. `all`: those that are to be counted, where the one that told a level may be gone. */
export function countNumbers(all: readonly NumberPlace[] = []): (place: NumberPlace) => Mark | undefined {
  type Count = {
    told?: Level;
    number?: number | undefined /** The outermost level that was counted since. */;
    since?: number | undefined;
  };
  const forms = new Map<string, Count[]>();
  const begun = new Set<string>();
  for (const { form, levels } of all) {
    const counts = forms.get(form) ?? [];
    forms.set(form, counts);
    levels.forEach((told, level) => {
      counts[level] ??= {};
      if (told) counts[level].told ??= told;
    });
  }

  return ({ list, form, levels, restarts = [] }) => {
    const counts = forms.get(form) ?? [];
    forms.set(form, counts);
    const at = (level: number) => (counts[level] ??= {});
    levels.forEach((told, level) => {
      if (told) at(level).told = told;
    });
    if (!begun.has(list)) for (const [level] of restarts) at(level).number = undefined;
    begun.add(list);
    const startOf = (level: number) =>
      restarts.find(([restarted]) => restarted === level)?.[1] ?? at(level).told?.start ?? 1;
    const numberOf = (level: number): number | undefined => {
      const { number, since, told: { restartsAfter } = {} } = at(level);
      const isAnew = since !== undefined && (restartsAfter === undefined || since < restartsAfter);
      return isAnew ? undefined : number;
    };
    const level = levels.length - 1;
    Object.assign(at(level), { number: (numberOf(level) ?? startOf(level) - 1) + 1, since: undefined });
    for (let deeper = level + 1; deeper < MOST_LEVELS; deeper++) {
      at(deeper).since = Math.min(at(deeper).since ?? level, level);
    }
    const own = levels[level];
    if (!own) return undefined;
    if (own.format === "bullet") return { listId: form, level, label: "•", isBullet: true };
    let isKnown = true;
    const drawn = own.text.replace(/%([1-9])/g, (_, place) => {
      const above = Number(place) - 1;
      const format = own.isDecimal ? "decimal" : (at(above).told?.format ?? "decimal");
      const number = numberAs(numberOf(above) ?? startOf(above), format);
      isKnown &&= number !== undefined;
      return number ?? "";
    });
    const label = drawn.trim();
    if (!isKnown) return { listId: form, level, isBullet: false };
    return label ? { listId: form, level, label, isBullet: false } : undefined;
  };
}

const MOST_LEVELS = 9;

function readLists(xml: string, styles: WordStyles): Map<string, List> {
  const root = childOf(parseXml(xml), "w:numbering");
  const valOf = (element: XmlElement | undefined, name: string) => attributeOf(xml, childOf(element, name), "w:val");
  const named = (name: string) => (root?.children ?? []).filter((child) => child.name === name);
  const forms = new Map(named("w:abstractNum").map((form) => [attributeOf(xml, form, "w:abstractNumId"), form]));
  const numbers = new Map(named("w:num").map((list) => [attributeOf(xml, list, "w:numId") ?? "", list]));
  const readLevel = (level: XmlElement): Level => {
    const [start, restartsAfter] = [valOf(level, "w:start"), valOf(level, "w:lvlRestart")];
    return {
      format: valOf(level, "w:numFmt") ?? "decimal",
      text: decodeXmlText(valOf(level, "w:lvlText") ?? ""),
      ...(start !== undefined && start !== "1" && { start: Number(start) }),
      ...(restartsAfter !== undefined && { restartsAfter: Number(restartsAfter) }),
      ...(childOf(level, "w:isLgl") && { isDecimal: true as const }),
    };
  };

  function readList(list: XmlElement): List {
    let formId = valOf(list, "w:abstractNumId") ?? "";
    // A form may only name the style that holds the real one.
    const link = valOf(forms.get(formId), "w:numStyleLink");
    const linked = link && numbers.get(styles.valueOf(link, "w:pPr", "w:numPr", "w:numId") ?? "");
    if (linked) formId = valOf(linked, "w:abstractNumId") ?? formId;
    const found: List = { form: formId, levels: [], elements: [], styles: new Map(), restarts: [] };
    const take = (level: XmlElement) => {
      const place = Number(attributeOf(xml, level, "w:ilvl"));
      found.levels[place] = readLevel(level);
      found.elements[place] = level;
      const style = valOf(level, "w:pStyle");
      if (style) found.styles.set(style, place);
    };
    for (const child of forms.get(formId)?.children ?? []) if (child.name === "w:lvl") take(child);
    for (const change of list.children.filter(({ name }) => name === "w:lvlOverride")) {
      const start = valOf(change, "w:startOverride");
      if (start !== undefined) found.restarts.push([Number(attributeOf(xml, change, "w:ilvl")), Number(start)]);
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
