/** Which dates on a calendar are deadlines, which of them are still open, and how long a missed one is shown. */
import { DAY_MS } from "../../../shared/day-ms";
import type { Doc } from "../../_generated/dataModel";

type CalendarEvent = Doc<"matterCalendarEvents">;

/** How long a deadline that has passed still counts as overdue. */
export const OVERDUE_MS = 30 * DAY_MS;

const DEADLINES: readonly CalendarEvent["eventType"][] = ["statute_of_limitations", "filing_deadline"];
export const isDeadline = ({ eventType }: Pick<CalendarEvent, "eventType">) => DEADLINES.includes(eventType);

/** What was marked as done or not needed is nobody's business today. */
export const isPending = ({ closed }: Pick<CalendarEvent, "closed">) => closed === undefined;
