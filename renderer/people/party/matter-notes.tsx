import { useMutation } from "convex/react";
import { useEffect, useId, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { errKind, GroupHead, guardAction, INPUT, reportCaught, useLatest, useShown, useUnsaved } from "../../kit";
import { NewerTextChoice, newerWordsIn, tellUnsaved } from "../../platform/newer-text";

const SAVED_MS = 1600;
const LABEL = "Notes for this matter";

type MatterNotesProps = { matterId: Id<"projects">; id: Id<"matterParties">; stored?: string };

/** What holds about a party on this matter only; it saves itself when the field is left. */
export function MatterNotes({ matterId, id, stored = "" }: MatterNotesProps) {
  // Whoever opens the party again while the note is on its way finds it, not the one before.
  const update = useMutation(backend.matterParties.update).withOptimisticUpdate((store, { matterNotes }) => {
    const links = store.getQuery(backend.matterParties.list, { matterId });
    const changed = links?.map((link) =>
      link._id === id && matterNotes !== undefined ? { ...link, matterNotes } : link,
    );
    if (changed) store.setQuery(backend.matterParties.list, { matterId }, changed);
  });
  const statusId = useId();
  /** Until it is saved. A colleague's words come in, but never over what is being written here. */
  const [typed, setTyped] = useState<string>();
  const text = typed ?? stored;
  const [state, setState] = useState<"rest" | "saving" | "saved">("rest");
  const [error, setError] = useState<string>();
  const isShown = useShown();
  const isChanged = text.trim() !== stored.trim();
  useUnsaved(isChanged || state === "saving");
  useEffect(() => {
    if (state !== "saved") return;
    const timer = setTimeout(() => setState("rest"), SAVED_MS);
    return () => clearTimeout(timer);
  }, [state]);

  /** The text that the typed one is to replace. */
  const base = useRef(stored);
  const [newer, setNewer] = useState<ReturnType<typeof newerWordsIn>>();
  const send = (matterNotes: string, from: string) => update({ id, matterNotes, seenTexts: { matterNotes: from } });
  /** One after another: what was typed during a save replaces that save's text only if it was stored. */
  const saves = useRef<Promise<unknown>>(Promise.resolve());
  const sendTyped = () => {
    const run = async () => {
      const edit = { text: text.trim(), from: base.current };
      try {
        await send(edit.text, edit.from);
        base.current = edit.text;
      } catch (failure) {
        if (isShown.current) setNewer(newerWordsIn(failure));
        else tellUnsaved(LABEL, failure, edit, send);
        throw failure;
      }
    };
    saves.current = saves.current.then(run, run);
    return saves.current;
  };
  const save = async () => {
    if (newer) return;
    if (!isChanged) {
      // A space at the end is no note of one's own: kept, it would stand in the way of a colleague's next words.
      if (state !== "saving") setTyped(undefined);
      return;
    }
    setState("saving");
    const isSaved = await guardAction(sendTyped, {
      area: "matter-party-notes",
      ids: { id },
      fallback: "Couldn't save that note — your text is still here; try again.",
      onStart: () => setError(undefined),
      onError: setError,
    });
    // Whoever has written on meanwhile has new words to save.
    if (isSaved) setTyped((now) => (now === text ? undefined : now));
    setState(isSaved ? "saved" : "rest");
  };
  // The sheet may close, or turn to somebody else, while the cursor is still in the field.
  const saveRest = useLatest(() => {
    if (!isChanged) return;
    sendTyped().catch((error) => reportCaught("matter-party-notes", errKind(error), { id }));
  });
  useEffect(() => () => saveRest.current(), [saveRest]);
  const status = { rest: isChanged ? "Unsaved — click away to save" : "", saving: "Saving…", saved: "Saved" }[state];
  return (
    <section className="grid grid-cols-[minmax(0,1fr)] gap-2">
      <GroupHead label={LABEL} />
      <textarea
        rows={3}
        aria-label={LABEL}
        aria-describedby={statusId}
        placeholder="Key witness on the cohabitation timeline · hostile during depo · etc."
        value={text}
        onChange={({ target }) => {
          if (typed === undefined) base.current = stored;
          setTyped(target.value === stored && state !== "saving" ? undefined : target.value);
        }}
        onBlur={() => void save()}
        className={`resize-y py-2 ${INPUT}`}
      />
      {newer ? (
        <NewerTextChoice
          words={newer}
          edit={{ text, from: base.current }}
          save={send}
          onDone={() => {
            setNewer(undefined);
            setError(undefined);
            setTyped((now) => (now === text ? undefined : now));
          }}
        />
      ) : (
        <p
          id={statusId}
          role={error ? "alert" : "status"}
          className={`min-h-4 text-small ${error ? "text-danger" : "text-muted"}`}
        >
          {error ?? status}
        </p>
      )}
    </section>
  );
}
