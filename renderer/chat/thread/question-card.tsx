/** A question of the assistant: a form while it waits, a line for each answer afterwards. */
import { Check } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useState } from "react";
import type { AskUserQuestion } from "../../../shared/chat";
import { PlainButton, PrimaryButton, SecondaryButton } from "../../kit";
import type { StepBlock } from "../turn/turn-state";

/** Each question's text with its answer; null when the card was dismissed. */
export type QuestionAnswers = Record<string, string> | null;
/**
 * The requestId goes back unchanged through onRespond, so that an answer can be matched with the
 * request that waits for it.
 */
export type PendingQuestion = { requestId: string; questions: AskUserQuestion[] };

/**
 * The order of the checks decides what shows. A block that is done or already carries answers
 * appears as answered even if a pending request is still passed in; failed and blocked blocks come
 * next, and the form is the last resort.
 */
export function GuidedQuestionCard(props: {
  block: StepBlock;
  pending?: PendingQuestion;
  onRespond: (requestId: string, answers: QuestionAnswers) => void;
}) {
  const { block, pending } = props;
  if (block.status === "done" || block.answers) return <AnsweredQuestions block={block} />;
  if (block.status === "error" || block.status === "blocked") {
    // A missing or empty detail counts as unanswered too; any other text than this opening leads
    // to the second message.
    const isUnanswered = !block.detail || block.detail.startsWith("The user did not answer");
    return (
      <Line>
        {isUnanswered
          ? "Question went unanswered — Tolvo continued with its best judgment."
          : "Tolvo couldn't display a question — it continued with its best judgment."}
      </Line>
    );
  }
  // An empty list in the request falls back to the block's own questions. The form still needs the
  // request itself, because without its requestId neither an answer nor a dismissal could be sent.
  const questions = pending?.questions.length ? pending.questions : (block.questions ?? []);
  if (!pending || questions.length === 0) {
    return (
      <Line>
        <span className="animate-wait">Tolvo is asking a question…</span>
      </Line>
    );
  }
  return (
    <PendingQuestions
      questions={questions}
      onSubmit={(answers) => props.onRespond(pending.requestId, answers)}
      onDismiss={() => props.onRespond(pending.requestId, null)}
    />
  );
}

const Line = ({ children }: { children: ReactNode }) => <p className="text-ui text-muted italic">{children}</p>;

