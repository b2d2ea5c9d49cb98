/** What somebody still has to do on a matter: once its file is closed, no list tells of it. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { formatCalendarDay } from "../../kit";
import type { CalendarEvent } from "../../platform/matter/calendar-events";
import { isMissed } from "../../platform/matter/calendar-events";
import { openDates } from "../details/record-rules";

type Task = Pick<FunctionReturnType<typeof backend.tasks.listByMatter>[number], "title" | "isTask">;

type Requests = Pick<FunctionReturnType<typeof backend.fileRequests.listByMatter>, "requests" | "pending">;

export type StillOpen = { label: string; names: string[] };

/** `tasks` hold the open deadlines, too, which stand among the dates here. */
export function stillOpen(
  events: readonly CalendarEvent[],
  tasks: readonly Task[],
  unsavedDrafts: readonly string[],
  { requests, pending }: Requests,
  now = Date.now(),
): StillOpen[] {
  const dates = openDates(events, now).map(
    (event) => `${formatCalendarDay(event.startAt)}: ${event.title}${isMissed(event, now) ? " (overdue)" : ""}`,
  );
  return [
    { label: "Dates", names: dates },
    { label: "Tasks", names: tasks.filter(({ isTask }) => isTask).map(({ title }) => title) },
    { label: "Drafts with unsaved edits", names: [...unsavedDrafts] },
    // What comes in over such a link would lie there unseen.
    { label: "Open file requests", names: requests.flatMap((asked) => (asked.live ? [asked.recipientName] : [])) },
    { label: "Files awaiting review", names: pending.map(({ filename }) => filename) },
  ].filter(({ names }) => names.length > 0);
}
