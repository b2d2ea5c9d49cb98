/** What this computer keeps of somebody: copies of files, and the sign-in. */
import { useEffect, useState } from "react";
import type { MirrorStats } from "../../../bridge/records";
import { ConfirmModal, errName, reportCaught, SecondaryButton } from "../../kit";
import { useAuth } from "../../platform/session/auth";
import { signOutLosses } from "../../platform/session/sign-out-losses";
import { OneSetting } from "../one-setting";
import { cacheLines } from "./cache-lines";

/**
 * Asks for the cache figures once, when it is mounted, and shows nothing until they arrive. A
 * failed readout is reported and leaves the setting out altogether.
 */
export function ThisDevice() {
  const [stats, setStats] = useState<MirrorStats>();
  useEffect(() => {
    // Keeps an answer that arrives after the cleanup below from setting state on a component that
    // is gone.
    let isCurrent = true;
    api.workspace.mirrorStats().then(
      (answer) => isCurrent && setStats(answer),
      (error) => reportCaught("mirror-stats", `readout failed: ${errName(error)}`),
    );
    return () => {
      isCurrent = false;
    };
  }, []);
  if (!stats) return null;
  const { size, swept } = cacheLines(stats);
  return (
    <OneSetting title="This device" about="Local cache">
      <p>{size} Documents live in the cloud; this machine keeps only recently opened files and trims itself.</p>
      <p className="pt-1 text-small text-muted">{swept}</p>
    </OneSetting>
  );
}

/**
 * Forgetting takes two steps: the button collects what would be lost and opens the dialog, and
 * only confirming there erases anything. Without a protectionLabel in the session the setting is
 * not shown at all.
 */
export function SignInProtection() {
  const { session, signOut } = useAuth();
  const [isAsking, setIsAsking] = useState(false);
  const [losses, setLosses] = useState<string[]>([]);
  if (!session?.protectionLabel) return null;
  return (
    <OneSetting
      title="Sign-in protection"
      about="This device"
      action={
        <SecondaryButton
          size="sm"
          onClick={async () => {
            // The losses are asked for anew at each press and awaited before the dialog opens, so
            // its text is complete from the start.
            setLosses(await signOutLosses());
            setIsAsking(true);
          }}
        >
          Forget this device
        </SecondaryButton>
      }
    >
      <b className="font-semibold text-ink">{session.protectionLabel}</b>{" "}
      {session.protection
        ? "— your sign-in is sealed to this machine’s hardware. Tolvo asks once, when you come back to it and do something."
        : "— your sign-in is protected by your computer account, readable only while you are signed in to it."}
      <ConfirmModal
        open={isAsking}
        title="Forget this device"
        body={[
          "Tolvo will erase the sign-in stored on this machine and sign you out. You’ll sign in again in your browser the next time you open it. Nothing in your matters changes.",
          ...losses,
        ]}
        confirmLabel="Forget and sign out"
        busyLabel="Forgetting…"
        tone="danger"
        onConfirm={async () => {
          // The stored sign-in is erased before signing out. If erasing fails, signOut is not
          // reached, so nobody is signed out while believing the device has forgotten them.
          await api.auth.forgetDevice();
          await signOut();
        }}
        onClose={() => setIsAsking(false)}
      />
    </OneSetting>
  );
}
