import { useQuery } from "convex/react";
import { useMemo } from "react";
import { api as backend } from "../../backend/_generated/api";
import { isInCaseFile } from "../files/page/case-file";
import { useCorpusLite } from "../platform/lite-docs";
import { goSection, type Section } from "../platform/matter-view";
import { usePlatform } from "../platform/platform";
import { hasPage, SECTION_PAGES, sectionPage } from "./sections";

/** A tab appears with its page. */
const MATTER_TABS: { id: "overview" | Section; label: string }[] = [
  { id: "overview", label: "Overview" },
  ...SECTION_PAGES.flatMap(({ id, tab }) => (tab && hasPage(id) ? [{ id, label: tab }] : [])),
];

export function tabForView(section: Section | undefined, isChatOpen: boolean): "overview" | Section {
  if (!section) return isChatOpen ? "chats" : "overview";
  return sectionPage(section)?.tab ? section : "details";
}

export function MatterTabBar(props: { matterId: string; section?: Section; chatOpen: boolean }) {
  const platform = usePlatform();
  const chats = useQuery(backend.chats.listChats, { matterId: props.matterId });
  const { rows: documents } = useCorpusLite(props.matterId);
  const counts: Partial<Record<string, number>> = {
    chats: chats?.length,
    documents: useMemo(() => documents?.filter(isInCaseFile).length, [documents]),
  };
  const active = tabForView(props.section, props.chatOpen);
  return (
    <nav
      aria-label="Matter"
      className={`flex h-10 flex-none gap-[22px] overflow-x-auto border-b px-6 [scrollbar-width:none] ${
        props.chatOpen && !props.section ? "border-transparent" : "border-line"
      }`}
    >
      {MATTER_TABS.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          aria-current={id === active ? "page" : undefined}
          onClick={() => goSection(platform, id === "overview" ? undefined : id)}
          className="flex items-center gap-1.5 rounded-none border-b-2 border-transparent pt-0.5 text-ui font-medium whitespace-nowrap text-soft outline-none hover:text-ink focus-visible:text-ink focus-visible:underline aria-[current]:border-accent aria-[current]:text-ink"
        >
          {label}
          {counts[id] !== undefined && <span className="text-small font-normal text-muted">{counts[id]}</span>}
        </button>
      ))}
    </nav>
  );
}
