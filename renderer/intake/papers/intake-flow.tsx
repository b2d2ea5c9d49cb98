/** Which page the dialog shows while a client is read from their files, with its title and buttons. */
import type { FormEvent, ReactNode } from "react";
import { withStop } from "../../../shared/text/with-stop";
import {
  ConfirmModal,
  ModalCancelButton,
  ModalSubmitButton,
  SecondaryButton,
  type SheetWidth,
  SteadyLabel,
} from "../../kit";
import { DetailsStage } from "./details-stage";
import { type IntakeStep, namesIn, whatWasChecked } from "./intake-rules";
import { ReviewHeader, ReviewStage } from "./review-stage";
import { ConflictsStage, coverageOf, MatchStage, ReadingStage, RecheckStage, WhoStage } from "./stages";
import { type Intake, type IntakeOptions, useIntake } from "./use-intake";

/** What the dialog draws while an intake from files runs. */
export type IntakeFrame = {
  /**
   * The texts above the page's body. They come from the current step's entry in `STAGES` and are
   * worked out anew on each render.
   */
  eyebrow: string;
  title: string;
  description: string;
  header?: ReactNode;
  maxWidth: SheetWidth;
  /**
   * Names the page rather than the step: "checking" is reported as "who", so a dialog that tells
   * pages apart by this value sees no change between the two.
   */
  page: string;
  requestClose: () => void;
  /**
   * Set for each step, even one without a submit action; the event's default is prevented in
   * either case.
   */
  onSubmit: (event: FormEvent) => void;
  footer: ReactNode;
  body: ReactNode;
};

/** Nothing until a draft holds the first files. */
export function useClientIntakeFlow(options: IntakeOptions): IntakeFrame | undefined {
  // The hook is called before the early return, as React needs the same hooks in the same order on
  // each render.
  const flow = useIntake(options);
  if (!flow.start) return undefined;
  // The step picks its builder, and the builder gets the whole flow. `submit`, `body` and
  // `maxWidth` are taken out because they are wrapped or defaulted below; the rest goes into the
  // frame as it is. Only the review sets a width of its own.
  const { submit, body, maxWidth = "max-w-xl", ...shown } = STAGES[flow.step](flow);
  return {
    ...shown,
    maxWidth,
    // Who the client is and the check of their name are one page.
    page: flow.step === "checking" ? "who" : flow.step,
    requestClose: flow.requestClose,
    // Without `preventDefault` the browser would submit the form itself and reload the page.
    // Reading, match and details have no `submit`, so a submit event does nothing there.
    onSubmit: (event) => {
      event.preventDefault();
      submit?.();
    },
    body: (
      <>
        {body}
        <ConfirmModal
          open={flow.isDiscardOpen}
          tone="danger"
          title="Discard this intake?"
          body={
            flow.hasUploads
              ? "The files you dropped are removed and nothing is saved. You can drop them again later."
              : "Nothing is saved."
          }
          cancelLabel="Keep going"
          confirmLabel="Discard"
          busyLabel="Discarding…"
          onConfirm={flow.discard}
          onClose={flow.closeDiscard}
        />
      </>
    ),
  };
}

/**
 * What one step supplies. `page`, `requestClose` and `onSubmit` are absent because the hook above
 * adds them in the same way for each step.
 */
type Stage = Pick<IntakeFrame, "eyebrow" | "title" | "description" | "header" | "footer" | "body"> & {
  maxWidth?: SheetWidth;
  /**
   * Left out where the step has no submit button. Builders that set it repeat the condition that
   * disables their button, except `who`, which hands over `flow.chooseClient` directly.
   */
  submit?: () => void;
};

/**
 * Shared by the pages before the conflict check is answered, so that they give the same word on
 * what Cancel does.
 */
const UNSAVED = "Cancel removes these files. Nothing is saved yet.";

/**
 * Serves both "who" and "checking", so the question stays in place while the name is checked and
 * only the button's label changes. The title has three forms: a proven client is asked about by
 * name, a mere candidate is offered as a guess, and with neither the user is asked to pick.
 */
const who = (flow: Intake): Stage => {
  const { proven, names } = flow;
  const isChecking = flow.step === "checking";
  return {
    eyebrow: "Who is the client?",
    title: proven
      ? `Is ${proven} your client?`
      : names?.candidate
        ? `These read as ${names.candidate.name}'s files. Is that your client?`
        : "Which of these is your client?",
    description: proven
      ? "The files show your firm acting for them. Confirm, or pick someone else. The conflict check runs on your answer."
      : "Tolvo found nothing in the files that shows whom your firm acts for, and won't assume. Pick the client and it carries on.",
    submit: flow.chooseClient,
    body: <WhoStage flow={flow} />,
    footer: (
      <Footer flow={flow} note={UNSAVED}>
        <ModalSubmitButton disabled={!flow.canChoose}>
          <SteadyLabel show={isChecking ? "Checking…" : "Continue"} labels={["Continue", "Checking…"]} />
        </ModalSubmitButton>
      </Footer>
    ),
  };
};

/**
 * The record type demands a builder for each `IntakeStep`, so a step added to the union fails to
 * compile until it has a page here.
 */
