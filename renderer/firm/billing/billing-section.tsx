/** The Billing tab of “Firm admin”: the firm's usage, or its costs by client, for those who may see them. */
import { SectionTabBar } from "../../kit";
import type { BillingView } from "../admin/sections";
import { ClientsTab } from "./costs-by-client";
import { NotPermittedPanel } from "./not-permitted";
import { UsageTab } from "./usage-tab";
import { useFirmBilling } from "./use-firm-billing";

/**
 * Puts a tab bar over either the usage report or the costs by client. A placeholder stands until
 * the identity and the firm are known, and only then does the billing permission decide between
 * the view and the refusal panel, which therefore does not flash during loading.
 */
const BILLING_VIEWS = [{ id: "usage", label: "Usage" }];

export function BillingSection({
  view,
  onSelectView,
}: {
  view: BillingView;
  onSelectView: (view: BillingView) => void;
}) {
  const { firmOrg, canViewBilling, loadingIdentity } = useFirmBilling();
  // The client view has no tab of its own, so with it no tab matches the active id. The view is
  // keyed by firm: switching firms remounts it with fresh state.
  const View = view === "usage" ? UsageTab : ClientsTab;
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-6">
      <SectionTabBar look="line" tabs={BILLING_VIEWS} activeId={view} onSelect={() => onSelectView("usage")} />
      <div key={view} className="animate-fade-in">
        {loadingIdentity || !firmOrg ? (
          <div role="status" aria-label="Loading" className="h-16 animate-wait rounded-card bg-sunken" />
        ) : canViewBilling ? (
          <View key={firmOrg._id} />
        ) : (
          <NotPermittedPanel />
        )}
      </div>
    </div>
  );
}
