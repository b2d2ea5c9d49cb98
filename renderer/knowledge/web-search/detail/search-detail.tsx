/** One search of the web: what it looked for, and the pages that wait for a decision. */
import { useAction, useMutation, useQuery } from "convex/react";
import { useEffect, useMemo, useState } from "react";
import { api as backend } from "../../../../backend/_generated/api";
import { counted } from "../../../../shared/text/counted";
import {
  CountTabs,
  FieldNote,
  guardAction,
  PageHead,
  PrimaryButton,
  reportOnly,
  SecondaryButton,
  Stamp,
  useLatest,
} from "../../../kit";
import type { SectionPageProps } from "../../../platform/matter/matter-view";
import { type Investigation, statusStamp } from "../web-search-words";
import { QueriesColumn } from "./queries-column";
import { FILTERS, FIRST_SHOWN, type Filter, tallyOf } from "./result-filters";
import { ResultsPane } from "./results-pane";

/**
 * Built once, since making a formatter costs far more than using it. No time zone is named, so the
 * start shows in the reader's own.
 */
const STARTED = new Intl.DateTimeFormat("en-US", {
  month: "short",
  day: "numeric",
  hour: "numeric",
  minute: "2-digit",
});

/** Beside an open document each line ends with dots, and not in the middle of a letter. */
const FACT = "block min-w-0 wrap-anywhere group-data-beside/page:truncate";

/**
 * hasFailed can be undefined because the page reads it from counts that load separately. canRun is
 * also false while availability is still loading, which hides "New search" and leaves a stopped
 * search with a plain stamp.
 */
type SearchDetailProps = Pick<SectionPageProps, "onOpenWebResult" | "webResultId"> & {
  search: Investigation;
  searchCount: number;
  hasFailed?: boolean | undefined;
  canRun: boolean;
  onNewSearch: () => void;
};

/**
 * Subscribes to the queries and results of one search and shares them between the heading, the
 * filter tabs, the queries column and the results pane. The rest props, webResultId and
 * onOpenWebResult, go straight on to ResultsPane. SearchPage keys this component by search id, so
 * the filter, a note or a problem doesn't carry over to another search.
 */
export function SearchDetail({ search, searchCount, hasFailed, canRun, onNewSearch, ...results }: SearchDetailProps) {
  const investigationId = search.id;
  const queries = useQuery(backend.investigations.queriesFor, { investigationId });
  const found = useQuery(backend.investigations.resultsFor, { investigationId });
  const [filter, setFilter] = useState<Filter>(FIRST_SHOWN);
  // The tabs don't add up to "All pages", because a failed page also counts as one to review. Two
  // accepted, one rejected, one failed and one capturing give review 2, accepted 2, rejected 1,
  // failed 1, all 5. While found is loading each count is 0, so the heading waits for found itself
  // before it states a number.
  const tally = useMemo(() => tallyOf(found ?? []), [found]);
  const markSeen = useLatest(useMutation(backend.investigations.markSeen));
  // Runs when a search is opened, not when more results arrive while it is open. The mutation is
  // read from a ref, so it needs no place in the dependencies. A failure goes to reportOnly and
  // sets no message on the page.
  useEffect(() => {
    markSeen.current({ investigationId }).catch(reportOnly("web-search-mark-seen", { investigationId }));
  }, [investigationId, markSeen]);

  // Hidden queries are left out of the heading's count and the queries column. ResultsPane still
  // gets the full list, so a page found by a hidden query can name it, and the test for all having
  // failed covers each one.
  const visible = queries?.filter(({ hidden }) => !hidden);
  const steering = useSteering(search);
  // A search that is "done" counts as live here too and keeps its Stop button.
  const isLive = ["running", "monitoring", "done"].includes(search.status);
  const status = statusStamp(search.status, hasFailed);
  // The queries column comes first in the markup, so it stands above the results on a narrow page,
  // and order-last moves it to the right on a wide one. Those widths are measured on the container
  // named "search", which SearchPage sets up around this component.
  return (
    <>
      <PageHead
        eyebrow={`Web Search · ${counted(searchCount, "search", "searches")}`}
        title={<span title={search.goal}>{search.title}</span>}
        facts={
          <>
            <span className={FACT}>
              You asked <span className="text-soft">“{search.goal}”</span>
            </span>
            {search.refinements.length > 0 && (
              <span className={FACT}>
                Refined <span className="text-soft">{search.refinements.join(" · ")}</span>
              </span>
            )}
            <span className="flex flex-wrap items-center gap-x-2 group-data-beside/page:flex-nowrap">
              <span className={FACT}>
                Started {STARTED.format(search.createdAt)}
                {visible &&
                  found &&
                  ` · ${counted(visible.length, "search", "searches")} · ${counted(tally.all, "page")} found`}
              </span>
              {search.status === "stopped" && canRun ? (
                <ResumeButton disabled={steering.isBusy} onClick={steering.resume} />
              ) : (
                <Stamp tone={status.tone}>{status.label}</Stamp>
              )}
            </span>
          </>
        }
        actions={
          <>
            {isLive && (
              <SecondaryButton size="sm" disabled={steering.isBusy} onClick={steering.stop}>
                Stop
              </SecondaryButton>
            )}
            <SecondaryButton size="sm" disabled={steering.isBusy} onClick={steering.exportLog}>
              Export log to Drafts
            </SecondaryButton>
            {canRun && (
              <PrimaryButton size="sm" plus onClick={onNewSearch}>
                New search
              </PrimaryButton>
            )}
          </>
        }
      />
      {(steering.problem || steering.note) && (
        <div className="-mt-2 grid gap-1">
          {steering.problem && <FieldNote error={steering.problem} />}
          {steering.note && (
            <p role="status" className="text-ui text-soft">
              {steering.note}
            </p>
          )}
        </div>
      )}
      <fieldset aria-label="Filter results" className="min-w-0">
        <CountTabs
          activeId={filter}
          onSelect={setFilter}
          tabs={FILTERS.map(({ id, label }) => ({
            id,
            label,
            count: tally[id],
            ...(id === "failed" && tally.failed > 0 && { tone: "bad" as const }),
          }))}
        />
      </fieldset>
      {/* Beside each other from the width at which a page has room for both. */}
      <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-4 @min-[61rem]/search:grid-cols-[minmax(0,1fr)_340px]">
        <div className="min-w-0 @min-[61rem]/search:order-last">
          <QueriesColumn search={search} queries={visible} canRun={canRun} />
        </div>
        <ResultsPane
          {...results}
          filter={filter}
          results={found}
          queries={queries}
          isSearching={search.status === "running"}
        />
      </div>
    </>
  );
}

