/*
 * Leads through a search, then either a role for the party that was picked or a form for a new
 * one. The flow from useAddParty holds the step, the form, the conflict and the error; this
 * component draws the dialog around the current step and keeps only the search text. Submitting
 * goes back into the flow, by a different call for each of the two last steps.
 */
import { ArrowLeft, Plus } from "lucide-react";
import { type FormEvent, useState } from "react";
import {
  BaseModal,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  PlainButton,
  SquareButton,
  TextAreaField,
  useModalExit,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { LeaveGuard } from "../../platform/leave-guard";
import { RoleConflictNotice } from "../conflicts/role-conflict";
import { DesignationField, SideChoices } from "../side-field";
import { CreateStep } from "./create-step";
import { SearchStep } from "./search-step";
import { type AddParty, type AddPartyProps, useAddParty } from "./use-add-party";

/** Puts somebody on a matter: from the firm's directory, or somebody new. */
export function AddPartyToMatterModal(props: AddPartyProps) {
  const say = useSay();
  const { isExiting, beginExit } = useModalExit(props.onClose);
  // The flow gets beginExit, not props.onClose, so a close that it starts goes the same way as
  // Cancel.
  const flow = useAddParty(props, beginExit);
  const { step, isBusy } = flow;
  // Kept here and not in the search step, because the New party button in the footer hands it on
  // to the create step.
  const [typed, setTyped] = useState(props.initialName ?? "");
  // Sets the text back to the name the dialog came with, which is also what the search step is
  // given as its initial query. Otherwise New party could carry over words from the earlier
  // search.
  const back = () => {
    setTyped(props.initialName ?? "");
    flow.go({ id: "search" });
  };
  const frame = { zIndex: 125, isExiting, onRequestClose: beginExit } as const;

  const isNew = step.id === "create";
  // A name that came with the dialog is not the user's work.
  const isNamed = isNew && flow.form.name.trim() !== (props.initialName ?? "").trim();
  // Asks before leaving only if there is work to lose, and not once the exit has begun. With the
  // initial name "Ann Lee", a form name of "Ann Lee " is equal after trimming and raises no
  // question, while "Ann Leeds" does. The name counts in the create step alone, notes in every
  // step.
  const guard = (
    <LeaveGuard on={!isExiting && (isNamed || flow.form.notes.trim() !== "")}>
      Nobody was added to the matter yet, and what you entered would be lost.
    </LeaveGuard>
  );

  // Both returns give a BaseModal with the same key, so React keeps one dialog and changes its
  // content instead of closing it and opening another.
  if (step.id === "search") {
    return (
      <BaseModal
        beside={guard}
        {...frame}
        key="add-party"
        step="search"
        eyebrow="Who"
        title={flow.matter ? `Add party to ${flow.matter.name}` : "Add party"}
        description={say("Pick someone the firm already knows. You choose their role on this matter next.")}
        maxWidth="max-w-lg"
        footer={
          <>
            <PlainButton onClick={() => flow.go({ id: "create" }, typed)} className="mr-auto -ml-3.5">
              <Plus aria-hidden="true" className="icon icon-sm text-accent" />
              New party
            </PlainButton>
            <ModalCancelButton onClick={beginExit} />
          </>
        }
      >
        <SearchStep
          flow={flow}
          initialQuery={props.initialName}
          isOtherSide={props.defaultRole?.startsWith("opposing")}
          typed={typed}
          onType={setTyped}
        />
      </BaseModal>
    );
  }
  // Without preventDefault the browser would submit the form itself and reload the page. The step
  // id is compared here, rather than isNew, because that lets TypeScript know that step.party
  // exists.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (step.id === "role") flow.submitRole(step.party);
    else flow.submitNew();
  };
  // Serves both remaining steps. The button waits for canCreate with a new party and for canPlace
  // with one that was picked; a conflict or an error appears below either form.
  return (
    <BaseModal
      beside={guard}
      {...frame}
      key="add-party"
      step={step.id}
      headerStart={
        <SquareButton label="Back to search" onClick={back}>
          <ArrowLeft aria-hidden="true" className="icon icon-sm" />
        </SquareButton>
      }
      eyebrow={isNew ? "New person" : "On this matter"}
      title={step.id === "role" ? step.party.name : "New party"}
      description={
        isNew
          ? say(
              "A new person or entity in the firm’s directory, added to this matter with a side. Address, alternate phones and employer can be added on the party record afterwards.",
            )
          : "Role on this matter"
      }
      maxWidth={isNew ? "max-w-2xl" : "max-w-lg"}
      onSubmit={submit}
      footer={
        <>
          <ModalCancelButton onClick={back} disabled={isBusy}>
            Back
          </ModalCancelButton>
          <ModalSubmitButton disabled={!(isNew ? flow.canCreate : flow.canPlace)} isBusy={isBusy} busyLabel="Adding…">
            Add to matter
          </ModalSubmitButton>
        </>
      }
    >
      {isNew ? <CreateStep flow={flow} /> : <RoleStep flow={flow} />}
      {flow.conflict && (
        <RoleConflictNotice conflict={flow.conflict} reason={flow.reason} onReasonChange={flow.setReason} />
      )}
      {flow.error && <ModalError>{flow.error}</ModalError>}
    </BaseModal>
  );
}

/**
 * Has no state of its own: the values come from the flow's form, and each field sends back a patch
 * with only its own key.
 */
const RoleStep = ({ flow: { form, change } }: { flow: AddParty }) => (
  <>
    <SideChoices label="Role on this matter" value={form.role} onChange={(role) => change({ role })} />
    <DesignationField
      label="Designation"
      optional
      placeholder="e.g. Plaintiff, Defendant, Counterparty…"
      hint="Court posture / party type — separate from the side above. Leave blank for transactional matters with no posture."
      value={form.designation}
      onChange={(designation) => change({ designation })}
    />
    <TextAreaField
      label="Notes"
      optional
      rows={2}
      placeholder="Context specific to this matter"
      value={form.notes}
      onChange={(notes) => change({ notes })}
    />
  </>
);
