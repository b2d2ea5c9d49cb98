/** The screens that take the whole window: `#/kit?screen=NAME` shows one of them, with nobody's real account behind it. */
import type { ReactNode } from "react";
import { useSearchParams } from "react-router";
import type { Id } from "../../backend/_generated/dataModel";
import { ConnectingScreen } from "../frame/gates/connecting-gate";
import {
  AcceptInviteGate,
  DisabledGate,
  FinishOnboardingGate,
  JoinPendingGate,
  SignInRefusedGate,
} from "../frame/gates/first-run-screens";
import { LockedShell } from "../frame/gates/locked-shell";
import { SignIn } from "../frame/gates/sign-in";
import { SecondaryButton } from "../kit";
import { AuthContext, SIGNED_OUT, useAuth } from "../platform/session/auth";
import { Specimen } from "./specimen";

/**
 * The cast lets a plain string stand as an id; it names no stored invite. The as const keeps role
 * and edition as exact words instead of any string.
 */
const INVITE = {
  _id: "none" as Id<"teamInvites">,
  inviterName: "Dana Whitfield",
  inviterEmail: "dana@mercerwhitfield.example",
  firmName: "Mercer Whitfield LLP",
  role: "admin" as const,
  edition: "firm" as const,
  isGuest: true,
};

/**
 * Each key is both the screen's name in the address and the caption of its button. The elements
 * are built when the module loads, so INVITE has to stand above, but they render only once
 * useWholeWindow returns one.
 */
const SCREENS: Record<string, ReactNode> = {
  "sign-in": <SignIn notice="It has been more than 30 days since you used Tolvo on this Mac. Sign in again." />,
  locked: <LockedShell />,
  connecting: <ConnectingScreen kind={undefined} />,
  offline: <ConnectingScreen kind="offline" />,
  "sign-in-missing": <ConnectingScreen kind="sign-in" />,
  "account-missing": <ConnectingScreen kind="account" />,
  refused: <SignInRefusedGate message="This address belongs to another sign-in" />,
  disabled: <DisabledGate />,
  invited: <AcceptInviteGate invite={INVITE} onLater={() => undefined} />,
  "join-pending": <JoinPendingGate edition="firm" firmName="Mercer Whitfield LLP" />,
  "finish-setup": <FinishOnboardingGate />,
};

export function WholeWindowList() {
  // Setting the parameters replaces the whole query and adds a history entry, so going back
  // returns to the list.
  const [, setParams] = useSearchParams();
  return (
    <Specimen name="Gates" use="Between the start and the application. The window’s own way back leads here.">
      {Object.keys(SCREENS).map((name) => (
        <SecondaryButton key={name} size="sm" onClick={() => setParams({ screen: name })}>
          {name}
        </SecondaryButton>
      ))}
    </Specimen>
  );
}

/**
 * Gives null for a missing or unknown name, so the caller can tell that no whole screen was asked
 * for.
 */
export function useWholeWindow(): ReactNode {
  const screen = SCREENS[useSearchParams()[0].get("screen") ?? ""];
  const auth = useAuth();
  // Has to stay below the hooks, which must run in the same order on every render.
  if (!screen) return null;
  const nothing = async () => {};
  const session = { ...SIGNED_OUT, hintEmail: "dana@mercerwhitfield.com", unlockLabel: "Unlock with Touch ID" };
  // The spread comes first, so the sample session and the empty actions replace the real ones.
  return (
    <AuthContext value={{ ...auth, session, unlock: nothing, signIn: nothing, signOut: nothing }}>{screen}</AuthContext>
  );
}
