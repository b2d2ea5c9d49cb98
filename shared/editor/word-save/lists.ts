/** Lists that somebody made in the editor become lists of the Word file: in the form of those it has, or in a new one. */
import { attributeOf, childOf, escapeXml, parseXml, type XmlElement } from "../../xml";
import { applyEdits, insert } from "../../xml-edits";
import { NUMBERING, type PartText } from "../word-file";
import type { ParagraphLook } from "../word-look";
import { isCountedWith, type NumberPlace, readNumbering } from "../word-numbering";
import type { WordStyles } from "../word-styles";
import type { Surroundings } from "./flat";
import type { OldText } from "./old-blocks";
import { setProperties } from "./properties";

type Listed = NonNullable<Surroundings["listed"]>;
/**
 * `numId` names a `w:num` of the numbering part; `level` counts from 0, as `w:ilvl` does.
 */
type Numbered = { numId: string; level: number };

const TYPES = "[Content_Types].xml";
const LINKS = "word/_rels/document.xml.rels";
const MAIN = "http://schemas.openxmlformats.org/wordprocessingml/2006/main";
const OFFICE = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";

const numberOf = (line: OldText | undefined) => (line?.node.attrs.look as ParagraphLook | null)?.number;

/**
 * Keeps the numbering part as text in `xml`, which grows while paragraphs are written.
 * `changedParts` has to be called after the last `enter` and `numberFor`, or their lists are
 * missing from the result.
 */
