/*
 * Waits for a proposed form and a pause in the typing, then opens the dialog over whatever page is
 * showing. The proposal is copied into state when it opens, so a later answer of the query does
 * not change or close what is being read.
 */
import { useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { SectionErrorBoundary } from "../../kit";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { useQuietMoment } from "../../platform/typing-pause";
import { FilingFormModal } from "./filing-form-modal";
import type { FilingForm } from "./form-view";

type HostProps = Pick<SectionPageProps, "matterId">;

/** Shows the form that the assistant read from a filed paper, for somebody of the firm to decide on. */
export const FilingFormHost = (props: HostProps) => (
  <SectionErrorBoundary section="filing-form" quiet>
    <FilingFormWatcher {...props} />
  </SectionErrorBoundary>
);

/**
 * Apart from the host so that its queries run beneath the error boundary, which catches only what
 * is thrown by components inside it.
 */
function FilingFormWatcher({ matterId }: HostProps) {
  const source = useQuery(backend.projects.myAccess, { matterId })?.source;
  // False while the access is still loading, which also skips the query for proposals.
  const mayDecide = source === "team" || source === "support";
  const proposal = useQuery(backend.filingForms.current, mayDecide ? { matterId } : "skip")?.proposal;
  const [shown, setShown] = useState<FilingForm>();
  const [closedFor, setClosedFor] = useState<string>();
  // Nothing waits while a dialog is open, or once this same form was closed. A proposal with
  // another formId waits again.
  const waiting = !shown && proposal?.formId !== closedFor ? proposal : undefined;
  const isMoment = useQuietMoment(waiting !== undefined);
  // Setting state while rendering makes React render again at once. It cannot loop: with shown
  // set, waiting is undefined.
  if (waiting && isMoment) setShown(waiting);
  if (!shown) return null;
  const close = () => {
    // Keeps the closed form from opening again while the query still returns it. This is
    // remembered only as long as the component stays mounted.
    setClosedFor(shown.formId);
    setShown(undefined);
  };
  return <FilingFormModal matterId={matterId} data={shown} onClose={close} />;
}
