/** The question on screen that spoken words may answer. One a window; the newest card wins. */
import { useEffect, useSyncExternalStore } from "react";
import type { AskUserQuestion } from "../../../shared/chat";
import { useLatest } from "../../kit";
import { matchOption } from "./match-option";
import { isFreeform } from "./question-rules";

export type VoiceQuestion = {
  key: string;
  question: string;
  options: string[];
  /** True when the card took the words. */
  answer: (said: string) => boolean;
};

let current: VoiceQuestion | undefined;
const listeners = new Set<() => void>();

export function setQuestionVoice(next: VoiceQuestion | undefined): void {
  current = next;
  for (const listener of listeners) listener();
}

/** A card that leaves late takes nothing from its successor. */
export function clearQuestionVoice(key: string): void {
  if (current?.key === key) setQuestionVoice(undefined);
}

export const questionVoice = (): VoiceQuestion | undefined => current;

export const useQuestionVoice = (): VoiceQuestion | undefined => useSyncExternalStore(subscribe, questionVoice);

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** What spoken words do to an open card. */
export type SpokenAnswer = "dismiss" | "back" | "next" | { picked: string } | { typed: string };

const SKIP = /^skip(?: (?:it|this|that|these|them|all|the questions?))?$/;
const BACK = /^(?:back|go back|previous(?: one| question)?)$/;
const NEXT = /^(?:next|continue|go on)$/;

export function readSpokenAnswer(said: string, question: AskUserQuestion): SpokenAnswer {
  const text = said.trim();
  const command = text.toLowerCase().replace(/[.!?,]/g, "");
  if (SKIP.test(command)) return "dismiss";
  if (BACK.test(command)) return "back";
  if (NEXT.test(command)) return "next";
  const labels = isFreeform(question) || question.kind === "address" ? [] : question.options.map(({ label }) => label);
  const label = labels[matchOption(text, labels) ?? -1];
  return label === undefined ? { typed: text } : { picked: label };
}

/** Offers the card's current question to the voice for as long as it shows. */
export function useVoiceAnswers(question: AskUserQuestion | undefined, page: number, answer: (said: string) => void) {
  const latest = useLatest({ question, answer });
  const text = question?.question;
  useEffect(() => {
    const asked = latest.current.question;
    if (text === undefined || !asked) return;
    const key = `${text}#${page}`;
    setQuestionVoice({
      key,
      question: text,
      options: isFreeform(asked) ? [] : asked.options.map(({ label }) => label),
      answer(said) {
        if (!latest.current.question) return false;
        latest.current.answer(said);
        return true;
      },
    });
    return () => clearQuestionVoice(key);
  }, [text, page, latest]);
}
