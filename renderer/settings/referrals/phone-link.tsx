/** Two ways of taking the referral page along on a phone. */
import { useMutation } from "convex/react";
import { useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { errKind, reportCaught, SecondaryButton, SteadyLabel } from "../../kit";
import { webAddress } from "../../platform/web";

/**
 * Both kinds have the same four states, so PhoneLink can treat them alike. Copying has the same
 * words at rest and while busy, so its button does not change until the outcome is known; the Set
 * below then leaves three labels out of four.
 */
const LABELS = {
  copy: {
    rest: "Copy the phone link",
    busy: "Copy the phone link",
    done: "Link copied",
    failed: "Couldn't copy. Try again",
  },
  mail: {
    rest: "Email me the phone link",
    busy: "Sending…",
    done: "Sent ✓ Check your inbox",
    failed: "Couldn't send. Try again",
  },
};

/**
 * Runs act on a click and shows the outcome on the button itself: rest, busy, then done or failed,
 * and back to rest after shownMs.
 */
function PhoneLink(props: {
  kind: keyof typeof LABELS;
  tip: string;
  area: string;
  shownMs: number;
  act: () => Promise<unknown>;
}) {
  const labels = LABELS[props.kind];
  const [state, setState] = useState<keyof typeof labels>("rest");
  const { shownMs } = props;
  // Only the two outcomes are timed. The cleanup stops the timer when a new click comes first or
  // the button goes away, so an old timer cannot cut short a newer state.
  useEffect(() => {
    if (state !== "done" && state !== "failed") return;
    const timer = setTimeout(() => setState("rest"), shownMs);
    return () => clearTimeout(timer);
  }, [state, shownMs]);
  const act = async () => {
    setState("busy");
    try {
      await props.act();
      setState("done");
    } catch (error) {
      // The error ends here: it is reported under the area, and the person sees the "failed"
      // label.
      reportCaught(props.area, errKind(error));
      setState("failed");
    }
  };
  return (
    <SecondaryButton size="sm" data-tip={props.tip} disabled={state === "busy"} onClick={act}>
      <SteadyLabel show={labels[state]} labels={[...new Set(Object.values(labels))]} />
    </SecondaryButton>
  );
}

/**
 * The promise of writeText is rejected when the browser denies the clipboard, which leads to
 * "Couldn't copy".
 */
export const CopyPhoneLink = () => (
  <PhoneLink
    kind="copy"
    tip="Open it on your phone, sign in, then Share → Add to Home Screen"
    area="referral-copy-link"
    shownMs={2000}
    act={() => navigator.clipboard.writeText(webAddress("/refer"))}
  />
);

export function EmailPhoneLink() {
  const send = useMutation(backend.referrals.emailMyPhoneLink);
  return (
    <PhoneLink
      kind="mail"
      tip="How to put Tolvo Referrals on your phone's home screen, to your inbox"
      area="referral-phone-link-email"
      shownMs={2500}
      act={() => send()}
    />
  );
}
