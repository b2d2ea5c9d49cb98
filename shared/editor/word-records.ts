/**
 * A Word file that our builder made keeps the records of its caption, signature and the like, with hidden bookmarks
 * around what was made from each. Whoever changes other words in Word loses none of them.
 */
import { attributeOf, contentOf, decodeXmlText, descendantsOf, type XmlElement } from "../xml";
import { sectionsToBlocks } from "./from-sections";
import type { PaperSpec } from "./paper";
import type { EditorNode } from "./to-sections";
import type { WordRecord } from "./word-blocks";
import { bodyOf } from "./word-obstacles";

/** What a file says of itself; `records` are the letters of each record as they were built. */
export type KnownPaper = { spec: PaperSpec; records: readonly string[] };

type Region = { start: number; end: number; node: EditorNode; letters: string; found: string; record?: WordRecord };

export type Records = {
  /** The record where its first words stand. Its further paragraphs and tables belong to it. */
  take: (element: XmlElement) => WordRecord | "more of it" | undefined;
  isChanged: () => boolean;
};

const RECORD_TYPES = [
  "courtCaption",
  "authorities",
  "courtWherefore",
  "fieldGrid",
  "checkboxGroup",
  "courtSignature",
  "courtCertificate",
];
/** Text in these styles belongs to a record; outside of its bookmarks nobody knows to which. */
const OWN_STYLES = /<w:pStyle w:val="(?:TolvoCaption|TolvoSignature|TolvoCertificateOfService|TolvoServiceList)"/;

/** Where the parts stand that were made from records, by the records' places in the paper. */
function findMarks(xml: string, body: XmlElement) {
  const ends = new Map(descendantsOf(body, "w:bookmarkEnd").map((end) => [attributeOf(xml, end, "w:id"), end.start]));
  return descendantsOf(body, "w:bookmarkStart").flatMap((mark) => {
    const number = /^_TolvoPart(\d+)$/.exec(attributeOf(xml, mark, "w:name") ?? "")?.[1];
    const end = ends.get(attributeOf(xml, mark, "w:id"));
    return number && end !== undefined ? [{ place: Number(number) - 1, start: mark.end, end }] : [];
  });
}

/** The letters of each record as this version of the paper has them. */
export function lettersOfRecords(xml: string): string[] {
  const body = bodyOf(xml);
  if (!body) return [];
  const [marks, texts] = [findMarks(xml, body), descendantsOf(body, "w:t")];
  return marks.map((_, place) => {
    const { start, end } = marks.find((mark) => mark.place === place) ?? { start: 0, end: 0 };
    const inside = texts.filter((text) => text.start >= start && text.end <= end);
    return plainLetters(inside.map((text) => decodeXmlText(contentOf(xml, text))).join(""));
  });
}

const plainLetters = (text: string) => text.replace(/\s+/g, "");

export function readRecords(xml: string, body: XmlElement, { spec, records }: KnownPaper): Records {
  const blocks = sectionsToBlocks(spec.sections).filter(({ type }) => RECORD_TYPES.includes(type));
  const regions = findMarks(xml, body).flatMap(({ place, start, end }): Region[] => {
    const [block, letters] = [blocks[place], records[place]];
    if (!block || letters === undefined) return [];
    const { section: _, ...attrs } = block.attrs ?? {};
    return [{ start, end, node: { ...block, attrs }, letters, found: "" }];
  });
  let hasLoose = blocks.length !== records.length;

  return {
    take(element) {
      const texts = descendantsOf(element, "w:t");
      const region = regions.find(({ start, end }) =>
        texts.length > 0
          ? texts.some((text) => text.start >= start && text.end <= end)
          : element.end > start && element.start < end,
      );
      if (!region) {
        hasLoose ||= texts.length > 0 && OWN_STYLES.test(contentOf(xml, element));
        return undefined;
      }
      region.found += texts.map((text) => decodeXmlText(contentOf(xml, text))).join("");
      if (region.record) {
        region.record.end = element.end;
        return "more of it";
      }
      region.record = { node: region.node, start: element.start, end: element.end };
      return region.record;
    },
    isChanged: () => hasLoose || regions.some(({ letters, found }) => plainLetters(found) !== letters),
  };
}