function AnsweredQuestions({ block }: { block: StepBlock }) {
  const questions = block.questions ?? [];
  // Answers are found by the full text of the question, and the first match wins. A missing or
  // empty answer shows as a dash.
  const answerOf = (question: string) => block.answers?.find((each) => each.question === question)?.answer;
  return (
    <ul className="grid gap-1 text-ui text-soft">
      {questions.length === 0 && <AnsweredLine>You answered Tolvo's question</AnsweredLine>}
      {questions.map(({ question, header }) => (
        <AnsweredLine key={question}>
          <span className="text-muted" title={question}>
            {header || question}
          </span>{" "}
          <span className="whitespace-pre-line text-ink">{answerOf(question) || "—"}</span>
        </AnsweredLine>
      ))}
    </ul>
  );
}

const AnsweredLine = ({ children }: { children: ReactNode }) => (
  <li className="flex items-start gap-2">
    <Check aria-hidden="true" strokeWidth={2} className="mt-[3px] size-3.5 flex-none text-success" />
    <span className="min-w-0 break-words">{children}</span>
  </li>
);

type Draft = { picked: string[]; typed: string };

/**
 * True when a text field alone will do: there are no options, or a single-choice question has one
 * option whose label merely invites typing. “Type it below” matches, in any case and anywhere in
 * the label; with multiSelect that lone option stays a button.
 */
const isFreeform = ({ options, multiSelect }: AskUserQuestion): boolean =>
  options.length === 0 ||
  (options.length === 1 && !multiSelect && /type|enter|write|freeform|below|other/i.test(options[0]?.label ?? ""));

/**
 * Shows one question per page and keeps a draft for each, so that going back finds earlier picks
 * and text again. Nothing leaves the form before the last page is submitted, save by Skip or by
 * the single click that answers a lone question.
 */
function PendingQuestions(props: {
  questions: AskUserQuestion[];
  onSubmit: (answers: Record<string, string>) => void;
  onDismiss: () => void;
}) {
  const { questions, onSubmit } = props;
  const [page, setPage] = useState(0);
  // Drafts are keyed by question text, so two questions with the same text would share one. The
  // prefill is read once, on mount; a question that arrives later starts empty through draftOf.
  const [drafts, setDrafts] = useState<Record<string, Draft>>(() =>
    Object.fromEntries(
      questions.map(({ question, prefill }) => [question, { picked: [], typed: prefillText(prefill) }]),
    ),
  );
  // The page is clamped in case the list gets shorter, which leaves current undefined for an empty
  // list alone.
  const current = questions[Math.min(page, questions.length - 1)];
  if (!current) return null;

  const draftOf = (question: string): Draft => drafts[question] ?? { picked: [], typed: "" };
  const draft = draftOf(current.question);
  // Replaces just the current question's draft, and in it just the given fields: typing keeps the
  // picks, and picking keeps the text.
  const change = (next: Partial<Draft>) => setDrafts({ ...drafts, [current.question]: { ...draft, ...next } });
  // Worked out afresh on each render for all pages, not just the current one; a question without
  // pick or text gives an empty string.
  const answers = Object.fromEntries(
    questions.map((question) => [question.question, answerText(question, draftOf(question.question))]),
  );
  const isLast = page >= questions.length - 1;
  const isSingleFreeform = questions.length === 1 && isFreeform(current);
  // A lone single-choice question is sent by the click itself. An address is excepted because its
  // typed text is joined to the picked option, and a click would send the option before the text
  // was there.
  const isOneClick =
    questions.length === 1 && !current.multiSelect && current.kind !== "address" && !isFreeform(current);
  // The last page needs an answer to every question, earlier pages just their own. A lone freeform
  // question may be submitted blank and then sends an empty string.
  const canGoOn = isLast
    ? isSingleFreeform || questions.every(({ question }) => answers[question])
    : Boolean(answers[current.question]);
  // Checks canGoOn itself, since Enter in the input calls it without passing the disabled button.
  const goOn = () => {
    if (!canGoOn) return;
    if (isLast) onSubmit(answers);
    else setPage(page + 1);
  };
  const pick = (label: string) => {
    // The label is handed over directly: a draft changed here would not reach answers until the
    // next render. Text typed in the field is left out.
    if (isOneClick) return onSubmit({ [current.question]: label });
    // With A and B picked, pressing A leaves others as [B], shorter than before, so A is dropped;
    // pressing C leaves both, so C is added at the end. In a single choice the label replaces the
    // former pick, and pressing it again does not clear it.
    const others = draft.picked.filter((each) => each !== label);
    if (!current.multiSelect) return change({ picked: [label] });
    return change({ picked: others.length < draft.picked.length ? others : [...others, label] });
  };
  // Shared by the textarea and the input, so both edit the same typed text; the Enter handler is
  // added to the input alone.
  const typeAnswer = {
    value: draft.typed,
    "aria-label": current.question,
    "data-draft-field": "",
    placeholder: isFreeform(current) ? "Type your answer…" : "Other: type your own answer…",
    className:
      "w-full rounded-control border border-line-field bg-surface px-3 py-2 placeholder:text-muted focus:outline-2 focus:-outline-offset-1 focus:outline-focus",
  };
  return (
    <section className="rounded-card border border-accent-line bg-surface" aria-label="Tolvo is asking">
      <header className="flex items-center gap-2 border-b border-line px-3.5 py-2 text-small text-muted">
        <span className="font-semibold text-accent-ink">Tolvo is asking…</span>
        {questions.length > 1 && `${page + 1} of ${questions.length}`}
        <PlainButton
          size="xs"
          className="ml-auto"
          data-tip="Skip — Tolvo continues with its best judgment"
          onClick={props.onDismiss}
        >
          Skip
        </PlainButton>
      </header>
      <div className="grid gap-3 p-3.5">
        <p className="font-semibold">{current.question}</p>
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
          <textarea {...typeAnswer} rows={3} onChange={(event) => change({ typed: event.target.value })} />
        ) : (
          <input
            {...typeAnswer}
            onChange={(event) => change({ typed: event.target.value })}
            onKeyDown={(press: KeyboardEvent) => press.key === "Enter" && goOn()}
          />
        )}
        {(!isOneClick || draft.typed.trim() !== "") && (
          <footer className="flex items-center justify-end gap-2">
            {page > 0 && (
              <SecondaryButton size="sm" onClick={() => setPage(page - 1)}>
                Back
              </SecondaryButton>
            )}
            {isLast && <span className="text-small text-muted">↵ Enter to submit</span>}
            <PrimaryButton size="sm" disabled={!canGoOn} onClick={goOn}>
              {isLast ? "Submit answers" : "Next"}
            </PrimaryButton>
          </footer>
        )}
      </div>
    </section>
  );
}

/**
 * Holds no state of its own. The aria-pressed attribute also drives the picked colours, so
 * removing it would change the look as well; isMultiple affects nothing but the shape of the mark.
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
        className={`mt-0.5 grid size-4 flex-none place-items-center border border-line-field bg-surface ${
          props.isMultiple ? "rounded-mark" : "rounded-full"
        }`}
      >
        {props.isPicked && <span className={`size-2 bg-action ${props.isMultiple ? "" : "rounded-full"}`} />}
      </span>
      <span className="min-w-0">
        <span className="block font-medium">{props.label}</span>
        {props.description && <span className="block text-small text-muted">{props.description}</span>}
      </span>
    </button>
  );
}

/** What was typed stands for itself; only an address adds to the option it belongs to. */
function answerText({ kind }: AskUserQuestion, { picked, typed }: Draft): string {
  // Picks A and B without text give “A, B”; with “C” typed as well the answer is “C”. For an
  // address, the pick “Office” and the text “Room 4” give “Office — Room 4”.
  const labels = picked.join(", ");
  const text = typed.trim();
  return kind === "address" && labels && text ? `${labels} — ${text}` : text || labels;
}

/**
 * The prefill is not typed as text, so anything but a string becomes an empty field.
 */
const prefillText = (prefill: unknown): string => (typeof prefill === "string" ? prefill : "");
