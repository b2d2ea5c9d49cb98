/*
 * Reads the matter's searches, their counts and whether searching is available, then shows either
 * one search in detail or the list with its search bar and suggestions. The "inv" parameter of the
 * address decides which: show writes it, and the next render looks it up among the loaded
 * searches. The list and the detail view don't share a mounted search bar, so the wish to focus it
 * is kept here.
 */
import { useQuery } from "convex/react";
import { Search } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";
import { EmptyState, Notice, PageHead, Paper, useLatest, useShown } from "../../kit";
import { useSay } from "../../platform/firm";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { usePlatform } from "../../platform/platform";
import { SearchDetail } from "./detail/search-detail";
import { SearchBar } from "./search-bar";
import { SearchList } from "./search-list";
import { Suggestions } from "./suggestions";
import { offSentence, type WebSearchAvailability } from "./web-search-words";

type SearchPageProps = Pick<SectionPageProps, "matterId" | "onOpenWebResult" | "webResultId" | "onActiveChat">;

/** Searches of the public web for the matter: their list, or the one that the address names. */
export function SearchPage({ matterId, onOpenWebResult, webResultId, onActiveChat }: SearchPageProps) {
  const { searchParams, setSearchParamsBatch } = usePlatform();
  const availability = useQuery(backend.investigations.availability, { matterId });
  const all = useQuery(backend.investigations.listForMatter, { matterId });
  const counts = useQuery(backend.investigations.countsForMatter, { matterId });
  // Stays false on a first visit, so that opening the page doesn't pull focus into the search bar.
  const [isBarFocused, setIsBarFocused] = useState(false);

  // Suggestions are kept out of searches, so they don't add to the count and can't be opened by
  // address. While all is loading both lists are empty, which is why "No web searches yet" also
  // tests all.
  const searches = all?.filter(({ status }) => status !== "suggested") ?? [];
  const suggestions = all?.filter(({ status }) => status === "suggested") ?? [];
  // An id that matches no search, or one read before the list has loaded, gives undefined and
  // shows the list view.
  const open = searches.find(({ id }) => id === searchParams.get("inv"));
  const canRun = availability?.available === true;
  // Replaces the history entry instead of adding one, so Back doesn't step through each search
  // opened. A null id returns to the list.
  const show = (id: string | null) => setSearchParamsBatch({ inv: id }, { replace: true });
  // By the time a search has begun, whoever asked for it may long be reading something else.
  const isShown = useShown();
  // Read through a ref because the answer to a start comes later: what counts is whether the list
  // is showing then, not when the button was pressed.
  const isListed = useLatest(open === undefined);
  // If another search was opened while this one was starting, the new one just joins the list and
  // the reader stays put.
  const started = (id: string) => {
    if (isShown.current && isListed.current) show(id);
  };
  // Tests availability as well as canRun, so no notice flashes up while the answer is still
  // loading.
  const off = availability && !canRun && <OffNotice availability={availability} />;

  if (open) {
    return (
      <div className="@container/search grid grid-cols-[minmax(0,1fr)] gap-5">
        {off}
        <SearchDetail
          key={open.id}
          search={open}
          searchCount={searches.length}
          hasFailed={counts?.bySearch[open.id]?.hasFailed}
          canRun={canRun}
          webResultId={webResultId}
          onOpenWebResult={onOpenWebResult}
          onNewSearch={() => {
            // Both updates land in the same render, so the bar mounts with autoFocus already true.
            setIsBarFocused(true);
            show(null);
          }}
        />
      </div>
    );
  }
  // Without canRun the bar and suggestions are gone, but earlier searches stay listed and can be
  // opened.
  return (
    <div className="@container/search grid grid-cols-[minmax(0,1fr)] gap-5">
      <PageHead
        eyebrow={["Web Search", all && counted(searches.length, "search", "searches")].filter(Boolean).join(" · ")}
        title="Search the Web"
        facts={
          <span className="block max-w-thread text-pretty">
            Search the public web for this matter — news, public records and court dockets. Open a result to see the
            page; accept it to file it in Files → Web.
          </span>
        }
      />
      {off}
      {canRun && <SearchBar matterId={matterId} autoFocus={isBarFocused} onStarted={started} />}
      {canRun && suggestions.length > 0 && (
        <Suggestions rows={suggestions} onStarted={started} onActiveChat={onActiveChat} />
      )}
      {all && searches.length === 0 && (
        <Paper>
          <EmptyState
            icon={<Search aria-hidden="true" className="icon" />}
            title="No web searches yet"
            sub="Describe what to find — the other side's public record, news about an incident, a property's code violations, a company's lawsuits. Tolvo turns it into a few searches and brings back pages to review."
          />
        </Paper>
      )}
      {searches.length > 0 && <SearchList rows={searches} counts={counts?.bySearch} onOpen={show} />}
    </div>
  );
}

export const OffNotice = ({ availability }: { availability: WebSearchAvailability }) => {
  const say = useSay();
  return <Notice>{say(offSentence(availability))}</Notice>;
};
