/**
 * Writes the words of changed paragraphs. Letters that stayed keep their runs, wherever they stand now; new ones take the
 * look beside them. Fields, bookmarks and whatever else stands among the words stay once and whole.
 */
import type { WordParagraph, WordPiece } from "../../word/paragraphs";
import { textXml } from "../../word/splice-words";
import { attributeOf, childOf, contentOf, decodeXmlText, type XmlElement } from "../../xml";
import type { EditorNode } from "../to-sections";
import { matchLetters } from "./match";
import { restyle } from "./run-look";

export type Marks = NonNullable<EditorNode["marks"]>;
/** A letter and the marks of each one. */
export type Text = { text: string; marks: readonly Marks[] };
export type OldLine = Text & {
  paragraph: WordParagraph /** The new paragraph that stands in its place. */;
  heir?: number | undefined;
};

const NONE: Marks = [];

export function markedText({ content = [] }: EditorNode): Text {
  const marks: Marks[] = [];
  let text = "";
  for (const node of content) {
    const words = node.text ?? "\n";
    text += words;
    for (let index = 0; index < words.length; index++) marks.push(node.marks ?? NONE);
  }
  return { text, marks };
}

export const keyOf = (marks: Marks): string => (marks.length === 0 ? "" : JSON.stringify(marks));

/** `usualLook`: the properties of runs for words without any that stayed beside them. */
export function writeWords(
  xml: string,
  before: readonly OldLine[],
  after: readonly Text[],
  usualLook: (marks: Marks, line: number) => string,
): {
  contents: string[] /** Of each old line that has left no letter and no heir: what it held. */;
  left: WordPiece[][];
} {
  const [old, now] = [before, after].map((lines) => lines.map(({ text }) => text).join(PARAGRAPH)) as [string, string];
  const places = matchLetters(old, now);
  const heirs = new Int32Array(old.length).fill(-1);
  places.forEach((place, at) => {
    if (place >= 0) heirs[place] = at;
  });
  const placed = placePieces(xml, before, heirs, startsOf(after));
  const oldMarks = before.flatMap(({ marks }, index) => (index > 0 ? [NONE, ...marks] : marks));
  const write = createWriter(xml, placed.dissolved);
  let start = 0;
  const contents = after.map(({ text, marks }, line) => {
    const entries: Entry[] = [];
    for (let at = start; at <= start + text.length; at++) {
      for (const piece of placed.silent.get(at) ?? []) entries.push({ piece, text: "", ...standingOf(xml, piece) });
      if (at === start + text.length) break;
      const sign = text.charAt(at - start);
      const wanted = marks[at - start] ?? NONE;
      const place = places[at] ?? -1;
      const origin = place >= 0 ? placed.pieceAt(place) : undefined;
      if (!origin) {
        entries.push({ text: sign, marks: wanted });
        continue;
      }
      const standing = standingOf(xml, origin.piece);
      const had = oldMarks[place] ?? NONE;
      const isSame = had === wanted || LINE_SIGNS.has(sign) || keyOf(had) === keyOf(wanted);
      const look = isSame ? standing.look : restyle(standing.look ?? "", had, wanted);
      // The marks of a line's end tell nothing of the run that it stands in.
      entries.push({ ...standing, ...origin, look, text: sign, ...(!LINE_SIGNS.has(sign) && { marks: wanted }) });
    }
    start += text.length + 1;
    settle(entries, (wanted) => usualLook(wanted, line));
    return write(entries);
  });
  return { contents, left: placed.left };
}

/** No word processor has it inside a paragraph. */
const PARAGRAPH = "\u2029";
/** Their marks are seen by nobody. */
export const LINE_SIGNS: ReadonlySet<string> = new Set(["\n", "\f"]);

const startsOf = (lines: readonly Text[]): number[] => {
  let start = 0;
  return lines.map(({ text }) => {
    start += text.length + 1;
    return start - text.length - 1;
  });
};

/** A letter, or something without words. Without a `look` nobody has settled yet how it is set. */
type Entry = {
  text: string;
  marks?: Marks;
  piece?: WordPiece;
  /** Which letter of its piece it is. */
  offset?: number;
  around?: readonly XmlElement[];
  run?: XmlElement | undefined;
  look?: string | undefined;
};

function standingOf(xml: string, { inside }: WordPiece): Pick<Entry, "around" | "run" | "look"> {
  const run = inside.at(-1)?.name === "w:r" ? inside.at(-1) : undefined;
  const properties = childOf(run, "w:rPr");
  return {
    around: run ? inside.slice(0, -1) : inside,
    run,
    look: run && (properties ? contentOf(xml, properties) : ""),
  };
}

