/** The page that a draft is set on in the editor: paper, margins, typeface, line spacing and page numbers. */

export const KINDS = ["heading", "quote", "caption", "signature", "certificateOfService", "serviceList"] as const;
export type LineKind = (typeof KINDS)[number];

export type CourtPageStyle = {
  paper: "letter" | "legal" | "a4";
  font: string;
  sizePt: number;
  lineSpacing: number;
  /** What the court lets stand single-spaced. */
  singleSpaced?: LineKind[];
  /** Quotations of fewer words are spaced like the text. */
  quoteWords?: number;
  /** In inches. */
  margins: { top: number; right: number; bottom: number; left: number; firstPageTop?: number };
  firstLineIndentIn?: number;
  align: "justify" | "left";
  /** None: no footer. "number": the bare number. Anything else: "Page 2 of 3". */
  pageNumbers?: string;
  footerTitle?: string;
};

/** In inches, width by height. */
export const PAPER_IN: Record<CourtPageStyle["paper"], [number, number]> = {
  letter: [8.5, 11],
  legal: [8.5, 14],
  a4: [8.27, 11.69],
};

export type HousePageSetup = {
  font: string;
  sizePt: number;
  titleSizePt: number;
  headingSizePt: number;
  lineMultiple: number;
  marginsIn: { top: number; right: number; bottom: number; left: number };
  paper: { heightIn: number; widthIn: number };
};
