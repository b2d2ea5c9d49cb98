import { documentClassOf } from "./documentClass";
import { ownDate } from "./ownDate";

/** `dates` holds the paper's own, where one can be sure of it. */
export type Manifest = { summary: string; documentClass?: string; dates: string[] };

const MAX_SUMMARY_LENGTH = 400;

const MONTHS = "january february march april may june july august september october november december".split(" ");
const DATES = new RegExp(
  `\\b(?:(\\d{4})-(\\d\\d)-(\\d\\d)|(\\d{1,2})/(\\d{1,2})/(\\d{4})|(${MONTHS.join("|")}) (\\d{1,2}), (\\d{4}))\\b`,
  "gi",
);

/** What a paper is about, from its own first words. */
export function describeText(filename: string, pages: readonly string[]): Manifest {
  const start = pages.slice(0, 3).join("\n").slice(0, 12_000);
  const own = ownDate(filename, pages);
  return {
    summary: beginningOf(start),
    documentClass: documentClassOf(filename, start),
    dates: own ? [own] : [],
  };
}

function beginningOf(text: string): string {
  const plain = text.replace(/\s+/g, " ").trim();
  if (plain.length <= MAX_SUMMARY_LENGTH) return plain;
  const cut = plain.slice(0, MAX_SUMMARY_LENGTH);
  const sentence = cut.lastIndexOf(". ");
  return sentence > MAX_SUMMARY_LENGTH / 3 ? cut.slice(0, sentence + 1) : `${cut.slice(0, cut.lastIndexOf(" "))}…`;
}

export function datesIn(text: string): string[] {
  const found = [...text.matchAll(DATES)].map((match) => {
    const [, isoYear, isoMonth, isoDay, month, day, year, monthName, nameDay, nameYear] = match;
    const named = monthName && MONTHS.indexOf(monthName.toLowerCase()) + 1;
    return [isoYear ?? year ?? nameYear, isoMonth ?? month ?? named, isoDay ?? day ?? nameDay]
      .map((part) => String(part).padStart(2, "0"))
      .join("-");
  });
  return [...new Set(found)].filter((date) => !Number.isNaN(Date.parse(`${date}T00:00:00Z`)));
}