/** New letters go on with the run beside them, if they look like it, and into what stands around both sides. */
function settle(entries: Entry[], usualLook: (marks: Marks) => string): void {
  for (let start = 0; start < entries.length; start++) {
    const first = entries[start];
    if (!first || first.around) continue;
    let end = start + 1;
    while (entries[end] && !entries[end]?.around && entries[end]?.marks === first.marks) end++;
    const [above, below] = [entries.slice(0, start).reverse(), entries.slice(end)];
    const marks = first.marks ?? NONE;
    const isKept = ({ piece }: Entry) => piece !== undefined;
    const outer = above.find(isKept)?.around ?? [];
    const other = below.find(isKept)?.around ?? [];
    const around = outer.filter((element, depth) => element === other[depth]);
    const looksSo = (each: Entry) => hasLook(each) && keyOf(each.marks ?? NONE) === keyOf(marks);
    const model = above.find(looksSo) ?? below.find(looksSo);
    const beside = above.find(hasLook) ?? below.find(hasLook);
    const look = model?.look ?? (beside ? restyle(beside.look ?? "", beside.marks ?? NONE, marks) : usualLook(marks));
    const run = [above[0], below[0]].find(
      (each) => each?.marks !== undefined && each.look === look && isSameList(each.around ?? [], around),
    )?.run;
    for (const entry of entries.slice(start, end)) Object.assign(entry, { around, look, run });
    start = end - 1;
  }
}

/** What has no words may stand in a run as well. */
const hasLook = ({ look, marks }: Entry) => look !== undefined && marks !== undefined;
const isSameList = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every((each, index) => each === other[index]);

/** What can stand around words only once: its second part loses it. */
const ONCE = new Set("w:sdt w:sdtContent w:fldSimple w:smartTag w:customXml".split(" "));

function createWriter(xml: string, dissolved: ReadonlySet<XmlElement>) {
  const closed = new Set<XmlElement>();
  return (entries: readonly Entry[]): string => {
    let written = "";
    let open: XmlElement[] = [];
    let run: { element: XmlElement | undefined; look: string } | undefined;
    let words: Entry[] = [];
    const endWords = () => {
      if (words.length > 0) written += wordsXml(xml, words);
      words = [];
    };
    const endRun = () => {
      endWords();
      if (run) written += "</w:r>";
      run = undefined;
    };
    const enter = (around: readonly XmlElement[]) => {
      const wanted = around.filter(
        (element) => !dissolved.has(element) && !(ONCE.has(element.name) && closed.has(element)),
      );
      if (isSameList(open, wanted)) return;
      endRun();
      let shared = 0;
      while (shared < open.length && open[shared] === wanted[shared]) shared++;
      for (const element of open.slice(shared).reverse()) {
        written += `</${element.name}>`;
        closed.add(element);
      }
      for (const element of wanted.slice(shared)) {
        const head = element.children.filter(({ name }) => name.endsWith("Pr"));
        written +=
          xml.slice(element.start, element.contentStart) + head.map(({ start, end }) => xml.slice(start, end)).join("");
      }
      open = wanted;
    };
    for (const entry of entries) {
      const { text, piece, around = [], look } = entry;
      enter(around);
      if (look === undefined) {
        // It stands between runs.
        endRun();
        if (piece) written += xml.slice(piece.element.start, piece.element.end);
        continue;
      }
      if (!run || run.look !== look || run.element !== entry.run) {
        endRun();
        run = { element: entry.run, look };
        written += entry.run ? xml.slice(entry.run.start, entry.run.contentStart) : "<w:r>";
        if (look) written += `<w:rPr>${look}</w:rPr>`;
      }
      if (text !== "" && !SIGNS[text]) words.push(entry);
      else {
        endWords();
        written += piece ? xml.slice(piece.element.start, piece.element.end) : SIGNS[text];
      }
    }
    enter([]);
    endRun();
    return written;
  };
}

const SIGNS: Record<string, string> = {
  "\t": "<w:tab/>",
  "\n": "<w:br/>",
  "\f": '<w:br w:type="page"/>',
  "\u2011": "<w:noBreakHyphen/>",
};

/** A text that nobody has touched is written as it was. */
function wordsXml(xml: string, words: readonly Entry[]): string {
  const texts: Entry[][] = [];
  let last: WordPiece | undefined;
  for (const word of words) {
    if (texts.length === 0 || (word.piece && last && word.piece !== last)) texts.push([]);
    texts.at(-1)?.push(word);
    last = word.piece ?? last;
  }
  return texts
    .map((text) => {
      const piece = text[0]?.piece;
      const isWhole =
        piece?.text.length === text.length && text.every((word, at) => word.piece === piece && word.offset === at);
      if (piece && isWhole) return xml.slice(piece.element.start, piece.element.end);
      return textXml(text.map((word) => word.text).join(""));
    })
    .join("");
}

