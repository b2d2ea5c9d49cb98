import { useQuery } from "convex/react";
import type { ReactNode } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { useAuth } from "../../platform/session/auth";
import { useUser } from "../../platform/session/user";
import { ConnectingGate } from "./connecting-gate";
import { type FirstRunStep, firstRunStep } from "./first-run-rules";
import {
  AcceptInviteGate,
  DisabledGate,
  FinishOnboardingGate,
  JoinPendingGate,
  SignInRefusedGate,
} from "./first-run-screens";

/** Holds the signed-in user until the account is there, in order, and part of a firm. */
export function FirstRunGate({ children }: { children: ReactNode }) {
  const isSignedIn = useAuth().tokens !== null;
  const { user, orgs, signInRefusal } = useUser();
  // Still loading counts as none; the window moves to the right screen when they arrive.
  const invite = useQuery(backend.teamInvites.listMyPending, isSignedIn ? {} : "skip")?.[0];
  const request = useQuery(backend.joinRequests.myPending, isSignedIn ? {} : "skip");

  const facts = { user, orgs, signInRefusal, hasInvite: Boolean(invite), hasJoinRequest: Boolean(request) };
  const gates: Record<FirstRunStep, () => ReactNode> = {
    refused: () => <SignInRefusedGate message={signInRefusal ?? ""} />,
    connecting: () => <ConnectingGate />,
    disabled: () => <DisabledGate />,
    invited: () => invite && <AcceptInviteGate invite={invite} />,
    "join-pending": () => request && <JoinPendingGate firmName={request.firmName} />,
    "finish-setup": () => <FinishOnboardingGate />,
    open: () => children,
  };
  return gates[firstRunStep(facts)]();
}
