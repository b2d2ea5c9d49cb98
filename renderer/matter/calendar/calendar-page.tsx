/*
 * Shows a matter's events as a month grid or as rows, and keeps the state that both views share:
 * the view, the month on screen, the marked row and the add dialog. Events and their actions come
 * from useMatterEvents, and mayWrite decides whether the actions are handed down at all. A press
 * on an event in the grid leads to its row in the list, and a press on a day opens the dialog with
 * that day filled in.
 */
import { useState } from "react";
import { isUnconfirmed } from "../../../shared/matters/is-unconfirmed";
import {
  Bones,
  EmptyState,
  monthDays,
  monthOf,
  Paper,
  PrimaryButton,
  Rows,
  startOfTodayUtc,
  ToolSegment,
} from "../../kit";
import { useSay } from "../../platform/firm";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { useMayWrite } from "../../platform/matter/use-may-write";
import { useEntryFromAddress } from "../../platform/use-entry-from-address";
import { MatterPage } from "../matter-page";
import { AddEventModal } from "./add-event-modal";
import { CalRow } from "./cal-row";
import { MonthGrid } from "./month-grid";
import { type NewEvent, useMatterEvents } from "./use-matter-events";

type View = "month" | "list";
const VIEWS = [
  { id: "month", label: "Month" },
  { id: "list", label: "List" },
] as const;

/** The matter's dates, by month or one after another. What waits for a confirmation opens the list. */
export function CalendarPage({ matterId }: Pick<SectionPageProps, "matterId">) {
  const say = useSay();
  const { events, add, confirm, reopen, finish, remove } = useMatterEvents(matterId);
  const { mayWrite } = useMayWrite(matterId);
  // Two states make up the view: this one is set once from the first loaded events, and picked
  // holds the user's own choice, which wins.
  const [opening, setOpening] = useState<View>();
  const [picked, setPicked] = useState<View>();
  const [month, setMonth] = useState(() => monthOf(startOfTodayUtc()));
  // Undefined keeps the dialog closed, {} opens it without a day, and { day } opens it on the day
  // pressed.
  const [adding, setAdding] = useState<{ day?: string }>();
  // The date that the user came for, or pressed in the month: the list says all there is to know of it.
  const asked = useEntryFromAddress();
  // The address only seeds this state; later presses replace it.
  const [shown, setShown] = useState(asked);
  const pickView = (view: View) => {
    setPicked(view);
    setShown(undefined);
  };
  const addAndShow = async (event: NewEvent) => {
    await add(event);
    // Runs only once the add has succeeded. The sheet stays put if it already holds the new day,
    // as June's six weeks can hold early July; otherwise it turns to the event's month.
    setMonth((current) => (monthDays(current).includes(event.startAt) ? current : monthOf(event.startAt)));
  };
  // Sets state during render, so the guard on opening is what stops a loop. It also keeps the view
  // from jumping when events change later, for instance when the last open date is confirmed.
  if (events && !opening) setOpening(asked || events.some(isUnconfirmed) ? "list" : "month");
  const view = picked ?? opening;
  return (
    <MatterPage
      eyebrow="Schedule"
      title="Matter Calendar"
      facts="Deadlines, hearings, depositions, and SOL clocks."
      actions={
        <>
          <ToolSegment label="View" value={view} onChange={pickView} options={VIEWS} />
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
          <MonthGrid
            shown={month}
            onTurn={setMonth}
            events={events}
            onDay={mayWrite ? (day) => setAdding({ day }) : undefined}
            onEvent={({ _id }) => {
              pickView("list");
              // Has to follow pickView, which clears the marked row; the other way round nothing
              // would be marked.
              setShown(_id);
            }}
          />
        ) : events.length > 0 ? (
          <Rows label="Dates">
            {events.map((event) => (
              <CalRow
                key={event._id}
                event={event}
                isShown={event._id === shown}
                onConfirm={mayWrite ? confirm : undefined}
                onReopen={mayWrite ? reopen : undefined}
                onFinish={mayWrite ? finish : undefined}
                onRemove={mayWrite ? remove : undefined}
              />
            ))}
          </Rows>
        ) : (
          <EmptyState sub={say("No events yet. Add filing deadlines, hearings, depositions, or client meetings.")} />
        )}
      </Paper>
      {adding && <AddEventModal defaultDay={adding.day} onAdd={addAndShow} onClose={() => setAdding(undefined)} />}
    </MatterPage>
  );
}
