import { useMutation, useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { extractError, PlainButton, PrimaryButton, reportError, SteadyLabel } from "../../kit";
import { useAuth } from "../session/auth";
import { useUser } from "../session/user";
import { openWeb, siteName } from "../web";
import { ConnectingGate } from "./connecting-gate";
import { type FirstRunStep, firstRunStep } from "./first-run-rules";
import { GateShell, GateText, SignOutLink, SupportLink } from "./gate-shell";

type Invite = FunctionReturnType<typeof backend.teamInvites.listMyPending>[number];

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

const ROLE_WORD: Partial<Record<string, string>> = { owner: "owner", admin: "firm admin" };

function AcceptInviteGate({ invite }: { invite: Invite }) {
  const accept = useMutation(backend.teamInvites.acceptOwn);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const join = async () => {
    setIsBusy(true);
    setError(undefined);
    try {
      // The firm's arrival in the live list moves the window on; until then the button stays busy.
      await accept({ inviteId: invite._id });
    } catch (failure) {
      reportError("invite-accept", failure, undefined, { message: true });
      setError(extractError(failure) ?? "Could not accept invitation");
      setIsBusy(false);
    }
  };
  return (
    <GateShell>
      <GateText line="You’ve been invited" title="Join your firm on Tolvo">
        <p>
          {invite.inviterName || "Your firm"} invited you as a {ROLE_WORD[invite.role] ?? "member"}. Accept to open your
          workspace.
        </p>
      </GateText>
      <div className="grid w-full gap-2">
        <PrimaryButton onClick={join} disabled={isBusy}>
          <SteadyLabel show={isBusy ? "Joining…" : "Accept invitation"} labels={["Joining…", "Accept invitation"]} />
        </PrimaryButton>
        {error && (
          <p role="alert" className="text-ui text-danger">
            {error}
          </p>
        )}
        <SignOutLink />
      </div>
    </GateShell>
  );
}

const JoinPendingGate = ({ firmName }: { firmName: string }) => (
  <GateShell>
    <GateText line="Waiting on approval" title="Your request was sent">
      <p>
        You asked to join <strong className="font-semibold text-ink">{firmName}</strong>. An administrator there has
        been notified and will approve your access. This window opens straight into your matters the moment you’re in.
      </p>
      <p className="text-small text-muted">
        Wrong firm, or need help? Contact <SupportLink />.
      </p>
    </GateText>
    <SignOutLink />
  </GateShell>
);

const DisabledGate = () => (
  <GateShell>
    <GateText title="Your account is disabled">
      <p>
        Access to {siteName()} has been turned off for this account. If you think this is a mistake, contact your firm
        administrator or <SupportLink />.
      </p>
    </GateText>
    <SignOutLink />
  </GateShell>
);

const SignInRefusedGate = ({ message }: { message: string }) => (
  <GateShell>
    <GateText title="We can’t sign you in yet">
      <p>{message.replace(/\.$/, "")}.</p>
      <p>
        An account already uses this address. Verify the email with the sign-in method you just used, or sign in the way
        you did before.
      </p>
    </GateText>
    <SignOutLink />
  </GateShell>
);

const FinishOnboardingGate = () => (
  <GateShell>
    <GateText title="Finish setting up">
      <p>
        Just one quick step in your browser — your firm profile and security acknowledgment. This window updates
        automatically the moment you’re done.
      </p>
    </GateText>
    <div className="grid w-full gap-2">
      <PrimaryButton onClick={() => openWeb("/welcome")}>Continue setup in browser</PrimaryButton>
      <PlainButton onClick={() => window.location.reload()}>I’ve finished — reload</PlainButton>
      <SignOutLink />
    </div>
  </GateShell>
);
