/*
 * Puts the sections of a matter's settings on one page and decides who gets to use them. Two
 * queries feed it: the matter, without which only a frame with a line of text is drawn, and the
 * user's access, which sets the gates and the notice at the top. The details and the status with
 * its danger zone stand behind `AdminGate`; the other sections don't.
 */
import { useQuery } from "convex/react";
import type { ReactNode } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { AdminGate, GroupHead, Page } from "../../kit";
import { isMatterAdmin } from "../../platform/matter/matter-rights";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { FilingFormCard } from "../filing-form/filing-form-card";
import { SetupCard } from "../setup/setup-card";
import { AllowedWebSitesSection } from "./allowed-sites";
import { StatusSection } from "./close-and-reopen";
import { DangerZone } from "./delete-matter";
import { ClientFileSection } from "./download-client-file";
import { DetailsSection } from "./record-editor";

/** The page of a matter's settings; most can be changed by the matter's admins only. */
export function MatterSettingsPage({ matterId, onOpenDocument }: SectionPageProps) {
  const matter = useQuery(backend.projects.get, { matterId });
  // Arrives independently of the matter, so the page may be drawn before it is known. Its `source`
  // also matters by itself: the client file appears for "team" only, the filing form can be
  // changed by "team" and "support".
  const access = useQuery(backend.projects.myAccess, { matterId });
  // Keeps "not known yet" apart from "not an admin"; without it, admins would read the notice
  // below while their access loads.
  const isLoaded = access !== undefined;
  const isAdmin = isMatterAdmin(access);
  // Undefined means still loading, null that there is no matter to show. Past this line the
  // sections can rely on having one.
  if (!matter) return <SettingsFrame facts={matter === null ? "Matter not found." : "Loading…"} />;
  return (
    <SettingsFrame facts={isLoaded && !isAdmin && "Only matter admins can change these settings."}>
      <div className="grid grid-cols-[minmax(0,1fr)] gap-8 pt-2">
        <AdminGate on={isAdmin} loaded={isLoaded}>
          <DetailsSection matter={matter} />
        </AdminGate>
        <Labelled label="Setup">
          <SetupCard matterId={matterId} onOpenDoc={onOpenDocument} />
        </Labelled>
        <Labelled label="Filing form">
          <FilingFormCard matterId={matterId} canChange={access?.source === "team" || access?.source === "support"} />
        </Labelled>
        <AllowedWebSitesSection matterId={matterId} />
        {access?.source === "team" && <ClientFileSection matter={matter} />}
        <Labelled label="Matter status">
          <AdminGate on={isAdmin} loaded={isLoaded}>
            <StatusSection matter={matter} footer={<DangerZone matter={matter} />} />
          </AdminGate>
        </Labelled>
      </div>
    </SettingsFrame>
  );
}

/**
 * `facts` may come in as false from the condition above, and is then passed on as undefined.
 */
const SettingsFrame = ({ facts, children }: { facts?: ReactNode; children?: ReactNode }) => (
  <div className="@container pt-5">
    <Page width="reading" eyebrow="Setup" title="Matter Settings" facts={facts || undefined}>
      {children}
    </Page>
  </div>
);

const Labelled = ({ label, children }: { label: string; children: ReactNode }) => (
  <section aria-label={label} className="grid grid-cols-[minmax(0,1fr)] gap-2">
    <GroupHead label={label} />
    {children}
  </section>
);
