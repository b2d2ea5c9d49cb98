/*
 * Names the filing form confirmed for a matter, opens it read-only and lets whoever may change it
 * stop its use. The query is live, so a successful stop changes the card by itself; local state
 * covers just the running call and the open dialog.
 */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { Paper, PlainButton, SecondaryButton, tellFailure } from "../../kit";
import { useSay } from "../../platform/firm";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { FilingFormModal } from "./filing-form-modal";

/**
 * An undefined locale means that of the reader's own system.
 */
const DAY = new Intl.DateTimeFormat(undefined, { dateStyle: "long" });

/** Which form the matter's papers follow, in its settings. */
export function FilingFormCard({ matterId, canChange }: Pick<SectionPageProps, "matterId"> & { canChange: boolean }) {
  const say = useSay();
  const form = useQuery(backend.filingForms.current, { matterId })?.confirmed;
  const stop = useMutation(backend.filingForms.stop);
  const [isStopping, setIsStopping] = useState(false);
  const [isOpen, setIsOpen] = useState(false);
  // The failure is handled inside the awaited chain, so a refused call still reaches the last line
  // and frees the button. With a bare await, a refusal would leave it disabled.
  const stopUsing = async () => {
    setIsStopping(true);
    await stop({ matterId }).catch(tellFailure("filing-form-stop", { matterId }));
    setIsStopping(false);
  };
  // Ends in a blank because the sentence on the form's parts follows directly; without a date of
  // decision it adds nothing.
  const confirmed = form?.decidedAt ? `Confirmed ${DAY.format(form.decidedAt)}. ` : "";
  return (
    <Paper className="flex flex-wrap items-center gap-x-4 gap-y-2 px-5 py-4">
      <div className="min-w-0 flex-[1_1_18rem] wrap-anywhere">
        <p className="font-semibold">{form ? `Following "${form.sourceTitle}"` : "No form confirmed"}</p>
        <p className="text-ui text-muted">
          {form
            ? `${confirmed}Caption, signature block, footer and certificate of service.`
            : say("Tolvo follows the firm's most recent filed paper each time.")}
        </p>
      </div>
      {form && (
        <>
          <SecondaryButton size="sm" onClick={() => setIsOpen(true)}>
            View form
          </SecondaryButton>
          {canChange && (
            <PlainButton size="sm" disabled={isStopping} onClick={() => void stopUsing()}>
              Stop using it
            </PlainButton>
          )}
        </>
      )}
      {form && isOpen && <FilingFormModal readOnly matterId={matterId} data={form} onClose={() => setIsOpen(false)} />}
    </Paper>
  );
}
