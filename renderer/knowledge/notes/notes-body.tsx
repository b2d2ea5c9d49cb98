/** The list of a matter's notes, with the field for a new one above and a search once there are many. */
import { useMutation, useQuery } from "convex/react";
import { type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { Collapse, focusAtEnd, guardAction, ToolSearch } from "../../kit";
import { useSay } from "../../platform/firm";
import { noteDraftKey, readDraft } from "../../platform/unsent-text";
import { useKeptText } from "../../platform/use-kept-text";
import { NoteRow } from "./note-row";
import { countText, FIND_FROM, findNotes, type MatterNote, withOpenEditors } from "./note-rules";
import { NoteWriter, useOneAtATime } from "./note-writer";
import { useSentNote } from "./use-sent-note";

/**
 * Passed through say before it is shown, since it names the assistant.
 */
const EXAMPLE = `Jot case knowledge Tolvo should hold — e.g. "Opposing party's son subpoenaed; deposition Aug 1."`;
/**
 * Counted from the moment the composer opens. At 120 ms the Collapse below, which takes 200 ms, is
 * still unfolding, so the cursor is in place by the time the field has its full height.
 */
const FOCUS_AFTER_MS = 120;

/** A text for a new note that somebody dictated elsewhere; each has a higher number. */
export type NoteSeed = { text: string; n: number };

/**
 * The fields from composing on are handed to the composer as they come; the list itself reads
 * composing just to hold back the empty-state text.
 */
type NotesBodyProps = {
  matterId: Id<"projects">;
  pinned?: ReactNode;
  mayAdd: boolean;
  /** Also the notes of others. */
  mayWrite: boolean;
  /**
   * Held by the parent, because buttons in the section's head and dictated texts open the composer
   * too. It changes here by way of onComposingChange.
   */
  composing: boolean;
  onComposingChange: (isComposing: boolean) => void;
  seed?: NoteSeed;
};

/**
 * Puts the pinned part first, then the composer, then the list. The full notes go to the composer,
 * which looks for its sent text in them, while the rows come from the searched notes plus those
 * with an open editor.
 */
export function NotesBody({ matterId, pinned, mayAdd, mayWrite, ...composer }: NotesBodyProps) {
  // Undefined until the first answer arrives. The code below keeps that apart from an empty list:
  // the count and the "No notes yet" text wait for a real answer.
  const notes = useQuery(backend.memories.listNotes, { matterId });
  const [query, setQuery] = useState("");
  /** As they were when their editors opened. */
  const [edited, setEdited] = useState<readonly MatterNote[]>();
  // What was being changed when somebody looked at another page is still open.
  if (notes && !edited) setEdited(notes.filter(({ _id }) => readDraft(noteDraftKey(_id)) !== ""));
  // Counts all notes, not the matches, so the field doesn't vanish while a query narrows the list.
  // If the sixth of six notes is removed, the field goes and the query stops filtering, but its
  // words stay in state and apply again once there are six.
  const hasSearch = (notes?.length ?? 0) >= FIND_FROM;
  // Without its field a search could not be taken back.
  const sought = hasSearch ? query : "";
  // The count speaks of found, the rows come from shown. With eight notes, two matches and an open
  // editor on a third, the line reads "2 of 8 notes match" above three rows.
  const found = findNotes(notes ?? [], sought);
  const shown = withOpenEditors(found, edited ?? []);
  // Takes out an earlier copy of the note before adding the new one, so an id stands in edited at
  // most once. The functional update lets two rows change in the same moment without one undoing
  // the other.
  const edit = (note: MatterNote, isEdited: boolean) =>
    setEdited((others = []) => [...others.filter(({ _id }) => _id !== note._id), ...(isEdited ? [note] : [])]);
  return (
    <>
      {pinned}
      <NoteComposer matterId={matterId} notes={notes} {...composer} />
      {(shown.length > 0 || sought !== "") && (
        <div className="py-3 pr-4 pl-10.5">
          <div className="mb-2 flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
            {hasSearch && (
              <span className="flex w-84 max-w-full">
                <ToolSearch
                  wide
                  ariaLabel="Find in notes"
                  placeholder="Find in notes — a name, a date, a word"
                  value={query}
                  onChange={setQuery}
                />
              </span>
            )}
            <span role="status" className="text-small text-muted">
              {notes && countText(found.length, notes.length, sought)}
            </span>
          </div>
          {shown.length > 0 ? (
            <ul aria-label="Notes" className="-mx-2 max-h-114 overflow-y-auto px-2">
              {shown.map((note) => (
                <NoteRow
                  key={note._id}
                  matterId={matterId}
                  note={note}
                  canWrite={mayWrite || note.isOwn === true}
                  isGone={notes?.every(({ _id }) => _id !== note._id) === true}
                  isEditing={edited?.some(({ _id }) => _id === note._id) === true}
                  onEditingChange={(isEdited) => edit(note, isEdited)}
                />
              ))}
            </ul>
          ) : (
            <p className="py-2 text-muted">No note mentions “{sought.trim()}”.</p>
          )}
        </div>
      )}
      {notes?.length === 0 && !edited?.length && !composer.composing && (
        <p className="my-4 mr-4 ml-10.5 rounded-control border border-dashed border-line-strong px-4 py-3 text-pretty text-muted">
          No notes yet. Tolvo keeps what it learns about this matter here — deposition dates, who prefers email, what
          not to raise{mayAdd ? " — and you can add one with New note." : "."}
        </p>
      )}
    </>
  );
}

type NoteComposerProps = Omit<NotesBodyProps, "pinned" | "mayAdd" | "mayWrite"> & {
  notes: readonly MatterNote[] | undefined;
};

/**
 * Writes and sends one new note. The text goes through three hands: useKeptText holds it as a
 * draft, useOneAtATime keeps a second Return from sending it again, and useSentNote recognises it
 * if it arrives after the page was left.
 */
function NoteComposer({ matterId, notes, composing, onComposingChange, seed }: NoteComposerProps) {
  const say = useSay();
  const add = useMutation(backend.memories.addNote);
  const field = useRef<HTMLTextAreaElement>(null);
  // The same key tells MatterKnowledgeNotes on mounting whether to begin with the composer open.
  const [text, setText] = useKeptText(noteDraftKey(matterId));
  // Starts at 0 and seeds count from 1, so the first dictated text is taken too.
  const [seeded, setSeeded] = useState(0);
  const [problem, setProblem] = useState<string>();
  const { isBusy, run } = useOneAtATime();
  // State is set during render, which React allows for a component's own state, and it renders
  // again at once. Recording the number is what ends this: without it the same text would be
  // appended on each pass. With "Call Ann" in the field and "Roof leaks" dictated, the field holds
  // both on two lines; a blank field takes the dictated text alone.
  if (seed && seed.n !== seeded) {
    setSeeded(seed.n);
    // What is being written stays; what was dictated follows it.
    setText([text, seed.text].filter((part) => part.trim()).join("\n"));
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: each dictated text takes the focus again
  useEffect(() => {
    // A collapsed field must not go on taking keys. When it opens, the cleanup cancels a focus
    // still pending, so closing within the delay doesn't pull the cursor back.
    if (!composing) return field.current?.blur();
    const timer = setTimeout(() => focusAtEnd(field.current), FOCUS_AFTER_MS);
    return () => clearTimeout(timer);
  }, [composing, seeded]);

  // Shared by Cancel, a finished save and a sent text that turns up among the notes; all three
  // empty the draft, or the composer would be open again on the next visit.
  const close = () => {
    setText("");
    setProblem(undefined);
    onComposingChange(false);
  };
  // The list of texts is memoised because the hook's effect depends on it: a new array on each
  // render would run that effect each time.
  const sent = useSentNote({
    draftKey: noteDraftKey(matterId),
    text,
    notes: useMemo(() => notes?.map(({ content }) => content), [notes]),
    isSaving: isBusy,
    onArrived: close,
  });
  // Return in the writer calls this without looking at canSave, so blank text is turned away here
  // and a second call by run.
  const save = () => {
    const content = text.trim();
    if (!content) return;
    void run(async () => {
      // Marked before the request starts, so that a page left midway still knows which text was on
      // its way.
      sent.begin(content);
      const isSaved = await guardAction(() => add({ matterId, content }), {
        area: "matter-notes",
        ids: { matterId },
        onStart: () => setProblem(undefined),
        onError: setProblem,
      });
      // The mark is settled first, then the composer closes. After a failure the text and the
      // problem stay in the open field for another try.
      sent.end(isSaved);
      if (isSaved) close();
    });
  };
  return (
    <Collapse open={composing} openMs={200} closeMs={200}>
      <div className="border-b border-line py-3 pr-4 pl-10.5">
        <NoteWriter
          field={field}
          label="New note"
          placeholder={say(EXAMPLE)}
          value={text}
          onChange={setText}
          onSave={save}
          onCancel={close}
          canSave={!isBusy && text.trim() !== ""}
          isBusy={isBusy}
          problem={problem}
        />
      </div>
    </Collapse>
  );
}
