/** A question of the assistant: a form while it waits, a line for each answer afterwards. */
import { Check } from "lucide-react";
import { type ReactNode, useEffect } from "react";
import { focusComposer } from "../compose/matter-compose";
import type { StepBlock } from "../turn/turn-state";
import { PendingQuestions } from "./pending-questions";
import { answerLookup, type PendingQuestion, type QuestionAnswers } from "./question-rules";
import { forgetKeptAnswers } from "./use-kept-answers";

export function GuidedQuestionCard(props: {
  block: StepBlock;
  pending?: PendingQuestion;
  /** The user's note, which may answer it in other words; or nothing, for the turn was over with it. */
  followedBy?: "note" | "nothing";
  onRespond: (requestId: string, answers: QuestionAnswers) => void;
}) {
  const { block, pending, followedBy } = props;
  const isOver = block.status !== "running";
  useEffect(() => {
    if (isOver) forgetKeptAnswers(block.id); // However it ended: by an answer given elsewhere, a stop, or the time.
  }, [isOver, block.id]);
  if (block.status === "done" || block.answers) return <AnsweredQuestions block={block} />;
  if (block.status === "error" || block.status === "blocked") {
    const isUnanswered =
      block.status === "blocked" || !block.detail || block.detail.startsWith("The user did not answer");
    if (isUnanswered && followedBy === "note" && block.questions?.length)
      return <Line>Tolvo asked: {block.questions.map(({ question }) => question).join(" ")}</Line>;
    if (followedBy)
      return <Line>{isUnanswered ? "Question went unanswered." : "Tolvo couldn't display a question."}</Line>;
    return (
      <Line>
        {isUnanswered
          ? "Question went unanswered — Tolvo continued with its best judgment."
          : "Tolvo couldn't display a question — it continued with its best judgment."}
      </Line>
    );
  }
  if (!pending?.questions.length || !isAskedBy(block, pending)) {
    return (
      <Line>
        <span className="animate-wait">Tolvo is asking a question…</span>
      </Line>
    );
  }
  const respond = (answers: QuestionAnswers) => {
    forgetKeptAnswers(block.id);
    focusComposer(); // The card goes, and the focus in it.
    props.onRespond(pending.requestId, answers);
  };
  return (
    <PendingQuestions
      key={pending.requestId}
      stepId={block.id}
      questions={pending.questions}
      onSubmit={respond}
      onDismiss={() => respond(null)}
    />
  );
}

/** A request that nobody answered may still be at hand when the next question is being written. */
function isAskedBy({ questions }: StepBlock, pending: PendingQuestion): boolean {
  return !questions?.length || questions[0]?.question === pending.questions[0]?.question;
}

const Line = ({ children }: { children: ReactNode }) => <p className="text-ui text-muted italic">{children}</p>;

function AnsweredQuestions({ block }: { block: StepBlock }) {
  const questions = block.questions ?? [];
  return (
    <ul className="grid gap-1 text-ui text-soft">
      {questions.length === 0 && <AnsweredLine>You answered Tolvo's question</AnsweredLine>}
      {questions.map(({ question, header }) => (
        <AnsweredLine key={question}>
          <span className="text-muted" title={question}>
            {header || question}
          </span>{" "}
          <span className="whitespace-pre-line text-ink">{answerLookup(block.answers, question) || "—"}</span>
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
