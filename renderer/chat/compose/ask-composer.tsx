/** The box to ask Tolvo in outside a matter's chat: a field with buttons to sharpen, clear and send the question. */
import { type KeyboardEvent, type ReactNode, type Ref, useEffect, useImperativeHandle, useRef } from "react";
import { PrimaryButton, SearchGlyph, SendGlyph, useEscapeKey, useLatest } from "../../kit";
import { ClearButton, EnhanceButtons } from "./composer-buttons";
import { useClearUndo } from "./use-clear-undo";
import { usePromptEnhance } from "./use-prompt-enhance";

export type AskComposerProps = {
  draft: string;
  setDraft: (text: string) => void;
  /** A blank draft is the host's to judge: Return calls for it too. */
  onSubmit: () => void;
  placeholder?: string;
  label?: string;
  rows?: number;
  autoFocus?: boolean;
  disabled?: boolean;
  /** False while the host has no place to send the question to. */
  canSubmit?: boolean;
  enhance?: boolean;
  submitLabel?: string;
  fieldRef?: Ref<HTMLTextAreaElement>;
  /** Return does something else at the moment. */
  isReturnTaken?: boolean;
  /** Sees every key first; true when it has used it. */
  onKey?: (press: KeyboardEvent<HTMLTextAreaElement>) => boolean;
  onReviewOpenChange?: (isOpen: boolean) => void;
  variant?: "shell" | "dialog";
  header?: ReactNode;
  body?: ReactNode;
  footerNote?: ReactNode;
};

export function AskComposer(props: AskComposerProps) {
  const { draft, setDraft, variant = "shell", disabled = false, submitLabel = "Ask Tolvo" } = props;
  const isDialog = variant === "dialog";
  const field = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle(props.fieldRef, () => field.current as HTMLTextAreaElement);
  const enhancer = usePromptEnhance(draft, setDraft, field);
  const cleared = useClearUndo(draft, setDraft);
  const undo = () => enhancer.undo() || cleared.undo();
  // A layer of its own while there is something to bring back: the first Escape does that, the next one closes.
  useEscapeKey(undo, isDialog && !enhancer.isReviewing && (enhancer.canUndo || cleared.canUndo));
  const reviewChange = useLatest(props.onReviewOpenChange);
  useEffect(() => reviewChange.current?.(enhancer.isReviewing), [enhancer.isReviewing, reviewChange]);

  const onKeyDown = (press: KeyboardEvent<HTMLTextAreaElement>) => {
    if (props.onKey?.(press)) return;
    if (press.key === "Escape" && !isDialog && undo()) press.stopPropagation();
    if (press.key !== "Enter" || press.nativeEvent.isComposing || (press.shiftKey && !press.metaKey)) return;
    press.preventDefault();
    props.onSubmit();
  };
  const clear = () => {
    cleared.clear(field.current);
    enhancer.disarm();
  };
  const isBlank = draft.trim() === "";
  const controls = (
    <>
      {(props.enhance ?? true) && <EnhanceButtons enhancer={enhancer} />}
      <ClearButton disabled={isBlank} onClick={clear} />
      <PrimaryButton
        size="ask"
        data-tip="Send"
        disabled={isBlank || disabled || props.canSubmit === false}
        onClick={props.onSubmit}
      >
        {!isDialog && <SendGlyph />}
        {submitLabel}
        {isDialog && (
          <span aria-hidden="true" className={props.isReturnTaken ? "opacity-40" : ""}>
            ↵
          </span>
        )}
      </PrimaryButton>
    </>
  );
  return (
    <div
      data-voice-chat={isDialog ? "" : undefined}
      className={
        isDialog
          ? ""
          : "rounded-sheet border border-line-field bg-surface focus-within:border-focus focus-within:ring-1 focus-within:ring-focus"
      }
    >
      {props.header}
      <div className={isDialog ? "flex items-start gap-3 px-5 py-4" : ""}>
        {isDialog && (
          <span className="mt-1 text-muted">
            <SearchGlyph />
          </span>
        )}
        <textarea
          ref={field}
          // biome-ignore lint/a11y/noAutofocus: the host opens the box to be typed in
          autoFocus={props.autoFocus}
          data-draft-field=""
          dir="auto"
          aria-label={props.label ?? submitLabel}
          rows={isDialog ? 1 : (props.rows ?? 3)}
          disabled={disabled}
          placeholder={props.placeholder}
          value={draft}
          onChange={(event) => setDraft(event.target.value)}
          onKeyDown={onKeyDown}
          className={
            isDialog
              ? "field-sizing-content max-h-[260px] min-h-6 flex-1 resize-none bg-transparent text-head outline-none"
              : "block w-full resize-none bg-transparent px-4 pt-3 text-read outline-none"
          }
        />
        {isDialog && (
          <kbd className="mt-0.5 rounded-mark border border-line px-1.5 font-sans text-small text-muted">Esc</kbd>
        )}
      </div>
      {props.body}
      <div
        className={`flex items-center gap-3 ${
          isDialog ? "min-h-12 border-t border-line py-2 pr-3 pl-5 text-small text-muted" : "py-2 pr-2 pl-3.5"
        }`}
      >
        <div className="min-w-0 flex-1">{props.footerNote}</div>
        {!(isDialog && isBlank) && controls}
      </div>
      {enhancer.dialog}
    </div>
  );
}
