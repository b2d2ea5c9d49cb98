/*
 * Draws one month as a seven-column sheet with the events of each day on it. It holds no state:
 * the month comes in as a prop, and turning it or pressing a day or an event is reported through
 * callbacks. MonthGrid hands each cell the events whose calendar day equals that cell's day. Day
 * then shows the first few as chips and folds the rest into one button, and Chip takes its colours
 * from the kind of event.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import { isUnconfirmed } from "../../../shared/matters/is-unconfirmed";
import {
  CAPS,
  dayKey,
  formatCalendarDay,
  type Month,
  monthDays,
  monthFrom,
  monthName,
  monthOf,
  PlainButton,
  startOfCalendarDay,
  startOfTodayUtc,
  TurnButton,
  WEEKDAYS,
} from "../../kit";
import { type CalendarEvent, closedWord, eventKind } from "../../platform/matter/calendar-events";

/**
 * Five events on one day give three chips and a "+2" button.
 */
const CHIPS_A_DAY = 3;

/**
 * Classes by an event kind's tone. A tone that is not listed here gets the slate look in Chip, so
 * a new one still renders.
 */
const CHIP: Partial<Record<string, string>> = {
  gold: "border-accent bg-accent-soft text-accent-ink",
  green: "border-success bg-success-soft text-success",
  red: "border-danger bg-danger-soft text-danger",
};

type MonthGridProps = {
  shown: Month;
  onTurn: (month: Month) => void;
  events: readonly CalendarEvent[];
  /**
   * Receives the day as a key made by dayKey, not as a number. Left out, it disables the day
   * buttons, while the events can still be pressed.
   */
  onDay?: (day: string) => void;
  onEvent: (event: CalendarEvent) => void;
};

/** Six weeks on one sheet; a press on a day adds a date to it, and one on a date shows it. */
export function MonthGrid({ shown, onTurn, events, onDay, onEvent }: MonthGridProps) {
  // Read at each render, so the mark for today moves on with the next render after midnight UTC,
  // not by itself.
  const today = startOfTodayUtc();
  // Returns a click handler for a number of months. Months count from 0 and may run over the
  // year's edge: one step back from January 2025 asks for month -1 of 2025, which Date.UTC
  // resolves to December 2024.
  const turn = (steps: number) => () => onTurn(monthFrom(shown, steps));
  return (
    <>
      <div className="flex h-11 items-center gap-1 pr-2 pl-4">
        <h2 aria-live="polite" className="flex-1 text-head font-semibold">
          {monthName(shown)}
        </h2>
        <PlainButton size="sm" onClick={() => onTurn(monthOf(today))}>
          Today
        </PlainButton>
        <TurnButton label="Previous month" onClick={turn(-1)} Glyph={ChevronLeft} />
        <TurnButton label="Next month" onClick={turn(1)} Glyph={ChevronRight} />
      </div>
      <div className="grid grid-cols-7">
        {WEEKDAYS.map((name) => (
          <span key={name} className={`border-t border-l border-line bg-canvas px-2 py-1.5 first:border-l-0 ${CAPS}`}>
            {name}
          </span>
        ))}
        {monthDays(shown).map((day) => (
          <Day
            key={day}
            day={day}
            isToday={day === today}
            isOutside={monthOf(day).month !== shown.month}
            events={events.filter((event) => startOfCalendarDay(event.startAt) === day)}
            onPress={onDay && (() => onDay(dayKey(day)))}
            onEvent={onEvent}
          />
        ))}
      </div>
    </>
  );
}

/**
 * The day's button fills the whole cell and lies beneath its siblings, which are positioned and
 * come later. A button may not contain buttons, so the chips sit beside it, and the figure lets
 * presses through to it.
 */
function Day(props: {
  /**
   * A UTC midnight in milliseconds. The figure must be read with getUTCDate; the local getDate
   * would show the day before anywhere west of UTC.
   */
  day: number;
  isToday: boolean;
  /**
   * Comparing the month without the year is enough, as six weeks cannot reach the same month of
   * another year.
   */
  isOutside: boolean;
  /**
   * Shown in the order given; nothing is sorted here, so that order decides which events get a
   * chip.
   */
  events: readonly CalendarEvent[];
  onPress?: () => void;
  onEvent: (event: CalendarEvent) => void;
}) {
  const { day, isToday, isOutside, events, onEvent } = props;
  // Empty for up to three events, and then no "+" button appears. With five it holds the last two:
  // the tip names both, and a press reports the first of them.
  const hidden = events.slice(CHIPS_A_DAY);
  // Today comes first, so it keeps its mark even when it stands on the sheet of a neighbouring
  // month.
  const figure = isToday ? "bg-action text-center text-on-action" : isOutside ? "font-normal text-muted" : "text-soft";
  return (
    <div
      className={`relative flex min-h-25 min-w-0 flex-col items-stretch gap-0.5 border-t border-line p-1.5 text-left text-small not-[:nth-child(7n+1)]:border-l ${
        isOutside ? "bg-canvas" : ""
      }`}
    >
      <button
        type="button"
        data-tip={props.onPress && "Add an event on this day"}
        disabled={!props.onPress}
        aria-current={isToday ? "date" : undefined}
        onClick={props.onPress}
        className={`absolute inset-0 rounded-none outline-offset-[-2px] ${
          isOutside ? "not-disabled:hover:bg-sunken" : "not-disabled:hover:bg-hover"
        }`}
      >
        <span className="sr-only">{formatCalendarDay(day)}</span>
      </button>
      <span
        aria-hidden="true"
        className={`pointer-events-none relative mb-0.5 -ml-px min-w-5 self-start rounded-mark px-0.75 leading-5 font-medium ${figure}`}
      >
        {new Date(day).getUTCDate()}
      </span>
      {events.slice(0, CHIPS_A_DAY).map((event) => (
        <Chip key={event._id} event={event} isRoomy={events.length < CHIPS_A_DAY} onPress={() => onEvent(event)} />
      ))}
      {hidden[0] && (
        <button
          type="button"
          data-tip={hidden.map(labelOf).join("\n")}
          onClick={() => hidden[0] && onEvent(hidden[0])}
          className="relative self-start px-2 text-muted hover:text-ink"
        >
          +{hidden.length}
        </button>
      )}
    </div>
  );
}

const labelOf = ({ eventType, title }: CalendarEvent) => `${eventKind(eventType).short} · ${title}`;

/** Where the day has room for it, a title takes two lines: of one, half of the sheet's width shows a single word. */
function Chip({ event, isRoomy, onPress }: { event: CalendarEvent; isRoomy: boolean; onPress: () => void }) {
  // The tone sets only the colours. Unconfirmed events get a dashed frame on a transparent ground,
  // whose important classes override the background from the look below.
  const { tone } = eventKind(event.eventType);
  const look = CHIP[tone] ?? "border-tone-slate bg-tone-slate-soft text-ink";
  return (
    <button
      type="button"
      dir="auto"
      data-tip={[labelOf(event), event.closed && closedWord(event.closed), event.caveat].filter(Boolean).join("\n")}
      onClick={onPress}
      className={`relative rounded-none text-left hover:underline ${event.closed ? "line-through" : ""} px-1.5 leading-[1.125rem] font-medium ${look} ${
        isUnconfirmed(event) ? "rounded-mark! border border-dashed bg-transparent! leading-4!" : "border-l-2"
      }`}
    >
      <span className={isRoomy ? "line-clamp-2 wrap-anywhere" : "block truncate"}>{event.title}</span>
    </button>
  );
}