export function createLists(textOf: PartText, old: readonly OldText[], styles: WordStyles) {
  const original = textOf(NUMBERING);
  let xml = original ?? `<w:numbering xmlns:w="${MAIN}"></w:numbering>`;
  const made = new Map<number, Numbered>();

  /** A paragraph of the file that is marked so already. */
  const isSo = (line: OldText | undefined, { isBullet, level }: Listed) => {
    // The look tells one entry for each level down to the paragraph's own: an item at level 2 has
    // three, and the last one is its own.
    const levels = numberOf(line)?.levels;
    const own = levels?.at(-1);
    return Boolean(own) && levels?.length === level + 1 && (own?.format === "bullet") === isBullet;
  };

  // The first item of a list decides on its `w:num`; later ones share it and differ only in their
  // level, so that they count on together.
  function numberedAs(listed: Listed): Numbered {
    const known = made.get(listed.list);
    if (known) return { ...known, level: listed.level };
    // The model is sought at the outermost level, even if the item stands deeper, since the whole
    // form is taken from it.
    const model = old.find((line) => isSo(line, { ...listed, level: 0 }) && isPlain(line, listed.isBullet));
    const { list, form } = numberOf(model) ?? {};
    // Bullets have no count to disturb, so they can join a list of the file if its form has the
    // level. A numbered list gets one of its own in any case.
    const isEnough = listed.isBullet && levelsOf(form).includes(levelStart(listed.level));
    const numId = isEnough ? list : addList(listed, form);
    const numbered = { numId: numId ?? "1", level: listed.level };
    made.set(listed.list, numbered);
    return numbered;
  }

  /** It counts by itself, from its own beginning: in the form of another list it would go on with that one's count. */
  function addList({ isBullet, level, start }: Listed, like: string | undefined): string {
    const known = levelsOf(like);
    // Many a file tells only of the outermost one.
    const more = ownLevels(isBullet).filter((_, at) => !known.includes(levelStart(at)));
    // Only the level of the item met first gets the start; the others begin as their form says.
    return addNum(addForm(known + more.join("")), isBullet ? [] : [[level, start]]);
  }

  // The levels of a form as XML, ready to be copied into a new one; empty if there is no such
  // form.
  function levelsOf(id: string | undefined): string {
    const form = named("w:abstractNum").find((each) => attributeOf(xml, each, "w:abstractNumId") === id);
    const levels = form?.children.filter(({ name }) => name === "w:lvl") ?? [];
    // A style belongs to one list only.
    return levels.map(({ start, end }) => xml.slice(start, end).replace(/<w:pStyle [^>]*\/>/, "")).join("");
  }

  // Parsed anew at each call, because every insertion shifts the positions. An element found here
  // must not be used after the next change of `xml`.
  const named = (name: string): XmlElement[] =>
    childOf(parseXml(xml), "w:numbering")?.children.filter((child) => child.name === name) ?? [];
  // One more than the highest: 0 and 3 give 4, and none at all gives 1. It is never 0, which as a
  // `w:numId` means no list in Word.
  const nextId = (name: string): string => {
    const ids = named(name).map((element) => Number(attributeOf(xml, element, `${name}Id`)));
    return String(Math.max(0, ...ids.filter(Number.isFinite)) + 1);
  };
  const endOfLists = () => childOf(parseXml(xml), "w:numbering")?.contentEnd ?? xml.length;

  function addForm(levels: string): string {
    const id = nextId("w:abstractNum");
    // The schema wants every `w:abstractNum` before the first `w:num`.
    const place = named("w:num")[0]?.start ?? named("w:abstractNum").at(-1)?.end ?? endOfLists();
    xml = applyEdits(xml, [insert(place, `${formStart(id)}${levels}</w:abstractNum>`)]);
    return id;
  }

  // A restart of [0, 5] lets the outermost level of this list begin at 5, while other lists of the
  // same form keep their start.
  function addNum(form: string, restarts: readonly [level: number, start: number][]): string {
    const id = nextId("w:num");
    const place = named("w:num").at(-1)?.end ?? named("w:abstractNum").at(-1)?.end ?? endOfLists();
    const overrides = restarts.map(
      ([level, start]) =>
        `<w:lvlOverride w:ilvl="${Number(level)}"><w:startOverride w:val="${Number(start)}"/></w:lvlOverride>`,
    );
    const list = `<w:num w:numId="${id}"><w:abstractNumId w:val="${escapeXml(form)}"/>${overrides.join("")}</w:num>`;
    xml = applyEdits(xml, [insert(place, list)]);
    return id;
  }

  /** Forms and lists of other papers, by their names there. */
  const foreignForms = new Map<string, { id: string; levels: NumberPlace["levels"] }>();
  // Filled once for each list, so its restarts are written only with its first paragraph.
  const foreignLists = new Map<string, string>();

  // Built from the part as it was read, so lists that are added later don't pass for the file's
  // own.
  const isOfFile = isCountedWith([
    ...old.flatMap((line) => numberOf(line) ?? []),
    ...readNumbering(original ?? "", styles).lists(),
  ]);

  // Lists that shared a form in the other paper share one here too. The form is first added empty
  // and then rewritten with each paragraph: "1." tells of level 0, and a later "1.1" adds level 1.
  function foreignList({ list, form, levels, restarts = [] }: NumberPlace): string {
    const known = foreignForms.get(form) ?? { id: addForm(""), levels: [] };
    foreignForms.set(form, known);
    // Each paragraph tells of the levels that those before it have not told.
    levels.forEach((level, at) => {
      if (level) known.levels[at] = level;
    });
    // `Array.from` also visits the holes, where `map` would skip them; a level nobody has told of
    // is thus written with defaults, and each index stays its `w:ilvl`.
    const [start, all] = [formStart(known.id), Array.from(known.levels, levelXml).join("")];
    const from = xml.indexOf(start) + start.length;
    xml = xml.slice(0, from) + all + xml.slice(xml.indexOf("</w:abstractNum>", from));
    const numId = foreignLists.get(list) ?? addNum(known.id, restarts);
    foreignLists.set(list, numId);
    return numId;
  }

  return {
    /** For a numbered paragraph of another paper: it is counted here as it was there. */
    numberFor(number: NumberPlace): string {
      // A list once taken over stays so, that its later paragraphs don't end up in another one.
      const isForeign = foreignLists.has(number.list) || !isOfFile(number);
      const list = isForeign ? foreignList(number) : number.list;
      return `<w:numPr><w:ilvl w:val="${number.levels.length - 1}"/><w:numId w:val="${escapeXml(list)}"/></w:numPr>`;
    },

    /** The properties of a paragraph that is an item now. */
    enter(properties: string, listed: Listed): string {
      const { numId, level } = numberedAs(listed);
      return setProperties("w:pPr", properties, {
        "w:numPr": `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${numId}"/></w:numPr>`,
        // The list has indents of its own.
        "w:ind": "",
      });
    },

    changedParts(): Map<string, string> {
      const changed = new Map<string, string>();
      // Where the file had no numbering part, `xml` differs from the start; the second test keeps
      // an empty part from being added for nothing.
      if (xml === original || made.size + foreignLists.size === 0) return changed;
      changed.set(NUMBERING, xml);
      if (original !== undefined) return changed;
      // Word finds a new part only if its content type is declared and the document links to it. A
      // file that had the part has both already.
      const within = (part: string, element: string, text: string) =>
        changed.set(part, (textOf(part) ?? "").replace(`</${element}>`, `${text}</${element}>`));
      const type = "application/vnd.openxmlformats-officedocument.wordprocessingml.numbering+xml";
      within(TYPES, "Types", `<Override PartName="/${NUMBERING}" ContentType="${type}"/>`);
      within(LINKS, "Relationships", `<Relationship Id="rIdLists" Type="${OFFICE}/numbering" Target="numbering.xml"/>`);
      return changed;
    },
  };
}

