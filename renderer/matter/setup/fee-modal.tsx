/** Sets how the client pays for a matter: a contingency, an hourly or flat fee, a retainer, or nothing at all. */
import { useMutation } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import {
  BaseModal,
  Choices,
  extractError,
  Field,
  INPUT,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  TextAreaField,
  useModalExit,
} from "../../kit";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { FEE_OPTIONS, type FeeType, feeOption, hundredths } from "./fee-rules";

/**
 * The modal needs no more than the matter's id, as it doesn't load an earlier arrangement.
 */
type FeeModalProps = Pick<SectionPageProps, "matterId"> & { onClose: () => void };

/** Always begins anew: a revised fee is a new agreement. */
export function SetFeeArrangementModal({ matterId, onClose }: FeeModalProps) {
  const create = useMutation(backend.feeArrangements.create);
  // Cancel, a request to close and a successful save all leave through `beginExit`, so the dialog
  // goes the same way each time.
  const { isExiting, beginExit } = useModalExit(onClose);
  const [type, setType] = useState<FeeType>("contingency");
  const [amount, setAmount] = useState("");
  const [notes, setNotes] = useState("");
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<string>();
  // Undefined for a type that has no amount. It decides whether the input is shown, whether an
  // amount is required, and under which key it is sent.
  const field = feeOption(type)?.amount;
  const isPercentage = type === "contingency";
  // A number input gives "" for text that is no number, so that counts as missing here.
  const canSave = !isSaving && (!field || amount !== "");
  const choose = (next: FeeType) => {
    setType(next);
    // A typed number is kept between two types that both take one. It is dropped on the way to a
    // type without, or it would come back unseen when a type with an amount is chosen later.
    if (!feeOption(next)?.amount) setAmount("");
  };
  const submit = async (press: FormEvent) => {
    press.preventDefault();
    // Holds for the handler itself, however the form was submitted: nothing is sent while a save
    // is running or an amount is missing.
    if (!canSave) return;
    const value = field && hundredths(amount);
    // Compared with undefined and not just tested for truth, so that a value of 0 isn't refused as
    // missing.
    if (field && value === undefined) {
      return setError(isPercentage ? "Enter a contingency percentage" : "Enter a dollar amount");
    }
    setIsSaving(true);
    setError(undefined);
    try {
      // The amount goes under the key its type names, and only if there is one. Notes of nothing
      // but spaces trim to "", and spreading that adds no key.
      await create({
        matterId,
        arrangementType: type,
        ...(field && { [field.field]: value }),
        ...(notes.trim() && { notes: notes.trim() }),
      });
      // `isSaving` stays true, so the same arrangement can't be sent again while the dialog
      // closes.
      beginExit();
    } catch (failure) {
      // The dialog stays open with all that was entered, ready for another try.
      setError(extractError(failure) ?? "Could not save");
      setIsSaving(false);
    }
  };
  return (
    <BaseModal
      eyebrow="Engagement"
      title="Set fee arrangement"
      description="Captures the basis for billing. An engagement letter draft is auto-created so you can hit Generate right after."
      zIndex={125}
      maxWidth="max-w-lg"
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={submit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isSaving} />
          <ModalSubmitButton disabled={!canSave} isBusy={isSaving} busyLabel="Saving…">
            Save
          </ModalSubmitButton>
        </>
      }
    >
      <Field label="Type">
        {(aria) => <Choices {...aria} columns={3} value={type} onChange={choose} options={FEE_OPTIONS} />}
      </Field>
      {field && (
        <Field label={field.label}>
          {(aria) => (
            <span className="relative w-40">
              <span aria-hidden="true" className={`absolute top-2 text-muted ${isPercentage ? "right-3" : "left-3"}`}>
                {isPercentage ? "%" : "$"}
              </span>
              <input
                {...aria}
                type="number"
                // biome-ignore lint/a11y/noAutofocus: the dialog was opened to type it
                autoFocus
                min={0}
                max={isPercentage ? 100 : undefined}
                step={0.01}
                placeholder={field.placeholder}
                value={amount}
                onChange={(event) => setAmount(event.target.value)}
                className={`h-9 [&::-webkit-inner-spin-button]:appearance-none ${isPercentage ? "pr-8!" : "pl-7!"} ${INPUT}`}
              />
            </span>
          )}
        </Field>
      )}
      <TextAreaField
        label="Notes"
        optional
        hint="They stand in the engagement letter, as you write them."
        rows={2}
        placeholder={
          type === "hybrid"
            ? "Describe the hybrid terms (e.g. $250/hr capped, then 25% of recovery above $50k)"
            : "Anything specific to this arrangement"
        }
        value={notes}
        onChange={setNotes}
      />
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}
