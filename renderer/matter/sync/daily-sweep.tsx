import { useConvex } from "convex/react";
import { useEffect } from "react";
import { DAY_MS } from "../../../shared/day-ms";
import { useUser } from "../../platform/session/user";
import { sweepLocalMatters } from "./remove-closed-matters";

const SWEEP_INTERVAL_MS = DAY_MS;

/** Sweeps when the window opens, once a day, and as soon as a firm changes what this person is to it; draws nothing. */
export function LocalMirrorReclaimSweep() {
  const client = useConvex();
  const seats = useUser()
    .orgs?.map(({ _id, role }) => `${_id} ${role}`)
    .join();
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
  }, [client, seats]);
  return null;
}
