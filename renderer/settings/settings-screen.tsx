/** The settings of a person: what stands on each tab, and who sees the one for referrals. */
import { type ReactNode, useState } from "react";
import { useRunPersonalSetup } from "../home/personal-setup/provider";
import { SectionErrorBoundary, TabbedPage } from "../kit";
import { useSay } from "../platform/firm";
import { leaveThen } from "../platform/leave-guard";
import { usePlatform } from "../platform/platform";
import { useCrumbs } from "../platform/top-bar-slots";
import { FirmAddress } from "./firm-address";
import { Instructions } from "./instructions";
import { NotificationsSection } from "./notifications";
import { ProfileForm } from "./profile/profile-form";
import { SignInProtection, ThisDevice } from "./profile/this-device";
import { Usage } from "./profile/usage-link";
import { Referrals, useReferralsOpen } from "./referrals/referrals";
import { SecuritySection } from "./security";
import { firstTab, TABS, type TabId } from "./tabs";
import { TextSize } from "./text-size";
import { Updates } from "./updates/updates";
import { VoiceSettings } from "./voice/voice-settings";

/**
 * The chosen tab lives in this component's state. A click reaches setTab only through leaveThen,
 * so a new way to switch tabs should go through it too.
 */
export function SettingsScreen() {
  const say = useSay();
  useCrumbs([{ label: "Settings" }]);
  const { searchParams } = usePlatform();
  // The address is read once, on the first render. A later change of the search parameters does
  // not move an open screen to another tab.
  const [tab, setTab] = useState(() => firstTab(searchParams));
  const runSetup = useRunPersonalSetup();
  const hasReferrals = useReferralsOpen();
  // Typed as a record over TabId, so a tab added to TABS without content here fails to compile.
  // The entries are functions so that only the chosen tab's elements are created.
  const content: Record<TabId, () => ReactNode> = {
    account: () => (
      <>
        <ProfileForm />
        <Usage />
        <ThisDevice />
        <SignInProtection />
      </>
    ),
    profile: () => <Instructions onRunSetup={runSetup} />,
    firm: () => <FirmAddress />,
    appearance: () => <TextSize />,
    voice: () => <VoiceSettings />,
    notifications: () => <NotificationsSection />,
    updates: () => <Updates />,
    security: () => <SecuritySection />,
    referrals: () => <Referrals />,
  };
  // The error boundary is keyed by the tab, so each switch mounts a fresh one: an error caught in
  // one tab does not linger over the next. It also means that local state inside a tab is lost on
  // leaving it.
  return (
    <TabbedPage
      title="Settings"
      facts="Your profile and how the app looks for you."
      tabs={TABS.filter(({ id }) => id !== "referrals" || hasReferrals).map(({ id, label }) => ({
        id,
        label: say(label),
      }))}
      activeId={tab}
      onSelect={(id) => leaveThen(() => setTab(id))}
    >
      <SectionErrorBoundary key={tab} section={`settings-${tab}`}>
        <div className="animate-fade-in border-t border-line pt-6">{content[tab]()}</div>
      </SectionErrorBoundary>
    </TabbedPage>
  );
}
