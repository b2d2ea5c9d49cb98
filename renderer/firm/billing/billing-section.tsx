import { PlainButton, SectionTabBar } from "../../kit";
import { usePlatform } from "../../platform/platform";
import type { BillingView } from "../admin/sections";
import { ClientsTab } from "./clients-tab";
import { UsageTab } from "./usage-tab";
import { useFirmBilling } from "./use-firm-billing";

const BILLING_VIEWS = [{ id: "usage", label: "Usage" }];

export function BillingSection({
  view,
  onSelectView,
}: {
  view: BillingView;
  onSelectView: (view: BillingView) => void;
}) {
  const { firmOrg, canViewBilling, loadingIdentity } = useFirmBilling();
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

function NotPermittedPanel() {
  const { navigate } = usePlatform();
  return (
    <section className="grid justify-items-center gap-1 rounded-card border border-line bg-surface px-6 py-10 text-center">
      <h2 className="font-semibold">Billing is available to firm owners and administrators.</h2>
      <p className="max-w-[48ch] text-muted text-balance">
        Usage and billing details are visible to the people who manage your firm’s account. Ask an owner or
        administrator if you need access.
      </p>
      <PlainButton look="soft" className="mt-3" onClick={() => navigate("/home")}>
        Back to dashboard
      </PlainButton>
    </section>
  );
}
