/*
 * Asks the questions of the user's edition in a modal and hands the answers on as one markdown
 * text. Answers gather in local state by question id; `compose` turns them into the playbook only
 * when the button is pressed, and `onDone` stores it. If a playbook was stored meanwhile, a
 * question comes before the writing. Success closes the modal through its exit, while a failure
 * leaves it open with the answers in place.
 */
import { useState } from "react";
import {
  BaseModal,
  ConfirmModal,
  describeMutationError,
  ModalCancelButton,
  ModalError,
  PrimaryButton,
  SteadyLabel,
  TextAreaField,
  useModalExit,
} from "../../kit";
import { useOwnEdition } from "../../platform/firm";
import { type Answers, compose, QUESTIONS } from "./quick-start-questions";

/** Five questions that make a firm's first playbook. */
export function PlaybookQuickStart(props: {
  /** Ends once the text is stored. */
  onDone: (markdown: string) => Promise<unknown>;
  onClose: () => void;
  /** Somebody has stored a playbook since the questions were opened. */
  isOvertaken: boolean;
}) {
  const { edition, say } = useOwnEdition();
  const { isExiting, beginExit } = useModalExit(props.onClose);
  const [answers, setAnswers] = useState<Answers>({});
  const [isWriting, setIsWriting] = useState(false);
  const [isAsking, setIsAsking] = useState(false);
  const [error, setError] = useState<string>();
  // `every` is true for an object without entries, so an untouched form counts as empty, as does
  // one that holds only spaces.
  const isEmpty = Object.values(answers).every((answer) => !answer.trim());
  const write = async () => {
    setIsWriting(true);
    setError(undefined);
    try {
      await props.onDone(compose(answers, edition));
      // `isWriting` stays true here on purpose: the button remains disabled while the modal
      // closes, so a second click cannot store the text again.
      beginExit();
    } catch (failure) {
      const fallback = "Couldn't store the playbook — try again.";
      setError(describeMutationError("firm-playbook", failure, { action: "quickStart" }, fallback));
      // Only a failure frees the button, for another try with the same answers.
      setIsWriting(false);
    }
  };
  return (
    <BaseModal
      title="A few quick questions"
      description={say(
        "Answer in your own words — skip any that don't apply. Tolvo turns them into your firm playbook, and you can edit every line after.",
      )}
      maxWidth="max-w-xl"
      isExiting={isExiting}
      onRequestClose={beginExit}
      top={error && <ModalError>{error}</ModalError>}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} />
          <PrimaryButton
            disabled={isEmpty || isWriting}
            onClick={() => (props.isOvertaken ? setIsAsking(true) : write())}
          >
            <SteadyLabel
              show={isWriting ? "Writing…" : "Write my playbook"}
              labels={["Write my playbook", "Writing…"]}
            />
          </PrimaryButton>
        </>
      }
    >
      <div className="grid gap-4">
        {QUESTIONS[edition].map(({ id, label, example }) => (
          <TextAreaField
            key={id}
            label={label}
            rows={2}
            placeholder={example}
            value={answers[id] ?? ""}
            onChange={(answer) => setAnswers((now) => ({ ...now, [id]: answer }))}
          />
        ))}
      </div>
      <ConfirmModal
        open={isAsking}
        title={say("Replace the firm’s playbook?")}
        body="Somebody has written one since you opened these questions. Your answers would take its place."
        confirmLabel="Replace it"
        tone="danger"
        onConfirm={() => {
          // The question goes away first, so that progress and a possible error are seen in the
          // modal beneath it.
          setIsAsking(false);
          return write();
        }}
        onClose={() => setIsAsking(false)}
      />
    </BaseModal>
  );
}