const STAGES: Record<IntakeStep, (flow: Intake) => Stage> = {
  reading: (flow) => ({
    eyebrow: "Client",
    title: "New client",
    description: "Tolvo reads for names first. Nothing deeper is read until the conflict check is done.",
    body: <ReadingStage flow={flow} />,
    footer: <Footer flow={flow} note={UNSAVED} />,
  }),
  who,
  checking: who,
  // No submit and no button beside Cancel: the question is answered in the body. The text names
  // only the first match, though `flow.matches` may hold several.
  match: (flow) => ({
    eyebrow: "Existing client",
    title: "This looks like a client you already have",
    description: `The files name ${withStop(flow.who?.name ?? "")} Your firm has ${flow.matches[0]?.matchedPartyName} on record. Is this the same client?`,
    body: <MatchStage flow={flow} />,
    footer: <Footer flow={flow} note="Tolvo never merges clients on its own." />,
  }),
  // The title depends on two things. With no hits, `coverageOf` decides whether the result is
  // limited to the names read so far. With hits, `namesIn` counts the distinct names that were
  // looked up, so two records found for one name still read as "One name needs your answer".
  conflicts: (flow) => {
    // One condition for the button and for the submit handler, so the two can't disagree about
    // whether the step may be left.
    const canGoOn = flow.isAnswered && !flow.isBusy;
    return {
      eyebrow: "Conflict check",
      title:
        flow.hits.length === 0
          ? coverageOf(flow)
            ? "No conflicts among the names read so far"
            : "No conflicts found"
          : namesIn(flow.hits) === 1
            ? "One name needs your answer"
            : "Some names need your answer",
      description: `${whatWasChecked(flow.checked, flow.names?.parties ?? [])} Only the names have been read so far, and only you can see this.`,
      // Asking for the details is what ends this step, and it must wait for an answer: the page
      // says that nothing but names has been read until then.
      submit: () => canGoOn && flow.askDetails(),
      body: <ConflictsStage flow={flow} />,
      footer: (
        <Footer flow={flow} onBack={flow.backToWho}>
          <ModalSubmitButton disabled={!canGoOn}>
            <SteadyLabel show={flow.isBusy ? "Starting…" : "Continue"} labels={["Continue", "Starting…"]} />
          </ModalSubmitButton>
        </Footer>
      ),
    };
  },
  // A waiting page without a submit. By `stepOf`, it gives way once there is a form, either to the
  // recheck or straight to the review.
  details: (flow) => ({
    eyebrow: "Client",
    title: flow.who ? `Reading ${flow.who.name}’s files` : "Reading the files",
    description:
      "The conflict check is done. Tolvo is now reading for the client’s details and the facts of the matter.",
    body: <DetailsStage flow={flow} />,
    footer: <Footer flow={flow} note="Next you review everything before anything is saved." />,
  }),
  // Comes after the review in use, though `stepOf` puts it first: as long as a recheck is open it
  // hides the form. Back leads to the review, where the names can be changed.
  recheck: (flow) => ({
    eyebrow: "Conflict check",
    title: namesIn(flow.recheck ?? []) === 1 ? "One more name needs your answer" : "More names need your answer",
    description:
      "Before opening the matter, Tolvo checked the names on the form against every party in your firm's records. Nothing has been saved yet.",
    // Submits through the same `flow.submit` as the review does, so both pages open the matter by
    // one path and under one condition, `canSubmit`.
    submit: () => flow.canSubmit && flow.submit(),
    body: <RecheckStage flow={flow} />,
    footer: (
      <Footer flow={flow} onBack={flow.backToReview}>
        <OpenButton flow={flow} label="Open the matter" />
      </Footer>
    ),
  }),
  // Header and body need the form, so both are guarded by it; without one the frame would hold
  // only texts and buttons.
  review: (flow) => ({
    eyebrow: "Review",
    title: "Here is what Tolvo read. Change anything, then confirm.",
    description: "Every value shows the file and page it came from. Press a file name to see the words.",
    maxWidth: "max-w-5xl",
    header: flow.form && <ReviewHeader flow={flow} form={flow.form} />,
    submit: () => flow.canSubmit && flow.submit(),
    body: flow.form && <ReviewStage flow={flow} form={flow.form} />,
    footer: (
      <Footer
        flow={flow}
        note="Nothing is saved until you confirm. Then the matter’s team can see it, and so can the owners and admins."
      >
        <OpenButton flow={flow} label="Confirm and open the matter" />
      </Footer>
    ),
  }),
};

/**
 * Passing both labels to `SteadyLabel` along with the one shown lets it know the other text that
 * may take its place.
 */
const OpenButton = ({ flow, label }: { flow: Intake; label: string }) => (
  <ModalSubmitButton disabled={!flow.canSubmit}>
    <SteadyLabel show={flow.isBusy ? "Opening…" : label} labels={[label, "Opening…"]} />
  </ModalSubmitButton>
);

/**
 * A note or Back sits at the left, pushed there by `mr-auto`, and the pages above pass one or the
 * other, not both. While the flow is busy, Back and Cancel are disabled, so a running request
 * isn't left halfway.
 */
const Footer = (props: { flow: Intake; note?: string; onBack?: () => void; children?: ReactNode }) => (
  <>
    {props.note && <span className="mr-auto text-small text-muted">{props.note}</span>}
    {props.onBack && (
      <span className="mr-auto">
        <SecondaryButton onClick={props.onBack} disabled={props.flow.isBusy}>
          Back
        </SecondaryButton>
      </span>
    )}
    <ModalCancelButton onClick={props.flow.requestClose} disabled={props.flow.isBusy} />
    {props.children}
  </>
);
