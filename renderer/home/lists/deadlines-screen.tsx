/** The list of all matters' deadlines, with how far away or how late each is. */
import { useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { TriangleAlert } from "lucide-react";
import { api as backend } from "../../../backend/_generated/api";
import {
  ListPage,
  ListRow,
  LongList,
  ofFirstPress,
  PlainButton,
  RowActions,
  RowName,
  Stamp,
  startOfTodayUtc,
} from "../../kit";
import { isDeadline } from "../../platform/matter/calendar-events";
import { useCloseTask } from "../../platform/matter/closed-task";
import { usePlatform } from "../../platform/platform";
import { placeInMatter } from "../today/day-words";
import { useLocalDay } from "../today/use-local-day";
import { deadlineDate, EVENT_TYPE_LABEL } from "./deadline-label";
import { useHomeList } from "./use-home-list";

/**
 * Taken from what the query returns, so a field that changes in the backend shows up here as a
 * type error.
 */
type HomeDeadline = FunctionReturnType<typeof backend.home.deadlinesAll>[number];

/** Date, name and how far away; where there is room the type has a column of its own. */
const COLUMNS = "grid grid-cols-[7rem_minmax(0,1fr)_auto] @3xl:grid-cols-[8rem_minmax(0,1fr)_6.5rem_6.5rem]";

/**
 * The place and the start of today go to the backend as the query's arguments, and the answer
 * feeds both the count in the heading and the rows. Until it arrives, deadlines is undefined,
 * which reads as loading; an empty array reads as no deadlines.
 */
export function DeadlinesScreen() {
  const place = useHomeList("Deadlines");
  // Part of the query's arguments, so a new day makes a new question to the backend.
  const today = startOfTodayUtc(useLocalDay());
  // "skip" has to be passed on as it is, since spreading it would ask the query with the string's
  // letters as fields.
  const deadlines = useQuery(backend.home.deadlinesAll, place === "skip" ? place : { ...place, today });
  return (
    <ListPage
      glyph={<TriangleAlert aria-hidden="true" className="icon text-soft" />}
      title="Deadlines"
      count={deadlines ? spanOf(deadlines) : "Loading…"}
      isLoading={!deadlines}
      empty={{
        title: "No deadlines in the window.",
        sub: "Seed SOL/filing dates from a matter's Calendar section.",
      }}
    >
      {deadlines && deadlines.length > 0 && (
        <LongList count={deadlines.length} rowHeight={60} keyOf={(index) => deadlines[index]?.eventId ?? ""}>
          {(index) => deadlines[index] && <DeadlineRow deadline={deadlines[index]} />}
        </LongList>
      )}
    </ListPage>
  );
}

/**
 * The last row says whether there are more than were sent. With 12 rows and goesOn set this reads
 * "The first 12 since 30 days ago", otherwise "12 — past 30 days to next 90". An empty list has no
 * last row and takes the second form.
 */
const spanOf = (deadlines: HomeDeadline[]): string =>
  deadlines.at(-1)?.goesOn
    ? `The first ${deadlines.length} since 30 days ago`
    : `${deadlines.length} — past 30 days to next 90`;

function DeadlineRow({ deadline }: { deadline: HomeDeadline }) {
  const { navigate } = usePlatform();
  const close = useCloseTask();
  const { eventId, title, matterId, matterName, eventType } = deadline;
  // Without a third argument the distance is counted from the moment of drawing.
  const { tag, day, count, isAllDay, look } = deadlineDate(deadline.startAt, deadline.isOverdue);
  // A type that has no label is called an event rather than left blank.
  const type = EVENT_TYPE_LABEL[eventType] ?? "Event";
  // The date of a whole day would only stand there twice.
  const isRepeated = isAllDay && day.toUpperCase() === tag;
  // An all-day date twelve days ahead has the tag "MAR 21" and the day "Mar 21", so the day is
  // left out; under "TODAY" or beside a clock time it stays. The type is written twice but shown
  // once: in the narrow layout its own cell is hidden and drops out of the grid, which leaves
  // three cells for three columns.
  return (
    <ListRow lines={2} edge={look?.edge} className={COLUMNS}>
      <span className="grid text-small">
        <span className={look?.words ?? "font-semibold text-soft"}>{tag}</span>
        {!isRepeated && <span className="text-muted">{day}</span>}
      </span>
      <RowName
        name={title}
        facts={
          <>
            <span className="@3xl:hidden">{type} · </span>
            {!deadline.confirmed && <span className="font-medium text-accent-ink">unconfirmed · </span>}
            {matterName}
          </>
        }
        onOpen={() => navigate(placeInMatter({ id: eventId, matterId, isTask: false }))}
      />
      <span className="hidden @3xl:block">
        <Stamp tone={eventType === "statute_of_limitations" ? "red" : "slate"}>{type}</Stamp>
      </span>
      <span className="flex items-center justify-end gap-3">
        {isDeadline(eventType) && (
          <RowActions isTight>
            <PlainButton size="sm" onClick={ofFirstPress(() => void close({ id: eventId, title }, "done"))}>
              Mark done
            </PlainButton>
          </RowActions>
        )}
        <span className={`whitespace-nowrap text-ui ${look?.words ?? "text-muted"}`}>{count}</span>
      </span>
    </ListRow>
  );
}
