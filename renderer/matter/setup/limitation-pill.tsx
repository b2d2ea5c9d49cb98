/*
 * Renders an open limitation date as a coloured day, with a confirm button while the event counts
 * as unconfirmed and a check mark once it has a confirmation time. Confirming calls a mutation
 * with the event's id. The pill keeps no confirmed state of its own: button and check mark follow
 * from the event it is given, so they change when the parent passes a newer one.
 */
import { useMutation } from "convex/react";
import { Check } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { isUnconfirmed } from "../../../shared/matters/is-unconfirmed";
import { calendarDaysUntil, dayKey, errKind, extractError, QuietButton, reportCaught } from "../../kit";
import type { CalendarEvent } from "../../platform/matter/calendar-events";
import { deadlineTone } from "./setup-rules";

/** The limitation date on the calendar, and whether a lawyer has checked it. */
export function SolPill({ event }: { event: CalendarEvent }) {
  const { _id: eventId, startAt, caveat, confirmedAt } = event;
  const confirm = useMutation(backend.matterCalendarEvents.confirm);
  const [isBusy, setIsBusy] = useState(false);
  // Its text goes into an alert element that is rendered even while empty, so a screen reader can
  // announce the message when it changes.
  const [error, setError] = useState<string>();
  const check = async () => {
    setIsBusy(true);
    setError(undefined);
    try {
      await confirm({ eventId });
    } catch (failure) {
      reportCaught("sol", errKind(failure), { eventId });
      setError(extractError(failure) ?? "Could not confirm");
    }
    // Runs after success and failure alike, since the catch above doesn't throw again; the button
    // can then be pressed once more if the event is still unconfirmed.
    setIsBusy(false);
  };
  return (
    <span className="inline-flex items-center gap-2">
      <span data-tip={caveat} className={`text-ui font-medium ${deadlineTone(startAt)}`}>
        {dayKey(startAt)}
        {calendarDaysUntil(startAt) < 0 && " · passed"}
      </span>
      {isUnconfirmed(event) && (
        <QuietButton
          disabled={isBusy}
          data-tip={caveat ?? "Mark this AI-seeded deadline as attorney-verified."}
          onClick={() => void check()}
        >
          {isBusy ? "…" : "Confirm"}
        </QuietButton>
      )}
      {confirmedAt !== undefined && (
        <span data-tip="Attorney-confirmed deadline" className="text-success">
          <Check role="img" aria-label="Attorney-confirmed deadline" className="icon icon-sm" />
        </span>
      )}
      <span role="alert" className="sr-only">
        {error}
      </span>
    </span>
  );
}
