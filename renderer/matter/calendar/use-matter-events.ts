/** Reads the dates on a matter's calendar and adds, confirms, finishes or removes them; the last two can be undone. */
import { useMutation, useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { notify } from "../../kit";
import type { CalendarEvent, EventType } from "../../platform/matter/calendar-events";
import { useCloseTask } from "../../platform/matter/closed-task";

export type NewEvent = { title: string; eventType: EventType; startAt: number; description?: string };

/**
 * Events stay undefined until the query has its first result, which callers must tell apart from
 * an empty list. The query is live, so no action here fetches again.
 */
export function useMatterEvents(matterId: Id<"projects">) {
  const create = useMutation(backend.matterCalendarEvents.create);
  const confirm = useMutation(backend.matterCalendarEvents.confirm);
  const setStatus = useMutation(backend.tasks.setStatus);
  const close = useCloseTask();
  const remove = useMutation(backend.matterCalendarEvents.remove);
  const restore = useMutation(backend.matterCalendarEvents.restore);
  return {
    events: useQuery(backend.matterCalendarEvents.list, { matterId }),
    // The matter and the source are filled in here, so a form supplies only the event itself.
    add: (event: NewEvent) => create({ matterId, source: "user_entered", ...event }),
    confirm: ({ _id }: CalendarEvent) => confirm({ eventId: _id }),
    // Reopening goes through the tasks' mutation with the event's own id.
    reopen: ({ _id }: CalendarEvent) => setStatus({ id: _id, status: "open" }),
    finish: ({ _id, title }: CalendarEvent) => close({ id: _id, title }, "done"),
    remove: async ({ _id, title }: CalendarEvent) => {
      // A result without an id brings no notice. The undo needs the id returned here, not the
      // event's.
      const removedId = await remove({ eventId: _id });
      if (removedId) notify(`Removed “${title}”`, { undo: () => restore({ removedId }) });
    },
  };
}
