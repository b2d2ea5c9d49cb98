/** Which day it is for a firm, by its own time zone or else by that of its state. */
const USUAL_ZONE = "America/New_York";

/** By state, where it isn't the usual one: that of most people where a state has two. */
const STATES_IN: Record<string, string[]> = {
  "America/Chicago": [
    "Alabama",
    "Arkansas",
    "Illinois",
    "Iowa",
    "Kansas",
    "Louisiana",
    "Minnesota",
    "Mississippi",
    "Missouri",
    "Nebraska",
    "North Dakota",
    "Oklahoma",
    "South Dakota",
    "Tennessee",
    "Texas",
    "Wisconsin",
  ],
  "America/Denver": ["Colorado", "Idaho", "Montana", "New Mexico", "Utah", "Wyoming"],
  "America/Phoenix": ["Arizona"],
  "America/Los_Angeles": ["California", "Nevada", "Oregon", "Washington"],
  "America/Anchorage": ["Alaska"],
  "Pacific/Honolulu": ["Hawaii"],
};

/** A new firm's time zone, until it chooses another: its letters must not bear tomorrow's date. */
export const zoneOfState = (state: string | undefined): string =>
  Object.keys(STATES_IN).find((zone) => state && STATES_IN[zone]?.includes(state)) ?? USUAL_ZONE;

/** The day of a moment where the firm is, as a letter has it: "March 4, 2027". */
export const dayOf = (time: number, timeZone = USUAL_ZONE): string =>
  new Date(time).toLocaleDateString("en-US", { dateStyle: "long", timeZone });

/** A moment as the firm's clock shows it: "March 4, 2027 at 9:05 AM EST". */
export const momentOf = (time: number, timeZone = USUAL_ZONE): string =>
  new Date(time).toLocaleString("en-US", {
    year: "numeric",
    month: "long",
    day: "numeric",
    hour: "numeric",
    minute: "2-digit",
    timeZone,
    timeZoneName: "short",
  });

const SHORT_DAY = new Intl.DateTimeFormat("en-US", { dateStyle: "medium", timeZone: "UTC" });

/** A date on the calendar, which is the same everywhere, as lists have it: "Mar 4, 2027". */
export const shortDay = (date: number): string => SHORT_DAY.format(date);

/** The calendar month of a moment where the firm is, as "YYYY-MM". */
export function monthOf(time: number, timeZone = USUAL_ZONE): string {
  const parts = new Intl.DateTimeFormat("en-CA", { timeZone, year: "numeric", month: "2-digit" }).formatToParts(time);
  const part = (type: string) => parts.find((each) => each.type === type)?.value;
  return `${part("year")}-${part("month")}`;
}
