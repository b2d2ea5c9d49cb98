/*
 * Lists one client's matters, from a query that runs as long as the component is mounted. Where a
 * click on a matter leads is left to the caller, through onOpenMatter.
 */
import { useQuery } from "convex/react";

import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { Icon, ListRow, Stamp } from "../../kit";
import { relTime } from "./client-rows";

type ClientMatterRowsProps = { partyId: Id<"parties">; onOpenMatter: (matterId: string) => void };

/** The matters of one client, unfolded under its row. */
export function ClientMatterRows({ partyId, onOpenMatter }: ClientMatterRowsProps) {
  const matters = useQuery(backend.parties.listMatters, { partyId });
  // One box serves both states: matters is undefined while loading and an empty array when there
  // are none. The status role lets a screen reader announce the change between them.
  if (!matters || matters.length === 0) {
    return (
      <p role="status" className="bg-canvas py-2.5 pr-4 pl-22 text-ui text-muted">
        {matters ? "No matters on file for this client yet." : "Loading…"}
      </p>
    );
  }
  // An entry without matterId has nothing to open, so its name is plain text. The stamp appears
  // only for a status other than active. updatedAt is compared with undefined, so a time of 0
  // would still be shown.
  return (
    <ul className="bg-canvas">
      {matters.map(({ matterPartyId, matterId, matterName, matterStatus, updatedAt }) => (
        <li key={matterPartyId}>
          <ListRow className="flex min-h-10! border-t-0! pl-22!">
            <Icon name="matters" className="icon-sm flex-none text-muted" />
            {matterId ? (
              <button
                type="button"
                dir="auto"
                title={matterName}
                onClick={() => onOpenMatter(matterId)}
                className="opens min-w-0 truncate text-left text-ui"
              >
                {matterName}
              </button>
            ) : (
              <span className="min-w-0 truncate text-ui text-muted">{matterName}</span>
            )}
            {matterStatus && matterStatus !== "active" && <Stamp tone="plain">{matterStatus.replace("_", " ")}</Stamp>}
            {updatedAt !== undefined && (
              <span className="ml-auto flex-none pl-3 text-small text-muted">{relTime(updatedAt)}</span>
            )}
          </ListRow>
        </li>
      ))}
    </ul>
  );
}
