/*
 * Lists the documents that a matter's papers mention but the file doesn't hold, and takes an
 * answer on each. Pressing a verdict saves nothing yet: it puts the description and verdict into
 * the list's state, which opens a form under that row, and submitting that form calls the backend.
 * The to-do button opens a task form instead, and records no verdict. Open rows and past answers
 * both come in as props, so saving or undoing an answer moves a row only once the caller passes
 * new lists.
 */
import { useMutation } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { Check } from "lucide-react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { missingDocKey } from "../../../shared/documents/missing-document";
import {
  INPUT,
  ofFirstPress,
  Paper,
  PlainButton,
  reportOnly,
  SecondaryButton,
  SteadyLabel,
  tellFailure,
} from "../../kit";
import { ManyRows } from "./many-rows";
import type { MatterMap } from "./matter-map";
import { percent } from "./review-rules";
import { TaskQuickAdd } from "./task-quick-add";

/**
 * Both types follow the backend query, so a verdict added there reaches the props and state here
 * without another edit.
 */
type Answer = FunctionReturnType<typeof backend.intake.matterMap.listMissingReviews>[number];
type Verdict = Answer["verdict"];
/**
 * The map may be absent and its list optional; both are stripped to get at the type of one entry.
 */
export type MissingDoc = NonNullable<NonNullable<MatterMap>["missingDocs"]>[number];

/**
 * The label and tip serve the buttons in each row; ask and mark serve the form that opens after a
 * press. "as const" keeps the verdicts as literal types, which the backend call needs.
 */
const VERDICTS = [
  {
    verdict: "have_it",
    label: "Have it",
    tip: "We already have this document",
    ask: "Which document is it? (optional — Tolvo reads this)",
    mark: "Mark as have it",
  },
  {
    verdict: "not_needed",
    label: "Not needed",
    tip: "Not needed for this matter",
    ask: "Why not needed? (optional — Tolvo reads this)",
    mark: "Mark not needed",
  },
] as const;
/**
 * The submit button hands SteadyLabel every wording it can show, along with the current one.
 */
const MARKS = VERDICTS.map(({ mark }) => mark);

const COLUMNS = "grid-cols-[minmax(0,1fr)_auto] @3xl:grid-cols-[minmax(0,1fr)_7rem_auto]";

/** Documents that the file speaks of and does not hold: each is got, found, or not needed. */
export function MissingDocuments(props: {
  matterId: Id<"projects">;
  mapId: string;
  /**
   * The caller has already taken out what was answered; nothing here compares the two lists.
   */
  open: readonly MissingDoc[];
  answers: readonly Answer[];
  /** The keys of the tasks that came from such documents. */
  onTodoList: ReadonlySet<string>;
  /**
   * When false, the answer buttons and Undo both disappear, while the lists stay readable.
   */
  canAnswer: boolean;
}) {
  const { matterId, open, answers, canAnswer } = props;
  // A verdict that was pressed but isn't saved yet. There is one for the whole list, so pressing a
  // verdict on another row closes the first form and loses its note.
  const [answered, setAnswered] = useState<{ description: string; verdict: Verdict }>();
  // The description whose task form is open. It gives the title, and its key goes with the task,
  // so that the row can later show the to-do as made.
  const [task, setTask] = useState<string>();
  return (
    <Paper className="@container">
      {open.length === 0 ? (
        <p className="px-4 py-3 text-muted">Nothing left to check — every reference has an answer.</p>
      ) : (
        <>
          <div className={`grid gap-x-6 px-4 py-2 text-small text-muted ${COLUMNS}`}>
            <span>Document Tolvo saw referenced</span>
            <span className="hidden @3xl:block">Likely missing</span>
            <span className="w-68">{canAnswer && "Your answer"}</span>
          </div>
          <div className="border-t border-line">
            <ManyRows
              isList
              rows={open.map(({ description, confidence }) => {
                // The description is a row's identity here, as it is for the list key and the
                // backend calls.
                const isAnswered = answered?.description === description;
                // The form is keyed by its verdict: going from "Have it" to "Not needed" on the
                // same row mounts a new one, so a note written as the answer to one question isn't
                // sent as the answer to the other.
                return (
                  <li key={description} className={`grid items-center gap-x-6 gap-y-2 px-4 py-2 ${COLUMNS}`}>
                    <span className="min-w-0 wrap-anywhere">{description}</span>
                    <span className="hidden items-center gap-2 text-ui text-muted @3xl:flex">
                      {confidence !== undefined && (
                        <>
                          <span aria-hidden="true" className="h-1 w-12 overflow-hidden rounded-full bg-sunken">
                            <span className="block h-full bg-faint" style={{ width: percent(confidence) }} />
                          </span>
                          {percent(confidence)}
                        </>
                      )}
                    </span>
                    <span className="flex w-68 justify-end">
                      {canAnswer && (
                        <Answers
                          description={description}
                          isTodo={props.onTodoList.has(missingDocKey(description))}
                          chosen={isAnswered ? answered.verdict : undefined}
                          onTodo={() => setTask(description)}
                          onVerdict={(verdict) => setAnswered({ description, verdict })}
                        />
                      )}
                    </span>
                    {isAnswered && (
                      <AnswerLine
                        key={answered.verdict}
                        matterId={matterId}
                        {...answered}
                        onClose={() => setAnswered(undefined)}
                      />
                    )}
                  </li>
                );
              })}
            />
          </div>
        </>
      )}
      {answers.length > 0 && <Answered matterId={matterId} answers={answers} canUndo={canAnswer} />}
      {task !== undefined && (
        <TaskQuickAdd
          matterId={matterId}
          initialTitle={`Obtain: ${task}`}
          sourceRef={[{ type: "matterMap", id: props.mapId }]}
          sourceKey={missingDocKey(task)}
          onClose={() => setTask(undefined)}
        />
      )}
    </Paper>
  );
}

