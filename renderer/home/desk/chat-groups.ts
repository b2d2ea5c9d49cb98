/** Groups the chats of the desk by their age. */
import { DAY_MS } from "../../../shared/day-ms";

const WEEK_MS = 7 * DAY_MS;

export type ResearchGroup = "today" | "week" | "earlier";
export const RESEARCH_GROUP_LABELS: Record<ResearchGroup, string> = {
  today: "Today",
  week: "This week",
  earlier: "Earlier",
};

/**
 * "Today" is the calendar day in local time, while the week is counted back from now in
 * milliseconds. At 00:30 a chat from 23:30 is in "week" after one hour; one exactly seven days old
 * is "earlier".
 */
export function researchGroupOf(time: number, now: number): ResearchGroup {
  if (new Date(time).toDateString() === new Date(now).toDateString()) return "today";
  return now - time < WEEK_MS ? "week" : "earlier";
}

export function researchStampOf(time: number, now: number): string {
  const form: Record<ResearchGroup, Intl.DateTimeFormatOptions> = {
    today: { hour: "numeric", minute: "2-digit" },
    week: { weekday: "short" },
    earlier: { month: "short", day: "numeric" },
  };
  // With undefined the runtime's default locale decides the wording.
  return new Date(time).toLocaleString(undefined, form[researchGroupOf(time, now)]);
}
