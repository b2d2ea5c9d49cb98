/** What an incident date means for the claim, said while it is entered: when the limitation period ends, or has ended. */
import { limitationDate } from "../../../shared/legal/limitation";
import { calendarDaysUntil, formatCalendarDay, parseDay } from "../../kit";

type LimitationNoteProps = { matter: { matterType?: string; jurisdiction?: string }; incidentDate: string };

export function LimitationNote({ matter, incidentDate }: LimitationNoteProps) {
  const end = parseDay(incidentDate) === undefined ? undefined : limitationDate(matter, incidentDate);
  const day = end && parseDay(end);
  if (!day) return null;
  return calendarDaysUntil(day) < 0 ? (
    <span role="alert" className="block font-medium text-danger">
      The limitation date has passed: {formatCalendarDay(day)}.
    </span>
  ) : (
    <span className="block">Limitation date: {formatCalendarDay(day)}.</span>
  );
}
