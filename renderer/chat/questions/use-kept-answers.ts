import { useEffect, useState } from "react";
import { questionDraftKey, readDraft, storeDraft } from "../../platform/stored-drafts";
import type { AnswerDraft } from "./question-rules";

export type KeptAnswers = { page: number; drafts: Record<string, AnswerDraft> };

/** Half-filled answers outlive a change of chat and a reload, for as long as the assistant waits for them. */
export function useKeptAnswers(requestId: string | undefined, first: () => KeptAnswers) {
  const [answers, setAnswers] = useState(() => (requestId && readKept(requestId)) || first());
  useEffect(() => {
    if (requestId) storeDraft(questionDraftKey(requestId), JSON.stringify(answers));
  }, [requestId, answers]);
  return [answers, setAnswers] as const;
}

export const forgetKeptAnswers = (requestId: string): void => storeDraft(questionDraftKey(requestId), "");

function readKept(requestId: string): KeptAnswers | undefined {
  try {
    return JSON.parse(readDraft(questionDraftKey(requestId))) as KeptAnswers;
  } catch {
    return undefined; // Nothing was kept, or only a part of it fitted.
  }
}