/**
 * The to-do button is disabled once a task exists, but the verdict buttons stay usable: a task to
 * get the document doesn't answer the reference, and the row remains open.
 */
function Answers(props: {
  description: string;
  isTodo: boolean;
  chosen: Verdict | undefined;
  onTodo: () => void;
  onVerdict: (verdict: Verdict) => void;
}) {
  // Hover colour applies only to buttons that are neither disabled nor pressed, so it doesn't
  // cover the colours of those two states.
  const look = "h-7 px-3 text-ui font-medium whitespace-nowrap not-disabled:not-aria-pressed:hover:bg-hover";
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row of joined buttons
    <span
      role="group"
      aria-label={`Your answer on ${props.description}`}
      className="inline-flex divide-x divide-line overflow-hidden rounded-control border border-line-strong bg-surface"
    >
      <button
        type="button"
        disabled={props.isTodo}
        data-tip={props.isTodo ? "Already on the to-do list" : "Turn into a to-do"}
        onClick={props.onTodo}
        className={`${look} disabled:bg-action-soft disabled:text-action`}
      >
        <SteadyLabel show={props.isTodo ? "✓ To-do" : "To-do"} labels={["✓ To-do", "To-do"]} />
      </button>
      {VERDICTS.map(({ verdict, label, tip }) => (
        <button
          key={verdict}
          type="button"
          aria-pressed={props.chosen === verdict}
          data-tip={tip}
          onClick={() => props.onVerdict(verdict)}
          className={`${look} aria-pressed:bg-action aria-pressed:text-on-action`}
        >
          {label}
        </button>
      ))}
    </span>
  );
}

/**
 * Holds the note and the failure message for one pending verdict. Cancel discards both without a
 * call to the backend.
 */
function AnswerLine(props: { matterId: Id<"projects">; description: string; verdict: Verdict; onClose: () => void }) {
  const { matterId, description, verdict } = props;
  const review = useMutation(backend.intake.matterMap.reviewMissingDoc);
  const [note, setNote] = useState("");
  const [hasFailed, setHasFailed] = useState(false);
  // The question and the button text come from the same entry as the pressed button. The fallback
  // satisfies the type of find, which may return undefined.
  const { ask, mark } = VERDICTS.find((each) => each.verdict === verdict) ?? VERDICTS[0];
  const submit = async (press: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    press.preventDefault();
    setHasFailed(false);
    try {
      // A blank note leaves the field out altogether: "  " trims to an empty string, and spreading
      // that adds no property. " in binder 3 " is sent as "in binder 3".
      await review({ matterId, description, verdict, ...(note.trim() && { note: note.trim() }) });
      // Closes only after the backend has accepted the answer; on failure the form stays open with
      // the note as typed.
      props.onClose();
    } catch (error) {
      // The error is reported here, and the person is told by the line under the input, next to
      // the note they can send again.
      reportOnly("review", { action: "reviewMissingDoc" })(error);
      setHasFailed(true);
    }
  };
  return (
    <form onSubmit={submit} className="col-span-full flex flex-wrap items-center gap-2">
      <input
        // biome-ignore lint/a11y/noAutofocus: the line opens for typing, by a press of its own
        autoFocus
        type="text"
        aria-label={ask}
        placeholder={ask}
        value={note}
        onChange={(event) => setNote(event.target.value)}
        className={`h-8 min-w-0 flex-[1_1_16rem] ${INPUT}`}
      />
      <SecondaryButton size="sm" type="submit">
        <SteadyLabel show={mark} labels={MARKS} />
      </SecondaryButton>
      <PlainButton size="sm" onClick={props.onClose}>
        Cancel
      </PlainButton>
      {hasFailed && (
        <p role="alert" className="basis-full text-small text-danger">
          That answer wasn’t saved. Try again.
        </p>
      )}
    </form>
  );
}

/**
 * The answers already given, with the note beside each. Undo asks the backend to reopen the
 * reference, and the entry stays until the answers prop no longer holds it.
 */
function Answered({
  matterId,
  answers,
  canUndo,
}: {
  matterId: Id<"projects">;
  answers: readonly Answer[];
  canUndo: boolean;
}) {
  const reopen = useMutation(backend.intake.matterMap.reopenMissingDoc);
  return (
    <section aria-label="Answered" className="border-t border-line px-4 py-2.5">
      <h3 className="text-small text-muted">Answered</h3>
      <ul>
        {answers.map(({ _id, description, verdict, note }) => (
          <li key={_id} className="flex items-center gap-2 py-1 text-ui text-soft">
            {verdict === "have_it" ? (
              <Check aria-hidden="true" className="icon icon-sm text-success" />
            ) : (
              <span aria-hidden="true" className="w-3.5 flex-none text-center">
                —
              </span>
            )}
            <span className="min-w-0 flex-1 wrap-anywhere">
              {description} · {verdict === "have_it" ? "have it" : "not needed"}
              {note && ` · ${note}`}
            </span>
            {canUndo && (
              <PlainButton
                size="xs"
                aria-label={`Undo the answer on ${description}`}
                onClick={ofFirstPress(() => {
                  // Names the reference by its description, as the saving call does, and not by
                  // the answer's id. A failure is caught here, as nothing awaits the promise.
                  reopen({ matterId, description }).catch(tellFailure("review", { action: "reopenMissingDoc" }));
                })}
              >
                Undo
              </PlainButton>
            )}
          </li>
        ))}
      </ul>
    </section>
  );
}
