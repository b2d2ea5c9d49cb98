/** Lists that somebody made in the editor become lists of the Word file: in the form of those it has, or in a new one. */
import { childOf, escapeXml, parseXml, type XmlElement } from "../../xml";
import { applyEdits, insert } from "../../xml-edits";
import { NUMBERING, type PartText } from "../word-file";
import type { ParagraphLook } from "../word-look";
import type { OldText } from "./blocks";
import type { Surroundings } from "./flat";
import { setProperties } from "./properties";

type Listed = NonNullable<Surroundings["listed"]>;
type Numbered = { numId: string; level: number };

const TYPES = "[Content_Types].xml";
const LINKS = "word/_rels/document.xml.rels";
const MAIN = "http://schemas.openxmlformats.org/wordprocessingml/2006/main";
const OFFICE = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";

const numberOf = (line: OldText | undefined) => (line?.node.attrs.look as ParagraphLook | null)?.number;

export function createLists(textOf: PartText, old: readonly OldText[]) {
  const original = textOf(NUMBERING);
  let xml = original ?? `<w:numbering xmlns:w="${MAIN}"></w:numbering>`;
  const made = new Map<number, Numbered>();

  /** A paragraph of the file that is marked so already. */
  const isSo = (line: OldText | undefined, { isBullet, level }: Listed) => {
    const levels = numberOf(line)?.levels;
    const own = levels?.at(-1);
    return Boolean(own) && levels?.length === level + 1 && (own?.format === "bullet") === isBullet;
  };

  function numberedAs(listed: Listed): Numbered {
    const known = made.get(listed.list);
    if (known) return { ...known, level: listed.level };
    const model = old.find((line) => isSo(line, { ...listed, level: 0 }) && isPlain(line, listed.isBullet));
    const numId = listed.isBullet && model ? numberOf(model)?.list : addList(listed, numberOf(model)?.form);
    const numbered = { numId: numId ?? "1", level: listed.level };
    made.set(listed.list, numbered);
    return numbered;
  }

  /** It counts by itself, from its own beginning. */
  function addList({ isBullet, start }: Listed, form: string | undefined): string {
    const root = childOf(parseXml(xml), "w:numbering");
    const idOf = (element: XmlElement) =>
      Number(/w:(?:abstractNumId|numId)="(\d+)"/.exec(xml.slice(element.start, element.contentStart))?.[1]);
    const named = (name: string) => root?.children.filter((child) => child.name === name) ?? [];
    const next = (name: string) => Math.max(0, ...named(name).map(idOf)) + 1;
    const [numId, ownForm] = [next("w:num"), form ?? String(next("w:abstractNum"))];
    const end = root?.contentEnd ?? xml.length;
    const firstList = named("w:num")[0]?.start ?? named("w:abstractNum").at(-1)?.end ?? end;
    const restart = isBullet ? "" : `<w:lvlOverride w:ilvl="0"><w:startOverride w:val="${start}"/></w:lvlOverride>`;
    const list = `<w:num w:numId="${numId}"><w:abstractNumId w:val="${escapeXml(ownForm)}"/>${restart}</w:num>`;
    const lastList = named("w:num").at(-1)?.end ?? firstList;
    xml = applyEdits(xml, [...(form ? [] : [insert(firstList, formXml(ownForm, isBullet))]), insert(lastList, list)]);
    return String(numId);
  }

  return {
    isSo,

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
      if (xml === original || made.size === 0) return changed;
      changed.set(NUMBERING, xml);
      if (original !== undefined) return changed;
      const within = (part: string, element: string, text: string) =>
        changed.set(part, (textOf(part) ?? "").replace(`</${element}>`, `${text}</${element}>`));
      const type = "application/vnd.openxmlformats-officedocument.wordprocessingml.numbering+xml";
      within(TYPES, "Types", `<Override PartName="/${NUMBERING}" ContentType="${type}"/>`);
      within(LINKS, "Relationships", `<Relationship Id="rIdLists" Type="${OFFICE}/numbering" Target="numbering.xml"/>`);
      return changed;
    },
  };
}

const isPlain = (line: OldText, isBullet: boolean) => isBullet || numberOf(line)?.levels[0]?.text === "%1.";

function formXml(id: string, isBullet: boolean): string {
  const levels = Array.from({ length: 9 }, (_, at) => {
    const [format, text] = isBullet ? ["bullet", "•"] : ["decimal", `%${at + 1}.`];
    const indent = `<w:pPr><w:ind w:left="${720 * (at + 1)}" w:hanging="360"/></w:pPr>`;
    return `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/><w:lvlJc w:val="left"/>${indent}</w:lvl>`;
  });
  return `<w:abstractNum w:abstractNumId="${id}"><w:multiLevelType w:val="hybridMultilevel"/>${levels.join("")}</w:abstractNum>`;
}
