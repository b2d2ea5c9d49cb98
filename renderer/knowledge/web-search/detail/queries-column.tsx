/*
 * Lists the searches made for an investigation with their state, and below them offers the form
 * for more, the monitoring panel and a privacy note. The column itself holds nothing but whether
 * it is unfolded; searches and rights come from its parent. Each row removes its own search and
 * keeps its own error, so a failed removal shows beside the search it concerns. On a wide
 * container the folding is overruled by the styles.
 */
import { useMutation } from "convex/react";
import { ChevronDown, X } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../../backend/_generated/api";
import { counted } from "../../../../shared/text/counted";
import { CAPS, FieldNote, guardAction, Paper, Spinner } from "../../../kit";
import { useSay } from "../../../platform/firm";
import { type Investigation, type InvestigationQuery, SOURCE_STAMP } from "../web-search-words";
import { MonitoringControl } from "./monitoring-control";
import { RefineAndAdd } from "./refine-and-add";

/**
 * The queries are undefined while they load, which is not the same as an empty list: a loaded
 * empty list on a search that no longer runs shows no spinner.
 */
type QueriesColumnProps = { search: Investigation; queries?: readonly InvestigationQuery[]; canRun: boolean };

/** What was searched, and what can be searched next. On a narrow page it folds into its head. */
export function QueriesColumn({ search, queries, canRun }: QueriesColumnProps) {
  const say = useSay();
  // Matters just below the container width of 61rem. Above it the button gives way to plain text
  // and the body shows whatever this says, so the column starts folded on a narrow page without
  // hiding anything on a wide one.
  const [isOpen, setIsOpen] = useState(false);
  const isStopped = search.status === "stopped";
  // Sending needs both the right and a search that isn't stopped. Removing a row asks for the
  // right alone, so a stopped search can still be tidied. When sending is off, the text under the
  // form depends on which of the two is lacking.
  const canSend = canRun && !isStopped;
  // True while the list loads, and while a running search has no queries yet. The first planned
  // query ends it, even if the search goes on running.
  const isPlanning = !queries || (search.status === "running" && queries.length === 0);
  return (
    <Paper>
      <header className="relative flex min-h-11 items-center gap-2 px-4 py-2">
        <h2 className="min-w-0 flex-1 truncate font-semibold">
          <button
            type="button"
            aria-expanded={isOpen}
            onClick={() => setIsOpen(!isOpen)}
            className="opens @min-[61rem]/search:hidden"
          >
            What Tolvo searched
          </button>
          <span className="hidden @min-[61rem]/search:inline">What Tolvo searched</span>
        </h2>
        <span className="text-small text-muted">{queries && counted(queries.length, "search", "searches")}</span>
        <ChevronDown
          aria-hidden="true"
          className={`icon icon-sm text-muted transition-transform duration-(--fast) @min-[61rem]/search:hidden ${isOpen ? "rotate-180" : ""}`}
        />
      </header>
      <div className={isOpen ? "" : "@max-[61rem]/search:hidden"}>
        <div className="border-t border-line py-2">
          {isPlanning && (
            <p role="status" className="flex items-center gap-2 px-4 py-1 text-ui text-muted">
              <Spinner size="xs" />
              Working out the searches…
            </p>
          )}
          <ul>
            {queries?.map((query) => (
              <QueryRowView key={query.id} query={query} canEdit={canRun} />
            ))}
          </ul>
        </div>
        <div className="border-t border-line px-4 py-3">
          {/* A colleague can stop the search under somebody's hands: the words stay for when it goes on. */}
          <div hidden={!canSend}>
            <RefineAndAdd search={search} />
          </div>
          {!canSend && (
            <p className="text-ui text-pretty text-muted">
              {canRun
                ? "This search is stopped — hover STOPPED above to resume it. Its pages stay open to review either way."
                : "Web Search is off for this matter."}
            </p>
          )}
        </div>
        <MonitoringControl search={search} canRun={canRun} />
        <p className="border-t border-line bg-canvas px-4 py-2.5 text-small text-pretty text-muted">
          <strong className="font-semibold text-soft">Privacy</strong>
          {say(" Only your words are sent to search — never the matter's files. Client and firm names ask first.")}
        </p>
      </div>
    </Paper>
  );
}

/**
 * One search with its source, place and outcome. A sent query shows its page count, a pending one
 * a spinner, and a refused or failed one its status in red with the reason beneath.
 */
function QueryRowView({ query, canEdit }: { query: InvestigationQuery; canEdit: boolean }) {
  const hide = useMutation(backend.investigations.hideQuery);
  // Kept per row, so an error on one search leaves the others as they are.
  const [problem, setProblem] = useState<string>();
  const { id: queryId, text, source, place, status, reason } = query;
  // Anything not by "attorney" counts as planned by the assistant. This decides the tip, unless
  // the query has a reason, which then takes its place, and the "added by you" mark.
  const isOwn = query.by === "attorney";
  // Refused and failed look alike here; the status word itself tells the reader which it was. A
  // reason on a query in another state appears in the tip alone.
  const hasFailed = status === "refused" || status === "failed";
  // Sets a hidden flag through the mutation and changes nothing locally: the row goes when the
  // list from the parent no longer holds it. If the call fails, the row stays and shows why.
  const remove = () =>
    void guardAction(() => hide({ queryId, hidden: true }), {
      area: "web-search-hide-query",
      ids: { queryId },
      onStart: () => setProblem(undefined),
      onError: setProblem,
    });
  // The remove button is transparent until the row is hovered or the button has keyboard focus. It
  // remains in the tab order, so it can be reached without a mouse.
  return (
    <li
      data-tip={reason || (isOwn ? "Added by you" : "Planned from your request")}
      className="group/query flex items-start gap-2 py-1.5 pr-2 pl-4"
    >
      <div className="min-w-0 flex-1">
        <p className="wrap-anywhere">{text}</p>
        <p className="flex flex-wrap items-center gap-x-1.5 text-small text-muted">
          <span className={CAPS}>{SOURCE_STAMP[source] ?? source}</span>
          {place && <span>· {place}</span>}
          <span aria-hidden="true">·</span>
          {status === "pending" && (
            <span className="inline-flex items-center gap-1.5">
              <Spinner size="xs" />
              searching
            </span>
          )}
          {status === "sent" && counted(query.resultCount, "page")}
          {hasFailed && <span className="font-mono text-stamp font-medium text-danger uppercase">{status}</span>}
          {isOwn && <span>· added by you</span>}
        </p>
        {hasFailed && reason && <p className="text-small text-danger">{reason}</p>}
        {problem && <FieldNote error={problem} />}
      </div>
      {canEdit && (
        <button
          type="button"
          aria-label={`Remove the search "${text}"`}
          data-tip="Remove this search"
          onClick={remove}
          className="grid size-6 flex-none place-items-center rounded-control text-muted opacity-0 group-hover/query:opacity-100 hover:bg-sunken hover:text-ink focus-visible:opacity-100"
        >
          <X aria-hidden="true" className="icon icon-sm" />
        </button>
      )}
    </li>
  );
}
