/** Single, one and a half or double: the line spacing that a court's rule asks of a paper, by the paper's title. */
import type { CourtFormatRecord } from "./record";
import { before, isNeverOurs, phraseCovers } from "./spacing-papers";

/** Line multiples; null leaves a side open. */
export type SpacingRange = { min: number | null; max: number | null };

type PaperSpacing =
  | ({ ok: true /** The multiple to set the paper in. */; lineSpacing: number } & SpacingRange)
  | { ok: false; reason: string /** The rules among which the title does not decide. */; candidates: SpacingRange[] };

/** What a record is read for here; the render is chosen before the record has one. */
export type SpacingRules = Pick<CourtFormatRecord, "lineSpacing" | "lineSpacingMin">;

const HOUSE_SPACING = 2;
const ROUNDING = 1e-9;

/** Reads "double", "1 ½" and "single" off a rule's words before their first parenthesis. */
export function requiredLineSpacing(rule: string | null | undefined): number | "unreadable" | undefined {
  if (!rule?.trim()) return undefined;
  const words = before(rule.toLowerCase(), /\(/);
  if (/\bdouble\b/.test(words)) return 2;
  if (/1\s*½|(?<![\d.])1\.5(?!\d)|\bone[\s-]and[\s-]one[\s-]half\b/.test(words)) return 1.5;
  return /\bsingle\b/.test(words) ? 1 : "unreadable";
}

export function bodyLineSpacing(record: SpacingRules): number | "unreadable" | undefined {
  return record.lineSpacingMin?.body ?? requiredLineSpacing(record.lineSpacing);
}

/** The rule for the paper of this title, or the court's general rule without one. */
export function paperLineSpacing(record: SpacingRules, title?: string): PaperSpacing {
  const body = bodyLineSpacing(record);
  if (body === "unreadable") {
    const reason = `The court's spacing rule ("${record.lineSpacing}") can't be applied mechanically.`;
    return { ok: false, reason, candidates: [] };
  }
  const general = { min: body ?? null, max: record.lineSpacingMin?.max ?? null };
  const rows = title === undefined ? [] : (record.lineSpacingMin?.papers ?? []);
  const answers = rows.map(({ documents, body: min, max = null }) => {
    const covers = documents.map((phrase) => phraseCovers(phrase, title));
    return {
      range: { min, max },
      covers: covers.includes("yes") ? "yes" : covers.includes("unsure") ? "unsure" : "no",
    };
  });
  const rangesOf = (answer: string) => answers.filter(({ covers }) => covers === answer).map(({ range }) => range);
  const covering = rangesOf("yes");
  const candidates = [...(covering.length > 0 ? covering : [general]), ...rangesOf("unsure")];

  const min = strictest(
    candidates.map((range) => range.min),
    Math.max,
  );
  const max = strictest(
    candidates.map((range) => range.max),
    Math.min,
  );
  if (min !== null && max !== null && min > max + ROUNDING) {
    const reason = `This court sets different line spacing for different papers, and "${title ?? "this paper"}" doesn't say clearly enough which one it is.`;
    return { ok: false, reason, candidates };
  }
  return { ok: true, min, max, lineSpacing: settledSpacing({ min, max }) };
}

function strictest(values: (number | null)[], pick: (...values: number[]) => number): number | null {
  const stated = values.filter((value) => value !== null);
  return stated.length > 0 ? pick(...stated) : null;
}

/** The spacing that lawyers are used to, as far as the rule allows it. */
function settledSpacing({ min, max }: SpacingRange): number {
  return min ?? Math.min(HOUSE_SPACING, max ?? HOUSE_SPACING);
}

/** The table for the assistant, when the court spaces its papers differently. */
export function spacingByPaper(record: SpacingRules): { papers: string; lineSpacing: number }[] | undefined {
  const papers = (record.lineSpacingMin?.papers ?? []).filter(({ documents }) => !documents.every(isNeverOurs));
  const general = paperLineSpacing(record);
  if (papers.length === 0 || !general.ok) return undefined;
  const rows = papers.map(({ documents, body: min, max = null }) => ({
    papers: documents.join("; "),
    lineSpacing: settledSpacing({ min, max }),
  }));
  if (rows.every(({ lineSpacing }) => lineSpacing === general.lineSpacing)) return undefined;
  return [
    { papers: "papers the rows below don't cover (the court's general rule)", lineSpacing: general.lineSpacing },
    ...rows,
  ];
}

/** "double-spaced", "spaced 1.5 to 2 lines". One side of the range has to be set. */
export function spacingWords({ min, max }: SpacingRange): string {
  if (min === null) return `spaced no more than ${max} lines`;
  if (max === null) return min === 2 ? "double-spaced" : `spaced at least ${min} lines`;
  if (Math.abs(max - min) > ROUNDING) return `spaced ${min} to ${max} lines`;
  return min === 2 ? "double-spaced" : min === 1 ? "single-spaced" : `spaced at ${min} lines`;
}
