/*
 * Shows a form either to be decided on or, with readOnly, just to be looked at. Both answers go
 * through the same mutation and differ only in the flag they send. A saved answer closes the
 * dialog by way of beginExit; a failed one keeps it open with a message in the footer and the
 * buttons ready for another try.
 */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { BaseModal, errKind, PrimaryButton, reportCaught, SecondaryButton, useModalExit } from "../../kit";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { type FilingForm, FormView } from "./form-view";

type FilingFormModalProps = Pick<SectionPageProps, "matterId"> & {
  data: FilingForm;
  readOnly?: boolean;
  onClose: () => void;
};

/**
 * The second half of a sentence: both descriptions below put their own beginning in front of it.
 */
const RULES = "is checked against it before you see it. The court's rules still come first.";

/** The form of a filed paper: to decide on, or to look at once it is in use. */
export function FilingFormModal({ matterId, data, readOnly = false, onClose }: FilingFormModalProps) {
  // onClose is handed over here and called nowhere else in the component. Each way out, the Done
  // button included, goes through beginExit, so that the exit can be shown first.
  const { isExiting, beginExit } = useModalExit(onClose);
  const decide = useMutation(backend.filingForms.decide);
  const [isBusy, setIsBusy] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  // Resolves in either case, since the failure is caught inside; the buttons can therefore drop
  // the promise with void.
  const answer = async (use: boolean) => {
    setIsBusy(true);
    // Takes the message of an earlier try away, so that the footer does not report a failure while
    // the new call is running.
    setHasFailed(false);
    try {
      await decide({ matterId, formId: data.formId, use });
      // isBusy stays true from here on: the buttons are still on screen during the exit, and a
      // second press would send another answer.
      beginExit();
    } catch (error) {
      reportCaught("filing-form-decide", errKind(error), { matterId });
      setHasFailed(true);
      setIsBusy(false);
    }
  };
  return (
    <BaseModal
      eyebrow={readOnly ? "This matter's filing form" : "Found in a filed paper"}
      title={readOnly ? data.sourceTitle : "Use this form for papers in this matter?"}
      description={
        readOnly
          ? `Every new court paper in this matter follows this form and ${RULES}`
          : `Tolvo read this from "${data.sourceTitle}". Every new court paper in this matter will follow it, and ${RULES}`
      }
      maxWidth="max-w-3xl"
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        readOnly ? (
          <PrimaryButton onClick={beginExit}>Done</PrimaryButton>
        ) : (
          <>
            <p role="status" className={`mr-auto text-small ${hasFailed ? "text-danger" : "text-muted"}`}>
              {hasFailed ? "That didn't save. Try again." : "You can change this later in the matter's Settings."}
            </p>
            <SecondaryButton disabled={isBusy} onClick={() => void answer(false)}>
              Not this paper
            </SecondaryButton>
            <PrimaryButton disabled={isBusy} onClick={() => void answer(true)}>
              Use this form
            </PrimaryButton>
          </>
        )
      }
    >
      <FormView form={data.form} />
    </BaseModal>
  );
}
