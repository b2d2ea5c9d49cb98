import { useEffect, useState } from "react";

/** True once something has gone on for longer than a moment: what passes quickly needs no words. */
export function useLasting(isGoingOn: boolean, momentMs: number): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  if (!isGoingOn && hasLasted) setHasLasted(false);
  useEffect(() => {
    if (!isGoingOn) return;
    const timer = setTimeout(() => setHasLasted(true), momentMs);
    return () => clearTimeout(timer);
  }, [isGoingOn, momentMs]);
  return isGoingOn && hasLasted;
}
