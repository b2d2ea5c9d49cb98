import { useState } from "react";
import { Bones, Choices, EmptyState, Paper, PrimaryButton, Rows } from "../../kit";
import { isUnconfirmed } from "../../platform/calendar-events";
import { useSay } from "../../platform/firm";
import type { SectionPageProps } from "../../platform/matter-view";
import { useMayWrite } from "../../platform/use-may-write";
import { MatterPage } from "../matter-page";
import { AddEventModal } from "./add-event-modal";
import { CalRow } from "./cal-row";
import { MonthGrid } from "./month-grid";
import { useMatterEvents } from "./use-matter-events";

type View = "month" | "list";
const VIEWS = [
  { value: "month", label: "Month" },
  { value: "list", label: "List" },
] as const;

/** The matter's dates, by month or one after another. What waits for a confirmation opens the list. */
export function CalendarPage({ matterId }: Pick<SectionPageProps, "matterId">) {
  const say = useSay();
  const { events, add, confirm, reopen, remove } = useMatterEvents(matterId);
  const { mayWrite } = useMayWrite(matterId);
  const [opening, setOpening] = useState<View>();
  const [picked, setPicked] = useState<View>();
  const [adding, setAdding] = useState<{ day?: string }>();
  if (events && !opening) setOpening(events.some(isUnconfirmed) ? "list" : "month");
  const view = picked ?? opening;
  return (
    <MatterPage
      eyebrow="Schedule"
      title="Matter Calendar"
      facts="Deadlines, hearings, depositions, and SOL clocks."
      actions={
        <>
          <Choices label="View" value={view} onChange={setPicked} options={VIEWS} />
          {mayWrite && (
            <PrimaryButton plus onClick={() => setAdding({})}>
              Add event
            </PrimaryButton>
          )}
        </>
      }
    >
      <Paper>
        {!events ? (
          <Bones widths={[52, 38, 60]} className="gap-8! px-4 py-6" />
        ) : view === "month" ? (
          <MonthGrid events={events} onDay={mayWrite ? (day) => setAdding({ day }) : undefined} />
        ) : events.length > 0 ? (
          <Rows label="Dates">
            {events.map((event) => (
              <CalRow
                key={event._id}
                event={event}
                onConfirm={mayWrite ? confirm : undefined}
                onReopen={mayWrite ? reopen : undefined}
                onRemove={mayWrite ? remove : undefined}
              />
            ))}
          </Rows>
        ) : (
          <EmptyState sub={say("No events yet. Add filing deadlines, hearings, depositions, or client meetings.")} />
        )}
      </Paper>
      {adding && <AddEventModal defaultDay={adding.day} onAdd={add} onClose={() => setAdding(undefined)} />}
    </MatterPage>
  );
}
