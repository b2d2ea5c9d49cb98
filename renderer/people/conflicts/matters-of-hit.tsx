/**
 * Names the matters on which a conflict check found somebody: without them nobody can judge the conflict. Of those that
 * are closed to the reader nothing is told.
 */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";

const SHOWN = 5;

export const MattersOfHit = ({ matterIds }: { matterIds: readonly string[] }) => (
  <ul className="text-ui wrap-anywhere text-ink">
    {matterIds.slice(0, SHOWN).map((matterId) => (
      <MatterName key={matterId} matterId={matterId} />
    ))}
  </ul>
);

function MatterName({ matterId }: { matterId: string }) {
  const matter = useQuery(backend.projects.get, { matterId });
  if (!matter) return null;
  return (
    <li>
      {matter.name}
      {matter.status === "closed" && " (closed)"}
    </li>
  );
}
