/*
 * Lets the user type a question about a matter and hands it to onAsk. The text lives in the draft
 * store, not in this component, and both the textarea and the enhancer write to it through
 * draft.change. The submit button and the Enter key meet in ask, which sends the trimmed text and
 * clears the draft only when onAsk returns no refusal.
 */
import { Plus } from "lucide-react";
import { useRef, useState } from "react";
import { AskLabel, EnhanceButtons } from "../../chat/compose/composer-buttons";
import { usePromptEnhance } from "../../chat/compose/use-prompt-enhance";
import { useDraft } from "../../chat/compose/use-unsent-text";
import type { MatterId } from "../../chat/turn/use-matter-send";
import { ModalError, PrimaryButton, SendGlyph, ToolbarIconButton, WRITING, WritingFrame } from "../../kit";
import type { AskFromPage } from "../use-handed-questions";

type AskBoxProps = { matterId: MatterId; matterName: string; onAsk: AskFromPage; onAddFiles: () => void };

/** Begins a chat with a question. What is typed stays until it is asked. */
export function AskBox({ matterId, matterName, onAsk, onAddFiles }: AskBoxProps) {
  const draft = useDraft(matterId, undefined, true);
  const field = useRef<HTMLTextAreaElement>(null);
  const enhancer = usePromptEnhance(draft.text, draft.change, field, { matterId });
  const [isAsking, setIsAsking] = useState(false);
  const [problem, setProblem] = useState<string>();
  // Blank input trims to an empty string, so three spaces cannot be asked. Only this copy is
  // trimmed; the field keeps the text as typed.
  const question = draft.text.trim();
  const canAsk = question !== "" && !isAsking;
  const ask = async () => {
    // The Enter key does not pass through the disabled button, so the check has to stand here too.
    if (!canAsk) return;
    setIsAsking(true);
    setProblem(undefined);
    // The result is a refusal to show, or something falsy on success. The callback moves the draft
    // to the chat whose id onAsk supplies.
    const refusal = await onAsk(question, (chatId) => draft.moveTo(chatId, question));
    // After a refusal the draft stays in the field for another try.
    if (!refusal) draft.removeSent(undefined, question);
    setProblem(refusal);
    setIsAsking(false);
  };
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        void ask();
      }}
    >
      {problem && (
        <div className="mb-2">
          <ModalError>{problem}</ModalError>
        </div>
      )}
      <WritingFrame
        note={
          <span className="flex gap-3">
            {onAddFiles && (
              <ToolbarIconButton prominence="action" label="Add files" onClick={onAddFiles}>
                <Plus aria-hidden="true" size={16} />
              </ToolbarIconButton>
            )}
            <EnhanceButtons enhancer={enhancer} />
          </span>
        }
        actions={
          <PrimaryButton type="submit" size="ask" disabled={!canAsk}>
            <SendGlyph />
            <AskLabel isSending={isAsking} />
          </PrimaryButton>
        }
      >
        <textarea
          ref={field}
          data-draft-field=""
          dir="auto"
          aria-label="Ask Tolvo"
          placeholder={`Ask Tolvo about ${matterName.replace(/\.$/, "")}…`}
          rows={3}
          value={draft.text}
          onChange={(event) => draft.change(event.target.value)}
          onKeyDown={(press) => {
            if (press.key === "Escape") enhancer.undo();
            // Shift+Enter keeps its line break, and an Enter that confirms an input method's
            // composition must not send a half-written word.
            if (press.key !== "Enter" || press.shiftKey || press.nativeEvent.isComposing) return;
            // Without this the textarea would also insert a line break.
            press.preventDefault();
            void ask();
          }}
          className={`field-sizing-content max-h-36 min-h-18 ${WRITING}`}
        />
      </WritingFrame>
      {enhancer.dialog}
    </form>
  );
}
