/** What a newcomer sees until the application opens for them. */
import { useMutation } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { SAY } from "../../../shared/edition-words";
import type { Edition } from "../../../shared/editions";
import { JOINING_AS_GUEST } from "../../../shared/matters/joining-as-guest";
import { withStop } from "../../../shared/text/with-stop";
import { extractError, PlainButton, PrimaryButton, reportError, SecondaryButton, SteadyLabel } from "../../kit";
import { openWeb, siteName } from "../../platform/web";
import { GateShell, GateText, SignOutLink, SupportLink } from "./gate-shell";

/**
 * One entry of the pending list that the backend query returns. The type is derived from that
 * query, so a changed field there shows up here as a type error.
 */
type Invite = FunctionReturnType<typeof backend.teamInvites.listMyPending>[number];

/**
 * The article belongs to the word because the sentence continues straight after “invited you as”.
 * A role without an entry is read as “a member”: “admin” gives “a firm admin”, while an unlisted
 * role gives “a member”.
 */
const ROLE_WORD: Partial<Record<string, string>> = { owner: "an owner", admin: "a firm admin" };

/**
 * Offers one invitation, to accept or to put off. Putting it off is left wholly to the caller
 * through onLater; nothing here records it. The guest notice appears only when the invitation
 * carries isGuest.
 */
export function AcceptInviteGate({ invite, onLater }: { invite: Invite; onLater: () => void }) {
  const accept = useMutation(backend.teamInvites.acceptOwn);
  // The wording follows the edition that the invitation carries, not one looked up for the user.
  const say = SAY[invite.edition];
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  // Runs the acceptance. Both buttons are disabled by isBusy for as long as the call lasts, which
  // also keeps a second click from sending it twice.
  const join = async () => {
    setIsBusy(true);
    // A message from an earlier attempt must not stand beside the new one.
    setError(undefined);
    try {
      // The firm's arrival in the live list moves the window on; until then the button stays busy.
      await accept({ inviteId: invite._id });
    } catch (failure) {
      // The failure is reported as well as shown, so it leaves a trace even when the person simply
      // tries again.
      reportError("invite-accept", failure, undefined, { message: true });
      // The fixed sentence appears only when extractError gives null or undefined.
      setError(extractError(failure) ?? "Could not accept invitation");
      // Only a failure releases the buttons, so that the person can try again or choose “Not now”.
      setIsBusy(false);
    }
  };
  return (
    <GateShell>
      <GateText line="You’ve been invited" title={say("Join your firm on Tolvo")}>
        <p className="font-semibold text-ink">{invite.firmName}</p>
        <p>
          {invite.inviterName || say("Your firm")} invited you as {say(ROLE_WORD[invite.role] ?? "a member")}. Accept to
          open your workspace.
        </p>
        <p className="text-small text-muted">Sent by {invite.inviterEmail}</p>
        {invite.isGuest && <p>{say(JOINING_AS_GUEST)}</p>}
      </GateText>
      <div className="grid w-full gap-2">
        <PrimaryButton onClick={join} disabled={isBusy}>
          <SteadyLabel show={isBusy ? "Joining…" : "Accept invitation"} labels={["Joining…", "Accept invitation"]} />
        </PrimaryButton>
        <SecondaryButton data-tip="The invitation waits for you on the web site" onClick={onLater} disabled={isBusy}>
          Not now
        </SecondaryButton>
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

/**
 * Has no button that moves things on, only support and signing out, because the next step is
 * somebody else's. The sentence after the firm's name relies on withStop for the full stop between
 * them.
 */
export const JoinPendingGate = ({ firmName, edition }: { firmName: string; edition: Edition }) => (
  <GateShell>
    <GateText line="Waiting on approval" title="Your request was sent">
      <p>
        You asked to join <strong className="font-semibold text-ink">{withStop(firmName)}</strong> An administrator
        there has been notified and will approve your access. This window opens straight into your matters the moment
        you’re in.
      </p>
      <p className="text-small text-muted">
        {SAY[edition]("Wrong firm, or need help?")} Contact <SupportLink />.
      </p>
    </GateText>
    <SignOutLink />
  </GateShell>
);

/**
 * The edition falls back to “firm”, so the screen can be shown where none is known. It only
 * changes how the administrator is worded.
 */
export const DisabledGate = ({ edition = "firm" }: { edition?: Edition }) => (
  <GateShell>
    <GateText title="Your account is disabled">
      <p>
        Access to {siteName()} has been turned off for this account. If you think this is a mistake, contact{" "}
        {SAY[edition]("your firm administrator")} or <SupportLink />.
      </p>
    </GateText>
    <SignOutLink />
  </GateShell>
);

/**
 * Shows the reason for the refusal with exactly one full stop added after at most one is removed:
 * “No” and “No.” both read “No.”. Other closing marks are kept, so “Why?” would become “Why?.”.
 */
export const SignInRefusedGate = ({ message }: { message: string }) => (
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

/**
 * Sends the person to the browser for the rest of the setup. The reload button is the way on by
 * hand: it loads the whole window again, and with it every fact the gates depend on.
 */
export const FinishOnboardingGate = () => (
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