/**
 * Both words lie in the same grid cell, and the unseen one is invisible instead of removed, so the
 * button keeps the width of the longer word when hover or keyboard focus swaps them. The
 * aria-label stays the same through the swap.
 */
const ResumeButton = (props: { disabled: boolean; onClick: () => void }) => (
  <button
    type="button"
    disabled={props.disabled}
    onClick={props.onClick}
    aria-label="Stopped — resume this search"
    data-tip="Resume: add searches, refine or monitor again"
    className="group/resume inline-grid h-6 place-items-center rounded-mark border border-line-strong bg-surface px-1.5 font-mono text-stamp font-medium text-muted uppercase hover:border-action hover:text-action focus-visible:text-action disabled:opacity-50 [&>span]:col-start-1 [&>span]:row-start-1"
  >
    <span className="group-hover/resume:invisible group-focus-visible/resume:invisible">Stopped</span>
    <span className="invisible group-hover/resume:visible group-focus-visible/resume:visible">Resume</span>
  </button>
);

/** Stops, resumes and exports, one at a time. */
function useSteering({ id: investigationId }: Investigation) {
  const stop = useMutation(backend.investigations.stop);
  const resume = useMutation(backend.investigations.resume);
  const exportLog = useAction(backend.investigationsNode.exportLog);
  // One flag covers all three requests. It is the disabled buttons that keep them to one at a
  // time, since run doesn't test it; a new button for any of them must be disabled by it as well.
  const [isBusy, setIsBusy] = useState(false);
  const [problem, setProblem] = useState<string>();
  const [note, setNote] = useState<string>();
  const run = async (area: string, request: () => Promise<unknown>) => {
    setIsBusy(true);
    await guardAction(request, {
      area,
      ids: { investigationId },
      // Clears the last problem before the new request, so an old error doesn't stay beside a
      // later success.
      onStart: () => setProblem(undefined),
      onError: setProblem,
    });
    // There is no finally, so the buttons come back because guardAction resolves after a failure
    // too and hands the message to onError.
    setIsBusy(false);
  };
  return {
    isBusy,
    problem,
    note,
    stop: () => run("web-search-stop", () => stop({ investigationId })),
    // A resume can be answered without an error and still carry a reason in off, which is then
    // shown as the problem. It is set inside the request, after onStart has cleared the old one.
    resume: () =>
      run("web-search-resume", async () => setProblem((await resume({ investigationId })).off || undefined)),
    // The old note goes first, so an earlier filename isn't read as the result of this export. If
    // the export fails, the note stays empty and the problem shows alone.
    exportLog: () => {
      setNote(undefined);
      return run("web-search-export", async () => {
        const { filename } = await exportLog({ investigationId });
        setNote(`Saved "${filename}" to Drafts.`);
      });
    },
  };
}
