/** Gives the sections of a paper the court's paper size and margins, and its pages numbers. */
import { type PageMargins, pageMargins, TWIPS_PER_INCH } from "../../../../shared/legal/court-rules/paper-and-margins";
import type { CourtFormatRecord } from "../../../../shared/legal/court-rules/record";
import { attributeOf, childOf, type XmlElement } from "../../../../shared/xml";
import { type Edit, insert, isSingleTag, placeBefore, replace, setAttr, setChild } from "../../../../shared/xml-edits";
import { isOtherPaper, MARGIN_TOLERANCE_TWIPS, marginTwips, SIDES, sectionPaper, sectionsOf } from "./check-page";
import { fontsTag, type RunTargets, sizeTags } from "./conform-text";
import { firstPageBandTwips } from "./measure";
import { type CourtPaper, DOCUMENT, type PaperPart } from "./paper";

/**
 * The children of w:sectPr stand in a fixed order in WordprocessingML. These names follow the
 * margins, so a new w:pgMar goes before the first of them that is present.
 */
const AFTER_PAGE_MARGINS =
  "paperSrc pgBorders lnNumType pgNumType cols formProt vAlign noEndnote titlePg textDirection bidi rtlGutter docGrid printerSettings sectPrChange"
    .split(" ")
    .map((name) => `w:${name}`);
/**
 * The page size stands ahead of the margins, so its list of followers starts with w:pgMar.
 */
const AFTER_PAGE_SIZE = ["w:pgMar", ...AFTER_PAGE_MARGINS];
/**
 * Starting point for a section that states no margins. The sides are zero so that each one the
 * court requires is then raised, while header, footer and gutter keep the values given here.
 */
const NO_MARGINS =
  '<w:pgMar w:top="0" w:right="0" w:bottom="0" w:left="0" w:header="720" w:footer="720" w:gutter="0"/>';

export function conformSections(part: PaperPart, record: CourtFormatRecord): Edit[] {
  const margins = pageMargins(record.margins);
  // Only the first section holds the first page of the paper, so place 0 alone may get the deeper
  // top margin.
  return sectionsOf(part).flatMap((section, place) => [
    ...conformPaper(part.xml, section, record.paperSize),
    ...(margins ? conformMargins(part, section, margins, place === 0) : []),
  ]);
}

function conformPaper(xml: string, section: XmlElement, paperSize: string | null): Edit[] {
  const paper = sectionPaper(xml, section, paperSize);
  // A size that already suits is left alone. A section that states none gets one written out, even
  // though nothing in it is wrong.
  if (!paper || (childOf(section, "w:pgSz") && !isOtherPaper(xml, section, paperSize))) return [];
  const size = `<w:pgSz w:w="${paper.width}" w:h="${paper.height}"${paper.isTurned ? ' w:orient="landscape"' : ""}/>`;
  return [setChild(section, "w:pgSz", size, AFTER_PAGE_SIZE)];
}

/** Margins are only ever widened. */
function conformMargins(part: PaperPart, section: XmlElement, margins: PageMargins, isFirst: boolean): Edit[] {
  const old = childOf(section, "w:pgMar");
  // Only the opening tag is taken. A w:pgMar written with a separate closing tag therefore keeps
  // that closing tag when the text is put back.
  const before = old ? part.xml.slice(old.start, old.contentStart) : NO_MARGINS;
  let after = before;
  for (const side of SIDES) {
    const startsLower = isFirst && side === "top" && margins.firstPageTop > margins.top;
    // The first page's text may start lower than the other pages' top margin. The space
    // firstPageBandTwips measures already counts towards that, so only the rest is asked of the
    // margin: 2 inches with no such space gives 2880 twips.
    const below = startsLower ? Math.ceil(margins.firstPageTop * TWIPS_PER_INCH) - firstPageBandTwips(part) : 0;
    // Rounded up, since rounding down would leave a margin a fraction short of what the court
    // requires.
    const need = Math.max(Math.ceil(margins[side] * TWIPS_PER_INCH), below);
    const current = old ? marginTwips(part.xml, section, side) : 0;
    // A side that can't be read is set as if it were too narrow. One within the tolerance stays as
    // it is, so tiny differences cause no edit.
    if (current === undefined || current + MARGIN_TOLERANCE_TWIPS < need) after = setAttr(after, `w:${side}`, need);
  }
  // No edit when no side changed. That also leaves a section without w:pgMar as it is when nothing
  // is required of it.
  if (after === before) return [];
  if (old) return [{ start: old.start, end: old.contentStart, text: after }];
  return [insert(placeBefore(section, AFTER_PAGE_MARGINS), after)];
}

