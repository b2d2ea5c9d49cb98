import { Spinner, useLasting } from "../../kit";
import { useConnectionHealth } from "../../platform/session/connection-health";

const QUIET_MS = 2_500;

/** Says that the connection is gone, once it has been gone for a moment. */
export function ReconnectBanner() {
  const { online, everConnected } = useConnectionHealth();
  if (!useLasting(!online && everConnected, QUIET_MS)) return null;
  return (
    // It can stay for hours, so it covers no name in the headers, and presses go through it.
    <p
      role="status"
      className="pointer-events-none fixed inset-x-0 top-0 z-(--z-notice) flex animate-enter justify-center"
    >
      <span className="flex items-center gap-2 rounded-b-control border border-t-0 border-warning-line bg-warning-soft px-3 py-0.5 text-small text-warning shadow-menu">
        <Spinner size="xs" />
        Reconnecting to Tolvo’s servers…
      </span>
    </p>
  );
}
