/** Whether a court paper has the paper size and margins that its court requires, and page numbers. */
import {
  type PageMargins,
  pageMargins,
  paperTwips,
  TWIPS_PER_INCH,
} from "../../../../shared/legal/court-rules/paper-and-margins";
import { ruleName } from "../../../../shared/legal/court-rules/record";
import { attributeOf, childOf, contentOf, decodeXmlText, descendantsOf, type XmlElement } from "../../../../shared/xml";
import { type CourtCheck, type CourtDocxFailure, failure } from "./findings";
import { firstPageBandTwips } from "./measure";
import type { CourtPaper, PaperPart } from "./paper";
import { numberOf } from "./style-model";

export const SIDES = ["top", "right", "bottom", "left"] as const;
export const MARGIN_TOLERANCE_TWIPS = 2;
const PAPER_TOLERANCE_TWIPS = 20;
const FOOTER_PART = /^word\/footer\d*\.xml$/;

/** The page set-ups in force, in document order, without those that tracked changes keep. */
export function sectionsOf({ root }: PaperPart): XmlElement[] {
  const sections: XmlElement[] = [];
  for (const section of descendantsOf(root, "w:sectPr")) {
    if (section.contentStart < section.end && section.start >= (sections.at(-1)?.end ?? 0)) sections.push(section);
  }
  return sections;
}

/** Paper size and margins of every section. */
export function checkPages(part: PaperPart, { record }: CourtCheck): CourtDocxFailure[] {
  const rule = ruleName(record, "the court's rule");
  const sections = sectionsOf(part);
  const [first] = sections;
  if (!first) return [failure("paper", "The file states no page setup.")];
  const margins = pageMargins(record.margins);
  const hasWrongPaper = sections.some((section) => isOtherPaper(part.xml, section, record.paperSize));
  return [
    ...(hasWrongPaper ? [failure("paper", `The page isn't ${record.paperSize} size (${rule}).`)] : []),
    ...(margins ? sections.flatMap((section) => checkMargins(part.xml, section, margins, rule)) : []),
    ...(margins ? checkFirstPage(part, first, margins, rule) : []),
  ];
}

export function isOtherPaper(xml: string, section: XmlElement, paperSize: string | null): boolean {
  const size = childOf(section, "w:pgSz");
  const paper = sectionPaper(xml, section, paperSize);
  if (!paper || !size) return false;
  const isOff = (name: string, wanted: number) =>
    !(Math.abs((numberOf(attributeOf(xml, size, name)) ?? Number.NaN) - wanted) <= PAPER_TOLERANCE_TWIPS);
  return isOff("w:w", paper.width) || isOff("w:h", paper.height);
}

/** The court's paper, turned as the section is: a wide table needs its landscape page. */
export function sectionPaper(xml: string, section: XmlElement, paperSize: string | null) {
  const paper = paperTwips(paperSize);
  const size = childOf(section, "w:pgSz");
  const inTwips = (name: string) => numberOf(attributeOf(xml, size, name)) ?? 0;
  const isTurned = attributeOf(xml, size, "w:orient") === "landscape" || inTwips("w:w") > inTwips("w:h");
  return paper && (isTurned ? { width: paper.height, height: paper.width, isTurned } : { ...paper, isTurned });
}

function checkMargins(xml: string, section: XmlElement, margins: PageMargins, rule: string): CourtDocxFailure[] {
  return SIDES.flatMap((side) => {
    const twips = marginTwips(xml, section, side);
    if (twips !== undefined && twips + MARGIN_TOLERANCE_TWIPS >= margins[side] * TWIPS_PER_INCH) return [];
    const current = twips === undefined ? "unset" : measuredInches(twips);
    return [failure("margins", `The ${side} margin is ${current}; ${rule} requires at least ${margins[side]}".`)];
  });
}

function checkFirstPage(part: PaperPart, first: XmlElement, margins: PageMargins, rule: string): CourtDocxFailure[] {
  const { top, firstPageTop } = margins;
  const start = (marginTwips(part.xml, first, "top") ?? 0) + firstPageBandTwips(part);
  if (firstPageTop <= top || start + MARGIN_TOLERANCE_TWIPS >= firstPageTop * TWIPS_PER_INCH) return [];
  const message = `The first page's text starts ${measuredInches(start)} from the top; ${rule} requires at least ${firstPageTop}" on the first page.`;
  return [failure("margins", message)];
}

export function marginTwips(xml: string, section: XmlElement, side: string): number | undefined {
  return numberOf(attributeOf(xml, childOf(section, "w:pgMar"), `w:${side}`));
}

function measuredInches(twips: number): string {
  return `${(twips / TWIPS_PER_INCH).toFixed(2)}"`;
}

/** Only numbers in a footer count. */
export function checkPageNumbers(paper: CourtPaper): CourtDocxFailure[] {
  const hasNumbers = paper.names.some((name) => {
    const footer = FOOTER_PART.test(name) ? paper.part(name) : undefined;
    return footer !== undefined && fieldsOf(footer).some((instruction) => /^\s*PAGE\b/i.test(instruction));
  });
  return hasNumbers ? [] : [failure("pagination", "Pages must be numbered consecutively.")];
}

function fieldsOf({ xml, root }: PaperPart): string[] {
  return [
    ...descendantsOf(root, "w:instrText").map((element) => contentOf(xml, element)),
    ...descendantsOf(root, "w:fldSimple").map((element) => attributeOf(xml, element, "w:instr") ?? ""),
  ].map(decodeXmlText);
}
