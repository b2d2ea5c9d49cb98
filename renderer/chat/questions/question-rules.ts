/** Which of the assistant's questions are answered by typing, which by one click, and what goes back as answer. */
import type { AskUserQuestion } from "../../../shared/chat";
import { formatPhone, formatPhoneInput } from "../../kit";
import type { StepBlock } from "../turn/turn-state";

/** Each question's text with its answer; null when the card was dismissed. */
export type QuestionAnswers = Record<string, string> | null;
export type PendingQuestion = { requestId: string; questions: AskUserQuestion[] };

/** What was picked, in that order, and typed for one question. */
export type AnswerDraft = { picked: string[]; typed: string };

export const NO_DRAFT: AnswerDraft = { picked: [], typed: "" };

/** A lone option that invites to type is no choice. */
export const isFreeform = ({ options, multiSelect }: AskUserQuestion): boolean =>
  options.length === 0 ||
  (options.length === 1 && !multiSelect && /type|enter|write|freeform|below|other/i.test(options[0]?.label ?? ""));

export const isPhoneQuestion = ({ header, question }: AskUserQuestion): boolean =>
  /phone/i.test(`${header} ${question}`);

/** One question with one choice is answered by a single click. */
export const isOneClick = (questions: AskUserQuestion[]): boolean => {
  const [only] = questions;
  return (
    questions.length === 1 && only !== undefined && !only.multiSelect && only.kind !== "address" && !isFreeform(only)
  );
};

export function draftFrom(question: AskUserQuestion): AnswerDraft {
  const prefill = typeof question.prefill === "string" ? question.prefill : "";
  if (!prefill.trim()) return NO_DRAFT;
  if (!isPhoneQuestion(question)) return { picked: [], typed: prefill };
  return { picked: [], typed: prefill.trim().startsWith("+") ? formatPhone(prefill) : formatPhoneInput(prefill) };
}

/** The option asks for words of the user's own. */
export const invitesTyping = (label: string): boolean => /type|below|provide|own|override/i.test(label);

export const showsAddressFields = ({ options }: AskUserQuestion, { picked }: AnswerDraft): boolean =>
  options.length === 0 ||
  picked.some(
    (label) => /\b(?:set|enter|provide|type|update|new|override)\b/i.test(label) || !/recommended/i.test(label),
  );

/** What was typed stands for itself; only an address adds to the option it belongs to, as long as it is shown with it. */
export function answerText(question: AskUserQuestion, draft: AnswerDraft): string {
  const labels = draft.picked.join(", ");
  const text = draft.typed.trim();
  if (question.kind !== "address" || !labels || !text) return text || labels;
  return showsAddressFields(question, draft) ? `${labels} — ${text}` : labels;
}

/** Rows that other writers have stored may hold the answers by question instead of in a list. */
export function answerLookup(answers: StepBlock["answers"] | Record<string, string>, question: string) {
  if (Array.isArray(answers)) return answers.find((each) => each.question === question)?.answer;
  return answers && Object.hasOwn(answers, question) ? answers[question] : undefined;
}
