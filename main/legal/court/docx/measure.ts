/** Which typeface, size and spacing Word gives each piece of a paper's text. */
import type { LengthLimit } from "../../../../shared/legal/court-rules/record";
import type { SpacingExemption, SpacingKind } from "../../../../shared/legal/court-rules/spacing-exemptions";
import { attributeOf, childOf, contentOf, decodeXmlText, descendantsOf, type XmlElement } from "../../../../shared/xml";
import type { PaperPart } from "./paper";
import {
  chain,
  childValue,
  type DocxStyleModel,
  faceOf,
  mergePara,
  mergeRun,
  numberOf,
  type ParaProps,
  paraPropsOf,
  type RunProps,
  runPropsOf,
} from "./style-model";

export type MeasuredRun = {
  element: XmlElement;
  /** Its `w:rPr`, if any. */
  properties: XmlElement | undefined;
  text: string;
  face: string | undefined;
  sizePt: number | undefined;
  /** By the paragraph's style; an outline level doesn't count here. */
  heading: boolean;
};

export type MeasuredParagraph = {
  element: XmlElement;
  /** Its `w:pPr`, if any. */
  properties: XmlElement | undefined;
  text: string;
  styleId: string | undefined;
  heading: boolean;
  lineRule: string;
  /** Nothing for a height that is fixed in points. */
  lineMultiple: number | undefined;
  /** How many of its text's sizes a fixed height holds: 24 points are double for 12-point text. */
  fixedMultiple: number | undefined;
  /** Those with visible text, boxes and arrows of picture faces left out. */
  runs: MeasuredRun[];
  /** Stands in for what comes before it, for programs that can't show that. */
  isFallback: boolean;
  /** The notes that it refers to, by the ids of `countNoteWords`. */
  notes: string[];
};

const SINGLE_LINE = 240;
const TWIPS_PER_POINT = 20;
/** Their letters are pictures: a ticked box would turn into "þ" in any other face. */
const PICTURE_FACES = /^(?:Symbol|Webdings|Wingdings(?: [23])?)$/i;

/** Every paragraph with content, those in tables and text boxes included, each with its own runs only. */
export function measurePart(model: DocxStyleModel, part: PaperPart): MeasuredParagraph[] {
  const styleLayers = rememberLayers(model);
  return findParagraphs(part.root).map(({ element, runs, isFallback }) => {
    const { xml } = part;
    const properties = childOf(element, "w:pPr");
    const styleId = childValue(xml, properties, "w:pStyle");
    const style = styleLayers(styleId ?? model.defaultParaStyle);
    const { line = SINGLE_LINE, lineRule = "auto", outline } = mergePara([style.para, paraPropsOf(xml, properties)]);
    const texts = runs.map((run) => textOfRun(xml, run));
    const measured = runs.flatMap((run, place) => {
      const text = texts[place] ?? "";
      if (text.trim() === "") return [];
      const own = childOf(run, "w:rPr");
      const characterStyle = childValue(xml, own, "w:rStyle");
      const merged = mergeRun([style.run, ...styleLayers.character(characterStyle), runPropsOf(xml, own)]);
      const face = faceOf(model, merged);
      if (face && PICTURE_FACES.test(face)) return [];
      const sizePt = merged.sizeHalfPt === undefined ? undefined : merged.sizeHalfPt / 2;
      return { element: run, properties: own, text, face, sizePt, heading: style.heading };
    });
    const largestPt = measured.reduce((largest, { sizePt = 0 }) => Math.max(largest, sizePt), 0);
    return {
      element,
      properties,
      text: texts.join(""),
      styleId,
      heading: style.heading || outline === true,
      lineRule,
      lineMultiple: lineRule === "auto" ? line / SINGLE_LINE : undefined,
      fixedMultiple: lineRule === "exact" && largestPt > 0 ? line / TWIPS_PER_POINT / largestPt : undefined,
      runs: measured,
      isFallback,
      notes: runs.flatMap((run) =>
        run.children
          .filter(({ name }) => name === "w:footnoteReference" || name === "w:endnoteReference")
          .map((reference) => noteId(reference.name, attributeOf(xml, reference, "w:id"))),
      ),
    };
  });
}

function noteId(reference: string, id = ""): string {
  return `${reference} ${id}`;
}

/** How many words each note of a part has. */
export function countNoteWords({ xml, root }: PaperPart): Map<string, number> {
  return new Map(
    ["w:footnote", "w:endnote"].flatMap((name) =>
      descendantsOf(root, name).map((note) => {
        const texts = descendantsOf(note, "w:p").map((paragraph) =>
          descendantsOf(paragraph, "w:r")
            .map((run) => textOfRun(xml, run))
            .join(""),
        );
        return [noteId(`${name}Reference`, attributeOf(xml, note, "w:id")), countWords(texts.join(" "))];
      }),
    ),
  );
}

type StyleLayers = { run: RunProps; para: ParaProps; heading: boolean };

/** Papers have thousands of paragraphs in a handful of styles. */
function rememberLayers(model: DocxStyleModel) {
  const known = new Map<string | undefined, StyleLayers>();
  const paragraphLayers = (styleId: string | undefined): StyleLayers => {
    let layers = known.get(styleId);
    if (!layers) {
      const styles = chain(model, styleId);
      layers = {
        run: mergeRun([model.defaults.run, ...styles.map(({ run }) => run)]),
        para: mergePara([model.defaults.para, ...styles.map(({ para }) => para)]),
        heading: styles.some(({ heading }) => heading),
      };
      known.set(styleId, layers);
    }
    return layers;
  };
  const character = (styleId: string | undefined) => (styleId ? chain(model, styleId).map(({ run }) => run) : []);
  return Object.assign(paragraphLayers, { character });
}

