/** The sidebar: the main pages, the firm, updates, uploads and the account. A click on a blank spot folds it. */
import { useQuery } from "convex/react";
import { PanelLeft } from "lucide-react";
import type { MouseEvent, ReactNode } from "react";
import { useLocation, useNavigate } from "react-router";
import { api as backend } from "../../../backend/_generated/api";
import { isStaff, runsFirm } from "../../../shared/matters/roles";
import { UploadStatusStrip } from "../../files/uploads/status-strip";
import { Icon, type IconName, QuietBoundary } from "../../kit";
import { BrandLogo, BrandMark } from "../../platform/brand";
import { useOwnEdition } from "../../platform/firm";
import { useUser } from "../../platform/session/user";
import { openWeb, siteName } from "../../platform/web";
import { InstallingOverlay, RelaunchCard } from "../updates/relaunch-card";
import { UpdateNotes } from "../updates/update-notes";
import { useUpdateState } from "../updates/use-update-state";
import { AccountButton } from "./account-button";
import { FirmSwitcher } from "./firm-switcher";

/** The window's constant navigation. */
export const NAV: readonly { id: string; label: string; icon: IconName; to: string }[] = [
  { id: "today", label: "Today", icon: "home", to: "/today" },
  { id: "desk", label: "Research", icon: "desk", to: "/desk" },
  { id: "clients", label: "Clients", icon: "clients", to: "/clients" },
  { id: "matters", label: "Matters", icon: "briefcase", to: "/matters" },
  { id: "team", label: "Team", icon: "users", to: "/team" },
  { id: "tools", label: "Tools", icon: "tools", to: "/tools" },
];

/**
 * A press on one of these, or on anything inside one, does not fold the sidebar. Menus, dialogs
 * and forms are listed whole, so that a press on the gaps between their buttons does nothing
 * either.
 */
const CONTROLS = "button, a, input, select, textarea, form, [role='menu'], [role='dialog'], [role='alertdialog']";

type SidebarProps = { min: boolean; onToggleMin: () => void };

/**
 * The update state is read once here and handed to the notes, the relaunch card and the overlay,
 * so that they agree. The firm switcher and the account button have min in their keys: folding
 * mounts them anew and drops what they held. The other sections stay mounted and take min as a
 * plain prop.
 */
export function AppSidebar({ min, onToggleMin }: SidebarProps) {
  const updates = useUpdateState();

  const toggleOnBlank = (press: MouseEvent) => {
    // Looks from the pressed element upwards, so an icon within a button counts as the button. The
    // fold button relies on this: its click also bubbles to the aside, and without the check the
    // sidebar would be toggled twice and end as it was.
    if (!(press.target as Element).closest(CONTROLS)) onToggleMin();
  };
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: folding is a convenience of the pointer; every entry works either way
    <aside
      onClick={toggleOnBlank}
      data-tip={min ? "Click to maximize the sidebar" : undefined}
      data-tip-blank={min ? "" : undefined}
      className={`flex flex-none flex-col border-r border-line bg-sunken px-3 pb-2 transition-[width] duration-(--calm) ease-out ${
        min ? "w-[72px]" : "w-[248px]"
      }`}
    >
      <div className={`relative flex h-14 flex-none items-center ${min ? "px-3" : "px-2"}`}>
        {min ? <BrandMark theme="light" /> : <BrandLogo theme="light" />}
        {/* The pointer folds the sidebar on any blank spot of it; keys need something to stand on. */}
        <button
          type="button"
          aria-label={min ? "Maximize the sidebar" : "Minimize the sidebar"}
          aria-expanded={!min}
          onClick={onToggleMin}
          className="absolute right-2 grid size-8 place-items-center rounded-control border border-line-strong bg-surface opacity-0 focus-visible:opacity-100 not-focus-visible:pointer-events-none"
        >
          <PanelLeft aria-hidden="true" className="icon" />
        </button>
      </div>
      <QuietBoundary section="firm-switcher">
        <FirmSwitcher key={`firm ${min}`} min={min} />
      </QuietBoundary>
      <div className="-mx-1 flex min-h-0 flex-1 flex-col overflow-x-hidden overflow-y-auto p-1 [scrollbar-width:none]">
        <QuietBoundary section="navigation" fallback={<MainNav min={min} />}>
          <NavOfFirm min={min} />
        </QuietBoundary>
        <div className="min-h-4 flex-1" />
        <QuietBoundary section="firm-navigation">
          <FirmNav min={min} />
        </QuietBoundary>
      </div>
      <div className="mt-1 grid flex-none grid-cols-[minmax(0,1fr)] gap-2">
        {!min && <UpdateNotes updates={updates} />}
        <RelaunchCard updates={updates} isNarrow={min} />
        <QuietBoundary section="upload-strip">
          <UploadStatusStrip min={min} />
        </QuietBoundary>
        <QuietBoundary section="account">
          <AccountButton key={`account ${min}`} min={min} />
        </QuietBoundary>
      </div>
      {updates.isInstalling && <InstallingOverlay />}
    </aside>
  );
}

