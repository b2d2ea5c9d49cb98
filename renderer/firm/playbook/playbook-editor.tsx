/** One editor for the instructions of a firm and those of a person. */
import { type ReactNode, useEffect, useState } from "react";
import { ConfirmModal, describeMutationError, PrimaryButton, SteadyLabel, Subject, useLatest } from "../../kit";
import { LeaveGuard } from "../../platform/leave-guard";
import { playbookDraftKey } from "../../platform/unsent-text";
import { forgetText, keepText, readKeptText } from "../../platform/use-kept-text";

const MAX_CHARS = 24_000;
const SAVED_MS = 2500;

/**
 * Only a failure is an object, so `typeof status === "object"` is enough to find the message.
 */
type Status = "idle" | "saving" | "saved" | { error: string };

/**
 * Three texts are weighed against each other: `stored` is what the backend has, `text` is what
 * stands in the field, and `base` is the stored text that the edit started from. `text` against
 * `stored` tells whether there is something to save; `base` against `stored` tells whether
 * somebody else saved in between. An unsaved edit is kept outside the component under `key`, so
 * that the next mount can pick it up with its base.
 */
export function PlaybookEditor(props: {
  /** Of the firm or the person whose instructions these are. */
  ownerId: string;
  title: string;
  description: string;
  /** What is stored; null when there is nothing. */
  value: string | null;
  updatedAt?: number;
  canEdit: boolean;
  emptyHint: string;
  emptyAction?: ReactNode;
  headerAction?: ReactNode;
  /** Ends once the text is stored, and fails with the backend's error. */
  onSave: (markdown: string) => Promise<unknown>;
}) {
  const { value, canEdit } = props;
  const key = playbookDraftKey(props.ownerId);
  const stored = value ?? "";
  // Read once, at mount, and only for somebody who may edit; a reader sees the stored text.
  const [kept] = useState(() => (canEdit ? readKeptText(key) : undefined));
  // `??` and not `||`: a kept draft that is empty is still an edit, made by somebody who deleted
  // everything.
  const [text, setText] = useState(kept?.text ?? stored);
  /** The stored text that the edit began with; none while nothing was typed. */
  const [base, setBase] = useState(kept?.start);
  const [status, setStatus] = useState<Status>("idle");
  const [isAsking, setIsAsking] = useState(false);
  const [seen, setSeen] = useState(stored);
  // This runs during render and not in an effect, so the field is never painted with the outdated
  // text first. `seen` must be set here, or the condition would hold on each render and loop.
  if (seen !== stored) {
    setSeen(stored);
    // Whatever was typed and taken back is no edit either.
    if (base === undefined || text === base || text === seen) {
      // `seen` still holds the previous stored text in this pass. After a save of "B", for
      // instance, a field that still reads "B" follows a colleague's "C", while a field that reads
      // "B and more" is left alone.
      setText(stored);
      setBase(undefined);
    }
  }
  useEffect(() => {
    if (status !== "saved") return;
    const timer = setTimeout(() => setStatus("idle"), SAVED_MS);
    // Without this a new save begun within the 2500 ms would be set back to "idle" by the timer of
    // the one before.
    return () => clearTimeout(timer);
  }, [status]);

  const latest = useLatest(text);
  const isChanged = text !== stored;
  useEffect(() => {
    if (!canEdit) return;
    // Text that equals the stored one again, or has no base, needs no draft, so a finished save
    // clears it too. The check of `canEdit` above comes first so that a mere reader does not erase
    // a draft.
    if (isChanged && base !== undefined) keepText(key, text, base);
    else forgetText(key);
  }, [canEdit, key, isChanged, text, base]);
  // Stores the text as it stood when the save began; `latest` tells afterwards whether typing went
  // on. A failure is not thrown but put into `status`, and text and base stay as they were, so
  // Save can be pressed again.
  const save = async () => {
    setStatus("saving");
    try {
      await props.onSave(text);
      // Whoever typed on during the save goes on from what is stored now.
      setBase(latest.current === text ? undefined : text);
      setStatus("saved");
    } catch (error) {
      const fallback = "Couldn't save — try again.";
      setStatus({ error: describeMutationError("playbook-save", error, undefined, fallback) });
    }
  };
  // An edit begun on "One" while "Two" is stored now is overtaken. Saving then goes through the
  // question below instead of straight to `save`.
  const isOvertaken = base !== undefined && base !== stored;
  return (
    <Subject
      title={props.title}
      about={
        <>
          {props.description}
          {props.updatedAt !== undefined && (
            <span className="block">Last updated {new Date(props.updatedAt).toLocaleDateString()}</span>
          )}
        </>
      }
      actions={props.headerAction}
    >
      {/* It stays while somebody writes: without it the field would jump up under the first letter. */}
      {value === null && (
        <div className="flex flex-wrap items-center gap-x-4 gap-y-2 rounded-card border border-accent-line bg-accent-soft px-4 py-2.5">
          <p className="min-w-0 flex-[1_1_20rem] text-ui text-soft">{props.emptyHint}</p>
          {props.emptyAction}
        </div>
      )}
      <div className="overflow-clip rounded-card border border-line-field bg-surface focus-within:outline-2 focus-within:-outline-offset-1 focus-within:outline-focus">
        <textarea
          aria-label={props.title}
          value={text}
          readOnly={!canEdit}
          spellCheck={false}
          placeholder={canEdit ? "# Playbook\n\nWrite in markdown…" : undefined}
          onChange={(event) => {
            // Only the first keystroke sets the base. Moving it along with later ones would hide
            // that the stored text had changed meanwhile.
            setBase((began) => began ?? stored);
            // A long paste is cut at the limit without a message. The cut applies to input only: a
            // stored text that is longer is shown whole until somebody edits it.
            setText(event.target.value.slice(0, MAX_CHARS));
          }}
          className="block field-sizing-content max-h-[70vh] min-h-90 w-full resize-y px-4 py-3 font-mono text-ui leading-[1.375rem] outline-none read-only:bg-sunken read-only:text-soft"
        />
        <div className="flex min-h-11 items-center gap-3 border-t border-line py-2 pr-2 pl-4">
          <p className="mr-auto text-small text-muted">
            {text.length.toLocaleString()} / {MAX_CHARS.toLocaleString()}
          </p>
          {status === "saved" && (
            <p role="status" className="text-ui font-medium text-success">
              Saved
            </p>
          )}
          {typeof status === "object" && (
            <p role="alert" className="text-ui text-danger">
              {status.error}
            </p>
          )}
          {canEdit && (
            <PrimaryButton
              size="sm"
              disabled={!isChanged || status === "saving"}
              onClick={() => (isOvertaken ? setIsAsking(true) : save())}
            >
              <SteadyLabel show={status === "saving" ? "Saving…" : "Save"} labels={["Save", "Saving…"]} />
            </PrimaryButton>
          )}
        </div>
      </div>
      <ConfirmModal
        open={isAsking}
        title="Replace the newer text?"
        body={
          <>
            <p>
              Somebody has saved another version since you began to write. Yours would take its place. This is theirs:
            </p>
            <pre
              // biome-ignore lint/a11y/noNoninteractiveTabindex: a long one is scrolled by keyboard
              tabIndex={0}
              className="mt-3 max-h-48 overflow-auto rounded-control border border-line bg-sunken px-3 py-2 text-small whitespace-pre-wrap"
            >
              {stored}
            </pre>
          </>
        }
        confirmLabel="Replace it"
        cancelLabel="Keep editing"
        tone="danger"
        onConfirm={() => {
          // The question closes before the save begins, so progress and errors show under the
          // field.
          setIsAsking(false);
          return save();
        }}
        onClose={() => setIsAsking(false)}
      />
      <LeaveGuard on={canEdit && isChanged && base !== undefined} onLeave={() => forgetText(key)}>
        What you wrote in “{props.title}” is not saved and would be lost.
      </LeaveGuard>
    </Subject>
  );
}
