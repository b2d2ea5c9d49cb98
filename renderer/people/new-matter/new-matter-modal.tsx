/*
 * Shows one dialog whose title, body, footer and submit action are picked from a table by the
 * current view. useNewMatter holds the form and creates the matter, and useNewTeam builds on it
 * for the two steps that follow. Details lead to the attorneys step once the matter exists, with a
 * detour through the conflicts view when the backend reports similar names. The matter is
 * therefore already made before the team is chosen, and closing from then on reports it through
 * onCreated instead of onClose.
 */
import { type ComponentProps, type FormEvent, useRef } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  BaseModal,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  SectionErrorBoundary,
  useModalExit,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { LeaveGuard } from "../../platform/leave-guard";
import { NameConflicts } from "../conflicts/name-conflicts";
import { ConfirmStep } from "./confirm-step";
import { DetailsForm } from "./details-form";
import { isBegun } from "./new-matter-rules";
import { TeamStep } from "./team-step";
import { type NewMatterProps, useNewMatter } from "./use-new-matter";
import { useNewTeam } from "./use-new-team";

type View = "form" | "conflicts" | "attorneys" | "notice";

/** Opens a matter: what it is and for whom, who works on it, and a last look before the assistant reads. */
export function NewMatterModal(props: NewMatterProps) {
  const say = useSay();
  // Filled as soon as the backend has answered, before linking and the step change, so that
  // closing in between still reports the new matter. A ref is enough because nothing drawn depends
  // on it.
  const made = useRef<Id<"projects">>(undefined);
  // Breaks a circle: the exit callback needs the team's function, while useNewTeam needs
  // beginExit, which comes from registering that callback.
  const settle = useRef<() => void>(undefined);
  const { isExiting, beginExit } = useModalExit(() => {
    settle.current?.();
    if (made.current) props.onCreated(made.current);
    else props.onClose();
  });
  const flow = useNewMatter(props, (matterId) => {
    made.current = matterId;
  });
  const team = useNewTeam(flow, beginExit);
  // Assigned again on each render, so the exit callback calls the function that belongs to the
  // latest state.
  settle.current = team.settleOwnPlace;
  const { isBusy, hits, inHouse } = flow;
  // The details step has two views. Having hits, not a step of its own, is what shows the
  // conflicts, so clearing them leads back to the form.
  const view: View = flow.step === "details" ? (hits ? "conflicts" : "form") : flow.step;

  const back = (label: string, onClick: () => void) => (
    <ModalCancelButton onClick={onClick} disabled={isBusy}>
      {label}
    </ModalCancelButton>
  );
  // Being busy both blocks the button and swaps its label, so a second submit cannot be clicked
  // while the first is running.
  const next = (label: string, busyLabel: string, isReady: boolean) => (
    <ModalSubmitButton disabled={!isReady || isBusy} isBusy={isBusy} busyLabel={busyLabel}>
      {label}
    </ModalSubmitButton>
  );
  // Each variant brings its own verb, since the sentence below continues with "all Tolvo needs". A
  // legal department has one fixed client and is asked for the name alone.
  const start = inHouse ? "A matter name is" : say("Client and matter name are");
  // The form and conflicts views share submitDetails, which adds the resolution once there are
  // hits. Skip moves on to the notice without calling saveAttorneys.
  const views: Record<View, Partial<ComponentProps<typeof BaseModal>> & { submit: () => unknown }> = {
    form: {
      eyebrow: "Matter",
      title: "New matter",
      description: `${start} all Tolvo needs to start. Everything else can be set now or later on the matter's Settings.`,
      maxWidth: "max-w-3xl",
      submit: flow.submitDetails,
      footer: (
        <>
          {back("Cancel", beginExit)}
          {next("Create matter", inHouse ? "Creating…" : "Checking…", flow.canCreate)}
        </>
      ),
      children: <DetailsForm flow={flow} />,
    },
    conflicts: {
      eyebrow: "Matter",
      title: "Review potential conflicts",
      description:
        "Tolvo found parties on other matters that resemble the names on this one. Confirm there's no conflict, or record how it's resolved, before the matter is created.",
      maxWidth: "max-w-xl",
      submit: flow.submitDetails,
      footer: (
        <>
          {back("Back", flow.backToForm)}
          {next("Record & create matter", "Creating…", flow.resolution.trim() !== "")}
        </>
      ),
      children: (
        <NameConflicts
          hits={hits ?? []}
          opposing={flow.opposing}
          resolution={flow.resolution}
          onResolution={flow.setResolution}
        />
      ),
    },
    attorneys: {
      eyebrow: "Team",
      title: "Who's working this matter?",
      description:
        "Pick the lead attorney and anyone else on the matter. You can change this later with “Manage people” in the matter’s Settings.",
      maxWidth: "max-w-lg",
      submit: team.saveAttorneys,
      footer: (
        <>
          {back("Skip", () => flow.setStep("notice"))}
          {next("Save & continue", "Saving…", true)}
        </>
      ),
      children: <TeamStep flow={flow} team={team} />,
    },
    notice: {
      eyebrow: "Confirm",
      title: "Confirm and open",
      description:
        "Check the things Tolvo will act on for this matter. If any of them is wrong, change it here before opening.",
      maxWidth: "max-w-lg",
      submit: team.confirmAndOpen,
      footer: (
        <>
          {back("Back", () => flow.setStep("attorneys"))}
          <ModalSubmitButton disabled={isBusy || team.openRow !== undefined}>Confirm and open</ModalSubmitButton>
        </>
      ),
      children: <ConfirmStep flow={flow} team={team} />,
    },
  };
  // The submit function and the body are taken out here because the remaining properties are
  // spread onto BaseModal.
  const { submit, children, ...shown } = views[view];
  // Once the matter exists, leaving no longer loses the form, and a dialog that is already closing
  // must not warn either.
  const isUnmade = flow.matterId === undefined && !isExiting;
  return (
    <BaseModal
      beside={
        <LeaveGuard on={isUnmade && isBegun(flow.form)}>
          The matter is not created yet, and what you entered would be lost.
        </LeaveGuard>
      }
      {...shown}
      step={view}
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={(event: FormEvent) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void submit();
      }}
    >
      <SectionErrorBoundary section="new-matter">
        {children}
        {flow.error && <ModalError>{flow.error}</ModalError>}
      </SectionErrorBoundary>
    </BaseModal>
  );
}
