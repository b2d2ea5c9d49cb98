import type { MouseEvent } from "react";
import { PrimaryButton, SteadyLabel } from "../../kit";
import { BrandLogo } from "../../platform/brand";
import { useAuth } from "../../platform/session/auth";

const WAITING = "Waiting for you…";

/** The signed-in window behind the system's own unlock. A click anywhere brings the system's prompt up. */
export function LockedShell() {
  const { session, unlock, unlocking, signOut } = useAuth();
  const unlockLabel = session?.unlockLabel || "Unlock";
  const unlockByHand = (press: MouseEvent) => {
    // A script in the page must not be able to raise the system's prompt.
    if (press.nativeEvent.isTrusted && !unlocking) void unlock();
  };
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys reach the same through the button
    // biome-ignore lint/a11y/noStaticElementInteractions: as above
    <div onClick={unlockByHand} className="relative grid h-dvh place-items-center overflow-hidden bg-canvas">
      <Outline />
      <main className="relative grid max-w-sm justify-items-center gap-4 p-6 text-center">
        <BrandLogo theme="light" />
        <h1 className="text-head font-semibold">{lockedSentence()}</h1>
        {session?.hintEmail && <p className="font-mono text-small text-muted">{session.hintEmail}</p>}
        {/* A button that was disabled has lost the focus. A new one takes it, so that Return tries again. */}
        <PrimaryButton key={`${unlocking}`} autoFocus disabled={unlocking} className="mt-2">
          <SteadyLabel show={unlocking ? WAITING : unlockLabel} labels={[unlockLabel, WAITING]} />
        </PrimaryButton>
        {session?.notice && (
          <p role="status" className="text-ui text-soft">
            {session.notice}
          </p>
        )}
        <button
          type="button"
          onClick={(press) => {
            press.stopPropagation();
            void signOut();
          }}
          className="mt-2 text-small text-muted underline decoration-line-strong underline-offset-3 hover:text-ink"
        >
          Use a different account
        </button>
      </main>
    </div>
  );
}

function lockedSentence(): string {
  return api.app.platform === "darwin" ? "Tolvo is locked on this Mac." : "Tolvo is locked on this computer.";
}

/** The application's outline without any of its content. */
const Outline = () => (
  <div aria-hidden="true" inert className="absolute inset-0 flex opacity-60">
    <div className="w-[248px] border-r border-line bg-sunken" />
    <div className="grid flex-1 content-start gap-4 p-10">
      <div className="h-8 w-1/3 rounded-card bg-sunken" />
      <div className="h-40 rounded-card bg-sunken" />
      <div className="h-64 rounded-card bg-sunken" />
    </div>
    <div className="absolute inset-0 bg-[radial-gradient(closest-side,var(--canvas)_40%,transparent)]" />
  </div>
);
