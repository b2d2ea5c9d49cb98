import { useEffect, useState } from "react";
import { questionDraftKey, readDraft, storeDraft } from "../../platform/unsent-text";
import type { AnswerDraft } from "./question-rules";

export type KeptAnswers = { page: number; drafts: Record<string, AnswerDraft> };

/** Half-filled answers outlive a change of chat and a reload, for as long as the assistant waits for them. */
export function useKeptAnswers(stepId: string, first: () => KeptAnswers) {
  const [start] = useState(() => readKept(stepId) ?? first());
  const [answers, setAnswers] = useState(start);
  useEffect(() => {
    if (answers !== start) storeDraft(questionDraftKey(stepId), JSON.stringify(answers));
  }, [stepId, answers, start]);
  return [answers, setAnswers] as const;
}

export const forgetKeptAnswers = (stepId: string): void => storeDraft(questionDraftKey(stepId), "");

function readKept(stepId: string): KeptAnswers | undefined {
  try {
    return JSON.parse(readDraft(questionDraftKey(stepId))) as KeptAnswers;
  } catch {
    return undefined; // Nothing was kept, or only a part of it fitted.
  }
}
