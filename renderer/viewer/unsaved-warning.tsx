/** The warning before a draft is printed or downloaded whose file lacks edits: save first, or take the last version. */
import { useState } from "react";
import type { MissingInFile, UnsavedEdits } from "../editor";
import { ModalError, Popover, PrimaryButton, SecondaryButton, SteadyLabel } from "../kit";

/**
 * For a draft that is saved but has undecided changes. Saving alone doesn't bring them into the
 * file, so the text asks for a decision first.
 */
const LEFT_OUT = "The file was saved without them. Decide on them in the editor and save again to have them in it.";

type WarningProps = {
  /** What is about to be done with the file, such as "Print". */
  verb: string;
  /**
   * The two flags can both be set. The unsaved edits then decide the title and the button, and the
   * undecided changes only add a sentence.
   */
  missing: MissingInFile;
  /**
   * Resolves to the text of a problem, or to something falsy when the save went well.
   */
  onSave: UnsavedEdits["save"];
  onGoOn: () => void;
  onClose: () => void;
};

export function UnsavedWarning({ verb, missing, onSave, onGoOn, onClose }: WarningProps) {
  const { canSave, isUnsaved, isUndecided } = missing;
  const [isSaving, setIsSaving] = useState(false);
  const [problem, setProblem] = useState<string>();
  // Goes on only after a save without a problem. Otherwise the popover stays open with the
  // message, and the user can save again or take the file as it is. Both buttons are disabled
  // meanwhile, so onGoOn can't be started beside the save.
  const saveFirst = async () => {
    setIsSaving(true);
    const found = await onSave();
    setIsSaving(false);
    if (found) setProblem(found);
    else onGoOn();
  };
  // With the verb "Print" this reads "Save, then print".
  const save = `Save, then ${verb.toLowerCase()}`;
  return (
    <Popover
      label={isUnsaved ? "Unsaved edits" : "Undecided changes"}
      onClose={onClose}
      align="right"
      className="w-[22.5rem] space-y-2 p-4 whitespace-normal"
    >
      <p className="text-body font-semibold text-ink">
        {isUnsaved
          ? "This draft has edits that aren't saved yet"
          : "This draft has changes that nobody has accepted or rejected yet"}
      </p>
      <p className="text-soft">
        {isUnsaved && "The file has only what was saved last. "}
        {isUndecided && (isUnsaved ? "Saving leaves out changes that nobody has accepted or rejected." : LEFT_OUT)}
      </p>
      {problem && <ModalError>{problem}</ModalError>}
      <div className="flex flex-wrap gap-2 pt-1">
        {canSave && (
          <PrimaryButton size="sm" disabled={isSaving} onClick={() => void saveFirst()}>
            <SteadyLabel show={isSaving ? "Saving…" : save} labels={["Saving…", save]} />
          </PrimaryButton>
        )}
        <SecondaryButton size="sm" disabled={isSaving} onClick={onGoOn}>
          {isUnsaved ? `${verb} the last saved version` : `${verb} without them`}
        </SecondaryButton>
      </div>
    </Popover>
  );
}
