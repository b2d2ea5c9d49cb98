/** Leads away from a matter that is deleted or closed to the person, and says why, where nothing else has said it. */
import { useEffect } from "react";
import { notify, useLatest } from "../kit";
import { usePlatform } from "../platform/platform";
import { useEndedSeat } from "../platform/session/user";

/** A matter leaves the screen before its deletion has ended. */
export const deletedHere = new Set<string>();

export function useLeaveGoneMatter(matterId: string, isGone: boolean, isSignedIn: boolean): void {
  const platform = usePlatform();
  // Whoever has lost the whole firm reads that in a dialog.
  const hasLostFirm = Boolean(useEndedSeat());
  const leave = useLatest(() => {
    platform.navigate("/matters", { replace: true });
    if (deletedHere.delete(matterId) || hasLostFirm || !isSignedIn) return;
    notify("This matter was deleted or isn’t open to you. Its team can let you in.", { tone: "bad" });
  });
  useEffect(() => {
    if (isGone) leave.current();
  }, [isGone, leave]);
}
