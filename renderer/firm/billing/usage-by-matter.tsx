/** Each matter's share of the firm's AI work, in this calendar month and since the beginning. */
import { useConvex } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { CAPS, Subject } from "../../kit";
import { useSay } from "../../platform/firm";
import { ShareCell, WaitingRows } from "./usage-report-parts";
import { formatShare } from "./usage-words";
import { useFetched } from "./use-fetched";

/**
 * Header and body rows share this grid, which keeps their columns aligned although the table
 * itself is laid out as a grid. The wider columns apply once the surrounding container, not the
 * window, reaches 52rem.
 */
const MATTER_COLUMNS =
  "grid grid-cols-[minmax(0,1fr)_7.5rem_4rem] items-center gap-x-3 px-4 @[52rem]:grid-cols-[minmax(0,1fr)_13.5rem_5rem]";

/**
 * Fetches one row per matter and turns cents into shares, so no amount of money reaches the
 * screen. While rows is undefined it shows either the waiting bars or the failure; an empty list
 * gets a sentence, and the table is drawn only when there is at least one row. The row without a
 * matterId is set in muted italics and takes "none" as its key.
 */
export function UsageByMatter({ organizationId }: { organizationId: Id<"organizations"> }) {
  const say = useSay();
  const client = useConvex();
  // Asked once: each answer that the assistant gives anybody in the firm changes the sums.
  const { answer: rows, hasFailed } = useFetched(
    organizationId,
    () => client.query(backend.usageBilling.matterCostBreakdown, { organizationId }),
    { area: "matter-usage", ids: { organizationId } },
  );
  // Adds up one column over all rows, and gives 0 before the rows arrive.
  const sum = (key: "monthCents" | "lifetimeCents") => (rows ?? []).reduce((total, row) => total + row[key], 0);
  // Each column is divided by its own sum, so the shares in it make up a whole, apart from
  // rounding. With monthCents of 300 and 100 the month is 400, and the rows read 75% and 25%. A
  // column that sums to 0 shows dashes, because formatShare refuses a whole of 0.
  const [month, lifetime] = [sum("monthCents"), sum("lifetimeCents")];
  return (
    <Subject
      title="Usage by matter"
      about={say(
        "Each matter’s share of the firm’s AI work, by calendar month. “Outside matters” covers firm-level work: storage, cite-checks, research lookups.",
      )}
    >
      <div className="@container overflow-clip rounded-card border border-line bg-surface">
        {hasFailed && (
          <p role="alert" className="px-4 py-3 text-danger">
            Couldn't load usage by matter — try reloading.
          </p>
        )}
        {!rows && !hasFailed && <WaitingRows count={2} />}
        {rows?.length === 0 && <p className="px-4 py-3 text-muted">No usage recorded yet.</p>}
        {rows && rows.length > 0 && (
          <table className="grid">
            <thead>
              <tr className={`bg-canvas py-2 text-left ${CAPS} ${MATTER_COLUMNS}`}>
                <th className="font-medium">Matter</th>
                <th className="font-medium">This month</th>
                <th className="text-right font-medium">All time</th>
              </tr>
            </thead>
            <tbody>
              {rows.map((row) => (
                <tr key={row.matterId ?? "none"} className={`min-h-11 border-t border-line py-2 ${MATTER_COLUMNS}`}>
                  <td title={row.name} className={`truncate ${row.matterId ? "" : "text-muted italic"}`}>
                    {row.name}
                  </td>
                  <td>
                    <ShareCell part={row.monthCents} whole={month} />
                  </td>
                  <td className="text-right">{formatShare(row.lifetimeCents, lifetime)}</td>
                </tr>
              ))}
            </tbody>
          </table>
        )}
      </div>
    </Subject>
  );
}
