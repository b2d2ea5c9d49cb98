/*
 * Shows the matter's knowledge section and owns the state of its two editors, one for the standing
 * note and one for a new note. Buttons in the section's head, drafts left from an earlier visit
 * and requests from elsewhere in the app can each open an editor; NotesBody and MatterNotesCard
 * receive that state and report back when it changes. Dictated text arrives as a numbered seed,
 * which travels through NotesBody to the composer. The same number also feeds the signal that
 * opens the section.
 */
import { useQuery } from "convex/react";
import { useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { CAPS, KnowledgeSection, PrimaryButton, SecondaryButton } from "../../kit";
import type { MatterRecord } from "../../platform/matter/matter-record";
import { isMatterAdmin, mayAdd, mayWork } from "../../platform/matter/matter-rights";
import { onNewNoteRequest, takeNewNoteRequest } from "../../platform/matter/note-request";
import { useSharedWith } from "../../platform/matter/shared-with";
import { matterTextDraftKey, noteDraftKey, readDraft } from "../../platform/unsent-text";
import { MatterText } from "../matter-text";
import { latestNote } from "./note-rules";
import { type NoteSeed, NotesBody } from "./notes-body";

/** Everything the assistant keeps in mind about the matter: the standing note, then the notes. */
export function MatterKnowledgeNotes({ matterId }: { matterId: Id<"projects"> }) {
  // Four separate subscriptions that answer in their own time. Just the matter is waited for; the
  // title's count stays out until the notes are there, and the rights helpers take access as it
  // stands.
  const matter = useQuery(backend.projects.get, { matterId });
  const access = useQuery(backend.projects.myAccess, { matterId });
  const notes = useQuery(backend.memories.listNotes, { matterId });
  const sharedWith = useSharedWith(matterId);
  // What was being written when somebody looked at another page is still open.
  const [isEditing, setIsEditing] = useState(() => readDraft(matterTextDraftKey(matterId, "description")) !== "");
  // The initialiser runs once, on mounting, so emptying the draft later doesn't close the composer
  // by itself.
  const [isComposing, setIsComposing] = useState(() => readDraft(noteDraftKey(matterId)) !== "");
  // Grows with each press of a head button. Added to the seed's number it makes openSignal, which
  // therefore changes for a press and for a dictated text alike, even if the editor in question
  // was open before.
  const [openings, setOpenings] = useState(0);
  const [seed, setSeed] = useState<NoteSeed>();
  // Takes a request that was made before this section was mounted, then listens for later ones;
  // the returned function ends the listening when the matter changes or the section goes.
  useEffect(() => {
    const take = () => {
      const request = takeNewNoteRequest(matterId);
      if (!request) return;
      // The number rises even when the same words are dictated twice, so the composer can tell a
      // second text from a mere render: the first seed is 1, the next 2.
      setSeed((last) => ({ text: request.text, n: (last?.n ?? 0) + 1 }));
      setIsComposing(true);
    };
    take();
    return onNewNoteRequest(take);
  }, [matterId]);

  // Stands below the hooks, since React needs them called in the same order on each render, with
  // or without a matter.
  if (!matter) return null;
  // Builds the click handler for either editor: given setIsEditing or setIsComposing, it raises
  // the signal that unfolds the section and turns that editor on.
  const open = (start: (isOn: boolean) => void) => () => {
    setOpenings(openings + 1);
    start(true);
  };
  return (
    <KnowledgeSection
      id="notes"
      title="What Tolvo knows"
      count={
        notes &&
        [
          counted(matter.description?.trim() ? 1 : 0, "standing note"),
          counted(notes.length, "note"),
          // The client may be among them, about whom some notes are.
          sharedWith,
        ].join(" · ")
      }
      summary={latestNote(notes)}
      openSignal={openings + (seed?.n ?? 0)}
      actions={
        <>
          {isMatterAdmin(access) && (
            <SecondaryButton size="sm" disabled={isEditing} onClick={open(setIsEditing)}>
              Edit standing note
            </SecondaryButton>
          )}
          {mayAdd(access) && (
            <PrimaryButton size="sm" plus disabled={isComposing} onClick={open(setIsComposing)}>
              New note
            </PrimaryButton>
          )}
        </>
      }
    >
      <NotesBody
        matterId={matterId}
        mayAdd={mayAdd(access)}
        mayWrite={mayWork(access)}
        composing={isComposing}
        onComposingChange={setIsComposing}
        seed={seed}
        pinned={
          <div className="border-b border-line py-4 pr-4 pl-10.5">
            <MatterNotesCard matter={matter} editing={isEditing} onEditingChange={setIsEditing} />
          </div>
        }
      />
    </KnowledgeSection>
  );
}

/**
 * Hands its own props on to MatterText, so the caller keeps the editing state. The children are
 * the reading view: the trimmed description, or a prompt when it is missing or blank.
 */
export const MatterNotesCard = (props: {
  matter: MatterRecord;
  editing: boolean;
  onEditingChange: (isEditing: boolean) => void;
}) => (
  <>
    <h3 className={`mb-1 ${CAPS}`}>Standing note · read every turn</h3>
    <MatterText
      {...props}
      field="description"
      label="Standing note"
      rows={3}
      placeholder="Who we act for, what the dispute is, what never to do…"
    >
      {props.matter.description?.trim() ? (
        <p dir="auto" className="max-w-thread text-read wrap-anywhere">
          {props.matter.description.trim()}
        </p>
      ) : (
        <p className="max-w-thread text-pretty text-muted">
          Nothing yet. Add the context Tolvo should hold on every turn — who we act for, what the dispute is, what never
          to do.
        </p>
      )}
    </MatterText>
  </>
);
