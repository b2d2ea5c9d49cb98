/** The day that a paper bears as its own: when it was signed, filed, sent or made; never one that it only speaks of. */
import { DAY_MS } from "../../../shared/day-ms";
import { readDate } from "../../../shared/typed-date";
import { GREETING } from "./documentClass";
import { isSentence, piecesOf } from "./paperLayout";

const MONTH = String.raw`(?:jan|feb|mar|apr|may|june?|july?|aug|sept?|oct|nov|dec)[a-z]*\.?`;
const NUMBERS = String.raw`\d{4}-\d\d-\d\d|\d{1,2}[/.-]\d{1,2}[/.-](?:\d{4}|\d\d)`;
const WORDS = String.raw`${MONTH}\s+\d{1,2}(?:st|nd|rd|th)?,?\s+\d{4}|\d{1,2}(?:(?:st|nd|rd|th)?\s+day\s+of)?\s+${MONTH},?\s+\d{4}`;
const DATE = String.raw`(?:(?:mon|tue|wed|thu|fri|sat|sun)[a-z]*,?\s+)?(${NUMBERS}|${WORDS})(?!\d)`;
const anyOf = (signs: string[]) => new RegExp(signs.join("|"), "gim");

/** A court's stamp is surer than the day on which its paper was signed. */
const STAMPS = anyOf([
  String.raw`\bdocument [\d-]+ +(?:electronically )?filed:? (?:on )?${DATE}`,
  String.raw`^(?:e-|electronically )?filed:?\s+(?:on )?${DATE}[ .]*$`,
]);
/** With a time beside it, it is when a motion is heard or people meet. */
const HAS_TIME = String.raw`(?: |.*\n(?:.*\n)?)time ?:`;
/** "Served on May 4, 2026, the requests remain unanswered" speaks of another paper. */
const GOES_ON = String.raw`, (?:an?|he|it|she|th\w+|we)\b`;
/** Of these the first counts: what is attached to a paper, or quoted in it, comes later. */
const SAID = anyOf([
  // Without a colon, what stands below is a table's column.
  String.raw`^(?:(?:billing|invoice|issue|letter|notice|report|signature|statement) )?date(?: issued| signed)?(?::\s*| )${DATE}(?!${HAS_TIME})`,
  String.raw`^(?:dated|sent|served|entered|executed|signed)(?: (?:in|at) [^.\d]{1,50}?)?,?(?: on| as of)?:?\s+${DATE}(?!${GOES_ON})`,
  String.raw`^(?:and now|(?:it is )?so ordered|ordered|done|signed|entered|dated|executed|sworn|subscribed)\b[^.\d]{0,60}\bthis\s+(?:the\s+)?${DATE}`,
  String.raw`^(?:done|sworn|subscribed)\b[^.\d]{0,60}\bon\s+${DATE}`,
  String.raw`^this (?:[\w-]+,? ){1,4}(?:\([^)]*\),? )?(?:is |was )?(?:hereby )?(?:made|entered into|dated|executed|effective)\b[^.\d]{0,40}\s${DATE}`,
  // Wills and deeds say it only where they are signed.
  String.raw`^in (?:witness|testimony) whereof\b[^.\d]{0,160}\s${DATE}`,
]);
/** A sheet's first page may hold all its rows. */
const HEAD_CHARS = 6000;
const ALONE = anyOf([String.raw`^(?:.*<\S+@\S+> )?${DATE}(?:,? (?:at|by|via)\b.*)?$`]);
const ADDRESSED = /^(?:re|subject|to) ?:/i;
/** How a line ends that says what the day below it is for. */
const LEADS_UP =
  /\b(?:as of|before|birth|by|date|deadline|due|ends?|expir\w+|from|hearing|loss|of|on|period|starts?|through|trial|until)\W*$/i;
/** A line that says a day and nothing else. */
export const IS_DATE = new RegExp(String.raw`^\s*${DATE}\s*$`, "i");
const IN_NAME = new RegExp(String.raw`(?<!\d)(${NUMBERS})(?!\d)`);

export function ownDate(filename: string, pages: readonly string[]): string | undefined {
  const text = tidy(pages.join("\n"));
  const { ofLetter, ofTitle } = datesAlone(tidy((pages[0] ?? "").slice(0, HEAD_CHARS)));
  // What begins with a small letter stands in the middle of a sentence.
  const find = (sign: RegExp) => [...text.matchAll(sign)].filter(([words]) => !/^[a-z]/.test(words));
  const said = [...ofLetter, ...find(SAID)].sort((a, b) => a.index - b.index);
  const written = [...find(STAMPS), ...said, ...ofTitle].map(([, ...dates]) => dates.find(Boolean));
  written.push(IN_NAME.exec(filename)?.[1]);
  // Whoever signs may have tomorrow already. What lies further ahead is a hearing or a deadline.
  const today = new Date(Date.now() + DAY_MS).toJSON().slice(0, 10);
  for (const date of written) {
    const day = date && readDate(date.replace(/\s+day\s+of/i, "").replace(/\s+/g, " "), "past", today)?.day;
    if (day && day <= today) return day;
  }
  return undefined;
}

const tidy = (text: string) => text.replace(/[^\S\n]+/g, " ").replace(/^ | $/gm, "");

/**
 * A letter's date stands alone above whom it greets or what it is about, and that of minutes below their title. Most
 * others that stand alone are cells of a table.
 */
function datesAlone(page: string): { ofLetter: RegExpExecArray[]; ofTitle: RegExpExecArray[] } {
  const alone = [...page.matchAll(ALONE)];
  const own = alone.filter(({ index }) => !LEADS_UP.test(page.slice(0, index).trimEnd()));
  const ofLetter = own.filter(({ 0: words, index }) => {
    const below = piecesOf(page.slice(index + words.length));
    const opening = below.findIndex((piece) => GREETING.test(piece) || ADDRESSED.test(piece));
    return opening !== -1 && !below.slice(0, opening).some(isSentence);
  });
  const isTitle = ({ index }: RegExpExecArray) => !piecesOf(page.slice(0, index)).some(isSentence);
  return { ofLetter, ofTitle: alone.length === 1 ? own.filter(isTitle) : [] };
}
