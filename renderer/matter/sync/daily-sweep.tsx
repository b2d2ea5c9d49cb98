import { useConvex } from "convex/react";
import { useEffect } from "react";
import { DAY_MS } from "../../../shared/day-ms";
import { useUser } from "../../platform/session/user";
import { sweepLocalMatters } from "./remove-closed-matters";

const SWEEP_INTERVAL_MS = DAY_MS;

/** Sweeps when the window opens, once a day, and as soon as a firm lets this person in or out; draws nothing. */
export function LocalMirrorReclaimSweep() {
  const client = useConvex();
  const firms = useUser()
    .orgs?.map(({ _id }) => _id)
    .join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever loses a firm keeps none of its files until tomorrow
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
  }, [client, firms]);
  return null;
}
