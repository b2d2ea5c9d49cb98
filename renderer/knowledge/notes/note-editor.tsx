/** Changes a note of the matter. One that somebody deletes meanwhile can still be saved as a new note. */
import { useMutation } from "convex/react";
import { useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { focusAtEnd, guardAction } from "../../kit";
import { NewerText } from "../../platform/newer-text";
import { noteDraftKey } from "../../platform/unsent-text";
import { forgetText, useKeptText } from "../../platform/use-kept-text";
import type { MatterNote } from "./note-rules";
import { NoteWriter, useOneAtATime } from "./note-writer";

type NoteEditorProps = {
  matterId: Id<"projects">;
  note: MatterNote;
  /** Somebody deleted the note while it was open here: its text can still be saved as a new one. */
  isGone: boolean;
  onDone: () => void;
};

/**
 * Edits in a kept draft and writes it back through one of two mutations: an update while the note
 * exists, an add once it is gone.
 */
export function NoteEditor({ matterId, note, isGone, ...props }: NoteEditorProps) {
  const update = useMutation(backend.memories.updateNote);
  const add = useMutation(backend.memories.addNote);
  const field = useRef<HTMLTextAreaElement>(null);
  const key = noteDraftKey(note._id);
  const [text, setText, newer, putBelowNewer] = useKeptText(key, note.content);
  // Every way out of the editor passes here, so the draft is forgotten before the parent closes
  // it.
  const onDone = () => {
    forgetText(key);
    props.onDone();
  };
  const [problem, setProblem] = useState<string>();
  const { isBusy, run } = useOneAtATime();
  // The empty dependency list places the cursor once, on mounting; later renders leave it where
  // the user has it.
  useEffect(() => focusAtEnd(field.current), []);
  const save = () =>
    run(async () => {
      const content = text.trim();
      // An emptied or unchanged text closes the editor without a call, so clearing the box doesn't
      // delete the note. Once the note is gone, unchanged text is still saved, because there is no
      // stored note left that holds it.
      if (content === "" || (!isGone && content === note.content)) return onDone();
      // Goes with an update so that the backend learns which text the user had before them; a new
      // note has no earlier text.
      const seenTexts = { content: note.content };
      const store = () =>
        isGone ? add({ matterId, content }) : update({ matterId, memoryId: note._id, content, seenTexts });
      const isSaved = await guardAction(store, {
        area: "matter-notes",
        ids: { matterId },
        onStart: () => setProblem(undefined),
        onError: setProblem,
      });
      // A failed save leaves the editor and its draft in place, with the problem shown.
      if (isSaved) onDone();
    });
  return (
    <>
      {isGone && (
        <p role="status" className="mb-2 text-ui text-warning">
          This note was deleted while you were writing. Your text is still here: save it as a new note, or cancel.
        </p>
      )}
      <NewerText text={newer} onPutBelow={putBelowNewer} />
      <NoteWriter
        field={field}
        label="Edit note"
        value={text}
        onChange={setText}
        onSave={save}
        onCancel={onDone}
        canSave={!isBusy}
        isBusy={isBusy}
        saveLabel={isGone ? "Save as new note" : "Save"}
        problem={problem}
      />
    </>
  );
}
