/** Sets the text of a part in the court's face, size and line spacing. */
import { paperLineSpacing, type SpacingRange } from "../../../../shared/legal/court-rules/spacing";
import {
  type SpacingExemption,
  singleSpacingExemptions,
} from "../../../../shared/legal/court-rules/spacing-exemptions";
import { faceMinSizePt } from "../../../../shared/legal/court-rules/typefaces";
import { childOf, escapeXml, type XmlElement } from "../../../../shared/xml";
import {
  type Edit,
  insert,
  isSingleTag,
  placeBefore,
  removeAttr,
  replace,
  setAttr,
  setChild,
} from "../../../../shared/xml-edits";
import { keepsLineNumbers, liesIn } from "./check-spacing";
import type { CourtCheck } from "./findings";
import { isExemptFromSpacing, type MeasuredParagraph, type MeasuredRun, measurePart } from "./measure";
import type { PaperPart } from "./paper";
import type { DocxStyleModel } from "./style-model";

/**
 * Sizes are in half points, the unit of w:sz. The size for notes is a minimum, while sizeHalfPt is
 * what body text must have exactly.
 */
export type RunTargets = { font: string; sizeHalfPt: number; noteFloorHalfPt: number };

export function runTargets({ record, render }: CourtCheck): RunTargets {
  const noteFloorPt = record.footnoteMinSizePt ?? faceMinSizePt(record, render.font);
  // A 12-point paper gives 24. Rounding keeps the value whole, as w:sz needs.
  return {
    font: render.font,
    sizeHalfPt: Math.round(render.sizePt * 2),
    noteFloorHalfPt: Math.round(noteFloorPt * 2),
  };
}

type SpacingTarget = { range: SpacingRange; exemptions: SpacingExemption[] };

/** Nothing where the court's spacing is open or unstated: it is left alone then. */
export function spacingTarget({ record, title }: CourtCheck): SpacingTarget | undefined {
  const range = paperLineSpacing(record, title);
  // A range open at both ends would accept every multiple, so there is nothing to set.
  if (!range.ok || (range.min === null && range.max === null)) return undefined;
  return { range, exemptions: singleSpacingExemptions(record) };
}

/**
 * Without a spacing target only faces and sizes are set. All edits hold offsets into the part's
 * present xml, so they belong to that text and must be applied to it together.
 */
export function conformParagraphs(
  model: DocxStyleModel,
  part: PaperPart,
  targets: RunTargets,
  spacing?: SpacingTarget,
): Edit[] {
  const isNote = /footnotes|endnotes/.test(part.name);
  return measurePart(model, part).flatMap((paragraph) => [
    ...(spacing ? conformSpacing(part.xml, paragraph, spacing) : []),
    ...paragraph.runs.flatMap((run) => {
      const wanted = { font: wantedFont(run, targets), sizeHalfPt: wantedSize(run, targets, isNote) };
      // A run that already has the right face and size gives no edit and stays exactly as it was
      // written.
      return wanted.font || wanted.sizeHalfPt ? setRunProps(run, wanted) : [];
    }),
  ]);
}

/**
 * A face that can't be resolved doesn't match either, so the run gets the font written out.
 */
function wantedFont({ face }: MeasuredRun, { font }: RunTargets): string | undefined {
  return face?.toLowerCase() === font.toLowerCase() ? undefined : font;
}

function wantedSize({ sizePt, heading }: MeasuredRun, targets: RunTargets, isNote: boolean): number | undefined {
  const target = isNote ? targets.noteFloorHalfPt : targets.sizeHalfPt;
  // An unknown size counts as 0, which is below any target, so the run gets a size of its own.
  const size = sizePt === undefined ? 0 : sizePt * 2;
  // Notes and headings may be larger.
  const fits = isNote || heading ? size >= target : size === target;
  return fits ? undefined : target;
}

/**
 * Run properties have a fixed order too. These follow the sizes, and w:sz goes in ahead of the
 * first one found.
 */
const RPR_AFTER_SZ = names(
  "highlight u effect bdr shd fitText vertAlign rtl cs em lang eastAsianLayout specVanish oMath rPrChange",
);

