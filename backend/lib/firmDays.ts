const USUAL_ZONE = "America/New_York";

/** The day of a moment where the firm is, as a letter has it: "March 4, 2027". */
export const dayOf = (time: number, timeZone = USUAL_ZONE): string =>
  new Date(time).toLocaleDateString("en-US", { dateStyle: "long", timeZone });

const SHORT_DAY = new Intl.DateTimeFormat("en-US", { dateStyle: "medium", timeZone: "UTC" });

/** A date on the calendar, which is the same everywhere, as lists have it: "Mar 4, 2027". */
export const shortDay = (date: number): string => SHORT_DAY.format(date);

/** The calendar month of a moment where the firm is, as "YYYY-MM". */
export function monthOf(time: number, timeZone = USUAL_ZONE): string {
  const parts = new Intl.DateTimeFormat("en-CA", { timeZone, year: "numeric", month: "2-digit" }).formatToParts(time);
  const part = (type: string) => parts.find((each) => each.type === type)?.value;
  return `${part("year")}-${part("month")}`;
}
