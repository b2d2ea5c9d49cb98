/*
 * Narrows a search's results to the chosen filter, turns them round and draws them as rows of a
 * long list, or puts one status sentence in their place. Everything is worked out from props, with
 * no state held here: a click on a row's title goes out through onOpenWebResult, and the
 * webResultId that comes back in marks the open row. Results and queries load separately, so
 * either can be undefined while the other is there.
 */
import { useMemo } from "react";
import { plainText } from "../../../../shared/text/web-text";
import { LongList, Paper, Spinner, Stamp } from "../../../kit";
import type { SectionPageProps } from "../../../platform/matter/matter-view";
import { hostMark, shortDate } from "../site-and-date";
import { type InvestigationQuery, type InvestigationResult, resultStamp } from "../web-search-words";
import { emptyText, FILTERS, type Filter, isLost, passes } from "./result-filters";

/**
 * One figure stands for each row in LongList, whatever the row holds, so a change to the row's
 * padding or number of lines calls for a look at it.
 */
const ROW_HEIGHT = 84;

/**
 * Undefined results mean that they are still loading, and an empty array means that nothing was
 * found. The two lead to different sentences, so a caller shouldn't turn the first into the
 * second.
 */
type ResultsPaneProps = Pick<SectionPageProps, "onOpenWebResult" | "webResultId"> & {
  filter: Filter;
  results?: readonly InvestigationResult[];
  queries?: readonly InvestigationQuery[];
  isSearching: boolean;
};

/** The pages that a search brought back, the newest first. */
export function ResultsPane({ filter, results, queries, isSearching, webResultId, onOpenWebResult }: ResultsPaneProps) {
  // filter makes a new array, so the in-place reverse leaves the caller's results as they were.
  // Newest first holds because the results come in oldest first: a accepted, then b and c
  // undecided, gives c, b under "review". Undefined stays undefined, which emptyText reads as
  // loading.
  const shown = useMemo(() => results?.filter((result) => passes(result, filter)).reverse(), [results, filter]);
  // Saves a search through the queries for each row. Before they load the map is empty, and rows
  // leave out their "via" words until then.
  const queryOf = useMemo(() => new Map(queries?.map((query) => [query.id, query])), [queries]);
  // Counts the results before the filter, so a filter that matches nothing isn't taken for a
  // search that found nothing.
  const isEmpty = results?.length === 0;
  // The length test is needed because every() is true for an empty array. No queries give false,
  // one failed and one refused give true, and a single query in another status makes it false.
  const hasFailed = Boolean(queries?.length) && Boolean(queries?.every(isLost));
  return (
    <Paper>
      <header className="flex min-h-11 items-center justify-between gap-4 px-4 py-2">
        <h2 className="font-semibold">{FILTERS.find(({ id }) => id === filter)?.label}</h2>
        <span className="hidden text-small text-muted @2xl:block">Newest first · open a page to see the capture</span>
      </header>
      {shown && shown.length > 0 ? (
        <div className="border-t border-line">
          <LongList count={shown.length} rowHeight={() => ROW_HEIGHT} keyOf={(index) => shown[index]?.id ?? ""}>
            {(index) => {
              // An index past the end of shown gives undefined, and the row is then left blank
              // instead of failing on result.id.
              const result = shown[index];
              return (
                result && (
                  <ResultRowView
                    result={result}
                    query={queryOf.get(result.queryId)}
                    isOpen={result.id === webResultId}
                    onOpen={() => onOpenWebResult(result.id)}
                  />
                )
              );
            }}
          </LongList>
        </div>
      ) : (
        <p role="status" className="border-t border-line px-4 py-10 text-center text-muted">
          {emptyText(shown, { filter, isSearching, isEmpty, hasFailed })}
        </p>
      )}
    </Paper>
  );
}

type ResultRowProps = {
  result: InvestigationResult;
  /** The search that found the page. */
  query?: InvestigationQuery;
  isOpen: boolean;
  onOpen: () => void;
};

/** Everything that the page says of itself is text in a box of its own: it can neither run, load nor run over. */
function ResultRowView({ result, query, isOpen, onOpen }: ResultRowProps) {
  const { state, host, tier, publishedAt, snippet } = result;
  const hasFailed = state === "failed";
  // A failed page that can be retried keeps its button and says "Retry". One that can't be retried
  // has a plain title, no hover colour and no action word. In other states canRetry plays no part.
  const isDead = hasFailed && !result.canRetry;
  const isOfficial = tier === "official";
  // A title that comes out empty as plain text gives way to the host, so the button has words to
  // click and to be read aloud.
  const title = plainText(result.title) || host;
  const stamp = resultStamp(state);
  // The title is the row's one control. "Open" and "Retry" are hidden from screen readers and have
  // no handler of their own; both describe what the title's onOpen leads to. The bdi elements keep
  // a host, date or query written right to left from reordering the words around it.
  return (
    <div
      className={`group/row relative grid grid-cols-[36px_minmax(0,1fr)_auto] items-start gap-3 border-t border-line px-4 py-3 ${
        isOpen
          ? "bg-accent-soft before:absolute before:inset-y-0 before:left-0 before:w-[3px] before:bg-accent"
          : isDead
            ? ""
            : "hover:bg-hover"
      }`}
    >
      <span
        aria-hidden="true"
        className={`grid size-9 place-items-center rounded-control text-ui font-semibold ${
          isOfficial ? "bg-action text-on-action" : "bg-sunken text-muted"
        }`}
      >
        {hostMark(host)}
      </span>
      <div className="min-w-0">
        <div className="flex min-w-0 items-center gap-2">
          {isOfficial && <Stamp tone="navy">Official</Stamp>}
          {isDead ? (
            <span dir="auto" title={title} className="min-w-0 truncate text-left font-medium">
              {title}
            </span>
          ) : (
            <button
              type="button"
              dir="auto"
              title={title}
              onClick={onOpen}
              className="opens min-w-0 truncate text-left font-medium"
            >
              {title}
            </button>
          )}
          {result.fresh && <Stamp tone="gold">New</Stamp>}
        </div>
        <p className="truncate text-small text-muted">
          <bdi>{host}</bdi>
          {publishedAt && (
            <>
              {" "}
              · <bdi>{shortDate(publishedAt)}</bdi>
            </>
          )}
          {query && (
            <>
              {" "}
              · via “<bdi>{query.text}</bdi>”
            </>
          )}
        </p>
        {snippet && (
          <p dir="auto" className="line-clamp-2 text-left text-ui text-soft wrap-anywhere">
            {plainText(snippet)}
          </p>
        )}
        {hasFailed && (
          <p className="mt-1.5 rounded-control bg-danger-soft px-2.5 py-1.5 text-ui text-danger">
            {result.failure || "The page couldn't be captured."}
          </p>
        )}
        {result.removedFromFiles && <p className="text-small text-muted">Filed, then removed from Files.</p>}
      </div>
      <span className="grid justify-items-end gap-1.5 text-ui">
        {!isDead && (
          <span aria-hidden="true" className="font-medium text-action">
            {hasFailed ? "Retry" : "Open"}
          </span>
        )}
        <span className="inline-flex items-center gap-1.5">
          {state === "capturing" && <Spinner size="xs" />}
          <Stamp tone={stamp.tone}>{stamp.label}</Stamp>
        </span>
      </span>
    </div>
  );
}
