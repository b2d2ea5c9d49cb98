/** Whether changes are still on their way to the backend after a moment, and would be lost with the window. */
import { useEffect, useState } from "react";
import { syncClient } from "./sync-client";

/** What is answered sooner reaches the backend also when the window closes meanwhile. */
const LATE_MS = 1_500;

/** Has this window sent changes that the backend has not answered for a while? They are gone with the window. */
export function useHasLateSaves(): boolean {
  const [isLate, setIsLate] = useState(false);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const look = () => {
      const { inflightMutations } = syncClient.connectionState();
      if (inflightMutations > 0) {
        timer ??= setTimeout(() => setIsLate(true), LATE_MS);
        return;
      }
      clearTimeout(timer);
      timer = undefined;
      setIsLate(false);
    };
    look();
    const stop = syncClient.subscribeToConnectionState(look);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, []);
  return isLate;
}
