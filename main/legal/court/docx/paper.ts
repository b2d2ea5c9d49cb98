/** A Word file whose parts are read on demand, and which can be looked at with some of them changed. */
import { parseXml, type XmlElement } from "../../../../shared/xml";
import { openWordFile } from "../../word/docx-parts";

export const DOCUMENT = "word/document.xml";

export type PaperPart = { name: string; xml: string; root: XmlElement };

export type CourtPaper = {
  names: readonly string[];
  text(name: string): string | undefined;
  /** Nothing when the part is missing or is no XML. */
  part(name: string): PaperPart | undefined;
};

/** Nothing when the file is no container. */
export function openPaper(bytes: Uint8Array): CourtPaper | undefined {
  const file = openWordFile(bytes);
  if (!file) return undefined;
  const text = remember(file.text);
  return { names: file.names, text, part: remember((name) => parsePart(name, text(name))) };
}

/** The same paper with new texts for some parts; those that it lacks come last. */
export function amendPaper(paper: CourtPaper, texts: ReadonlyMap<string, string>): CourtPaper {
  const added = [...texts.keys()].filter((name) => !paper.names.includes(name));
  const parseNew = remember((name) => parsePart(name, texts.get(name)));
  return {
    names: [...paper.names, ...added],
    text: (name) => texts.get(name) ?? paper.text(name),
    part: (name) => (texts.has(name) ? parseNew(name) : paper.part(name)),
  };
}

function parsePart(name: string, xml: string | undefined): PaperPart | undefined {
  const root = xml === undefined ? undefined : parseXml(xml);
  return xml === undefined || !root ? undefined : { name, xml, root };
}

function remember<Value>(read: (name: string) => Value): (name: string) => Value {
  const known = new Map<string, Value>();
  return (name) => {
    if (!known.has(name)) known.set(name, read(name));
    return known.get(name) as Value;
  };
}
