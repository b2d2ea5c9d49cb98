/** One text of the matter's record that its admins keep: read where it stands, and edited there. */
import { useMutation, useQuery } from "convex/react";
import { type ReactNode, useRef } from "react";
import { api as backend } from "../../backend/_generated/api";
import { VoiceFieldStatus } from "../chat/compose/voice-field";
import { AdminGate, FieldNote, INPUT, PlainButton, PrimaryButton, SteadyLabel, useSaving } from "../kit";
import type { MatterRecord } from "../platform/matter/matter-record";
import { isMatterAdmin } from "../platform/matter/matter-rights";
import { NewerText } from "../platform/newer-text";
import { matterTextDraftKey } from "../platform/unsent-text";
import { forgetText, useKeptText } from "../platform/use-kept-text";

/**
 * These are keys of the matter record itself: the same name reads the current text, marks the
 * draft and names the field in the update.
 */
type TextField = "description" | "providedAuthorities";

type MatterTextProps = {
  matter: MatterRecord;
  field: TextField;
  /**
   * The parent owns this state; the editor asks for a change through onEditingChange.
   */
  editing: boolean;
  onEditingChange: (isEditing: boolean) => void;
  label: string;
  placeholder: string;
  rows: number;
  /** The text, as it reads while nobody changes it. */
  children: ReactNode;
};

/**
 * The gate is told separately whether access has loaded, because until then the admin check has
 * nothing to go by. Inside it, either the editor or the reading view is mounted, not both.
 */
export function MatterText({ matter, editing, children, ...props }: MatterTextProps) {
  const access = useQuery(backend.projects.myAccess, { matterId: matter._id });
  return (
    <AdminGate on={isMatterAdmin(access)} loaded={access !== undefined}>
      {editing ? <MatterTextEditor matter={matter} {...props} /> : children}
    </AdminGate>
  );
}

function MatterTextEditor(props: Omit<MatterTextProps, "editing" | "children">) {
  const { matter, field } = props;
  const update = useMutation(backend.projects.update);
  const box = useRef<HTMLTextAreaElement>(null);
  const key = matterTextDraftKey(matter._id, field);
  // The text is kept under a key made from the matter and the field, so the drafts of the two
  // fields don't mix.
  const [text, setText, newer, putBelowNewer] = useKeptText(key, matter[field]);
  const { saving, save } = useSaving("matter-knowledge", { matterId: matter._id });
  // While a save runs, the box is read-only, both buttons are disabled and Escape does nothing, so
  // the text on screen stays the one that was sent.
  const isBusy = saving.state === "saving";
  // Cancel, Escape and a successful save all end here and discard the draft. Escape is ignored
  // during input composition, where it belongs to the input method.
  const close = () => {
    forgetText(key);
    props.onEditingChange(false);
  };
  const submit = async () => {
    // The text is sent trimmed. Beside it goes the field's text as the record holds it at this
    // moment, with a missing one sent as an empty string.
    const isSaved = await save(() =>
      update({ matterId: matter._id, [field]: text.trim(), seenTexts: { [field]: matter[field] ?? "" } }),
    );
    // After a failed save the editor stays open with its text and shows the problem below the box.
    if (isSaved) close();
  };
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-2">
      <NewerText text={newer} onPutBelow={putBelowNewer} />
      <VoiceFieldStatus field={box} />
      <textarea
        ref={box}
        // biome-ignore lint/a11y/noAutofocus: the editor opens because somebody asked to write in it
        autoFocus
        aria-label={props.label}
        rows={props.rows}
        placeholder={props.placeholder}
        value={text}
        readOnly={isBusy}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={(event) => event.key === "Escape" && !isBusy && !event.nativeEvent.isComposing && close()}
        className={`resize-y py-2 ${INPUT}`}
      />
      {saving.state === "failed" && <FieldNote error={saving.problem} />}
      <div className="flex justify-end gap-2">
        <PlainButton size="sm" disabled={isBusy} onClick={close}>
          Cancel
        </PlainButton>
        <PrimaryButton size="sm" disabled={isBusy} onClick={submit}>
          <SteadyLabel show={isBusy ? "Saving…" : "Save"} labels={["Save", "Saving…"]} />
        </PrimaryButton>
      </div>
    </div>
  );
}
