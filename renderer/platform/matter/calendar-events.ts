/** What a matter's dates are called and how they look, on every screen that shows them. */
import type { Doc } from "../../../backend/_generated/dataModel";
import { calendarDaysUntil, type StampTone } from "../../kit";

export type CalendarEvent = Doc<"matterCalendarEvents">;
export type EventType = CalendarEvent["eventType"];

/** In the order in which they are offered. */
export const EVENT_TYPES: readonly { type: EventType; label: string; short: string; tone: StampTone }[] = [
  { type: "filing_deadline", label: "Filing deadline", short: "Filing", tone: "gold" },
  { type: "hearing", label: "Hearing", short: "Hearing", tone: "slate" },
  { type: "deposition", label: "Deposition", short: "Deposition", tone: "slate" },
  { type: "client_meeting", label: "Client meeting", short: "Meeting", tone: "green" },
  { type: "statute_of_limitations", label: "Statute of limitations", short: "SOL", tone: "red" },
  { type: "other", label: "Other", short: "Other", tone: "slate" },
];

const OTHER = { label: "Other", short: "Other", tone: "slate" } as const;

export const eventKind = (type: string): { label: string; short: string; tone: StampTone } =>
  EVENT_TYPES.find((known) => known.type === type) ?? OTHER;

export const closedWord = (closed: NonNullable<CalendarEvent["closed"]>): string =>
  closed === "done" ? "done" : "not needed";

/** What has to be done by its date, and is marked as done. */
export const isDeadline = (type: EventType): boolean => type === "filing_deadline" || type === "statute_of_limitations";

/** Its day has passed, and nobody has said that it was met or isn't needed. */
export const isMissed = ({ eventType, closed, startAt }: CalendarEvent, now = Date.now()): boolean =>
  isDeadline(eventType) && !closed && calendarDaysUntil(startAt, now) < 0;

/** The limitation date that counts: the earliest that is still open, also when it has passed. `events` come by date. */
export const openLimitation = (events: readonly CalendarEvent[]): CalendarEvent | undefined =>
  events.find(({ eventType, closed }) => eventType === "statute_of_limitations" && !closed);
