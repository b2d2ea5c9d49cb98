/** One date in the calendar's list: what it is, how many days are left, and whether somebody has yet to confirm it. */
import { X } from "lucide-react";
import { useState, useTransition } from "react";
import { isUnconfirmed } from "../../../shared/matters/is-unconfirmed";
import {
  CAPS,
  calendarDaysUntil,
  ListRow,
  ofFirstPress,
  PlainButton,
  QuietButton,
  RowActions,
  runAction,
  Stamp,
} from "../../kit";
import { type CalendarEvent, closedWord, eventKind, isDeadline, isMissed } from "../../platform/matter/calendar-events";
import { clockOf } from "../../platform/own-days";

/**
 * Formatted in UTC so that everyone reads the same clock time, wherever their device is.
 */
const TIME = new Intl.DateTimeFormat("en-US", { hour: "numeric", minute: "2-digit", timeZone: "UTC" });
/**
 * Has to use the same zone as the day number in DateBlock. Midnight UTC on 1 February is still 31
 * January in New York, so a local month over a UTC day would read "Jan 1".
 */
const MONTH = new Intl.DateTimeFormat("en-US", { month: "short", timeZone: "UTC" });

type Act = (event: CalendarEvent) => Promise<unknown>;

/**
 * Leaving out a handler is how the caller withholds an action: its button isn't rendered. The row
 * checks no rights itself.
 */
type CalRowProps = {
  event: CalendarEvent;
  /** It is the one that the user came for. */
  isShown?: boolean;
  /** Only for those who may. */
  onConfirm?: Act;
  onReopen?: Act;
  /**
   * Offered only on a deadline that isn't closed, and only when onRemove is given as well.
   */
  onFinish?: Act;
  onRemove?: Act;
};

/**
 * The row changes nothing in the event it is given. Confirming, reopening and removing go through
 * `act`, with one pending state and one error line for all three; the row shows the outcome once
 * the caller passes the event anew.
 */
export function CalRow({ event, isShown, onConfirm, onReopen, onFinish, onRemove }: CalRowProps) {
  // Shared by the row's buttons, so while one of these actions runs none of the others can be
  // started on the same event.
  const [isBusy, startTransition] = useTransition();
  const [error, setError] = useState<string>();
  const { short, tone } = eventKind(event.eventType);
  const isOpen = isUnconfirmed(event);
  // Missing parts are dropped before joining, so no stray separator is left. With neither, the
  // result is empty and the paragraph isn't rendered.
  const reasons = [event.ruleReference, event.caveat].filter(Boolean).join(" · ");
  // Negative for past days. A value of -3 reads "3d late" if the date was missed and "3d ago" if
  // not; 0 reads "today" and 3 reads "in 3d".
  const days = calendarDaysUntil(event.startAt);
  // Keeps a missed date at full strength. Other past dates are dimmed, which would hide just the
  // ones that still need attention.
  const isLate = isMissed(event);
  // Returns the click handler instead of running at once, so each button can name its area and its
  // fallback message. Clearing the error at the start keeps an old message from standing beside a
  // new attempt.
  const act = (area: string, run: Act, fallback: string) => () =>
    runAction(startTransition, () => run(event), {
      area,
      ids: { eventId: event._id },
      fallback,
      onStart: () => setError(undefined),
      onError: setError,
    });
  // "Mark done" calls onFinish directly and not through `act`, so showing its progress or its
  // failure is up to the caller. Confirm needs an unconfirmed event and Reopen a closed one, each
  // with its handler.
  return (
    <ListRow lines={2} target={isShown}>
      <div className={`flex min-w-0 flex-1 items-center gap-4 ${days < 0 && !isLate ? "opacity-60" : ""}`}>
        <DateBlock day={event.startAt} />
        <div className="min-w-0 flex-1">
          <p dir="auto" title={event.title} className="line-clamp-2 text-left font-medium wrap-anywhere">
            {event.title}
          </p>
          <p className="flex flex-wrap items-center gap-x-2.5 text-small text-muted">
            <Stamp tone={tone}>{short}</Stamp>
            {isLate ? (
              <span className="font-medium text-danger">{-days}d late</span>
            ) : days < 0 ? (
              `${-days}d ago`
            ) : days === 0 ? (
              "today"
            ) : (
              `in ${days}d`
            )}
            {clockOf({ startAt: event.startAt, isTask: false }) && <span>{TIME.format(event.startAt)}</span>}
            {event.closed && <span>{closedWord(event.closed)}</span>}
            {isOpen && <span className="font-medium text-accent-ink">unconfirmed</span>}
            {event.description && (
              <span dir="auto" title={event.description} className="max-w-full truncate">
                {event.description}
              </span>
            )}
            {error && (
              <span role="alert" className="text-danger">
                {error}
              </span>
            )}
          </p>
          {/* Whoever answers for the date has to be able to read where it comes from, also once it is confirmed. */}
          {reasons && (
            <p dir="auto" className="max-w-[90ch] text-left text-small wrap-anywhere text-soft">
              {reasons}
            </p>
          )}
        </div>
      </div>
      {/* Whoever has filed it would otherwise only find the way to take it off the calendar. */}
      {onRemove && onFinish && isDeadline(event.eventType) && !event.closed && (
        <RowActions>
          <PlainButton size="sm" disabled={isBusy} onClick={ofFirstPress(() => void onFinish(event))}>
            Mark done
          </PlainButton>
        </RowActions>
      )}
      {isOpen && onConfirm && (
        <QuietButton
          disabled={isBusy}
          onClick={act("calendar-confirm", onConfirm, "Couldn't confirm that date — try again.")}
        >
          Confirm
        </QuietButton>
      )}
      {event.closed && onReopen && (
        <PlainButton
          size="sm"
          disabled={isBusy}
          onClick={ofFirstPress(act("calendar-reopen", onReopen, "Couldn't reopen that deadline — try again."))}
        >
          Reopen
        </PlainButton>
      )}
      {onRemove && (
        <RowActions>
          <button
            type="button"
            aria-label="Remove event"
            data-tip="Remove event"
            disabled={isBusy}
            onClick={ofFirstPress(act("calendar-remove", onRemove, "Couldn't remove that date — try again."))}
            className="grid size-7 place-items-center rounded-control text-muted hover:bg-sunken hover:text-ink disabled:opacity-50"
          >
            <X aria-hidden="true" className="icon icon-sm" />
          </button>
        </RowActions>
      )}
    </ListRow>
  );
}

/** Month over day; a date of another year shows the year. */
function DateBlock({ day }: { day: number }) {
  // `day` is a timestamp in milliseconds, the event's startAt.
  const date = new Date(day);
  // Read in UTC like the month and the day, so that the three parts belong to the same date around
  // New Year.
  const year = date.getUTCFullYear();
  // 19 January 2027 stands as "Jan" over "19", with "2027" below only while the current year is
  // another one.
  return (
    <span className="grid w-12 flex-none justify-items-center border-r border-line pr-4 leading-5">
      <span className={CAPS}>{MONTH.format(day)}</span>
      <span className="text-head font-semibold">{date.getUTCDate()}</span>
      {year !== new Date().getFullYear() && <span className="text-[0.6875rem] leading-3 text-muted">{year}</span>}
    </span>
  );
}