type FoundParagraph = { element: XmlElement; runs: XmlElement[]; isFallback: boolean };

function findParagraphs(root: XmlElement): FoundParagraph[] {
  const found: FoundParagraph[] = [];
  const visit = (parent: XmlElement, paragraph: FoundParagraph | undefined, isFallback: boolean): void => {
    for (const element of parent.children) {
      if (element.name === "w:p" && element.contentStart < element.end) {
        const own = { element, runs: [], isFallback };
        found.push(own);
        visit(element, own, isFallback);
      } else if (element.name !== "w:pPr" && element.name !== "w:rPr" && element.children.length > 0) {
        if (element.name === "w:r") paragraph?.runs.push(element);
        visit(element, paragraph, isFallback || element.name === "mc:Fallback");
      }
    }
  };
  visit(root, undefined, false);
  return found;
}

function textOfRun(xml: string, run: XmlElement): string {
  const texts = run.children.filter(({ name }) => name === "w:t").map((element) => contentOf(xml, element));
  return decodeXmlText(texts.join(""));
}

/** The paragraph styles that the document builders give to parts of a paper that may be single-spaced. */
const KIND_BY_STYLE = new Map<string | undefined, SpacingKind>([
  ...[1, 2, 3, 4, 5, 6].map((level) => [`Heading${level}`, "heading"] as const),
  // Tables repeat what stands as a heading, and are no text.
  ...[1, 2, 3, 4, 5, 6].map((level) => [`TOC${level}`, "heading"] as const),
  ["TableofAuthorities", "heading"],
  ["Quote", "quote"],
  ["FootnoteText", "footnote"],
  ["TolvoCaption", "caption"],
  ["TolvoSignature", "signature"],
  ["TolvoCertificateOfService", "certificateOfService"],
  ["TolvoServiceList", "serviceList"],
]);

export function isExemptFromSpacing(
  { styleId, heading, text }: MeasuredParagraph,
  exemptions: readonly SpacingExemption[],
): boolean {
  // Rules on spacing speak of the text; a table would fall apart.
  if (styleId === "TableText") return true;
  const kind = KIND_BY_STYLE.get(styleId) ?? (heading ? "heading" : undefined);
  return exemptions.some(
    (exemption) => exemption.kind === kind && (!exemption.minWords || countWords(text) >= exemption.minWords),
  );
}

/** The height of the empty paragraph by which the builders make the first page start lower. */
export function firstPageBandTwips({ xml, root }: PaperPart): number {
  const body = descendantsOf(root, "w:body")[0];
  const first = body && descendantsOf(body, "w:p")[0];
  const properties = childOf(first, "w:pPr");
  if (!first || childValue(xml, properties, "w:pStyle") !== "CourtFirstPageSpace") return 0;
  const spacing = childOf(properties, "w:spacing");
  if (attributeOf(xml, spacing, "w:lineRule") !== "exact" || descendantsOf(first, "w:t").length > 0) return 0;
  return Math.max(0, numberOf(attributeOf(xml, spacing, "w:line")) ?? 0);
}

export function countWords(text: string): number {
  return text.match(/\S+/g)?.length ?? 0;
}

const TABLES = ["table of contents", "table of citations", "table of authorities"];
/** Parts of a brief that both their heading and a rule that leaves them out call so. */
const APART = ["disclosure statement", "oral argument", "addendum", "proof of service"];

/** How many words count toward a limit, given what its rule leaves out. Notes count, unless it names them. */
export function countWordsOfPaper(
  paragraphs: readonly MeasuredParagraph[],
  noteWords: ReadonlyMap<string, number>,
  excludes: LengthLimit["excludes"],
): number {
  const counted = countedParagraphs(paragraphs, excludes);
  const notes = /\b(?:foot|end)?notes?\b/i.test(excludes ?? "") ? [] : counted.flatMap((paragraph) => paragraph.notes);
  const ofNotes = [...new Set(notes)].reduce((sum, note) => sum + (noteWords.get(note) ?? 0), 0);
  return counted.reduce((sum, { text }) => sum + countWords(text), ofNotes);
}

function countedParagraphs(
  paragraphs: readonly MeasuredParagraph[],
  excludes: LengthLimit["excludes"],
): MeasuredParagraph[] {
  const rule = excludes?.toLowerCase() ?? "";
  const dropsCaption = rule.includes("caption") || rule.includes("cover page");
  const dropsSignature = rule.includes("signature");
  const dropsCertificates = rule.includes("certificate");
  const dropsTables = rule.includes("tables") || TABLES.some((table) => rule.includes(table));
  const apart = APART.filter((part) => rule.includes(part));

  const counted: MeasuredParagraph[] = [];
  let hasHeading = false;
  let isSignature = false;
  let section: "body" | "certificate" | "tables" | "apart" = "body";
  for (const paragraph of paragraphs) {
    const { text, heading } = paragraph;
    const words = text.trim();
    const lower = words.toLowerCase();
    if (heading) {
      hasHeading = true;
      isSignature = false;
      const isTable = TABLES.some((table) => lower.includes(table));
      // "The addendum bars her claim." is a point of the argument.
      const isApart = apart.some((part) => lower.startsWith(part) || lower.endsWith(part));
      section = lower.includes("certificate") ? "certificate" : isTable ? "tables" : isApart ? "apart" : "body";
    }
    if (words === "" || section === "apart" || (dropsCaption && !hasHeading)) continue;
    if (lower.startsWith("respectfully submitted")) isSignature = true;
    if (dropsSignature && isSignature) continue;
    if ((dropsCertificates && section === "certificate") || (dropsTables && section === "tables")) continue;
    counted.push(paragraph);
  }
  return counted;
}
