/** What becomes of a text when somebody else has saved another one since its writer began: neither is lost. */
import { ConvexError } from "convex/values";
import { useState } from "react";
import { shorten } from "../../shared/text/cut-text";
import {
  describeMutationError,
  FieldNote,
  isUserFacingBackendError,
  notify,
  PlainButton,
  SecondaryButton,
} from "../kit";

export type NewerWords = { newer: string; writer: string };
type Edit = { text: string; from: string };
/** `from` is the text that the new one is to replace: the server refuses to replace any other. */
type Save = (text: string, from: string) => Promise<unknown>;

const MOST_SHOWN = 160;

/** What stands there now, when the server refused to replace it unseen. */
export function newerWordsIn(failure: unknown): NewerWords | undefined {
  const data = failure instanceof ConvexError ? failure.data : undefined;
  return data?.code === "NEWER_TEXT" ? data : undefined;
}

/** Their text, and below it the lines that are new in one's own. */
export function putBelow(theirs: string, { text, from }: Edit): string {
  const known = new Set(`${from}\n${theirs}`.split("\n").map((line) => line.trim()));
  const own = text.split("\n").filter((line) => !line.trim() || !known.has(line.trim()));
  return [theirs.trim(), own.join("\n").trim()].filter(Boolean).join("\n\n");
}

async function saveBelow(edit: Edit, { newer }: NewerWords, save: Save): Promise<unknown> {
  try {
    return await save(putBelow(newer, edit), newer);
  } catch (failure) {
    const again = newerWordsIn(failure);
    if (!again) throw failure;
    return saveBelow(edit, again, save);
  }
}

/** For a field that has left the screen: the notice holds the only copy of the words. */
export function tellUnsaved(label: string, failure: unknown, edit: Edit, save: Save): void {
  const { text, from } = edit;
  const newer = newerWordsIn(failure);
  const own = putBelow("", edit);
  // They were being put below the newer ones when their field closed.
  if (own && newer && putBelow(newer.newer, edit) === newer.newer) return;
  // Of a long note, what is new in it: the rest is still there.
  const shown = shorten(own || text, MOST_SHOWN);
  const what = text ? `${label} “${shown}” was not saved` : `“${label}” was not removed`;
  const orTell = (saving: Promise<unknown>) => saving.catch((next) => tellUnsaved(label, next, edit, save));
  const action =
    newer && text
      ? { label: "Add below theirs", run: () => orTell(saveBelow(edit, newer, save)) }
      : { label: "Try again", run: () => orTell(save(text, from)) };
  if (!isUserFacingBackendError(failure)) notify(`${what}.`, { tone: "bad", action });
  // What was refused would be refused again.
  else notify(`${what}. ${failure.data.message}`, { tone: "bad", ...(newer && text && { action }) });
}

type NewerTextProps = {
  text: string | undefined;
  writer?: string;
  /** "the notes", where it stands among other fields. */
  what?: string;
  /** Puts one's own words below theirs, in the editor. */
  onPutBelow?: () => void;
};

/** Says in an editor that its text would take the place of one that somebody else has saved since. */
export const NewerText = ({ text, writer = "Somebody", what = "this text", onPutBelow }: NewerTextProps) =>
  text !== undefined && (
    <div role="status" className="mb-2 text-ui wrap-anywhere text-warning">
      {writer} has changed {what} since you began to write. If you save yours, it replaces theirs
      {text.trim() ? ":" : ", which is empty."}
      <p className="whitespace-pre-wrap text-ink">{text}</p>
      {onPutBelow && text.trim() && (
        <SecondaryButton size="sm" onClick={onPutBelow} className="mt-2">
          Put mine below theirs
        </SecondaryButton>
      )}
    </div>
  );

type ChoiceProps = {
  words: NewerWords;
  edit: Edit;
  save: Save;
  /** The words are stored, or given up. */
  onDone: () => void;
};

/** Below a field that saves itself, in which one's own words still stand: shows the newer ones and asks what to do. */
export function NewerTextChoice({ words, edit, save, onDone }: ChoiceProps) {
  const [isBusy, setIsBusy] = useState(false);
  const [shown, setShown] = useState(words);
  const [error, setError] = useState<string>();
  const run = async (store: () => Promise<unknown>) => {
    setIsBusy(true);
    setError(undefined);
    try {
      await store();
      onDone();
    } catch (failure) {
      setShown(newerWordsIn(failure) ?? shown);
      setError(describeMutationError("newer-text", failure));
      setIsBusy(false);
    }
  };
  return (
    <div
      role="alert"
      className="mt-2 grid gap-2 rounded-control border border-warning-line bg-warning-soft p-3 text-ui"
    >
      <p>
        <strong>{shown.writer} has changed this text since you began to write.</strong> Yours is not saved yet.{" "}
        {shown.newer ? "This is theirs:" : "Theirs is empty."}
      </p>
      {shown.newer && (
        <p
          // biome-ignore lint/a11y/noNoninteractiveTabindex: a long one is scrolled by keyboard
          tabIndex={0}
          className="max-h-48 overflow-auto wrap-anywhere whitespace-pre-wrap"
        >
          {shown.newer}
        </p>
      )}
      <FieldNote error={error} />
      <div className="flex flex-wrap gap-2">
        {shown.newer && (
          <SecondaryButton size="sm" disabled={isBusy} onClick={() => run(() => saveBelow(edit, shown, save))}>
            Add mine below theirs
          </SecondaryButton>
        )}
        <SecondaryButton size="sm" disabled={isBusy} onClick={() => run(() => save(edit.text, shown.newer))}>
          Replace theirs
        </SecondaryButton>
        <PlainButton size="sm" disabled={isBusy} onClick={onDone}>
          Discard mine
        </PlainButton>
      </div>
    </div>
  );
}
