/** The day that a paper bears as its own: when it was signed, filed, sent or made; never one that it only speaks of. */
import { DAY_MS } from "../../../shared/day-ms";
import { readDate } from "../../../shared/typed-date";

const MONTH = String.raw`(?:jan|feb|mar|apr|may|june?|july?|aug|sept?|oct|nov|dec)[a-z]*\.?`;
const NUMBERS = String.raw`\d{4}-\d\d-\d\d|\d{1,2}[/.-]\d{1,2}[/.-](?:\d{4}|\d\d)`;
const WORDS = String.raw`${MONTH}\s+\d{1,2}(?:st|nd|rd|th)?,?\s+\d{4}|\d{1,2}(?:(?:st|nd|rd|th)?\s+day\s+of)?\s+${MONTH},?\s+\d{4}`;
const DATE = String.raw`(?:(?:mon|tue|wed|thu|fri|sat|sun)[a-z]*,?\s+)?(${NUMBERS}|${WORDS})(?!\d)`;

/** The surest comes first: a court's stamp stands above the date on which its paper was signed. */
const SIGNS = [
  String.raw`\bdocument [\d-]+ +(?:electronically )?filed:? (?:on )?${DATE}`,
  String.raw`^(?:e-|electronically )?filed:?\s+(?:on )?${DATE}[ .]*$`,
  // A letter's date stands alone, above its words.
  `^${DATE}$`,
  String.raw`^(?:[a-z]+ date:|(?:dated?|sent|served|entered|executed|signed)(?: on)?:?)\s+${DATE}`,
  String.raw`^(?:and now|(?:it is )?so ordered|ordered|done|signed|entered|dated|executed)\b[^.\d]{0,60}\bthis\s+${DATE}`,
  String.raw`^this (?:[\w-]+,? ){1,4}(?:\([^)]*\),? )?(?:is |was )?(?:hereby )?(?:made|entered into|dated|executed|effective)\b[^.\d]{0,40}\s${DATE}`,
  // Wills and deeds say it only where they are signed.
  String.raw`^in (?:witness|testimony) whereof\b[^.\d]{0,160}\s${DATE}`,
].map((sign) => new RegExp(sign, "gim"));
/** A line that says a day and nothing else. */
export const IS_DATE = new RegExp(String.raw`^\s*${DATE}\s*$`, "i");
const IN_NAME = new RegExp(String.raw`(?<!\d)(${NUMBERS})(?!\d)`);

export function ownDate(filename: string, pages: readonly string[]): string | undefined {
  const text = pages
    .join("\n")
    .replace(/[^\S\n]+/g, " ")
    .replace(/^ | $/gm, "");
  // What begins with a small letter stands in the middle of a sentence.
  const written = SIGNS.map((sign) => [...text.matchAll(sign)].find(([words]) => !/^[a-z]/.test(words))?.[1]);
  written.push(IN_NAME.exec(filename)?.[1]);
  // Whoever signs may have tomorrow already.
  const today = new Date(Date.now() + DAY_MS).toJSON().slice(0, 10);
  for (const date of written) {
    const day = date && readDate(date.replace(/\s+day\s+of/i, "").replace(/\s+/g, " "), "past", today)?.day;
    if (day) return day;
  }
  return undefined;
}