/** The same entries whatever else is known; they stay when nothing is. */
const MainNav = ({ min, company }: { min: boolean; company?: string }) => (
  <nav aria-label="Main" className="grid gap-0.5">
    {NAV.map((entry) => {
      // Matched by the id in NAV, so that id must stay as it is. With a company label the entry
      // takes that label and leads to /company; without one, as in the fallback of the boundary,
      // it stays Clients and leads to /clients.
      const isCompany = entry.id === "clients" && company !== undefined;
      return (
        <NavEntry
          key={entry.id}
          icon={entry.icon}
          label={isCompany ? company : entry.label}
          to={isCompany ? "/company" : entry.to}
          min={min}
        />
      );
    })}
  </nav>
);

/**
 * Kept apart from MainNav so that only this part depends on the edition. MainNav can then serve as
 * the boundary's fallback, with the same entries and no company label.
 */
function NavOfFirm({ min }: { min: boolean }) {
  const { inHouse, profile } = useOwnEdition();
  return <MainNav min={min} company={inHouse ? profile.clientsNavLabel : undefined} />;
}

/**
 * Two queries in a row decide the admin entry: the role is asked for once there is a firm, and the
 * count of waiting items only once the role turns out to run it. The staff button depends on the
 * user alone and shows without a firm, too.
 */
function FirmNav({ min }: { min: boolean }) {
  const { user, activeOrg } = useUser();
  // Undefined for a personal workspace as well as for no organization, which skips both queries
  // below.
  const firmId = activeOrg && !activeOrg.isPersonal ? activeOrg._id : undefined;
  const { profile, say } = useOwnEdition();
  // With "skip" the query is not sent and the result is undefined, the same as while it loads. The
  // admin entry therefore appears only after the role has arrived.
  const role = useQuery(backend.organizationMembers.myRole, firmId ? { organizationId: firmId } : "skip");
  // The test for undefined also lets TypeScript treat firmId as present wherever isFirmAdmin is
  // true, as in the next query.
  const isFirmAdmin = firmId !== undefined && runsFirm(role);
  const waiting = useQuery(backend.memories.pendingFirmCount, isFirmAdmin ? { organizationId: firmId } : "skip");
  return (
    <nav aria-label={say("Firm")} className="grid gap-0.5">
      {isFirmAdmin && (
        <NavEntry
          icon="shield"
          label={profile.adminTitle}
          title={`${profile.adminTitle}: usage and the ${profile.orgNounLower}’s settings`}
          to="/firm-admin"
          min={min}
          count={waiting}
        />
      )}
      {isStaff(user) && (
        <button
          type="button"
          title={`Tolvo staff console (opens on ${siteName()})`}
          onClick={() => openWeb("/staff")}
          className={`${ENTRY} text-soft hover:bg-ink/5 hover:text-ink`}
        >
          <Icon name="chart" className="size-[19px]! text-muted" />
          <Fading isHidden={min}>Staff</Fading>
          {!min && <Icon name="extern" className="icon-sm ml-auto text-muted" />}
        </button>
      )}
    </nav>
  );
}

/**
 * Shared by NavEntry and the staff button, which is no page of this window and so has no active
 * state. FirmNav stands above this constant but reads it only when it renders, after the module
 * has run.
 */
const ENTRY =
  "flex h-9 w-full flex-none items-center gap-3 overflow-hidden rounded-control px-2.5 text-left font-medium whitespace-nowrap transition-[background-color,color,padding] duration-(--fast)";

/**
 * A count of 0 or undefined shows no number; neither does any count while the sidebar is folded.
 */
function NavEntry(props: { icon: IconName; label: string; title?: string; to: string; min: boolean; count?: number }) {
  const { pathname } = useLocation();
  const navigate = useNavigate();
  // Compares by prefix, so /matters/42 still marks Matters, and the bare / counts as Today. A new
  // path must not begin with the path of another entry, or both would be marked.
  const isActive = pathname.startsWith(props.to) || (props.to === "/today" && pathname === "/");
  return (
    <button
      type="button"
      title={props.title ?? props.label}
      aria-current={isActive ? "page" : undefined}
      onClick={() => navigate(props.to)}
      className={`${ENTRY} ${props.min ? "px-3.5" : ""} ${
        isActive ? "bg-surface font-semibold text-ink ring-1 ring-line" : "text-soft hover:bg-ink/5 hover:text-ink"
      }`}
    >
      <Icon name={props.icon} className={`size-[19px]! ${isActive ? "text-action" : "text-muted"}`} />
      <Fading isHidden={props.min}>{props.label}</Fading>
      {!!props.count && !props.min && (
        <span className="ml-auto text-small font-semibold text-accent-ink">{props.count}</span>
      )}
    </button>
  );
}

/**
 * Hides the text by opacity alone, so it stays in the document: the button keeps its name for
 * screen readers when folded, and the text can fade instead of jumping.
 */
const Fading = ({ isHidden, children }: { isHidden: boolean; children: ReactNode }) => (
  <span className={`truncate transition-opacity duration-(--fast) ${isHidden ? "opacity-0" : ""}`}>{children}</span>
);
