/** The warning before a draft with unsaved edits is printed or downloaded: save first, or take the last version. */
import { useState } from "react";
import type { UnsavedEdits } from "../editor";
import { ModalError, Popover, PrimaryButton, SecondaryButton, SteadyLabel } from "../kit";

type WarningProps = {
  /** What is about to be done with the file, such as "Print". */
  verb: string;
  canSave: boolean;
  onSave: UnsavedEdits["save"];
  onGoOn: () => void;
  onClose: () => void;
};

export function UnsavedWarning({ verb, canSave, onSave, onGoOn, onClose }: WarningProps) {
  const [isSaving, setIsSaving] = useState(false);
  const [problem, setProblem] = useState<string>();
  const saveFirst = async () => {
    setIsSaving(true);
    const found = await onSave();
    setIsSaving(false);
    if (found) setProblem(found);
    else onGoOn();
  };
  const save = `Save, then ${verb.toLowerCase()}`;
  return (
    <Popover
      label="Unsaved edits"
      onClose={onClose}
      align="right"
      className="w-[22.5rem] space-y-2 p-4 whitespace-normal"
    >
      <p className="text-body font-semibold text-ink">This draft has edits that aren't saved yet</p>
      <p className="text-soft">The file has only what was saved last.</p>
      {problem && <ModalError>{problem}</ModalError>}
      <div className="flex flex-wrap gap-2 pt-1">
        {canSave && (
          <PrimaryButton size="sm" disabled={isSaving} onClick={() => void saveFirst()}>
            <SteadyLabel show={isSaving ? "Saving…" : save} labels={["Saving…", save]} />
          </PrimaryButton>
        )}
        <SecondaryButton size="sm" disabled={isSaving} onClick={onGoOn}>
          {verb} the last saved version
        </SecondaryButton>
      </div>
    </Popover>
  );
}
