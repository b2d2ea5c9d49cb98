import { useEffect, useState } from "react";
import { Spinner } from "../../kit";
import { useConnectionHealth } from "../session/connection-health";

const QUIET_MS = 2_500;

/** Says that the connection is gone, once it has been gone for a moment. */
export function ReconnectBanner() {
  const { online, everConnected } = useConnectionHealth();
  const isLost = !online && everConnected;
  const [isShown, setIsShown] = useState(false);
  if (!isLost && isShown) setIsShown(false);
  useEffect(() => {
    if (!isLost) return;
    const timer = setTimeout(() => setIsShown(true), QUIET_MS);
    return () => clearTimeout(timer);
  }, [isLost]);
  if (!isShown) return null;
  return (
    <p
      role="status"
      className="fixed inset-x-0 top-0 z-(--z-notice) flex animate-enter items-center justify-center gap-2 border-b border-warning-line bg-warning-soft py-1.5 text-ui text-warning"
    >
      <Spinner size="xs" />
      Reconnecting to Tolvo’s servers…
    </p>
  );
}
