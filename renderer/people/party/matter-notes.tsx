import { useMutation } from "convex/react";
import { useEffect, useId, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { GroupHead, guardAction, INPUT, notify, tellFailure, useLatest, useShown, useUnsaved } from "../../kit";

const SAVED_MS = 1600;
const LOST = "The note that you just wrote about somebody on the matter couldn't be saved. Please write it again.";

/** What holds about a party on this matter only; it saves itself when the field is left. */
export function MatterNotes({ id, stored = "" }: { id: Id<"matterParties">; stored?: string }) {
  const update = useMutation(backend.matterParties.update);
  const statusId = useId();
  const [text, setText] = useState(stored);
  const [base, setBase] = useState(stored);
  const [state, setState] = useState<"rest" | "saving" | "saved">("rest");
  /** What is on its way; whoever writes on meanwhile has new words to save. */
  const [sent, setSent] = useState<string>();
  const [error, setError] = useState<string>();
  const isShown = useShown();
  if (stored !== base) {
    // A colleague's words come in, but never over what is being written here.
    setBase(stored);
    if (text.trim() === (sent ?? base).trim()) setText(stored);
  }
  const isChanged = text.trim() !== (sent ?? stored).trim();
  useUnsaved(isChanged);
  useEffect(() => {
    if (state !== "saved") return;
    const timer = setTimeout(() => setState("rest"), SAVED_MS);
    return () => clearTimeout(timer);
  }, [state]);

  const save = async () => {
    if (!isChanged) return;
    const matterNotes = text.trim();
    setState("saving");
    setSent(matterNotes);
    const isSaved = await guardAction(() => update({ id, matterNotes }), {
      area: "matter-party-notes",
      ids: { id },
      fallback: "Couldn't save that note — your text is still here; try again.",
      onStart: () => setError(undefined),
      onError: (problem) => (isShown.current ? setError(problem) : notify(LOST, { tone: "bad" })),
    });
    setSent((latest) => (latest === matterNotes ? undefined : latest));
    setState(isSaved ? "saved" : "rest");
  };
  // The sheet may close, or turn to somebody else, while the cursor is still in the field.
  const unsaved = useLatest(isChanged ? text.trim() : undefined);
  useEffect(
    () => () => {
      const matterNotes = unsaved.current;
      if (matterNotes !== undefined)
        void update({ id, matterNotes }).catch(tellFailure("matter-party-notes", { id }, LOST));
    },
    [id, unsaved, update],
  );
  const status = { rest: isChanged ? "Unsaved — click away to save" : "", saving: "Saving…", saved: "Saved" }[state];
  return (
    <section className="grid grid-cols-[minmax(0,1fr)] gap-2">
      <GroupHead label="Notes for this matter" />
      <textarea
        rows={3}
        aria-label="Notes for this matter"
        aria-describedby={statusId}
        placeholder="Key witness on the cohabitation timeline · hostile during depo · etc."
        value={text}
        onChange={(event) => setText(event.target.value)}
        onBlur={() => void save()}
        className={`resize-y py-2 ${INPUT}`}
      />
      <p
        id={statusId}
        role={error ? "alert" : "status"}
        className={`min-h-4 text-small ${error ? "text-danger" : "text-muted"}`}
      >
        {error ?? status}
      </p>
    </section>
  );
}
