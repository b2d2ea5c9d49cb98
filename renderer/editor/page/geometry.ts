/** The sheet of a court paper at its true size: lines break on it where they break in the filed Word document. */
import type { CSSProperties } from "react";
import { type CourtPageStyle, KINDS, type LineKind, PAPER_IN } from "../../../shared/editor/court-page";
import { COURT_FACES, courtFontStack, type FaceStyle, OTHER_LINE_FACTOR } from "./substitute-fonts";

export const PX_PER_IN = 96;
export const PX_PER_PT = 96 / 72;

/**
 * The height of one line in points. Body text takes the page's spacing, tables are single, and any
 * other kind is single only if the page lists it.
 */
export function courtLineHeightPt(
  page: CourtPageStyle,
  kind: LineKind | "body" | "table",
  style: FaceStyle = "regular",
): number {
  const factor = COURT_FACES[page.font]?.lineFactor[style] ?? OTHER_LINE_FACTOR;
  const isSingle = kind === "table" || (kind !== "body" && page.singleSpaced?.includes(kind));
  // Rounded to a twentieth of a point before the spacing is applied, so that a double line is
  // exactly two single ones: 12 pt with a factor of 1.149 gives 13.788, rounded 13.8, and 27.6
  // when doubled.
  const single = Math.round(page.sizePt * factor * 20) / 20;
  return single * (isSingle ? 1 : page.lineSpacing);
}

/** How much deeper the first page's text begins than that of the others, in inches. */
export function firstPageBandIn({ margins: { top, firstPageTop } }: CourtPageStyle): number {
  // With a top margin of 1 and a first page that begins at 2, the band is 1. A first page that
  // would begin higher than the others gives 0, never a negative band.
  return firstPageTop !== undefined && firstPageTop > top ? firstPageTop - top : 0;
}

type CourtSheet = { style: CSSProperties; css: string; widthPx: number; heightPx: number };

export function courtSheet(page: CourtPageStyle): CourtSheet {
  const { margins, sizePt, firstLineIndentIn = 0.5 } = page;
  const [width, height] = PAPER_IN[page.paper];
  const points = (value: number) => `${value.toFixed(3)}pt`;
  const kinds = KINDS.map((kind) => [`--tde-line-${kind}`, points(courtLineHeightPt(page, kind))]);
  const style = {
    "--tde-size": `${sizePt}pt`,
    "--tde-first-indent": `${firstLineIndentIn}in`,
    "--tde-align": page.align === "justify" ? "justify" : "left",
    "--tde-line-body": points(courtLineHeightPt(page, "body")),
    "--tde-line-table": points(courtLineHeightPt(page, "table")),
    "--tde-line-heading-bold": points(courtLineHeightPt(page, "heading", "bold")),
    ...Object.fromEntries(kinds),
    width: `${width}in`,
    minHeight: `${height}in`,
    boxSizing: "border-box",
    paddingTop: `${margins.top + firstPageBandIn(page)}in`,
    paddingRight: `${margins.right}in`,
    paddingBottom: `${margins.bottom}in`,
    paddingLeft: `${margins.left}in`,
    fontFamily: courtFontStack(page.font),
    fontSize: `${sizePt}pt`,
    fontKerning: "none",
    fontVariantLigatures: "none",
    lineHeight: "var(--tde-line-body)",
    color: "#000",
  } as CSSProperties;
  // Rounded down to 1/64 of a pixel, so that the column is never wider than the margins allow: 6.3
  // inches are 604.8 px and become 604.796875.
  const column = Math.floor((width - margins.left - margins.right) * PX_PER_IN * 64) / 64;
  return { style, css: contentRules(column), widthPx: width * PX_PER_IN, heightPx: height * PX_PER_IN };
}

const contentRules = (columnPx: number) => `
.tde-sheet[data-court] .tde-editor { width: ${columnPx}px; counter-reset: tde-court-num; }
.tde-sheet[data-court] .tde-editor .ProseMirror { white-space: pre-wrap; tab-size: 0.5in; }`;

/** The texts of a page's header or footer, line by line. */
export function headerFooterLines(text: string): Record<"left" | "center" | "right", string>[] {
  // A line with tabs is divided at them, and whatever follows the second tab goes to the right:
  // four parts a, b, c, d give "a", "b" and "c d". Tabs come first, so a marker in such a line
  // stays as text.
  return text.split("\n").map((line) => {
    const cells = { left: "", center: "", right: "" };
    if (line.includes("\t")) {
      const [left = "", center = "", ...right] = line.split("\t");
      return { left, center, right: right.join(" ") };
    }
    // Without a marker the match is null, and the defaults put the whole line at the left. The
    // spaces after a marker are cut off along with it.
    const [marker = "", place = "left"] = /^::(left|center|right)::\s*/.exec(line) ?? [];
    return { ...cells, [place]: line.slice(marker.length) };
  });
}
