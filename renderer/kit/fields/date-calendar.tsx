/** A month to pick a day from, in a panel that hangs on a date field. Arrows go by days, Page Up and Down by months. */
import { ChevronLeft, ChevronRight, ChevronsLeft, ChevronsRight } from "lucide-react";
import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef, useState } from "react";
import { DAY_MS } from "../../../shared/day-ms";
import { CAPS } from "../caps";
import { formatWeekday, startOfTodayUtc } from "../format";
import { Popover } from "../layers/popover";
import { dayInMonth, monthDays, monthName, monthOf, WEEKDAYS } from "./month";

type DateCalendarProps = {
  label: string;
  /** A calendar day. */
  chosen?: number;
  anchor: RefObject<HTMLElement | null>;
  onPick: (day: number) => void;
  onClose: () => void;
};

/**
 * The pointed day is the only position kept: the month on show and its weeks are worked out from
 * it on each render, so a step past the end of a month turns the page by itself. A pick is only
 * reported; whoever renders the calendar takes it away.
 */
export function DateCalendar({ label, chosen, anchor, onPick, onClose }: DateCalendarProps) {
  const today = startOfTodayUtc();
  // Read once, when the calendar opens. Days are numbers compared with `===` here, so `chosen` has
  // to be the very start of a UTC day, or no cell would match it.
  const [pointed, setPointed] = useState(chosen ?? today);
  const days = useRef<HTMLTableElement>(null);
  // Tells a move by key from a turn of the page. It is a ref because changing it must not render
  // anything.
  const goesOn = useRef(false);
  // The button of the new day may belong to a month that has only just been rendered, so the focus
  // can follow only after the commit. As a layout effect it does so before the browser paints.
  useLayoutEffect(() => {
    if (goesOn.current) days.current?.querySelector<HTMLElement>(`[data-day="${pointed}"]`)?.focus();
    goesOn.current = false;
  }, [pointed]);
  const move = (press: KeyboardEvent) => {
    if (press.key === "Tab" && !press.shiftKey) {
      press.preventDefault(); // The days come last: it goes on from the field.
      return onClose();
    }
    // Sunday is 0. From a Wednesday, 3, Home goes back three days to Sunday and End goes on 6 - 3
    // = 3 days to Saturday.
    const weekday = new Date(pointed).getUTCDay();
    const months = press.shiftKey ? 12 : 1;
    // Whole multiples of `DAY_MS` are exact here because UTC days have no clock changes.
    const next = {
      ArrowLeft: pointed - DAY_MS,
      ArrowRight: pointed + DAY_MS,
      ArrowUp: pointed - 7 * DAY_MS,
      ArrowDown: pointed + 7 * DAY_MS,
      Home: pointed - weekday * DAY_MS,
      End: pointed + (6 - weekday) * DAY_MS,
      PageUp: dayInMonth(pointed, -months),
      PageDown: dayInMonth(pointed, months),
    }[press.key];
    // Compared with `undefined`, since 0 is a day as well: January 1, 1970. Other keys pass
    // untouched, so Return and Space still press the focused day.
    if (next === undefined) return;
    press.preventDefault();
    goesOn.current = true;
    setPointed(next);
  };
  const shown = monthOf(pointed);
  // Leaves `goesOn` alone, so the focus stays on the button and it can be pressed again.
  const turn = (steps: number) => () => setPointed(dayInMonth(pointed, steps));
  const cells = monthDays(shown);
  // Counts on whole weeks: 35 cells make five rows, the second being `slice(7, 14)`. Days beyond
  // the last full seven would be dropped.
  const weeks = Array.from({ length: cells.length / 7 }, (_, week) => cells.slice(week * 7, week * 7 + 7));
  // Only the pointed day has `tabIndex` 0, so Tab finds a single stop among the days. The keys are
  // heard on the table, which leaves the turn buttons out of it.
  return (
    <Popover label={label} anchor={anchor} onClose={onClose} className="w-68 p-2">
      <div className="flex items-center">
        <TurnButton label="Previous year" onClick={turn(-12)} Glyph={ChevronsLeft} />
        <TurnButton label="Previous month" onClick={turn(-1)} Glyph={ChevronLeft} />
        <span aria-live="polite" className="flex-1 text-center font-semibold">
          {monthName(shown)}
        </span>
        <TurnButton label="Next month" onClick={turn(1)} Glyph={ChevronRight} />
        <TurnButton label="Next year" onClick={turn(12)} Glyph={ChevronsRight} />
      </div>
      <table ref={days} aria-label={monthName(shown)} onKeyDown={move} className="w-full table-fixed">
        <thead>
          <tr>
            {WEEKDAYS.map((name) => (
              <th key={name} scope="col" className={`h-7 text-center ${CAPS}`}>
                {name.slice(0, 2)}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {weeks.map((week) => (
            <tr key={week[0]}>
              {week.map((day) => (
                <td key={day} className="p-0">
                  <button
                    type="button"
                    data-day={day}
                    data-first-focus={day === pointed ? "" : undefined}
                    tabIndex={day === pointed ? 0 : -1}
                    aria-label={formatWeekday(day)}
                    aria-current={day === today ? "date" : undefined}
                    aria-pressed={day === chosen}
                    onClick={() => onPick(day)}
                    className={`grid h-8 w-full place-items-center rounded-control ${lookOf({
                      isChosen: day === chosen,
                      isToday: day === today,
                      isOutside: monthOf(day).month !== shown.month,
                    })}`}
                  >
                    {new Date(day).getUTCDate()}
                  </button>
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </Popover>
  );
}

/**
 * The first that applies wins: chosen, then today, then outside the month. Today in a neighbouring
 * month is therefore underlined, not muted.
 */
function lookOf({ isChosen, isToday, isOutside }: Record<"isChosen" | "isToday" | "isOutside", boolean>): string {
  if (isChosen) return "bg-action font-semibold text-on-action";
  return `hover:bg-action-soft ${isToday ? "font-semibold text-accent-ink underline underline-offset-3" : isOutside ? "text-muted" : ""}`;
}

export const TurnButton = (props: { label: string; onClick: () => void; Glyph: typeof ChevronLeft }) => (
  <button
    type="button"
    aria-label={props.label}
    data-tip={props.label}
    onClick={props.onClick}
    className="grid size-8 place-items-center rounded-control text-soft hover:bg-sunken hover:text-ink"
  >
    <props.Glyph aria-hidden="true" className="icon icon-sm" />
  </button>
);
