/** The form in which a question of the assistant is answered, one question a page. */
import { Check } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef } from "react";
import type { AskUserQuestion } from "../../../shared/chat";
import { INPUT, PlainButton, PrimaryButton, SecondaryButton, typePhone } from "../../kit";
import { AddressFields } from "./address-fields";
import {
  type AnswerDraft,
  answerText,
  draftFrom,
  invitesTyping,
  isFreeform,
  isOneClick,
  isPhoneQuestion,
  NO_DRAFT,
  showsAddressFields,
} from "./question-rules";
import { readSpokenAnswer, useVoiceAnswers } from "./question-voice";
import { useKeptAnswers } from "./use-kept-answers";

type PendingQuestionsProps = {
  /** The step that asks, so that what was filled in is still there when the card is drawn anew. */
  stepId: string;
  questions: AskUserQuestion[];
  /**
   * Answers are keyed by the wording of each question.
   */
  onSubmit: (answers: Record<string, string>) => void;
  onDismiss: () => void;
};

/**
 * Shows one page at a time from the kept page number and drafts. Clicks, typing and speech all
 * change those drafts, and goOn turns them into answers when the last page is left.
 */
export function PendingQuestions({ stepId, questions, onSubmit, onDismiss }: PendingQuestionsProps) {
  // Page and drafts form one value, so each update must pass both. Drafts are keyed by the
  // question's wording, which therefore has to be unique within one card.
  const [{ page: openPage, drafts }, setAnswers] = useKeptAnswers(stepId, () => ({
    page: 0,
    drafts: Object.fromEntries(questions.map((question) => [question.question, draftFrom(question)])),
  }));
  const field = useRef<HTMLInputElement>(null);
  const asked = useRef<HTMLParagraphElement>(null);
  // A kept page may lie beyond the present questions: page 3 with two questions becomes 1. With no
  // questions it becomes -1, and `current` is undefined.
  const page = Math.min(openPage, questions.length - 1);
  const current = questions[page];
  const isLast = page === questions.length - 1;
  // When this holds, a click on an option submits straight away, and the footer shows only once
  // something has been typed.
  const isSingle = isOneClick(questions);
  const draftOf = (question: string): AnswerDraft => drafts[question] ?? NO_DRAFT;
  const answerOf = (question: AskUserQuestion) => answerText(question, draftOf(question.question));

  /** One step on, with an answer that the form may not show yet. */
  const goOn = (answered?: { question: AskUserQuestion; draft: AnswerDraft }) => {
    // A spoken answer is merged here by hand, because `drafts` still has the old values until the
    // next render. Without this, the last answer would be missing from what is submitted.
    const next = answered ? { ...drafts, [answered.question.question]: answered.draft } : drafts;
    if (!isLast) return setAnswers({ page: page + 1, drafts: next });
    // Builds the answers of all pages from the drafts, so a change made after going back counts as
    // well.
    const entries = questions.map((each) => [each.question, answerText(each, next[each.question] ?? NO_DRAFT)]);
    onSubmit(Object.fromEntries(entries));
  };
  const goBack = () => setAnswers({ page: Math.max(0, page - 1), drafts });
  // Spoken words do what the buttons do. Typed speech keeps the options already picked, while a
  // spoken option replaces the picks and clears the typed text. "next" moves on only if the page
  // has an answer.
  useVoiceAnswers(current, page, (said) => {
    // The hook has to run before the early return further down, so its callback must cope with a
    // missing question itself.
    if (!current) return;
    const spoken = readSpokenAnswer(said, current);
    if (spoken === "dismiss") onDismiss();
    else if (spoken === "back") goBack();
    else if (spoken === "next") answerOf(current) && goOn();
    else if ("typed" in spoken) goOn({ question: current, draft: { ...draftOf(current.question), ...spoken } });
    else goOn({ question: current, draft: { picked: [spoken.picked], typed: "" } });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page takes the buttons of the one before with it
  useEffect(() => {
    // The pressed button vanishes with its page, and focus then falls back to the body. Only in
    // that case does it move to the question, so a field that took focus, or one elsewhere that is
    // in use, keeps it.
    if (document.activeElement === document.body) asked.current?.focus({ preventScroll: true });
  }, [page]);
  // Stands after all the hooks, since React needs them to run in the same order on every render.
  if (!current) return null;

  const draft = draftOf(current.question);
  // Changes only the named parts of this page's draft: picking an option leaves typed text in
  // place, and typing leaves the picks.
  const change = (next: Partial<AnswerDraft>) =>
    setAnswers({ page, drafts: { ...drafts, [current.question]: { ...draft, ...next } } });
  // Earlier pages need just their own answer; the last needs one for every question, as it submits
  // them all. A lone freeform question may be sent blank.
  const canGoOn = isLast
    ? (questions.length === 1 && isFreeform(current)) || questions.every(answerOf)
    : Boolean(answerOf(current));
  const pick = (label: string) => {
    // Submits the label itself without going through the draft, which wouldn't be updated until
    // the next render.
    if (isSingle) return onSubmit({ [current.question]: label });
    if (current.multiSelect) {
      // Works as a switch: if filtering made the list shorter, the label was picked and is now
      // taken out. From A and B, clicking B leaves A, and clicking C gives A, B, C.
      const others = draft.picked.filter((each) => each !== label);
      return change({ picked: others.length < draft.picked.length ? others : [...others, label] });
    }
    change({ picked: [label] });
    // Focus moves in the next frame, not during the click. Address questions don't draw this
    // input, so the ref is empty there and the call does nothing.
    if (invitesTyping(label)) requestAnimationFrame(() => field.current?.focus());
  };
  const submitOnEnter = (press: KeyboardEvent) => {
    // An Enter that confirms a word in an input method, as for Japanese, must not send the form.
    if (press.key !== "Enter" || press.nativeEvent.isComposing) return;
    press.preventDefault();
    // Obeys the same condition as the button, so Enter can't get past a page that the button would
    // hold back.
    if (canGoOn) goOn();
  };
  return (
    <section
      data-question=""
      className="rounded-card border border-accent-line bg-surface"
      aria-label="Tolvo is asking"
    >
      <header className="flex items-center gap-2 border-b border-line px-3.5 py-2 text-small text-muted">
        <span className="font-semibold text-accent-ink">Tolvo is asking…</span>
        {questions.length > 1 && `${page + 1} of ${questions.length}`}
        <PlainButton
          size="xs"
          className="ml-auto"
          data-tip="Skip — Tolvo continues with its best judgment"
          onClick={onDismiss}
        >
          Skip
        </PlainButton>
      </header>
      <div key={page} className="grid gap-3 p-3.5">
        <div>
          {current.header && (
            <p className="mb-1 w-fit max-w-full truncate rounded-mark bg-sunken px-1.5 text-small text-muted">
              {current.header}
            </p>
          )}
          <p ref={asked} tabIndex={-1} className="font-semibold break-words outline-none">
            {current.question}
          </p>
        </div>
        {!isFreeform(current) && (
          <div className="grid gap-1.5">
            {current.options.map((option) => (
              <OptionButton
                key={option.label}
                {...option}
                isPicked={draft.picked.includes(option.label)}
                isMultiple={current.multiSelect}
                onClick={() => pick(option.label)}
              />
            ))}
          </div>
        )}
        {current.kind === "address" ? (
          showsAddressFields(current, draft) && (
            // biome-ignore lint/a11y/noStaticElementInteractions: Return in any of the fields goes on
            <div onKeyDown={submitOnEnter}>
              <AddressFields value={draft.typed} onChange={(typed) => change({ typed })} />
            </div>
          )
        ) : (
          <input
            ref={field}
            // Beside one option alone, which is to leave it blank, there is also nothing to do but to type.
            // biome-ignore lint/a11y/noAutofocus: the question has just been asked
            autoFocus={current.options.length <= 1}
            data-draft-field=""
            aria-label={isFreeform(current) ? current.question : `Other answer: ${current.question}`}
            placeholder={isFreeform(current) ? "Type your answer…" : "Other: type your own answer…"}
            value={draft.typed}
            onChange={({ target }) => change({ typed: isPhoneQuestion(current) ? typePhone(target) : target.value })}
            onKeyDown={submitOnEnter}
            className={`h-9 ${INPUT}`}
          />
        )}
        {(!isSingle || draft.typed.trim() !== "") && (
          <footer className="flex items-center justify-end gap-2">
            {page > 0 && (
              <SecondaryButton size="sm" className="mr-auto" onClick={goBack}>
                Back
              </SecondaryButton>
            )}
            {isLast && <span className="text-small text-muted">↵ Enter to submit</span>}
            <PrimaryButton size="sm" disabled={!canGoOn} onClick={() => goOn()}>
              {isLast ? "Submit answers" : "Next"}
            </PrimaryButton>
          </footer>
        )}
      </div>
    </section>
  );
}

/**
 * The mark follows the usual form controls: a square with a check where several may be picked, a
 * circle with a dot where one may. `aria-pressed` tells screen readers the state and also drives
 * the button's colors, so removing it would lose both.
 */
function OptionButton(props: {
  label: string;
  description: string;
  isPicked: boolean;
  isMultiple: boolean;
  onClick: () => void;
}) {
  return (
    <button
      type="button"
      aria-pressed={props.isPicked}
      onClick={props.onClick}
      className="flex items-start gap-2.5 rounded-control border border-line px-3 py-2 text-left transition-colors duration-(--fast) hover:border-action-line hover:bg-action-soft aria-pressed:border-action aria-pressed:bg-action-soft"
    >
      <span
        aria-hidden="true"
        className={`mt-0.5 grid size-4 flex-none place-items-center border ${
          props.isMultiple && props.isPicked ? "border-action bg-action text-on-action" : "border-line-field bg-surface"
        } ${props.isMultiple ? "rounded-mark" : "rounded-full"}`}
      >
        {props.isPicked &&
          (props.isMultiple ? <Check size={12} strokeWidth={3} /> : <span className="size-2 rounded-full bg-action" />)}
      </span>
      <span className="min-w-0 break-words">
        <span className="block font-medium">{props.label}</span>
        {props.description && <span className="block text-small text-muted">{props.description}</span>}
      </span>
    </button>
  );
}
