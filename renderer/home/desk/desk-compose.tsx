/** The box to write in under every view of the desk. */
import { FileText, Plus, X } from "lucide-react";
import { type KeyboardEvent, type RefObject, useRef } from "react";
import { AskLabel, ClearButton, EnhanceButtons, StopButton } from "../../chat/compose/composer-buttons";
import { useClearUndo } from "../../chat/compose/use-clear-undo";
import { usePromptEnhance } from "../../chat/compose/use-prompt-enhance";
import { PrimaryButton, SendGlyph, Spinner, ToolbarIconButton, takePastedFiles } from "../../kit";
import type { Attachments } from "./use-attachments";

type DeskComposeProps = {
  draft: string;
  onDraft: (text: string) => void;
  /**
   * Enter calls this even while the send button is disabled, so the receiver has to decide whether
   * there is anything to send and whether it may go now.
   */
  onSubmit: () => void;
  onStop: () => void;
  isStreaming: boolean;
  /** A question is on its way. */
  isSending: boolean;
  field: RefObject<HTMLTextAreaElement | null>;
  attachments: Attachments;
  /** The kinds of the files that are held over the desk, where they are known. */
  ghosts: readonly (string | undefined)[];
};

/**
 * Holds no text of its own: the draft lives with the parent, and typing, enhancing and clearing
 * all write it back through onDraft. The two undo helpers share that draft, so the order in which
 * Escape asks them matters.
 */
export function DeskCompose(props: DeskComposeProps) {
  const { draft, onDraft, isStreaming, field, attachments, ghosts } = props;
  const enhancer = usePromptEnhance(draft, onDraft, field);
  const cleared = useClearUndo(draft, onDraft);
  const chooser = useRef<HTMLInputElement>(null);
  const isBlank = draft.trim() === "";
  // Files alone are enough: a blank draft with one attached file can be sent. While an attachment
  // is still being saved or an answer is streaming, the button stays disabled even with text in
  // the box. isSending is checked separately at the button.
  const canSend = (!isBlank || attachments.files.length > 0) && !isStreaming && !attachments.isSaving;

  const onKeyDown = (press: KeyboardEvent) => {
    // The enhancer is asked first, and the cleared text is brought back only if the enhancer had
    // nothing to undo. When neither has anything, Escape keeps its usual effect, because the event
    // is left alone.
    if (press.key === "Escape" && (enhancer.undo() || cleared.undo())) press.preventDefault();
    // Shift+Enter stays a line break. During composition, as with Japanese or Chinese input, Enter
    // confirms the characters being composed and must not send a half-written question.
    if (press.key !== "Enter" || press.shiftKey || press.nativeEvent.isComposing) return;
    // Without this the textarea would also insert a line break for the same key press.
    press.preventDefault();
    props.onSubmit();
  };
  // The enhancer is disarmed because Escape asks it first; otherwise an older enhancement could
  // answer the Escape that is meant to bring the cleared text back.
  const clear = () => {
    cleared.clear(field.current);
    enhancer.disarm();
  };
  const stop = () => {
    props.onStop();
    field.current?.focus(); // The button goes, and would take the focus with it.
  };
  return (
    <form
      aria-label="Ask Tolvo"
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would load the page anew.
        event.preventDefault();
        props.onSubmit();
      }}
      onPaste={({ nativeEvent }) => {
        // A paste without files yields an empty list here, and nothing is attached.
        const files = takePastedFiles(nativeEvent);
        if (files.length > 0) void attachments.attach(files);
      }}
      className={`rounded-sheet border transition-colors duration-(--fast) focus-within:border-focus focus-within:ring-1 focus-within:ring-focus ${
        ghosts.length > 0 ? "border-action bg-action-soft ring-1 ring-action" : "border-line-field bg-surface"
      }`}
    >
      <AttachedFiles attachments={attachments} ghosts={ghosts} />
      <textarea
        ref={field}
        data-draft-field=""
        aria-label="Ask Tolvo"
        rows={3}
        dir="auto"
        placeholder="Draft a letter, a memo, an email — ask anything, or drop a file to check it…"
        value={draft}
        onChange={(event) => onDraft(event.target.value)}
        onKeyDown={onKeyDown}
        className="field-sizing-content block max-h-[204px] min-h-[84px] w-full resize-none bg-transparent px-4 pt-3 text-read outline-none [@media(max-height:640px)]:min-h-[60px]"
      />
      <div className="flex flex-wrap items-center gap-3 py-2 pr-2 pl-3.5">
        <ToolbarIconButton prominence="action" label="Attach a file" onClick={() => chooser.current?.click()}>
          <Plus aria-hidden="true" />
        </ToolbarIconButton>
        <input
          ref={chooser}
          type="file"
          hidden
          multiple
          onChange={({ target }) => {
            // The files are copied into an array before the input is reset, since resetting its
            // value also empties the input's own list.
            const picked = Array.from(target.files ?? []);
            target.value = ""; // So that the same file can be picked again.
            void attachments.attach(picked);
          }}
        />
        <EnhanceButtons enhancer={enhancer} />
        <ClearButton disabled={isBlank} onClick={clear} />
        <span className="flex-1" />
        {isStreaming && <StopButton onClick={stop} />}
        <PrimaryButton
          type="submit"
          size="ask"
          disabled={!canSend || props.isSending}
          data-tip={isStreaming ? "Wait for the current answer, or stop it" : "Send"}
        >
          <SendGlyph />
          <AskLabel isSending={props.isSending} />
        </PrimaryButton>
      </div>
      {enhancer.dialog}
    </form>
  );
}

const CHIP = "inline-flex h-7 min-w-0 items-center gap-2 rounded-control border px-2 text-small";

/**
 * Shows saved files, the saving notice and the files held over the desk in one row. Saved files
 * are keyed by relPath, as two of them may share a name.
 */
function AttachedFiles({ attachments, ghosts }: Pick<DeskComposeProps, "attachments" | "ghosts">) {
  const { files, isSaving, remove } = attachments;
  // With nothing to show the row is left out, so its padding does not push the text down. With no
  // files and no ghosts but a save under way, it is drawn for the notice alone.
  if (files.length + ghosts.length === 0 && !isSaving) return null;
  return (
    <div className="flex max-h-28 flex-wrap items-center gap-1.5 overflow-y-auto px-3.5 pt-3">
      {files.map(({ relPath, name }) => (
        <span key={relPath} className={`${CHIP} max-w-64 border-line-strong bg-canvas pr-0.5 text-soft`}>
          <FileText aria-hidden="true" size={12} className="flex-none" />
          <span dir="auto" title={name} className="truncate">
            {name}
          </span>
          <button
            type="button"
            aria-label={`Remove ${name}`}
            onClick={() => remove(relPath)}
            className="grid size-6 flex-none place-items-center rounded-control hover:bg-sunken hover:text-ink"
          >
            <X aria-hidden="true" size={12} />
          </button>
        </span>
      ))}
      {isSaving && (
        <span role="status" className="inline-flex h-7 items-center gap-2 px-1 text-small text-muted">
          <Spinner size="xs" />
          Attaching…
        </span>
      )}
      {ghosts.map((label, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: held files have no names yet
        <span key={place} className={`${CHIP} border-dashed border-action text-action`}>
          <FileText aria-hidden="true" size={12} className="flex-none" />
          {label ?? "file"}
        </span>
      ))}
    </div>
  );
}
