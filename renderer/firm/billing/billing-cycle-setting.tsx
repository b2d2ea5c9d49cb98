/** The day of the month on which a billing period of the firm begins. */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { LAST_ANCHOR_DAY } from "../../../shared/billing-period";
import { Select, Subject, tellFailure } from "../../kit";
import { useSay } from "../../platform/firm";

/**
 * Offers the days from 1 up to the last allowed anchor day and stores the one picked. The select
 * shows the day its parent passes in and keeps no copy, so a new choice appears once the parent
 * supplies it. The index starts at 0, hence the added 1.
 */
const DAYS = Array.from({ length: LAST_ANCHOR_DAY }, (_, day) => ({ value: String(day + 1), label: String(day + 1) }));

export function BillingCycleSetting(props: { organizationId: Id<"organizations">; anchorDay: number }) {
  const say = useSay();
  const { organizationId } = props;
  const setBillingAnchorDay = useMutation(backend.organizations.setBillingAnchorDay);
  const [isBusy, setIsBusy] = useState(false);
  // Option values are strings, so "15" is turned back into the number 15 for the mutation. The
  // select is disabled meanwhile, so a second choice cannot overtake the first.
  const choose = async (day: string) => {
    setIsBusy(true);
    // Catching the rejection here lets the line after it run on failure too; otherwise the select
    // would stay disabled.
    await setBillingAnchorDay({ organizationId, anchorDay: Number(day) }).catch(
      tellFailure("firm-clients", { action: "setAnchor" }),
    );
    setIsBusy(false);
  };
  return (
    <Subject
      title="Billing period"
      about={say("Your firm’s client-billing cycle. Every rollup and statement on this page follows it.")}
    >
      <p className="flex flex-wrap items-center gap-2">
        <span id="starts-on-day">Starts on day</span>
        <Select
          look="row"
          aria-labelledby="starts-on-day"
          value={String(props.anchorDay)}
          disabled={isBusy}
          onChange={choose}
          options={DAYS}
        />
        of each month
      </p>
    </Subject>
  );
}
