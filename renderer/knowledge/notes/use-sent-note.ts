/** Keeps a new note from being saved twice by somebody who leaves the page while it is being sent. */
import { useEffect } from "react";
import { useLatest, useShown } from "../../kit";
import { readDraft, storeDraft } from "../../platform/unsent-text";

/**
 * A page can be left, and a window closed, while a new note is on its way. Its text is still in the draft then; once it
 * stands among the notes it leaves the draft, so that nobody saves it twice.
 */
export function useSentNote(options: {
  draftKey: string;
  text: string;
  /** The texts of the matter's notes, once they are known. */
  notes: readonly string[] | undefined;
  isSaving: boolean;
  onArrived: () => void;
}) {
  const { draftKey, text, notes, isSaving } = options;
  const key = `${draftKey}.sent`;
  const isShown = useShown();
  const latest = useLatest(options.onArrived);
  useEffect(() => {
    const sent = readDraft(key);
    if (!sent || isSaving || !notes?.includes(sent)) return;
    storeDraft(key, "");
    if (text.trim() === sent) latest.current();
  }, [key, text, notes, isSaving, latest]);
  return {
    begin: (content: string) => storeDraft(key, content),
    end: (isSaved: boolean) => {
      // A composer that was opened since holds the same text, and drops it by itself.
      if (isShown.current || !isSaved) storeDraft(key, "");
    },
  };
}
