/** Lets the backend sharpen a prompt before it is sent; nothing changes until the user takes the new words. */
import { useAction, useQuery } from "convex/react";
import { type ReactNode, type RefObject, useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import {
  BaseModal,
  errKind,
  extractError,
  focusAtEnd,
  ModalCancelButton,
  PrimaryButton,
  readStored,
  reportCaught,
  useModalExit,
} from "../../kit";
import type { MatterId } from "../turn/use-matter-send";
import { useStateOf } from "./use-state-of";

const OFF_KEY = "tolvo-enhance-off";

/**
 * Either new words that the user may take, or a note that can only be read and closed.
 */
type Review = { enhanced: string } | { note: string };

export type PromptEnhance = ReturnType<typeof usePromptEnhance>;

export function usePromptEnhance(
  draft: string,
  setDraft: (text: string) => void,
  field: RefObject<HTMLTextAreaElement | null>,
  /** Where the prompt will be asked. */
  { matterId, chatId }: { matterId?: MatterId; chatId?: string } = {},
) {
  const config = useQuery(backend.promptEnhancer.config, {});
  // Read once when the composer mounts; a later change to the stored setting shows only after it
  // mounts again.
  const [isSwitchedOff] = useState(readSwitchedOff);
  const ask = useAction(backend.promptEnhancer.enhance);
  const [isEnhancing, setIsEnhancing] = useState(false);
  const [undoPoint, setUndoPoint] = useStateOf<string>(chatId);
  const [review, setReview] = useStateOf<Review>(chatId);
  // While the config is loading it is undefined, which counts as not enabled, so the control stays
  // hidden until the backend has said yes.
  const isShown = config?.enabled === true && !isSwitchedOff;
  const canEnhance = isShown && draft.trim() !== "" && !isEnhancing;

  const enhance = async () => {
    if (!canEnhance) return;
    // Trimmed like the answer, so that a difference in outer spaces alone does not pass for a new
    // wording: "Why? " goes out as "Why?", and "Why?" coming back gives the note.
    const sent = draft.trim();
    setIsEnhancing(true);
    try {
      const enhanced = (await ask({ rawPrompt: sent, matterId })).text.trim();
      // An empty answer counts as nothing new, so the dialog never offers to replace the draft
      // with nothing.
      const isNew = enhanced !== "" && enhanced !== sent;
      setReview(isNew ? { enhanced } : { note: "Your prompt was already clear — nothing to change." });
    } catch (error) {
      reportCaught("prompt-enhance", errKind(error), { matterId });
      setReview({ note: extractError(error) ?? "Couldn't enhance — send your prompt as is." });
    } finally {
      setIsEnhancing(false);
    }
  };
  // Carries the wish from the click in the dialog to the effect that runs once the review is gone.
  // It is a ref because setting it needs no render of its own.
  const wantsFocus = useRef(false);
  const apply = (enhanced: string) => {
    setUndoPoint(draft.trim()); // With what was typed while the backend was at work.
    setDraft(enhanced);
    wantsFocus.current = true;
  };
  const isReviewing = review !== undefined;
  useEffect(() => {
    // Only now has the dialog gone and given the focus back to where it was.
    if (isReviewing || !wantsFocus.current) return;
    wantsFocus.current = false;
    focusAtEnd(field.current);
  }, [isReviewing, field]);
  return {
    isShown,
    isEnhancing,
    canEnhance,
    // The promise can be let go, since a failed request is caught inside and ends up as a note in
    // the dialog.
    enhance: () => void enhance(),
    canUndo: undoPoint !== undefined,
    /** Brings back the user's own words; false when there are none to bring back. */
    undo(): boolean {
      // Compared with undefined, not tested for truth: an empty undo point still counts as one to
      // go back to.
      if (undoPoint === undefined) return false;
      setDraft(undoPoint);
      // There is one step back only, so a second undo returns false and the caller may let the key
      // do its usual work.
      setUndoPoint(undefined);
      field.current?.focus();
      return true;
    },
    // Gives up the way back without touching the draft.
    disarm: () => setUndoPoint(undefined),
    isReviewing,
    dialog: review && <EnhanceReview review={review} onUse={apply} onClose={() => setReview(undefined)} />,
  };
}

function EnhanceReview(props: { review: Review; onUse: (enhanced: string) => void; onClose: () => void }): ReactNode {
  const { review } = props;
  // Every way out of the dialog goes through beginExit; the review itself is dropped by onClose,
  // which is handed over here.
  const { isExiting, beginExit } = useModalExit(props.onClose);
  if ("note" in review) {
    return (
      <BaseModal
        title="Enhance"
        isExiting={isExiting}
        onRequestClose={beginExit}
        footer={<PrimaryButton onClick={beginExit}>Close</PrimaryButton>}
      >
        <p>{review.note}</p>
      </BaseModal>
    );
  }
  // Both calls happen in one click, so the focus wish is noted before React runs the effect that
  // looks for it, even if the review is dropped at once.
  const use = () => {
    beginExit();
    props.onUse(review.enhanced);
  };
  return (
    <BaseModal
      title="Enhanced prompt"
      description="Review the sharpened version — your original stays until you use it."
      maxWidth="max-w-lg"
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit}>Keep mine</ModalCancelButton>
          <PrimaryButton data-first-focus="" onClick={use}>
            Use enhanced
          </PrimaryButton>
        </>
      }
    >
      <p className="max-h-[50vh] overflow-y-auto break-words whitespace-pre-wrap">{review.enhanced}</p>
    </BaseModal>
  );
}

/**
 * Only a stored "1" switches the feature off; with any other value, or none, the backend's config
 * decides.
 */
const readSwitchedOff = (): boolean => readStored(OFF_KEY) === "1";
