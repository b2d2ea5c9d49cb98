/** Finds the days that a passage names, in the forms that American papers write them. */

const MONTHS = "january february march april may june july august september october november december".split(" ");
const DATES = new RegExp(
  `\\b(?:(\\d{4})-(\\d\\d)-(\\d\\d)|(\\d{1,2})/(\\d{1,2})/(\\d{4})|(${MONTHS.join("|")}) (\\d{1,2}), (\\d{4}))\\b`,
  "gi",
);

export function datesIn(text: string): string[] {
  // Groups of the forms that didn't match are undefined, so the fallbacks below pick the one that
  // did.
  const found = [...text.matchAll(DATES)].map((match) => {
    const [, isoYear, isoMonth, isoDay, month, day, year, monthName, nameDay, nameYear] = match;
    const named = monthName && MONTHS.indexOf(monthName.toLowerCase()) + 1;
    // Slashed dates put the month first: 2/3/2026 gives 2026-02-03.
    return [isoYear ?? year ?? nameYear, isoMonth ?? month ?? named, isoDay ?? day ?? nameDay]
      .map((part) => String(part).padStart(2, "0"))
      .join("-");
  });
  // The pattern admits 13/45/2026, which doesn't parse and is dropped here.
  return [...new Set(found)].filter((date) => !Number.isNaN(Date.parse(`${date}T00:00:00Z`)));
}
