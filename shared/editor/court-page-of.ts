import { type CourtPageStyle, KINDS } from "./court-page";
import type { PaperSpec } from "./paper";

type CourtStyle = { font: string; fontSizePt: number; lineSpacing: number };

/** The page that a court paper is set on, by the rules that were kept with it. */
export function courtPage(spec: PaperSpec, style: CourtStyle): CourtPageStyle {
  const { single_spaced: singleSpaced = KINDS, margins } = spec.court_record ?? {};
  return {
    paper: spec.paper ?? "letter",
    font: style.font,
    sizePt: style.fontSizePt,
    lineSpacing: style.lineSpacing,
    singleSpaced: KINDS.filter((kind) => singleSpaced.includes(kind)),
    margins: margins ?? { top: 1, right: 1, bottom: 1, left: 1 },
    align: "left",
    pageNumbers: "number",
    ...(spec.footer_title && { footerTitle: spec.footer_title }),
  };
}
