/** What the referral program is, for somebody who has not joined it yet. */
import { useMutation } from "convex/react";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { CAPS, CheckBox, describeMutationError, LinkButton, Paper, PrimaryButton, SteadyLabel } from "../../kit";
import { useSay } from "../../platform/firm";
import type { MyReferrals } from "./referral-stages";
import { ReferralTermsModal } from "./terms-modal";

/**
 * The wording that both cards hand to describeMutationError for a failed save.
 */
const NOT_RECORDED = "Couldn't record that. Try again.";

/**
 * Pairs of heading and text, shown in this order. The headings serve as React keys in IntroCard,
 * so no two in one list may be the same.
 */
const SOON = [
  ["You introduce the firm", "From here or your phone: who they are and how you know them."],
  [
    "We take it from there",
    "A Tolvo partner or our own team reaches out, gives the demo and runs the trial. You follow each step here.",
  ],
  ["You earn a referral fee", "It is paid to you each month, or given as credit to your firm."],
] as const;

/**
 * The steps shown beside the terms, where the program can be joined right away rather than only
 * asked about.
 */
const OPEN = [
  ["You add the firm", "From here or your phone: who they are and how you know them."],
  [
    "We reach out to them",
    "A Tolvo partner or our own team contacts them, gives the demo and runs the trial. You can follow each step here.",
  ],
  ["You choose how you're paid", "The fee is paid to you each month, or given as credit to your firm."],
] as const;

/**
 * The keys are also the states of the button in ReferralsComingSoon, so a new state needs a label
 * here.
 */
const LABELS = { rest: "I'm interested", busy: "Saving…", done: "Interested ✓ We'll be in touch" } as const;

/**
 * Lets somebody register interest. The button works only at rest: it is disabled while saving and
 * stays so once interest is recorded, which keeps it from being sent twice.
 */
export function ReferralsComingSoon({ interested }: { interested: boolean }) {
  const register = useMutation(backend.referrals.registerInterest);
  // The prop sets only the first state. If interested changes while this is mounted, the button
  // does not follow it.
  const [state, setState] = useState<keyof typeof LABELS>(interested ? "done" : "rest");
  const [error, setError] = useState<string>();
  const tell = async () => {
    setState("busy");
    setError(undefined);
    try {
      await register();
      setState("done");
    } catch (failure) {
      // Going back to rest after a failure enables the button again, so the person can retry with
      // the error still in view. The next try clears it.
      setError(describeMutationError("referral-interest", failure, undefined, NOT_RECORDED));
      setState("rest");
    }
  };
  return (
    <IntroCard
      title="Become a Tolvo partner"
      steps={SOON}
      error={error}
      action={
        <PrimaryButton disabled={state !== "rest"} onClick={tell}>
          <SteadyLabel show={LABELS[state]} labels={Object.values(LABELS)} />
        </PrimaryButton>
      }
    >
      Tell us you're interested, and we'll switch Referrals on for you.
    </IntroCard>
  );
}

/**
 * Asks for agreement to the terms before referrals can be used. The box can be ticked directly or
 * through the terms dialog, whose onAgree sets the same state, and the button stays disabled until
 * then. Agreeing alone stores nothing; only the button calls the backend.
 */
export function TermsCard({ terms }: { terms: MyReferrals["terms"] }) {
  const accept = useMutation(backend.referrals.acceptTerms);
  const [agrees, setAgrees] = useState(false);
  const [isReading, setIsReading] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<string>();
  const save = async () => {
    setIsSaving(true);
    setError(undefined);
    try {
      // Success sets no state of its own here. The card would go on showing as before, so moving
      // on to the next screen is up to whatever renders it.
      await accept();
    } catch (failure) {
      setError(describeMutationError("referral-terms", failure, undefined, NOT_RECORDED));
    } finally {
      // Runs after success and failure alike, so the button does not stay stuck on its saving
      // label.
      setIsSaving(false);
    }
  };
  // Named once so that the label shown is certain to be among the labels given to SteadyLabel.
  const [go, saving] = ["Accept and continue", "Saving…"];
  return (
    <>
      <IntroCard
        title="Refer a colleague"
        steps={OPEN}
        error={error}
        action={
          <PrimaryButton disabled={!agrees || isSaving} onClick={save}>
            <SteadyLabel show={isSaving ? saving : go} labels={[go, saving]} />
          </PrimaryButton>
        }
      >
        <CheckBox checked={agrees} onChange={setAgrees}>
          <span>
            I agree to the{" "}
            <LinkButton onClick={() => setIsReading(true)}>{terms.title || "Tolvo Referral Terms"}</LinkButton> (version{" "}
            {terms.version}). I'll only refer people who expect to hear from Tolvo.
          </span>
        </CheckBox>
      </IntroCard>
      {isReading && <ReferralTermsModal onAgree={() => setAgrees(true)} onClose={() => setIsReading(false)} />}
    </>
  );
}

/**
 * The frame both cards share: a title, numbered steps, and a footer with the children beside the
 * action and an error below them. It keeps no state, so what is busy, agreed or failed is decided
 * by the caller. The number of a step comes from its place in the list, starting at 1.
 */
function IntroCard(props: {
  title: string;
  steps: readonly (readonly [string, string])[];
  error?: string;
  action: ReactNode;
  children: ReactNode;
}) {
  // Only the step texts go through say; the headings are shown as they are written.
  const say = useSay();
  return (
    <Paper className="mx-auto max-w-[54rem]">
      <div className={`flex flex-wrap justify-between gap-x-4 px-6 py-3.5 ${CAPS}`}>
        <span>{props.title}</span>
        <span>For Tolvo customers</span>
      </div>
      <div className="grid gap-6 border-t border-line px-6 py-6">
        <h2 className="text-title font-semibold text-balance">
          Know a firm that should use Tolvo? Introduce them, and earn a referral fee.
        </h2>
        <ol className="grid gap-x-6 gap-y-5 @2xl:grid-cols-3">
          {props.steps.map(([title, text], place) => (
            <li key={title} className="border-t-2 border-accent pt-3">
              <span className={CAPS}>{place + 1}</span>
              <h3 className="font-semibold">{title}</h3>
              <p className="text-ui text-pretty text-muted">{say(text)}</p>
            </li>
          ))}
        </ol>
      </div>
      <div className="border-t border-line bg-canvas px-6 py-4">
        <div className="flex flex-wrap items-center justify-between gap-x-8 gap-y-3">
          <div className="min-w-0 max-w-[30rem] flex-[1_1_16rem]">{props.children}</div>
          {props.action}
        </div>
        {props.error && (
          <p role="alert" className="pt-2 text-right text-ui text-danger">
            {props.error}
          </p>
        )}
      </div>
    </Paper>
  );
}
