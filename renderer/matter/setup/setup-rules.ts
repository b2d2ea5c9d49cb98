/**
 * When a matter counts as set up, by its client, fee, engagement letter and limitation date, and when a near deadline
 * turns red.
 */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { calendarDaysUntil } from "../../kit";
import { type CalendarEvent, isUnconfirmed } from "../../platform/calendar-events";
import { hasComputedLimitation, isLimitationWaived, type MatterRecord } from "../../platform/matter-record";
import type { FeeArrangement } from "./fee-rules";

export type EngagementLetter = NonNullable<FunctionReturnType<typeof backend.engagementLetters.current>>;

type Setup = {
  matter?: MatterRecord | null;
  fee?: FeeArrangement | null;
  letter?: EngagementLetter | null;
  /** The next limitation date on the calendar. */
  limitation?: CalendarEvent;
};

export function setupProgress({ matter, fee, letter, limitation }: Setup) {
  const isOnCalendar = limitation !== undefined && !isUnconfirmed(limitation);
  const items = {
    clientDone: Boolean(matter?.clientPartyId),
    feeDone: Boolean(fee),
    engagementDone: letter?.status === "sent" || letter?.status === "signed",
    solDone: isOnCalendar || (matter ? hasComputedLimitation(matter) || isLimitationWaived(matter) : false),
  };
  const total = Object.keys(items).length;
  const done = Object.values(items).filter(Boolean).length;
  return { ...items, done, total, pct: Math.round((done / total) * 100) };
}

export function deadlineTone(startAt: number, now = Date.now()): string {
  const days = calendarDaysUntil(startAt, now);
  return days <= 30 ? "text-danger" : days <= 90 ? "text-warning" : "";
}