const W_NS = "http://schemas.openxmlformats.org/wordprocessingml/2006/main";
const R_NS = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
const FOOTER_REL = `${R_NS}/footer`;
const FOOTER_CT = "application/vnd.openxmlformats-officedocument.wordprocessingml.footer+xml";
const RELATIONS = "word/_rels/document.xml.rels";
const CONTENT_TYPES = "[Content_Types].xml";

/**
 * Edits are kept by the name of the part they change. A new part is stored as its whole text.
 */
type PaperChanges = { edits: Map<string, Edit[]>; newParts: Map<string, string> };

/** Adds a number to every footer in use, and one new footer where no earlier section hands one on. */
export function addPageNumbers(paper: CourtPaper, document: PaperPart, targets: RunTargets): PaperChanges {
  const changes: PaperChanges = { edits: new Map(), newParts: new Map() };
  const relations = paper.part(RELATIONS);
  const types = paper.part(CONTENT_TYPES);
  // A new footer needs an entry in both parts, so without either of them the paper gets no numbers
  // at all.
  if (!relations || !types) return changes;

  const number = pageNumberParagraph(targets);
  // Tells whether the reference leads to a footer that exists. Sections may share one footer part,
  // so its edit is recorded once under the part's name and the number isn't added twice.
  const addNumber = (reference: XmlElement | undefined): boolean => {
    const target = footerOf(relations, attributeOf(document.xml, reference, "r:id"));
    const footer = target === undefined ? undefined : paper.part(target);
    const root = footer?.root.children.find(({ name }) => name === "w:ftr");
    if (!footer || !root) return false;
    if (!changes.edits.has(footer.name)) changes.edits.set(footer.name, [append(footer.xml, root, number)]);
    return true;
  };
  const withoutFooter: { section: XmlElement; reference: XmlElement | undefined }[] = [];
  let isHandedOn = false;
  for (const section of sectionsOf(document)) {
    // An even-page footer is numbered where there is one. The result is ignored, so its absence
    // doesn't call for a new footer.
    addNumber(footerReference(document.xml, section, "even"));
    const reference = footerReference(document.xml, section, "default");
    // A section without a default footer of its own takes over the one before it. Since that
    // footer is already numbered, the section is passed over.
    if (!reference && isHandedOn) continue;
    // A reference to a footer that can't be found counts as having none. It is remembered with its
    // section so that addFooter can replace it.
    isHandedOn = addNumber(reference);
    if (!isHandedOn) withoutFooter.push({ section, reference });
  }
  if (withoutFooter.length > 0) addFooter(paper, { document, relations, types }, withoutFooter, number, changes);
  return changes;
}

function addFooter(
  { names }: CourtPaper,
  { document, relations, types }: Record<"document" | "relations" | "types", PaperPart>,
  sections: { section: XmlElement; reference: XmlElement | undefined }[],
  number: string,
  { edits, newParts }: PaperChanges,
): void {
  const [relationsRoot, typesRoot, documentRoot] = [
    rootOf(relations, "Relationships"),
    rootOf(types, "Types"),
    rootOf(document, "w:document"),
  ];
  // A paper in the standard's strict dialect takes no footer in the ordinary one.
  const isOrdinary = attributeOf(document.xml, documentRoot, "xmlns:w") === W_NS;
  // Stands before the first change, so the new part, its relationship, its content type and the
  // references to it are written together or not at all. Word can't use a footer that lacks any of
  // them.
  if (!relationsRoot || !typesRoot || !documentRoot || !isOrdinary) return;

  // Ids must be unique among the relationships, so the number goes up until the text of the part
  // doesn't hold that id.
  const id = `rIdCourtPage${firstFree((place) => !relations.xml.includes(`Id="rIdCourtPage${place}"`))}`;
  // In a paper that has footer1.xml and footer2.xml, the new part becomes footer3.xml.
  const file = `footer${firstFree((place) => !names.includes(`word/footer${place}.xml`))}.xml`;
  const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
  newParts.set(`word/${file}`, `${declaration}<w:ftr xmlns:w="${W_NS}" xmlns:r="${R_NS}">${number}</w:ftr>`);
  const relation = `<Relationship Id="${id}" Type="${FOOTER_REL}" Target="${file}"/>`;
  edits.set(RELATIONS, [insert(relationsRoot.contentEnd, relation)]);
  const type = `<Override PartName="/word/${file}" ContentType="${FOOTER_CT}"/>`;
  edits.set(CONTENT_TYPES, [insert(typesRoot.contentEnd, type)]);

  const reference = `<w:footerReference w:type="default" r:id="${id}"/>`;
  // A broken reference is replaced where it stands, because a section may hold only one footer
  // reference of each type.
  const references = sections.map(({ section, reference: broken }) =>
    broken ? replace(broken, reference) : insert(endOfReferences(section), reference),
  );
  const declaresRelations = attributeOf(document.xml, documentRoot, "xmlns:r") !== undefined;
  // The prefix r has to be declared before r:id can use it. The declaration goes straight after
  // the element's name, ahead of the attributes already there.
  const afterName = documentRoot.start + "<w:document".length;
  edits.set(DOCUMENT, [...(declaresRelations ? [] : [insert(afterName, ` xmlns:r="${R_NS}"`)]), ...references]);
}

