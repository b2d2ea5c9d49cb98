/** The firm's history of conflict checks, made when matters are opened: newest first, to be narrowed by outcome. */
import { useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { relativeTime, SecondaryButton, Section, Stamp, Subject, ToolSegment } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { STATUS_OPTIONS, STATUS_TONE } from "./conflict-status";

/**
 * Taken from what the query returns, so a change to the backend's result shows up here as a type
 * error rather than as a wrong row.
 */
type ConflictCheck = FunctionReturnType<typeof backend.conflicts.listForOrg>[number];
/**
 * The ids of STATUS_OPTIONS, including “all”, so a new option there widens this type by itself.
 */
type Filter = (typeof STATUS_OPTIONS)[number]["id"];

/**
 * Draws the checks in the order in which the query returns them; nothing is sorted here, so
 * “newest first” rests on the backend.
 */
export function ConflictsSection({ organizationId }: { organizationId: Id<"organizations"> }) {
  const [filter, setFilter] = useState<Filter>("all");
  // “all” is no status, so the argument is left out and the query runs unfiltered; “pending” sends
  // `status: "pending"`. Other arguments make it another query, which gives undefined until its
  // first result is there, so a change of filter may bring back the waiting bars.
  const checks = useQuery(backend.conflicts.listForOrg, {
    organizationId,
    ...(filter !== "all" && { status: filter }),
  });
  // Three cases are kept apart: undefined means still loading and shows the bars, an empty list
  // shows a sentence that fits the filter, and anything else shows the rows.
  return (
    <Subject
      title={<Section>Conflicts history</Section>}
      about="Every conflicts check run for a new client, a new matter or a matter’s next client, newest first. Escalated and pending rows are the partner action items; cleared and waived are kept for audit."
    >
      <div>
        <ToolSegment value={filter} onChange={setFilter} options={STATUS_OPTIONS} />
      </div>
      <div className="rounded-card border border-line bg-surface">
        {checks ? (
          <>
            <ul>
              {checks.map((check) => (
                <ConflictsRow key={check._id} check={check} />
              ))}
            </ul>
            {checks.length === 0 && (
              <p className="px-4 py-3 text-muted">
                {filter === "all" ? "No conflict checks yet." : `No conflict checks with status "${filter}".`}
              </p>
            )}
          </>
        ) : (
          <div role="status" aria-label="Loading" className="grid gap-3 p-4">
            {[1, 2, 3].map((row) => (
              <span key={row} className="h-12 animate-wait rounded-control bg-sunken" />
            ))}
          </div>
        )}
      </div>
    </Subject>
  );
}

/**
 * The status is printed as stored, and one without an entry in STATUS_TONE gets the slate stamp
 * instead of none. The link to the matter, the time of resolving and the written resolution each
 * appear only if the check has them.
 */
function ConflictsRow({ check }: { check: ConflictCheck }) {
  const { navigate } = usePlatform();
  const hits = check.hits.length;
  return (
    <li className="flex items-start gap-4 border-t border-line px-4 py-3 first:border-t-0">
      <div className="grid min-w-0 flex-1 gap-1.5">
        <p className="flex flex-wrap gap-1.5">
          {check.queryPartyNames.map((name) => (
            <span
              key={name}
              className="max-w-full rounded-mark border border-line-strong px-2 font-medium wrap-anywhere"
            >
              {name}
            </span>
          ))}
        </p>
        <p className="flex min-h-6 flex-wrap items-center gap-x-1.5 text-ui text-muted">
          {counted(hits, "hit")} ·{" "}
          {check.matterId ? (
            <SecondaryButton size="xs" onClick={() => navigate(`/matters/${check.matterId}`)}>
              Open matter
            </SecondaryButton>
          ) : (
            "No matter attached"
          )}
          {check.resolvedAt !== undefined && <span>· Resolved {relativeTime(check.resolvedAt)}</span>}
        </p>
        {check.resolution && (
          <p className="border-l-2 border-line-strong pl-3 text-ui text-soft italic">"{check.resolution}"</p>
        )}
      </div>
      <Stamp tone={STATUS_TONE[check.status] ?? "slate"}>{check.status}</Stamp>
    </li>
  );
}
