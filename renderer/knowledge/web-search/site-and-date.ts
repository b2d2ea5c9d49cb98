/** What a screen shows of a page that was found: its site in a mark, and its date. */
import { DAY_FORM } from "../../../shared/is-day";

const SECOND_LEVEL = ["co", "com", "gov", "org", "net", "ac", "edu"];

/** One to three letters that stand for a site. Its own picture would tell the site who looks. */
export function hostMark(host: string): string {
  const pieces = host
    .toLowerCase()
    .replace(/^www\./, "")
    .split(".")
    .filter(Boolean);
  const second = pieces.at(-2) ?? pieces[0] ?? "";
  const name = pieces.length >= 3 && SECOND_LEVEL.includes(second) ? (pieces.at(-3) ?? "") : second;
  const letters = name.replace(/[^a-z\d]/g, "");
  return (letters.length <= 3 ? letters : letters.slice(0, 2)).toUpperCase() || "·";
}

const DATE = new Intl.DateTimeFormat("en-US", { month: "short", day: "numeric", year: "numeric" });

/** The day a page gives for itself, or its own words where they name none. */
export function shortDate(text: string): string {
  // A date without a time is a day, and stays that day in every time zone.
  const time = Date.parse(DAY_FORM.test(text.trim()) ? `${text.trim()}T00:00` : text);
  return /\d{4}/.test(text) && !Number.isNaN(time) ? DATE.format(time) : text.trim().slice(0, 24);
}