/**
 * Word keeps a field as a series of runs: begin, instruction, separator, last result, end. The 1
 * is the stored result shown until the field is worked out for each page. Every run carries the
 * properties, so the number appears in the court's face and size.
 */
function pageNumberParagraph({ font, sizeHalfPt }: RunTargets): string {
  const properties = `<w:rPr>${fontsTag(font)}${sizeTags(sizeHalfPt).join("")}</w:rPr>`;
  const runs = [
    '<w:fldChar w:fldCharType="begin"/>',
    '<w:instrText xml:space="preserve"> PAGE </w:instrText>',
    '<w:fldChar w:fldCharType="separate"/>',
    "<w:t>1</w:t>",
    '<w:fldChar w:fldCharType="end"/>',
  ].map((content) => `<w:r>${properties}${content}</w:r>`);
  return `<w:p><w:pPr><w:jc w:val="center"/></w:pPr>${runs.join("")}</w:p>`;
}

function footerReference(xml: string, section: XmlElement, type: "default" | "even"): XmlElement | undefined {
  return section.children.find(
    (child) => child.name === "w:footerReference" && attributeOf(xml, child, "w:type") === type,
  );
}

function footerOf({ xml, root }: PaperPart, id: string | undefined): string | undefined {
  if (!id) return undefined;
  // The parsed root wraps the top element, so the relationships lie two levels down.
  const relations = root.children.flatMap(({ children }) => children);
  const relation = relations.find((each) => each.name === "Relationship" && attributeOf(xml, each, "Id") === id);
  const target = attributeOf(xml, relation, "Target");
  // A target may be relative to word/ or start from the package root. Both "footer1.xml" and
  // "/word/footer1.xml" become "word/footer1.xml", the form in which parts are looked up.
  return target && `word/${target.replace(/^\/?word\//, "").replace(/^\/+/, "")}`;
}

/**
 * Header and footer references must come first in a section. The new one goes after the last of
 * them, or at the very start when there are none.
 */
function endOfReferences({ children, contentStart }: XmlElement): number {
  const others = children.findIndex(({ name }) => name !== "w:headerReference" && name !== "w:footerReference");
  const references = others === -1 ? children : children.slice(0, others);
  return references.at(-1)?.end ?? contentStart;
}

function append(xml: string, element: XmlElement, text: string): Edit {
  // An element written as one tag has no inside to insert into, so it is opened first: <w:ftr/>
  // becomes <w:ftr>, the text, and </w:ftr>.
  if (!isSingleTag(element)) return insert(element.contentEnd, text);
  const tag = xml.slice(element.start, element.end);
  return replace(element, `${tag.replace(/\s*\/>$/, ">")}${text}</${element.name}>`);
}

/**
 * A root written as a single tag counts as not found, since callers insert at the end of its
 * content.
 */
function rootOf({ root }: PaperPart, name: string): XmlElement | undefined {
  return root.children.find((element) => element.name === name && !isSingleTag(element));
}

/**
 * Counts up from 1 and has no upper limit, so isFree must turn true at some number.
 */
function firstFree(isFree: (place: number) => boolean): number {
  let place = 1;
  while (!isFree(place)) place++;
  return place;
}
