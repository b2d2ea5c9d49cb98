/** How much assistant work the firm did, in turns and shares; never in money. */
import { useState } from "react";
import type { Period } from "../../../shared/billing-period";
import { usePeriodWindow } from "./period";
import { UsageByMatter } from "./usage-by-matter";
import { UsageByMember } from "./usage-by-member";
import { useFirmBilling } from "./use-firm-billing";

/**
 * The chosen period lives here and steers only the report by member; the report by matter gets no
 * period.
 */
export function UsageTab() {
  const { firmOrg } = useFirmBilling();
  const [period, setPeriod] = useState<Period>("this");
  // Runs before the early return because hooks must be called in the same order at every render;
  // day 1 fills in until the firm is known.
  const window = usePeriodWindow(firmOrg?.billingAnchorDay ?? 1, period);
  if (!firmOrg) return null;
  const span = { organizationId: firmOrg._id, ...window };
  return (
    <>
      <UsageByMember span={span} period={period} onPeriod={setPeriod} />
      <UsageByMatter organizationId={firmOrg._id} />
    </>
  );
}
