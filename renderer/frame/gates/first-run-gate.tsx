/** Holds the signed-in user until the account is there, in order, and part of a firm. */
import { useQuery } from "convex/react";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { readStored, writeStored } from "../../kit";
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

/** Invitations that wait on the web site: nobody may lock others out of their own work by inviting them. */
const LATER_KEY = "tolvo.invitesForLater";

export function FirstRunGate({ children }: { children: ReactNode }) {
  const isSignedIn = useAuth().tokens !== null;
  const { user, orgs, signInRefusal } = useUser();
  // Still loading counts as none; the window moves to the right screen when they arrive.
  const invites = useQuery(backend.teamInvites.listMyPending, isSignedIn ? {} : "skip");
  const [later, setLater] = useState(() => readStored(LATER_KEY)?.split(" ") ?? []);
  const invite = invites?.find(({ _id }) => !later.includes(_id));
  const putOff = (inviteId: string) => {
    const next = [...later, inviteId];
    writeStored(LATER_KEY, next.join(" "));
    setLater(next);
  };
  const request = useQuery(backend.joinRequests.myPending, isSignedIn ? {} : "skip");

  const waits = { hasInvite: Boolean(invite), hasJoinRequest: Boolean(request), isGuest: request?.isGuest ?? false };
  const facts = { user, orgs, signInRefusal, ...waits };
  const gates: Record<FirstRunStep, () => ReactNode> = {
    refused: () => <SignInRefusedGate message={signInRefusal ?? ""} />,
    connecting: () => <ConnectingGate />,
    disabled: () => <DisabledGate edition={user?.edition} />,
    invited: () => invite && <AcceptInviteGate key={invite._id} invite={invite} onLater={() => putOff(invite._id)} />,
    "join-pending": () => request && <JoinPendingGate {...request} />,
    "finish-setup": () => <FinishOnboardingGate />,
    open: () => children,
  };
  return gates[firstRunStep(facts)]();
}
