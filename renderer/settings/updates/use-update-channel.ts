/*
 * Joins two sources of the beta choice, the updater on this computer and the account in the
 * backend, into one value for the switch. The updater is read once on mount, and the account's
 * answer overrides it whenever it arrives or changes. A change goes to the updater first and then
 * to the account, and is undone on the updater if the account refuses it.
 */
import { useMutation, useQuery } from "convex/react";
import { useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { errName, reportCaught } from "../../kit";
import { showChannelSwitch } from "../../platform/update-channel-switch";

const NOT_SAVED = "Couldn't save that — your setting is unchanged.";

const warn = (doing: string, error: unknown) => reportCaught("update-channel", `${doing} failed: ${errName(error)}`);

/** Which builds this computer gets. The account has the same choice, and takes it to every other computer. */
export function useUpdateChannel() {
  const optedIn = useQuery(backend.beta.mine)?.optedIn;
  const setMine = useMutation(backend.beta.setMine);
  const [running, setRunning] = useState<{ version: string; builtOn: string | null }>();
  const [beta, setBeta] = useState<boolean>();
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<string>();

  useEffect(() => {
    let isCurrent = true;
    api.updater.getChannel().then(
      (channel) => {
        if (!isCurrent) return;
        setRunning({ version: channel.currentVersion, builtOn: channel.builtOn });
        // The account may have answered before the updater did, and then its value stands.
        setBeta((known) => known ?? channel.beta);
      },
      (failure) => {
        warn("read", failure);
        if (isCurrent) setError("Couldn't read your update settings.");
      },
    );
    return () => {
      isCurrent = false;
    };
  }, []);

  const [heard, setHeard] = useState<boolean | null>();
  // Runs during render, so heard must be set as well: it makes the condition false on the next
  // pass and prevents an endless loop. Null means that the account holds no choice, and the
  // updater's value stays.
  if (optedIn !== undefined && optedIn !== heard) {
    setHeard(optedIn);
    if (optedIn !== null) setBeta(optedIn);
  }

  const change = async (on: boolean) => {
    setIsSaving(true);
    setError(undefined);
    setBeta(on);
    try {
      const answer = await api.updater.setChannel({ beta: on });
      if (!answer.ok) {
        setBeta(answer.beta);
        setError(NOT_SAVED);
        return;
      }
      try {
        await setMine({ on });
      } catch (failure) {
        // Switches this computer back so that it does not disagree with the account. An error here
        // is swallowed so that the first failure is the one reported.
        await api.updater.setChannel({ beta: !on }).catch(() => {});
        throw failure;
      }
      setBeta(on);
      const { found, ready } = answer;
      if (found) showChannelSwitch({ to: on ? "beta" : "regular", version: found, ready });
    } catch (failure) {
      warn("write", failure);
      setBeta(!on);
      setError(NOT_SAVED);
    } finally {
      setIsSaving(false);
    }
  };
  return { running, beta, isSaving, error, change };
}
