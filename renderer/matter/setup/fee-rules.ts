/** How a matter's fee is agreed on, typed and shown. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { formatUsdShort } from "../../kit/format";

export type FeeArrangement = NonNullable<FunctionReturnType<typeof backend.feeArrangements.current>>;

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
        ? `${formatUsdShort(value)}/hr`
        : formatUsdShort(value);
  return `${label} · ${shown}`;
}

/** What is stored for a typed amount: hundredths of a per cent, or cents. */
export function hundredths(typed: string): number | undefined {
  const number = Number.parseFloat(typed);
  return Number.isFinite(number) && number > 0 ? Math.round(number * 100) : undefined;
}
