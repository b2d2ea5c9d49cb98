/** The page “Firm admin”, where the firm's owner and admins keep what holds for everybody in it. */
import { useState } from "react";
import { Bones, SectionErrorBoundary, TabbedPage } from "../../kit";
import { useActiveFirm, useEdition, useSay } from "../../platform/firm";
import { leaveThen } from "../../platform/leave-guard";
import { usePlatform } from "../../platform/platform";
import { type UserOrganization, useUser } from "../../platform/session/user";
import { useCrumbs } from "../../platform/top-bar-slots";
import { BillingSection } from "../billing/billing-section";
import { LetterheadSection } from "../letterhead/letterhead-section";
import { NoFirmYet } from "../no-firm-yet";
import { FirmPlaybookSection } from "../playbook/firm-playbook-section";
import { ConflictsSection } from "./conflicts-section";
import { CourtFontSetting } from "./court-font-setting";
import { GeneralSection } from "./general-section";
import { OfficesSection } from "./offices-section";
import { firstPlace, type SectionId, shownSection, visibleSections } from "./sections";
import { WebSearchSetting } from "./web-search-setting";

/**
 * Sorts out who has a firm at all: it waits while the user loads, sends a real firm on to
 * FirmAdminPage, and shows NoFirmYet to somebody with no organization or only a personal one.
 */
export function FirmAdminScreen() {
  const say = useSay();
  const { activeOrg, isLoading } = useUser();
  useCrumbs([{ label: say("Firm admin") }]);
  if (isLoading) return <Bones className="px-(--page-edge) pt-4" />;
  if (activeOrg && !activeOrg.isPersonal) return <FirmAdminPage />;
  return (
    <TabbedPage title={say("Firm admin")}>
      <NoFirmYet />
    </TabbedPage>
  );
}

function FirmAdminPage() {
  const { firm, canManage } = useActiveFirm();
  // Called before the firm is known, hence the optional id: hooks may not come after the early
  // returns below.
  const { profile, say } = useEdition(firm?._id);
  // Undefined is not settled yet and draws nothing, while null means there is no firm and gets a
  // sentence. Joining the two cases would flash that sentence during loading.
  if (firm === undefined) return null;
  if (!firm) return <TabbedPage title={profile.adminTitle} facts={say("Join or create a firm to manage it here.")} />;
  if (!canManage) {
    return (
      <TabbedPage title={profile.adminTitle} facts={firm.name}>
        <section className="rounded-card border border-line bg-surface px-6 py-10 text-center text-balance text-muted">
          {say(
            "Firm administration is for the firm’s owner and admins. Ask a firm admin if something here needs changing.",
          )}
        </section>
      </TabbedPage>
    );
  }
  // The key builds the tabs anew when the active firm changes, so no chosen section, billing view
  // or unsaved edit passes from one firm to another.
  return <SettingsTab key={firm._id} firm={firm} />;
}

function SettingsTab({ firm }: { firm: UserOrganization }) {
  const { searchParams } = usePlatform();
  const { profile } = useEdition(firm._id);
  // Worked out once, on the first render. Later changes of the search parameters or the profile do
  // not move the user to another section.
  const [first] = useState(() => firstPlace(searchParams, profile));
  const [chosen, setChosen] = useState(first.section);
  const [view, setView] = useState(first.view);
  const sections = visibleSections(profile);
  // `chosen` is what was asked for, `shown` what comes of it given the sections visible in this
  // profile. Tabs, content and error boundary all use `shown`, so they cannot disagree.
  const shown = shownSection(chosen, sections);
  const organizationId = firm._id;
  // The switch is handed to `leaveThen` as a callback instead of being made directly, as a section
  // such as GeneralSection may hold unsaved edits.
  const open = (id: SectionId) => leaveThen(() => setChosen(id));

  // Functions rather than elements, and only the shown one is called, so the other sections are
  // not mounted and run no queries. The type asks for an entry for every SectionId.
  const content: Record<SectionId, () => React.ReactNode> = {
    general: () => (
      <>
        <GeneralSection firm={firm} />
        <WebSearchSetting organizationId={organizationId} />
      </>
    ),
    // The view is kept up here because BillingSection is unmounted when another tab opens; coming
    // back finds the same view.
    billing: () => <BillingSection view={view} onSelectView={setView} />,
    playbook: () => <FirmPlaybookSection organizationId={organizationId} />,
    letterhead: () => (
      <>
        <LetterheadSection organizationId={organizationId} />
        <CourtFontSetting organizationId={organizationId} />
      </>
    ),
    // Goes through `open` like a click on the tab, and so passes the same guard.
    offices: () => <OfficesSection organizationId={organizationId} onReplaceLetterhead={() => open("letterhead")} />,
    conflicts: () => <ConflictsSection organizationId={organizationId} />,
    audit: () => null,
  };
  // The boundary is keyed by section, so an error in one tab is gone once another is opened.
  return (
    <TabbedPage title={profile.adminTitle} facts={firm.name} tabs={sections} activeId={shown} onSelect={open}>
      <SectionErrorBoundary key={shown} section="firm-settings">
        {/* The views of the billing section have a line of their own. */}
        <div className={`animate-fade-in ${shown === "billing" ? "" : "border-t border-line pt-6"}`}>
          {content[shown]()}
        </div>
      </SectionErrorBoundary>
    </TabbedPage>
  );
}
