import { useMutation, useQuery } from "convex/react";
import { useEffect, useRef } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { errName, reportCaught } from "../../kit";

/** Keeps this machine on the update channel that the account has chosen. */
export function BetaSync() {
  const optedIn = useQuery(backend.beta.mine)?.optedIn;
  const setMine = useMutation(backend.beta.setMine);
  const actedOn = useRef<boolean | null>(undefined);
  useEffect(() => {
    if (optedIn === undefined || optedIn === actedOn.current) return;
    actedOn.current = optedIn;
    void followAccount(optedIn, () => setMine({ on: true }));
  }, [optedIn, setMine]);
  return null;
}

/** An account that never chose takes over the choice that was made on this machine. */
export async function followAccount(optedIn: boolean | null, optIn: () => Promise<unknown>): Promise<void> {
  let doing = "read";
  try {
    const { beta } = await api.updater.getChannel();
    if (optedIn === null) {
      doing = "move-up";
      if (beta) await optIn();
    } else if (optedIn !== beta) {
      doing = "follow";
      const { ok } = await api.updater.setChannel({ beta: optedIn });
      if (!ok) throw new Error("The choice could not be saved on this machine.");
    }
  } catch (error) {
    reportCaught("update-channel", `${doing} failed: ${errName(error)}`);
  }
}
