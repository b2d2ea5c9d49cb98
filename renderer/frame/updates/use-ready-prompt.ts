/**
 * Decides when a downloaded update is offered (once nothing would be interrupted), and carries a change of channel
 * through.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import { reportError } from "../../kit";
import { type Channel, onChannelSwitch } from "../../platform/update-channel-switch";
import { snooze, snoozedFor } from "./skip-for-a-day";
import { restartBusyReasons } from "./when-to-restart";

/**
 * `to` is set on a ready phase when the version came from a change of channel. `failed` starts
 * false and turns true without leaving the switching phase, so the version and target stay known.
 */
export type ReadyPhase =
  | { name: "closed" }
  | { name: "ready"; version: string; to?: Channel }
  | { name: "installing"; version: string }
  | { name: "switching"; version: string; to: Channel; failed: boolean };

const IDLE_POLL_MS = 10_000;
const CLOSED: ReadyPhase = { name: "closed" };

/** True when a prompt would interrupt nothing. */
export async function idleNow(): Promise<boolean> {
  // The page is asked first, which spares the call to the desktop process. An updater surface
  // already on show counts as busy here, although `restartBusyReasons` leaves it out of its
  // dialogs.
  if (restartBusyReasons().length > 0 || document.querySelector("[data-updater-surface]")) return false;
  try {
    const { turns, uploads } = await api.updater.mainBusy();
    return turns === 0 && uploads === 0;
  } catch (error) {
    // A check that fails counts as busy, so the offer waits for a later poll.
    reportError("update-modal-busy-check", error);
    return false;
  }
}

export function useReadyPrompt() {
  const [phase, setPhase] = useState<ReadyPhase>(CLOSED);
  const [waiting, setWaiting] = useState<string>();
  // A ref, because the listeners below are subscribed once and would go on reading the state of
  // the first render.
  const switchingTo = useRef<Channel>(undefined);

  useEffect(() => {
    const offerSwitched = (version: string, to: Channel) => {
      switchingTo.current = undefined;
      setPhase({ name: "ready", version, to });
    };
    const stops = [
      onChannelSwitch(({ to, version, ready }) => {
        if (ready) return offerSwitched(version, to);
        switchingTo.current = to;
        setPhase({ name: "switching", version, to, failed: false });
      }),
      api.updater.onDownloaded(({ version }) => {
        // A version the user switched to is offered at once, past both the snooze and the wait for
        // idleness.
        if (switchingTo.current) offerSwitched(version, switchingTo.current);
        else if (!snoozedFor(version)) setWaiting(version);
      }),
      api.updater.onWithdrawn(({ version }) => {
        // Versions are compared so that withdrawing an older one leaves a newer one waiting.
        setWaiting((held) => (held === version ? undefined : held));
        setPhase((shown) => (shown.name === "ready" && shown.version === version ? CLOSED : shown));
      }),
      api.updater.onInstallStalled(() => setPhase((shown) => (shown.name === "installing" ? CLOSED : shown))),
      api.updater.onStalled((notice) => {
        if (notice?.reason !== "download" || !switchingTo.current) return;
        setPhase((shown) => (shown.name === "switching" ? { ...shown, failed: true } : shown));
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);

  useEffect(() => {
    if (waiting === undefined) return;
    // The idle check is asynchronous: without this flag, one still running at cleanup could offer
    // a version that has since been withdrawn or replaced.
    let isOver = false;
    const offerWhenIdle = async () => {
      if (!(await idleNow()) || isOver) return;
      setWaiting(undefined);
      setPhase({ name: "ready", version: waiting });
    };
    // Asks at once; the timer alone would delay the first offer by ten seconds.
    void offerWhenIdle();
    const timer = setInterval(offerWhenIdle, IDLE_POLL_MS);
    return () => {
      isOver = true;
      clearInterval(timer);
    };
  }, [waiting]);

  const skip = useCallback((version: string) => {
    snooze(version);
    setPhase(CLOSED);
  }, []);
  const keepWorking = useCallback(() => {
    // With the target forgotten, a later download takes the ordinary way through snooze and
    // idleness.
    switchingTo.current = undefined;
    setPhase(CLOSED);
  }, []);
  const relaunch = useCallback(async (version: string) => {
    setPhase({ name: "installing", version });
    try {
      await api.updater.quitAndInstall({ version });
    } catch (error) {
      // The card has no button, so it may not outlive an install that never began.
      setPhase(CLOSED);
      reportError("auto-update-install", error, undefined, { message: true });
    }
  }, []);
  return { phase, skip, keepWorking, relaunch };
}