function setRunProps(
  { element, properties }: Pick<MeasuredRun, "element" | "properties">,
  { font, sizeHalfPt }: { font?: string | undefined; sizeHalfPt?: number | undefined },
): Edit[] {
  const fonts = font ? fontsTag(font) : "";
  // Empty strings stand for a size that needn't change, so the tags below can be joined without
  // further tests.
  const [size, complexSize] = sizeHalfPt ? sizeTags(sizeHalfPt) : ["", ""];
  // Run properties must be the first thing in a run, hence the start of its content.
  if (!properties) return [insert(element.contentStart, `<w:rPr>${fonts}${size}${complexSize}</w:rPr>`)];
  if (isSingleTag(properties)) return [replace(properties, `<w:rPr>${fonts}${size}${complexSize}</w:rPr>`)];

  const edits: Edit[] = [];
  if (fonts) {
    // Looks at direct children only, so the old font recorded inside a tracked change stays as
    // history.
    const old = childOf(properties, "w:rFonts");
    // A character style has to stay first among the properties, so the font goes right behind it.
    const place = childOf(properties, "w:rStyle")?.end ?? properties.contentStart;
    edits.push(old ? replace(old, fonts) : insert(place, fonts));
  }
  if (size) {
    const oldComplex = childOf(properties, "w:szCs");
    // Where w:szCs exists it gets its own replacement below. Adding the pair here as well would
    // leave two of them in the run.
    edits.push(setChild(properties, "w:sz", oldComplex ? size : size + complexSize, ["w:szCs", ...RPR_AFTER_SZ]));
    if (oldComplex) edits.push(replace(oldComplex, complexSize));
  }
  return edits;
}

export function fontsTag(font: string): string {
  const face = escapeXml(font);
  // The four attributes cover the kinds of script Word tells apart, so no character falls back to
  // another face. Replacing the whole tag also drops theme fonts, which would otherwise win over
  // the names given here.
  return `<w:rFonts w:ascii="${face}" w:hAnsi="${face}" w:eastAsia="${face}" w:cs="${face}"/>`;
}

export function sizeTags(sizeHalfPt: number): [size: string, complexSize: string] {
  return [`<w:sz w:val="${sizeHalfPt}"/>`, `<w:szCs w:val="${sizeHalfPt}"/>`];
}

function conformSpacing(xml: string, paragraph: MeasuredParagraph, { range, exemptions }: SpacingTarget): Edit[] {
  const { text, lineMultiple: multiple, element, properties } = paragraph;
  const { min, max } = range;
  if (text.trim() === "" || isExemptFromSpacing(paragraph, exemptions)) return [];
  // These are the tests checkSpacing makes, so a paragraph that passes the check isn't touched by
  // the repair.
  if (keepsLineNumbers(paragraph, range) || (multiple !== undefined && liesIn(range, multiple))) return [];
  const isTooWide = multiple !== undefined && max !== null && multiple > max;
  // Moves to the nearest allowed value. With a range from 1.5 to 2, a multiple of 3 becomes 2 and
  // 1.15 becomes 1.5. A fixed height has no multiple and gets the minimum, or the maximum if there
  // is no minimum.
  const wanted = isTooWide ? max : (min ?? max);
  return wanted === null ? [] : [setLineSpacing(xml, element, properties, wanted)];
}

/**
 * Paragraph properties that must come after w:spacing. The helper names is a function declaration
 * further down, which is hoisted and can be called while the module loads.
 */
const PPR_AFTER_SPACING = names(
  "ind contextualSpacing mirrorIndents suppressOverlap jc textDirection textAlignment textboxTightWrap outlineLvl divId cnfStyle rPr sectPr pPrChange",
);

/** Keeps the space before and after the paragraph. */
function setLineSpacing(
  xml: string,
  paragraph: XmlElement,
  properties: XmlElement | undefined,
  multiple: number,
): Edit {
  const old = childOf(properties, "w:spacing");
  const tag = old ? xml.slice(old.start, old.contentStart) : "<w:spacing/>";
  // Both line attributes are taken off and set again, while w:before and w:after stay in the tag.
  const bare = removeAttr(removeAttr(tag, "w:line"), "w:lineRule");
  // Under the rule "auto", w:line counts in 240ths of a line, so double spacing is 480 and 1.5 is
  // 360.
  const spacing = setAttr(setAttr(bare, "w:line", Math.round(multiple * 240)), "w:lineRule", "auto");
  if (!properties) return insert(paragraph.contentStart, `<w:pPr>${spacing}</w:pPr>`);
  if (isSingleTag(properties)) return replace(properties, `<w:pPr>${spacing}</w:pPr>`);
  // Only the opening tag is replaced, matching the slice taken above.
  if (old) return { start: old.start, end: old.contentStart, text: spacing };
  return insert(placeBefore(properties, PPR_AFTER_SPACING), spacing);
}

function names(list: string): string[] {
  return list.split(" ").map((name) => `w:${name}`);
}
