/** The copy of a court's rules in the matter's folder, from which the document builders set up a paper. */
import { checkedByHand } from "./missing-rules";
import { pageMargins } from "./paper-and-margins";
import { type CourtFormatRecord, ruleName, wordStatementForm } from "./record";
import { type SpacingKind, singleSpacedKinds, singleSpacingExemptions } from "./spacing-exemptions";

/** A file's form: the builders read these names. */
type BuilderCourtRecord = {
  id: string;
  court: string;
  font: string;
  font_size: number;
  line_spacing: number;
  margins: BuilderMargins | null;
  single_spaced: SpacingKind[];
  /** Quotations of fewer words are spaced like the text. */
  quote_words?: number;
  word_statement: {
    form: "signature-block";
    rule: string;
    limits: { document: string; words: number; cite: string; condition?: string; excludes?: string }[];
  } | null;
  rule: string;
  /** What only a person can check before the paper is filed. */
  to_check: string[];
  source: CourtFormatRecord["source"];
  resolved_at: string;
};

type BuilderMargins = { top: number; bottom: number; left: number; right: number; firstPageTop?: number };

const MIN_MARGIN_INCHES = 1;

/** `courtId` has to be one that `COURT_ID` allows. */
export function builderRecordRelPath(courtId: string): string {
  return `.tolvo/court-formats/${courtId}.json`;
}

/** Takes the record with the render chosen for this paper. */
export function toBuilderRecord(record: CourtFormatRecord): BuilderCourtRecord {
  const { id, court, render, source, resolvedAt } = record;
  const quoteWords = singleSpacingExemptions(record).find(({ kind }) => kind === "quote")?.minWords;
  return {
    id,
    court,
    font: render.font,
    font_size: render.sizePt,
    line_spacing: render.lineSpacing,
    margins: builderMargins(record),
    single_spaced: singleSpacedKinds(record),
    ...(quoteWords && { quote_words: quoteWords }),
    word_statement: wordStatement(record),
    rule: ruleName(record, court),
    to_check: checkedByHand(record),
    source,
    resolved_at: resolvedAt,
  };
}

function builderMargins(record: CourtFormatRecord): BuilderMargins | null {
  const margins = pageMargins(record.margins);
  if (!margins) return null;
  const atLeast = (inches: number) => Math.max(inches, MIN_MARGIN_INCHES);
  const top = atLeast(margins.top);
  return {
    top,
    bottom: atLeast(margins.bottom),
    left: atLeast(margins.left),
    right: atLeast(margins.right),
    ...(margins.firstPageTop > top && { firstPageTop: margins.firstPageTop }),
  };
}

function wordStatement(record: CourtFormatRecord): BuilderCourtRecord["word_statement"] {
  if (wordStatementForm(record) !== "signature-block") return null;
  const rule = ruleName(record, record.court);
  const limits = record.limits.flatMap(({ document, words, cite, quote = "", condition, excludes }) => {
    if (words === null) return [];
    const quoted = quote.split(":", 1).join().trim();
    return [
      { document, words, cite: cite || quoted || rule, ...(condition && { condition }), ...(excludes && { excludes }) },
    ];
  });
  return { form: "signature-block", rule: record.certificateOfCompliance?.rule?.display ?? rule, limits };
}
