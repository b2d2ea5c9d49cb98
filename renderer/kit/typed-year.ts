const AHEAD_YEARS = 20;

/** Who types "2/14/27" into a date field means 2027, where the browser takes the year 27: "0027-02-14". */
export function withCentury(day: string, thisYear = new Date().getFullYear()): string {
  const [, short, rest] = /^00(\d\d)(-.*)$/.exec(day) ?? [];
  if (!short) return day;
  const year = 2000 + Number(short);
  return `${year > thisYear + AHEAD_YEARS ? year - 100 : year}${rest}`;
}
