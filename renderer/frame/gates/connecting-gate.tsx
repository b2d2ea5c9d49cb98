/*
 * Fills the wait for the account with a plain shell at first, and with an explanation once the
 * wait has grown long. Two timers and the state of connection and sign-in go through
 * connectingKind, whose answer picks the text in COPY. ConnectingScreen takes that answer as a
 * prop and can be drawn without the hooks.
 */
import { useConvexAuth } from "convex/react";
import { useEffect, useState } from "react";
import { SecondaryButton, Spinner } from "../../kit";
import { useConnectionHealth } from "../../platform/session/connection-health";
import { type ConnectingKind, connectingKind, OFFLINE_AFTER_MS, STUCK_AFTER_MS } from "./connecting-rules";
import { GateShell, GateText } from "./gate-shell";

const COPY = {
  offline: {
    line: "Can’t reach the server",
    title: "Reconnecting to Tolvo…",
    text: "Tolvo can’t reach its servers right now. It keeps trying, and opens the moment the connection is back. Your work is safe.",
  },
  "sign-in": {
    line: "Connected",
    title: "Signing you back in…",
    text: "The connection is fine, but your sign-in hasn’t come back yet. Tolvo keeps trying, and opens the moment it does. Your work is safe.",
  },
  account: {
    line: "Signed in",
    title: "Loading your account…",
    text: "You’re signed in, but your account is taking longer than usual to load. Tolvo keeps trying, and opens the moment it does. Your work is safe.",
  },
};

/** Waits for the account; when that takes long it says which part is missing. */
export function ConnectingGate() {
  const { online } = useConnectionHealth();
  const { isAuthenticated } = useConvexAuth();
  // Both timers count from the mounting of the gate, not from the loss of the connection. Offline
  // at 8 seconds shows "offline" at once; back online at 10 the plain shell returns, and from 15
  // on the sign-in or the account is named.
  const isLongOffline = useHasPassed(OFFLINE_AFTER_MS);
  const isStuck = useHasPassed(STUCK_AFTER_MS);
  return <ConnectingScreen kind={connectingKind({ online, isAuthenticated, isLongOffline, isStuck })} />;
}

export function ConnectingScreen({ kind }: { kind: ConnectingKind | undefined }) {
  // No kind means that the wait is still an ordinary one, so neither a text nor a retry button
  // appears.
  if (!kind) return <GateShell />;
  const { line, title, text } = COPY[kind];
  return (
    <GateShell>
      <GateText key={kind} line={line} title={title}>
        <p>{text}</p>
      </GateText>
      <p role="status" className="flex items-center gap-2 text-ui text-muted">
        <Spinner size="xs" />
        Trying again
      </p>
      <SecondaryButton className="w-full" onClick={() => window.location.reload()}>
        Retry now
      </SecondaryButton>
    </GateShell>
  );
}

function useHasPassed(ms: number): boolean {
  const [hasPassed, setHasPassed] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setHasPassed(true), ms);
    // Stops the timer when the gate goes away early, as it does on a quick start.
    return () => clearTimeout(timer);
  }, [ms]);
  return hasPassed;
}
