/**
 * When a matter counts as set up, by its client, fee, engagement letter and limitation date, and when a near deadline
 * turns red.
 */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { isUnconfirmed } from "../../../shared/matters/is-unconfirmed";
import { calendarDaysUntil } from "../../kit";
import { type CalendarEvent, openLimitation } from "../../platform/matter/calendar-events";
import { hasComputedLimitation, type MatterRecord } from "../../platform/matter/matter-record";
import type { FeeArrangement } from "./fee-rules";

export type EngagementLetter = NonNullable<FunctionReturnType<typeof backend.engagementLetters.current>>;

type Setup = {
  matter?: MatterRecord | null;
  fee?: FeeArrangement | null;
  letter?: EngagementLetter | null;
  /** The matter's calendar. */
  events?: readonly CalendarEvent[];
};

/**
 * The limitation date that is open, or how the matter came to have none. A date that has passed stays open until somebody
 * says that it was met or isn't needed: the claim may be lost.
 */
export function limitationState({ matter, events = [] }: Setup, now = Date.now()) {
  const open = openLimitation(events);
  const isPassed = open !== undefined && calendarDaysUntil(open.startAt, now) < 0;
  const last = events.findLast(({ eventType }) => eventType === "statute_of_limitations");
  const settled = open ? undefined : matter?.solWaived ? "dismissed" : last?.closed;
  // Computed from the incident date it counts at once; what the assistant found has to be confirmed first.
  const isKept = open && !isPassed && (!isUnconfirmed(open) || (matter ? hasComputedLimitation(matter) : false));
  return { open, isPassed, settled, last, isDone: Boolean(isKept || settled) };
}

export function setupProgress(setup: Setup) {
  const { matter, fee, letter } = setup;
  const items = {
    clientDone: Boolean(matter?.clientPartyId),
    feeDone: Boolean(fee),
    engagementDone: letter?.status === "sent" || letter?.status === "signed",
    solDone: limitationState(setup).isDone,
  };
  const total = Object.keys(items).length;
  const done = Object.values(items).filter(Boolean).length;
  return { ...items, done, total, pct: Math.round((done / total) * 100) };
}

export function deadlineTone(startAt: number, now = Date.now()): string {
  const days = calendarDaysUntil(startAt, now);
  return days <= 30 ? "text-danger" : days <= 90 ? "text-warning" : "";
}
