import { useConvex } from "convex/react";
import { useEffect } from "react";
import { DAY_MS } from "../../../shared/day-ms";
import { sweepLocalMatters } from "./remove-closed-matters";

const SWEEP_INTERVAL_MS = DAY_MS;

/** Sweeps when the window opens and once a day; draws nothing. */
export function LocalMirrorReclaimSweep() {
  const client = useConvex();
  useEffect(() => {
    const stop = new AbortController();
    const sweep = () =>
      void sweepLocalMatters({ client, files: api.workspace, storage: localStorage, signal: stop.signal });
    sweep();
    const timer = setInterval(sweep, SWEEP_INTERVAL_MS);
    return () => {
      clearInterval(timer);
      stop.abort();
    };
  }, [client]);
  return null;
}
