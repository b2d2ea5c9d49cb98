/** Short notes on how the firm works, which the assistant reads in everybody's conversations. */
import { useMutation, useQuery } from "convex/react";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  CAPS,
  Collapse,
  ConfirmModal,
  describeMutationError,
  PrimaryButton,
  SecondaryButton,
  Subject,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { type FirmMemory, source } from "./firm-memory-origin";
import { CLOSE_MS, useLingering } from "./use-lingering";
import { WaitsBadge } from "./waits-badge";

/**
 * One shared array, so that the fallback stays the same object between renders. A fresh [] each
 * time would look like a changed list to a hook that compares by identity, as useLingering in
 * firm-notes.ts does.
 */
const NONE: FirmMemory[] = [];

/**
 * Shows proposed notes above those in force. Accepting, dismissing and removing only call the
 * backend; the rows move or leave when the query delivers its new lists.
 */
export function FirmMemoryCard({ organizationId }: { organizationId: Id<"organizations"> }) {
  const say = useSay();
  const notes = useQuery(backend.memories.listFirm, { organizationId });
  const resolveProposal = useMutation(backend.memories.resolveProposal);
  const removeFirm = useMutation(backend.memories.removeFirm);
  // Each list lingers by itself, so a note that goes from one to the other can close above while
  // it already stands below.
  const pending = useLingering(notes?.pending ?? NONE);
  const active = useLingering(notes?.active ?? NONE);
  // The proposal whose answer is being stored. While it is set, the Accept and Dismiss buttons of
  // all rows are disabled, so decisions go out one at a time.
  const [decidingId, setDecidingId] = useState<string>();
  const [error, setError] = useState<string>();
  // Holds the whole note and not just its id, because the dialog quotes its content.
  const [removing, setRemoving] = useState<FirmMemory>();
  // Covers loading as well as a firm without notes, since both give empty lists. Rows that are
  // still closing count, so the card stays until the last one has closed.
  if (pending.length === 0 && active.length === 0) return null;

  // Rows on their way out are decided already: with three on screen and one of them leaving, the
  // badge says “2 to review”.
  const waiting = pending.filter((note) => !note.leaving).length;
  // A decision can fail in two ways: the backend answers with an error text, which is shown as it
  // is, or the call throws, which is put into words here. Either way the buttons are released at
  // the end.
  const decide = async (memoryId: FirmMemory["_id"], accept: boolean) => {
    setDecidingId(memoryId);
    setError(undefined);
    try {
      const reply = await resolveProposal({ organizationId, memoryId, accept });
      if (reply.error) setError(reply.error);
    } catch (failure) {
      const ids = { memoryId, accept: String(accept) };
      setError(describeMutationError("firm-memory", failure, ids, "Couldn't save that. Try again."));
    } finally {
      setDecidingId(undefined);
    }
  };
  return (
    <Subject
      title={say("Firm memory")}
      mark={waiting > 0 && <WaitsBadge>{waiting} to review</WaitsBadge>}
      about={say(
        "Short notes on how the firm works, which Tolvo reads in every teammate’s conversations. A note Tolvo writes waits here and is read by no one until an owner or admin accepts it.",
      )}
    >
      <div className="overflow-clip rounded-card border border-line bg-surface">
        {pending.map((note) => (
          <NoteRow key={note._id} note={note} waits>
            <PrimaryButton size="sm" disabled={decidingId !== undefined} onClick={() => decide(note._id, true)}>
              Accept
            </PrimaryButton>
            <SecondaryButton size="sm" disabled={decidingId !== undefined} onClick={() => decide(note._id, false)}>
              Dismiss
            </SecondaryButton>
          </NoteRow>
        ))}
        <Collapse open={error !== undefined}>
          <p role="alert" className="px-4 py-2.5 text-ui text-danger">
            {error}
          </p>
        </Collapse>
        {active.length > 0 && <p className={`px-4 pt-2 ${CAPS}`}>In force</p>}
        {active.map((note) => (
          <NoteRow key={note._id} note={note}>
            <SecondaryButton size="sm" onClick={() => setRemoving(note)}>
              Remove
            </SecondaryButton>
          </NoteRow>
        ))}
      </div>
      <ConfirmModal
        open={removing !== undefined}
        title={say("Remove this firm memory")}
        body={
          <>
            <p>Tolvo will stop reading it in every teammate’s conversations.</p>
            <p className="mt-2">“{removing?.content}”</p>
          </>
        }
        confirmLabel="Remove"
        tone="danger"
        onConfirm={() => removing && removeFirm({ organizationId, memoryId: removing._id })}
        onClose={() => setRemoving(undefined)}
      />
    </Subject>
  );
}

/**
 * A leaving row is drawn closed but still mounted, which gives Collapse time to shut it. Its
 * duration is the CLOSE_MS of the lingering hook, so that the row is not taken away halfway.
 */
const NoteRow = (props: { note: FirmMemory & { leaving: boolean }; waits?: boolean; children: ReactNode }) => (
  <Collapse open={!props.note.leaving} appear closeMs={CLOSE_MS}>
    <div
      className={`flex flex-wrap items-center gap-x-4 gap-y-2 px-4 py-2.5 ${props.waits ? "border-b border-line bg-accent-soft" : ""}`}
    >
      <div className="min-w-0 flex-[1_1_18rem] wrap-anywhere">
        <p>{props.note.content}</p>
        <p className="text-small text-muted">{source(props.note)}</p>
      </div>
      <div className="flex flex-none gap-2">{props.children}</div>
    </div>
  </Collapse>
);