type Placed = {
  /** By the place in the new text before which they stand. */
  silent: Map<number, WordPiece[]>;
  pieceAt: (place: number) => { piece: WordPiece; offset: number } | undefined;
  /** Fields whose words somebody has changed: Word would put the old ones back. */
  dissolved: Set<XmlElement>;
  left: WordPiece[][];
};

function placePieces(xml: string, before: readonly OldLine[], heirs: Int32Array, starts: readonly number[]): Placed {
  const silent: Placed["silent"] = new Map();
  const owners: ({ piece: WordPiece; start: number } | undefined)[] = [];
  const put = (at: number, pieces: readonly WordPiece[]) => {
    if (pieces.length > 0) silent.set(at, [...(silent.get(at) ?? []), ...pieces]);
  };
  const gone = changedFields(xml, before, heirs);
  const left: WordPiece[][] = [];
  let start = 0;
  for (const { paragraph, text, heir } of before) {
    let waiting: WordPiece[] = [];
    let last: number | undefined;
    let place = start;
    for (const piece of paragraph.pieces) {
      if (piece.text === "") {
        if (!gone.has(piece.element)) waiting.push(piece);
        continue;
      }
      for (let offset = 0; offset < piece.text.length; offset++, place++) {
        owners[place] = { piece, start: place - offset };
        const at = heirs[place] ?? -1;
        if (at < 0) continue;
        if (last === undefined || at === last + 1) put(at, waiting);
        else {
          const middle = placeBetween(xml, waiting);
          put(last + 1, waiting.slice(0, middle));
          put(at, waiting.slice(middle));
        }
        waiting = [];
        last = at;
      }
    }
    if (last !== undefined) put(last + 1, waiting);
    else if (heir !== undefined) put(starts[heir] ?? 0, waiting);
    left.push(last === undefined && heir === undefined ? waiting : []);
    start += text.length + 1;
  }
  return {
    silent,
    left,
    dissolved: gone,
    pieceAt(place) {
      const owner = owners[place];
      return owner && { piece: owner.piece, offset: place - owner.start };
    },
  };
}

const markOf = (xml: string, { element }: WordPiece) =>
  element.name === "w:fldChar" ? attributeOf(xml, element, "w:fldCharType") : undefined;

/** New words stand outside of fields, behind what ends there and before what begins. */
function placeBetween(xml: string, pieces: readonly WordPiece[]): number {
  const depths = [0];
  for (const piece of pieces) {
    const mark = markOf(xml, piece);
    depths.push((depths.at(-1) ?? 0) + (mark === "begin" ? 1 : mark === "end" ? -1 : 0));
  }
  const least = Math.min(...depths);
  const ends = (piece: WordPiece | undefined) => piece !== undefined && /End$/.test(piece.element.name);
  const places = depths.flatMap((depth, at) => (depth === least ? [at] : []));
  return places.find((at) => !ends(pieces[at])) ?? places.at(-1) ?? 0;
}

/** A form's answer and the words of a link are their own, and a table of contents is more than one line of it. */
const WRITTEN_INTO = /^\s*(?:FORMTEXT|HYPERLINK|TOC|TOA|INDEX)\b/;

/** The marks and instructions of fields whose words have changed. */
function changedFields(xml: string, before: readonly OldLine[], heirs: Int32Array): Set<XmlElement> {
  const gone = new Set<XmlElement>();
  type Field = { own: XmlElement[]; instruction: string; from?: number };
  const open: Field[] = [];
  const simple = new Map<XmlElement, [number, number]>();
  const isChanged = (from: number, to: number, instruction: string) => {
    const kept = Array.from({ length: to - from }, (_, index) => heirs[from + index] ?? -1);
    const isWhole = kept.every((place, index) => place >= 0 && place === (kept[0] ?? 0) + index);
    return to > from && !isWhole && !(WRITTEN_INTO.test(instruction) && kept.some((place) => place >= 0));
  };
  let place = 0;
  for (const { paragraph } of before) {
    for (const piece of paragraph.pieces) {
      const { element, text, inside } = piece;
      const field = open.at(-1);
      const mark = markOf(xml, piece);
      if (mark === "begin") open.push({ own: [element], instruction: "" });
      else if (mark === "end" && field) {
        const { own, instruction, from = place } = open.pop() as Field;
        if (isChanged(from, place, instruction)) for (const each of [...own, element]) gone.add(each);
      } else if (field && field.from === undefined) {
        field.own.push(element);
        if (element.name === "w:instrText") field.instruction += decodeXmlText(contentOf(xml, element));
        if (mark === "separate") field.from = place;
      }
      for (const around of inside) {
        if (around.name === "w:fldSimple") simple.set(around, [simple.get(around)?.[0] ?? place, place + text.length]);
      }
      place += text.length;
    }
    place++;
  }
  for (const [element, [from, to]] of simple) {
    if (isChanged(from, to, decodeXmlText(attributeOf(xml, element, "w:instr") ?? ""))) gone.add(element);
  }
  return gone;
}
