/**
 * Keeps a question on this computer until it is sent. One that couldn't be goes back into the composer: at once, or
 * with the next visit where the user has left or the window was closed meanwhile.
 */
import { useCallback, useEffect } from "react";
import { useLatest } from "../../kit";
import { personalRoutingKey } from "../../platform/matter/pending-ask";
import { readDraft, sendingDraftKey, storeDraft } from "../../platform/unsent-text";
import type { DeskAttachment } from "./question-with-files";

type Question = { words: string; files: DeskAttachment[] };

/** Questions that this window is sending right now, on whichever screen the user is. */
const underWay = new Set<string>();
/** The composer on the screen, which may be a later one than that in which the question was asked. */
const composers = new Map<string, (question: Question) => void>();

export function useUnsentQuestion(organizationId: string, giveBack: (question: Question) => void) {
  const key = sendingDraftKey(personalRoutingKey(organizationId));
  const latest = useLatest(giveBack);
  useEffect(() => {
    const take = (question: Question) => latest.current(question);
    composers.set(key, take);
    const unsent = underWay.has(key) ? undefined : readQuestion(key);
    if (unsent) {
      storeDraft(key, "");
      take(unsent);
    }
    return () => {
      if (composers.get(key) === take) composers.delete(key);
    };
  }, [key, latest]);
  return useCallback(
    async (question: Question, send: () => Promise<boolean>) => {
      storeDraft(key, `${JSON.stringify(question.files)}\n${question.words}`);
      underWay.add(key);
      const isSent = await send();
      underWay.delete(key);
      const take = composers.get(key);
      if (isSent || take) storeDraft(key, "");
      if (!isSent) take?.(question);
    },
    [key],
  );
}

/** The files stand first: of a very long question only the beginning is kept. */
function readQuestion(key: string): Question | undefined {
  const [, files, words] = /^(.*)\n([\s\S]*)$/.exec(readDraft(key)) ?? [];
  return files && words !== undefined ? { words, files: JSON.parse(files) } : undefined;
}
