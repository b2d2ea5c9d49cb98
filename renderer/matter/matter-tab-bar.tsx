/** Draws the tabs of a matter with their counts. */
import { useQuery } from "convex/react";
import { useMemo } from "react";
import { api as backend } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { isInCaseFile } from "../files/page/case-file";
import { OneLine, Waits } from "../kit";
import { useCorpusLite } from "../platform/matter/lite-docs";
import { isGuest } from "../platform/matter/matter-rights";
import { goSection, type Section } from "../platform/matter/matter-view";
import { usePlatform } from "../platform/platform";
import { useSupportOpenLog } from "../platform/support-open-log";
import { isWorkProduct } from "./drafts/draft-rules";
import { SECTION_PAGES } from "./sections";

/**
 * The overview is no section: it is what shows when the address names neither a section nor a
 * chat.
 */
type Tab = "overview" | Section;

/**
 * The tabs follow the order of SECTION_PAGES, after the overview. A page without a tab label gets
 * none here, and tabForView then has to find another tab for it.
 */
const MATTER_TABS: { id: Tab; label: string; isFirmOnly?: boolean }[] = [
  { id: "overview", label: "Overview" },
  ...Object.entries(SECTION_PAGES).flatMap(([id, { tab, firmOnly }]) =>
    tab ? [{ id: id as Section, label: tab, isFirmOnly: firmOnly !== undefined }] : [],
  ),
];

/**
 * A section wins over an open chat, as it does on the page below. A section without its own tab
 * lights "details", so one tab is marked for each address.
 */
export function tabForView(section: Section | undefined, isChatOpen: boolean): Tab {
  if (!section) return isChatOpen ? "chats" : "overview";
  return SECTION_PAGES[section].tab ? section : "details";
}

type MatterTabBarProps = { matterId: Id<"projects">; section?: Section; chatOpen: boolean };

export function MatterTabBar({ matterId, section, chatOpen }: MatterTabBarProps) {
  const platform = usePlatform();
  // Undefined until the backend answers; the checks below tell that apart from an answer of null.
  const access = useQuery(backend.projects.myAccess, { matterId });
  const isSupport = access?.source === "support";
  // Only the support log needs the matter's record here, so others don't ask for it.
  const matter = useQuery(backend.projects.get, isSupport ? { matterId } : "skip");
  // The log waits for the record's answer, because it takes the organization from it.
  useSupportOpenLog(isSupport && matter !== undefined, matter?.organizationId, matterId);
  // Research on the web stays with the firm; until it is known who looks, it is not offered.
  const maySearch = access !== undefined && !isGuest(access);
  // Search follows its own stricter rule, which also holds it back while the access is unknown.
  // The other firm-only tabs depend on the guest check alone.
  const isOffered = ({ id, isFirmOnly }: (typeof MATTER_TABS)[number]) =>
    id === "search" ? maySearch : !isFirmOnly || !isGuest(access);
  // With an access of null the searches are not counted, whatever maySearch says.
  const counts = useCounts(matterId, Boolean(access) && maySearch);
  const active = tabForView(section, chatOpen);
  return (
    <nav
      aria-label="Matter"
      className={`page-tabs @container flex-none border-b ${chatOpen && !section ? "border-transparent" : "border-line"}`}
    >
      <OneLine current={active} className="gap-x-[22px] px-[max(24px,50%-776px)] @max-3xl:gap-x-4 @max-[41rem]:gap-x-3">
        {MATTER_TABS.filter(isOffered).map(({ id, label }) => (
          <button
            key={id}
            type="button"
            aria-current={id === active ? "page" : undefined}
            onClick={() => goSection(platform, id === "overview" ? undefined : id)}
            className="flex h-10 items-center gap-1.5 rounded-none border-b-2 border-transparent pt-0.5 text-ui font-medium whitespace-nowrap text-soft outline-none hover:text-ink focus-visible:text-ink focus-visible:underline aria-[current]:border-accent aria-[current]:text-ink"
          >
            {label}
            {counts[id] && <Count {...counts[id]} />}
          </button>
        ))}
      </OneLine>
    </nav>
  );
}

/**
 * A missing count means not known yet, which is drawn differently from 0. The waits flag marks
 * numbers that stand for something to be done.
 */
type TabCount = { count?: number; isCapped?: boolean; waits?: boolean };

/**
 * Tabs without an entry here show no number at all. The two useMemo calls stand inside the
 * returned object, so they must run on each render: no early return may come before them.
 */
function useCounts(matterId: Id<"projects">, maySearch: boolean): Partial<Record<Tab, TabCount>> {
  const chats = useQuery(backend.chats.listChats, { matterId });
  const review = useQuery(backend.intake.reviewQueue.count, { matterId });
  const searches = useQuery(backend.investigations.countsForMatter, maySearch ? { matterId } : "skip");
  // Both the drafts and the case file are counted from these rows, and only anew when the rows
  // change.
  const { rows } = useCorpusLite(matterId);
  return {
    chats: { count: chats?.length },
    "work-product": { count: useMemo(() => rows?.filter(isWorkProduct).length, [rows]) },
    documents: { count: useMemo(() => rows?.filter(isInCaseFile).length, [rows]) },
    review: { count: review?.total, isCapped: review?.capped, waits: true },
    search: { count: searches?.waiting, waits: true },
  };
}

function Count({ count, isCapped, waits }: TabCount) {
  // A count that isn't known yet has its room already: no tab may move away from the pointer when it comes.
  const shown = `${count ?? 0}${isCapped ? "+" : ""}`;
  // A count of 0 waits for nobody, so it is drawn plainly and goes when the bar is narrow. A
  // capped 99 that waits reads "99+" and stays.
  const isWaiting = waits && Boolean(count);
  return (
    // Beside a document there is room for the names, and for what waits.
    <span
      className={`text-small font-normal text-muted tabular-nums ${isWaiting ? "" : "@max-[41rem]:hidden"} ${count === undefined ? "invisible" : ""}`}
    >
      {isWaiting ? <Waits>{shown}</Waits> : shown}
    </span>
  );
}
