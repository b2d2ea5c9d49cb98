/** Which day somebody means who types or pastes a date. What can't be read for sure is refused, with the reason. */

/** "2027-01-15", or why it is none. */
export type DateReading = { day: string; problem?: undefined } | { day?: undefined; problem: string };
/**
 * Where a date lies whose year is short or missing: no accident happened tomorrow, and no deadline was set for last
 * year. A "birth" lies in the past whatever year is written.
 */
export type DateLies = "past" | "birth" | "ahead";

const MONTHS = "January February March April May June July August September October November December".split(" ");
const WEEKDAYS = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"];
const OLDEST_YEAR = 1800;
const LAST_YEAR = 2199;
/** A deadline written "45" may lie so far ahead; one written "98" is an old one. */
const AHEAD_YEARS = 50;
/** Nobody comes with an accident of 1927: "12/1/27" in January 2027 is a slip. */
const OLDEST_SHORT = 90;

const YEAR = /(?:[\s,./-]+['’]?(?<year>\d+))?$/.source;
const DAY = /(?<day>\d{1,2})(?:st|nd|rd|th)?/.source;
const MONTH_NAME = /(?<name>[a-z]{3,})\.?/.source;
const FORMS = [
  /^(?<year>\d{4})[-/.\s](?<month>\d{1,2})[-/.\s](?<day>\d{1,2})$/,
  new RegExp(String.raw`^(?<month>\d{1,2})\s*[-/.\s]\s*(?<day>\d{1,2})${YEAR}`),
  /^(?<year>1[89]\d\d|2[01]\d\d)(?<month>\d\d)(?<day>\d\d)$/,
  /^(?<month>\d\d)(?<day>\d\d)(?<year>\d{4}|\d\d)$/,
  new RegExp(String.raw`^${MONTH_NAME}[\s-]*${DAY}${YEAR}`, "i"),
  new RegExp(String.raw`^${DAY}(?:\s+of)?[\s-]*${MONTH_NAME}${YEAR}`, "i"),
];

/** `today` is the reader's own, as "2027-01-02". Of an empty text there is nothing to say. */
export function readDate(text: string, lies: DateLies, today: string): DateReading | undefined {
  const typed = text
    .normalize("NFKC")
    .replace(/[\u2010-\u2015\u2212]/g, "-")
    .trim()
    .replace(/[.,;]+$/, "");
  if (!typed) return undefined;
  const weekday = findName(WEEKDAYS, /^([a-z]{3,})\.?,?\s/i.exec(typed)?.[1]);
  const date = weekday < 0 ? typed : typed.replace(/^\S+\s+/, "");
  const parts = FORMS.map((form) => form.exec(date)?.groups).find((found) => found !== undefined);
  const month = parts?.name ? findName(MONTHS, parts.name) + 1 : Number(parts?.month);
  if (!parts || (parts.name && month === 0)) {
    return { problem: "This can’t be read as a date. Write it like 1/15/2027 or Jan 15, 2027." };
  }
  const monthName = MONTHS[month - 1];
  if (!monthName) return { problem: `There is no month ${month}. Write the month first, like 1/15/2027.` };
  const monthAndDay = `${twoDigits(month)}-${twoDigits(Number(parts.day))}`;
  const year = yearOf(parts.year, monthAndDay, lies, today);
  if (year === undefined) return { problem: `The year ${parts.year} can’t be right. Write it like 2027.` };
  const length = new Date(Date.UTC(year, month, 0)).getUTCDate();
  if (Number(parts.day) < 1 || Number(parts.day) > length) {
    return { problem: `${monthName} ${year} has ${length} days.` };
  }
  const day = `${year}-${monthAndDay}`;
  const real = new Date(`${day}T00:00:00Z`).getUTCDay();
  if (weekday >= 0 && weekday !== real) {
    return {
      problem: `${monthName} ${Number(parts.day)}, ${year} is a ${WEEKDAYS[real]}, not a ${WEEKDAYS[weekday]}.`,
    };
  }
  if (lies === "past" && parts.year?.length === 2 && year < Number(today.slice(0, 4)) - OLDEST_SHORT) {
    return {
      problem: `${monthName} ${Number(parts.day)}, ${year + 100} is still ahead. If you mean ${year}, write it out.`,
    };
  }
  if (lies === "birth" && day > today) {
    return { problem: `${monthName} ${Number(parts.day)}, ${year} is still ahead, so nobody was born on it.` };
  }
  return { day };
}

function yearOf(typed: string | undefined, monthAndDay: string, lies: DateLies, today: string): number | undefined {
  const thisYear = Number(today.slice(0, 4));
  const isOver = monthAndDay < today.slice(5);
  const isToCome = monthAndDay > today.slice(5);
  if (typed === undefined) {
    if (lies !== "ahead") return isToCome ? thisYear - 1 : thisYear;
    return isOver ? thisYear + 1 : thisYear;
  }
  const year = Number(typed);
  if (typed.length === 4) return year >= OLDEST_YEAR && year <= LAST_YEAR ? year : undefined;
  if (typed.length !== 2) return undefined;
  const near = thisYear - (thisYear % 100) + year;
  if (lies === "ahead") return near > thisYear + AHEAD_YEARS ? near - 100 : near;
  return near > thisYear || (near === thisYear && isToCome) ? near - 100 : near;
}

/** The place of a name that may be cut short, as "Sept". */
const findName = (names: readonly string[], typed: string | undefined): number =>
  typed === undefined ? -1 : names.findIndex((name) => name.toLowerCase().startsWith(typed.toLowerCase()));

const twoDigits = (number: number): string => String(number).padStart(2, "0");
