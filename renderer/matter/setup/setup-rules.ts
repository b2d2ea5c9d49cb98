/** What a new matter still needs, and how fees and deadlines read in its setup. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { calendarDaysUntil } from "../../kit";
import { type CalendarEvent, isUnconfirmed } from "../../platform/calendar-events";
import { hasComputedLimitation, isLimitationWaived, type MatterRecord } from "../../platform/matter-record";

export type FeeArrangement = NonNullable<FunctionReturnType<typeof backend.feeArrangements.current>>;
export type EngagementLetter = NonNullable<FunctionReturnType<typeof backend.engagementLetters.current>>;
export type FeeType = FeeArrangement["arrangementType"];
type AmountField = "contingencyBps" | "hourlyRateCents" | "flatFeeCents" | "retainerCents";

type FeeOption = {
  value: FeeType;
  label: string;
  /** Of the field for its amount, if it has one. */
  amount?: { label: string; field: AmountField; placeholder: string };
};

export const FEE_OPTIONS: readonly FeeOption[] = [
  {
    value: "contingency",
    label: "Contingency",
    amount: { label: "Percentage", field: "contingencyBps", placeholder: "33.33" },
  },
  { value: "hourly", label: "Hourly", amount: { label: "Hourly rate", field: "hourlyRateCents", placeholder: "350" } },
  { value: "flat_fee", label: "Flat fee", amount: { label: "Flat fee", field: "flatFeeCents", placeholder: "2500" } },
  { value: "retainer", label: "Retainer", amount: { label: "Retainer", field: "retainerCents", placeholder: "5000" } },
  { value: "hybrid", label: "Hybrid" },
  { value: "pro_bono", label: "Pro bono" },
];

export const feeOption = (type: string): FeeOption | undefined => FEE_OPTIONS.find(({ value }) => value === type);

/** "Hourly · $350/hr" */
export function feeText(fee: FeeArrangement): string {
  const { label = fee.arrangementType, amount } = feeOption(fee.arrangementType) ?? {};
  const value = amount && fee[amount.field];
  if (value === undefined) return label;
  const shown =
    amount?.field === "contingencyBps"
      ? `${(value / 100).toFixed(value % 100 === 0 ? 0 : 2)}%`
      : amount?.field === "hourlyRateCents"
        ? `$${Math.round(value / 100)}/hr`
        : `$${formatDollars(value)}`;
  return `${label} · ${shown}`;
}

function formatDollars(cents: number): string {
  const dollars = cents / 100;
  if (dollars >= 1000) return dollars.toLocaleString(undefined, { maximumFractionDigits: 0 });
  return dollars.toFixed(Number.isInteger(dollars) ? 0 : 2);
}

/** What is stored for a typed amount: hundredths of a per cent, or cents. */
export function hundredths(typed: string): number | undefined {
  const number = Number.parseFloat(typed);
  return Number.isFinite(number) && number > 0 ? Math.round(number * 100) : undefined;
}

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