/**
 * Numbers such as "(a)" or "Article 1" are no model for an ordinary list; only a bare count with a
 * full stop is.
 */
const isPlain = (line: OldText, isBullet: boolean) => isBullet || numberOf(line)?.levels[0]?.text === "%1.";

/**
 * `foreignList` also searches for this text to find the form again, so it must come out the same
 * for the same id.
 */
const formStart = (id: string) => `<w:abstractNum w:abstractNumId="${id}"><w:multiLevelType w:val="hybridMultilevel"/>`;

/**
 * Left open, because further attributes may follow in Word's own levels. It both writes levels and
 * finds them, so the two uses must agree.
 */
const levelStart = (level: number) => `<w:lvl w:ilvl="${level}"`;

/**
 * Nine levels are the most that Word has. Each is half an inch (720 twips) further in: the third
 * has its text at 2160, its sign at 1800, and counts by "%3.".
 */
function ownLevels(isBullet: boolean): string[] {
  return Array.from({ length: 9 }, (_, at) => {
    const [format, text] = isBullet ? ["bullet", "•"] : ["decimal", `%${at + 1}.`];
    const indent = `<w:pPr><w:ind w:left="${720 * (at + 1)}" w:hanging="360"/></w:pPr>`;
    return `${levelStart(at)}><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/><w:lvlJc w:val="left"/>${indent}</w:lvl>`;
  });
}

/** Dots of a special typeface mean nothing in another one. */
const SPECIAL_SIGN = /[\ue000-\uf8ff]/g;

function levelXml(level: NumberPlace["levels"][number] | undefined, at: number): string {
  const { format, text, start = 1, restartsAfter, isDecimal } = level ?? { format: "decimal", text: `%${at + 1}.` };
  // A 0 must be written, since it means that the level never restarts; without the element Word
  // restarts it after any higher level.
  const restart = restartsAfter === undefined ? "" : `<w:lvlRestart w:val="${Number(restartsAfter)}"/>`;
  const words = escapeXml(String(text).replace(SPECIAL_SIGN, "•"));
  // The order of the elements is that of the schema. No indents are given here, unlike in
  // `ownLevels`.
  return `<w:lvl w:ilvl="${at}"><w:start w:val="${Number(start)}"/><w:numFmt w:val="${escapeXml(String(format))}"/>${restart}${isDecimal ? "<w:isLgl/>" : ""}<w:lvlText w:val="${words}"/><w:lvlJc w:val="left"/></w:lvl>`;
}
