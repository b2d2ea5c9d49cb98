import { useConvex, useQuery } from "convex/react";
import { useEffect, useState } from "react";
import { useMatch } from "react-router";
import { api as backend } from "../../../backend/_generated/api";
import { DAY_MS } from "../../../shared/day-ms";
import { useUser } from "../../platform/session/user";
import { sweepLocalMatters } from "./remove-closed-matters";

const SWEEP_INTERVAL_MS = DAY_MS;

/**
 * When local copies of closed matters are removed: as the window opens, once a day, and as soon as this person loses a
 * firm, a role or a matter.
 */
export function LocalMirrorReclaimSweep() {
  const client = useConvex();
  const seats = useUser()
    .orgs?.map(({ _id, role }) => `${_id} ${role}`)
    .join();
  const closed = useClosedMatters();
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was closed a moment ago does not stay until tomorrow
  useEffect(() => {
    if (seats === undefined) return;
    const stop = new AbortController();
    const sweep = () =>
      void sweepLocalMatters({ client, files: api.workspace, storage: localStorage, signal: stop.signal });
    sweep();
    const timer = setInterval(sweep, SWEEP_INTERVAL_MS);
    return () => {
      clearInterval(timer);
      stop.abort();
    };
  }, [client, seats, closed]);
  return null;
}

/** How many of the matters that were opened in this window are closed to this person by now. */
function useClosedMatters(): number {
  const matterId = useMatch({ path: "/matters/:matterId", end: false })?.params.matterId;
  const [opened, setOpened] = useState<readonly string[]>([]);
  if (matterId && !opened.includes(matterId)) setOpened([...opened, matterId]);
  const states = useQuery(backend.projects.localMirrorStates, opened.length > 0 ? { matterIds: [...opened] } : "skip");
  return states?.filter(({ state }) => state === "reclaim").length ?? 0;
}
