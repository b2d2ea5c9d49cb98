/**
 * Has the assistant draft the matter's review, or draft it anew; asks first what type of matter it is, if nobody has
 * said so.
 */
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { matterTypesFor } from "../../../shared/editions";
import {
  ConfirmModal,
  errName,
  LinkButton,
  PlainButton,
  reportCaught,
  SecondaryButton,
  Select,
  SteadyLabel,
} from "../../kit";
import { useOwnEdition } from "../../platform/firm";
import type { MatterRecord } from "../../platform/matter/matter-record";
import { type Memo, redraftQuestion } from "./earlier-memo";
import { reviewMemoPrompt } from "./memo-prompts";

/**
 * Taken from the backend's own arguments, so the cast on saving follows whatever types the
 * mutation accepts.
 */
type MatterType = FunctionArgs<typeof backend.projects.update>["matterType"];

/**
 * The order matters: index 0 is shown when a memo exists, index 1 when there is none.
 */
const LABELS = ["Redraft matter review", "Draft matter review"] as const;

type MemoRequestProps = {
  /**
   * Without a matter the button is disabled, so a caller can hold drafting back by passing
   * undefined.
   */
  matter: MatterRecord | undefined | null;
  memo: Memo | undefined;
  /** Documents that came after the memo. */
  added: number;
  onAsk: (prompt: string) => void;
};

export function MemoRequest({ matter, memo, added, onAsk }: MemoRequestProps) {
  const { edition } = useOwnEdition();
  const types = matterTypesFor(edition).map(({ id, label }) => ({ value: id, label }));
  const update = useMutation(backend.projects.update);
  // Undefined shows the plain button; an object shows the picker, with an empty type while nothing
  // is chosen. Picking another type replaces the whole object, which also clears an earlier error.
  const [picking, setPicking] = useState<{ type: string; isSaving?: boolean; error?: string }>();
  // Keeps the chosen type for the confirmation, which may open before the matter prop carries the
  // saved type, or after a save that failed.
  const [savedType, setSavedType] = useState<string>();
  const [asksAgain, setAsksAgain] = useState(false);
  // With a memo present this only opens the confirmation, and the type passed in goes unused: the
  // modal takes the matter's type, or else the saved one. Without a memo the prompt goes out at
  // once.
  const draft = (type: string | undefined) => {
    if (memo) setAsksAgain(true);
    else onAsk(reviewMemoPrompt(type));
  };
  const setAndDraft = async (type: string) => {
    if (!matter) return;
    setPicking({ type, isSaving: true });
    // Set before the save is awaited, so that "Draft anyway" still has the type for the
    // confirmation if the save fails.
    setSavedType(type);
    try {
      await update({ matterId: matter._id, matterType: type as MatterType });
      setPicking(undefined);
      draft(type);
    } catch (error) {
      reportCaught("matter-type", errName(error), { matterId: matter._id });
      // Replacing the state drops isSaving, so the button can be pressed again, and keeps the type
      // for a second try or for drafting without saving.
      setPicking({
        type,
        error:
          "Couldn't save the matter type (this needs matter-settings access — ask a matter admin). You can still draft with this focus.",
      });
    }
  };
  // Leaves the matter without a type, so the next press of the draft button asks for it again.
  const draftAnyway = (type: string) => {
    setPicking(undefined);
    draft(type);
  };
  return (
    <>
      {picking ? (
        <div className="grid max-w-130 justify-items-end gap-1.5">
          <div className="flex flex-wrap items-center justify-end gap-2 text-ui">
            <span>What type of matter is this?</span>
            <Select
              look="row"
              aria-label="Matter type"
              value={picking.type}
              options={[{ value: "", label: "— pick —" }, ...types]}
              onChange={(type) => setPicking({ type })}
            />
            <SecondaryButton
              size="sm"
              disabled={!picking.type || picking.isSaving}
              onClick={() => setAndDraft(picking.type)}
            >
              {picking.isSaving ? "Saving…" : "Set & draft"}
            </SecondaryButton>
            <PlainButton size="sm" onClick={() => setPicking(undefined)}>
              Cancel
            </PlainButton>
          </div>
          {picking.error && (
            <p role="alert" className="text-right text-small text-danger">
              {picking.error} <LinkButton onClick={() => draftAnyway(picking.type)}>Draft anyway</LinkButton>
            </p>
          )}
        </div>
      ) : (
        <SecondaryButton
          disabled={!matter}
          onClick={() => (matter?.matterType ? draft(matter.matterType) : setPicking({ type: "" }))}
        >
          <SteadyLabel show={LABELS[memo ? 0 : 1]} labels={LABELS} />
        </SecondaryButton>
      )}
      {memo && (
        <ConfirmModal
          open={asksAgain}
          title="Review memo already drafted"
          confirmLabel="Draft a new memo"
          onConfirm={() => onAsk(reviewMemoPrompt(matter?.matterType ?? savedType))}
          onClose={() => setAsksAgain(false)}
          body={redraftQuestion(memo, added)}
        />
      )}
    </>
  );
}
