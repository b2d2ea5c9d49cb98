/*
 * Shows a dialog that sends a matter's id and incident date to the server, which seeds the
 * limitation date. Matter type and jurisdiction are checked first; where either isn't covered, a
 * notice with a button to the calendar appears, and date field and submit button are disabled. A
 * submit runs through one async handler that marks the dialog busy, waits for the mutation and
 * then starts the closing animation. A failure is reported, shown in the dialog and leaves the
 * form open for another try.
 */
import { useMutation } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { isComputedState, isComputedType } from "../../../shared/legal/limitation";
import {
  BaseModal,
  DateField,
  errKind,
  extractError,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  Notice,
  reportCaught,
  SecondaryButton,
  useModalExit,
} from "../../kit";
import { LimitationNote } from "../../platform/matter/limitation-note";
import type { MatterRecord } from "../../platform/matter/matter-record";
import { goSection } from "../../platform/matter/matter-view";
import { usePlatform } from "../../platform/platform";

const OTHER_TYPE =
  "SOL auto-seeding is V1-supported for PI and criminal matters only. For family or contract, add the deadline manually from the Calendar section.";
const OTHER_STATE =
  "SOL auto-seeding is V1-supported for Florida matters only. For other states, add the deadline manually from the Calendar section.";

/** Puts the limitation date on the calendar, computed from the day it all happened. */
export function SeedSolModal({ matter, onClose }: { matter: MatterRecord; onClose: () => void }) {
  const { _id: matterId, matterType, jurisdiction } = matter;
  const platform = usePlatform();
  const seed = useMutation(backend.matterCalendarEvents.seedSol);
  const { isExiting, beginExit } = useModalExit(onClose);
  // The matter's date is just the starting value: what is typed here stays, even if the matter
  // changes while the dialog is open.
  const [incidentDate, setIncidentDate] = useState(matter.incidentDate ?? "");
  const [isSeeding, setIsSeeding] = useState(false);
  const [error, setError] = useState<string>();
  // The type is checked before the state, so a family matter outside Florida gets the message
  // about its type. Undefined means that nothing stands in the way.
  const obstacle = !isComputedType(matterType) ? OTHER_TYPE : isComputedState(jurisdiction) ? undefined : OTHER_STATE;
  const canSeed = !obstacle && incidentDate !== "" && !isSeeding;
  const submit = async (press: FormEvent) => {
    press.preventDefault();
    // Repeats the condition that disables the button, so a submit that gets here with an empty
    // date, an obstacle or a request under way sends nothing.
    if (!canSeed) return;
    setIsSeeding(true);
    setError(undefined);
    try {
      await seed({ matterId, incidentDate });
      // The busy flag stays set on success, which keeps the form from being sent again while the
      // dialog closes.
      beginExit();
    } catch (failure) {
      reportCaught("sol", errKind(failure), { matterId });
      setError(extractError(failure) ?? "Could not seed SOL");
      // Without this the button would stay disabled after a failure and the dialog could not be
      // retried.
      setIsSeeding(false);
    }
  };
  return (
    <BaseModal
      eyebrow="Deadlines"
      title="Seed statute of limitations"
      description="Computes the Florida SOL clock from the incident date. The event lands on the matter calendar as AI-generated — you confirm it manually after verifying against the statute."
      zIndex={125}
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={submit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isSeeding} />
          <ModalSubmitButton disabled={!canSeed} isBusy={isSeeding} busyLabel="Seeding…">
            Seed SOL
          </ModalSubmitButton>
        </>
      }
    >
      {obstacle && (
        <Notice
          action={
            <SecondaryButton size="sm" onClick={() => goSection(platform, "calendar")}>
              Calendar
            </SecondaryButton>
          }
        >
          {obstacle}
        </Notice>
      )}
      <DateField
        label={matterType === "criminal" ? "Offense date" : "Incident date"}
        lies="past"
        tells={(day) => <LimitationNote matter={matter} incidentDate={day} />}
        autoFocus
        disabled={obstacle !== undefined}
        value={incidentDate}
        onChange={setIncidentDate}
      />
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}
