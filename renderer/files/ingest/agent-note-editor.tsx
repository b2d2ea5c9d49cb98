/** A lawyer's note on one document, such as “ignore pages 4 to 9”, that Tolvo reads along with it. */
import { useMutation } from "convex/react";
import { useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  focusAtEnd,
  guardAction,
  notify,
  PlainButton,
  SecondaryButton,
  SteadyLabel,
  TextAreaField,
  useShown,
  useUnsaved,
} from "../../kit";
import { NewerText } from "../../platform/newer-text";
import { noteDraftKey, readDraft } from "../../platform/unsent-text";
import { forgetText, keepText, readKeptText } from "../../platform/use-kept-text";

/** A short note on one document that the assistant reads with it. */
export function AgentNoteEditor({ documentId, note = "" }: { documentId: Id<"documents">; note?: string }) {
  const save = useMutation(backend.documents.setAgentNote);
  /** Words that were begun stay while another document is looked at. */
  const key = noteDraftKey(documentId);
  const isShown = useShown();
  // Without words of one's own, a colleague's new note shows at once.
  const [typed, setTyped] = useState(() => readKeptText(key)?.text);
  /** The note that the typed words began with. */
  const [start, setStart] = useState(() => readKeptText(key)?.start ?? note);
  const text = typed ?? note;
  const drop = () => {
    setTyped(undefined);
    forgetText(key);
  };
  const write = (next: string) => {
    if (next === note) return drop();
    const began = typed === undefined ? note : start;
    setStart(began);
    setTyped(next);
    keepText(key, next, began);
  };
  useUnsaved(text.trim() !== note);
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<string>();
  const form = useRef<HTMLDivElement>(null);
  // Whatever stands above it, such as the document's name, stays in sight.
  useEffect(() => focusAtEnd(form.current?.querySelector("textarea")), []);
  const store = async () => {
    setIsSaving(true);
    setError(undefined);
    const isSaved = await guardAction(() => save({ documentId, note: text.trim(), seenTexts: { note } }), {
      area: "agent-note",
      ids: { documentId },
      onError: (problem) => {
        if (isShown.current) setError(problem);
        else notify(`Your note for Tolvo was not saved: ${problem}`, { tone: "bad" });
      },
    });
    setIsSaving(false);
    // What was typed meanwhile is still to be saved.
    if (!isSaved) return;
    if (readDraft(key) === text) return drop();
    setStart(text.trim());
    keepText(key, readDraft(key), text.trim());
  };
  return (
    <div ref={form} className="grid gap-2">
      <NewerText text={typed !== undefined && note !== start && note !== text.trim() ? note : undefined} />
      <TextAreaField
        label="Notes for Tolvo"
        rows={2}
        error={error}
        value={text}
        onChange={write}
        placeholder="e.g. Treat as authoritative · ignore pp.4-9 (duplicates) · witness later recanted."
      />
      <div className="flex justify-end gap-2">
        <PlainButton size="sm" disabled={isSaving} onClick={drop}>
          Cancel
        </PlainButton>
        <SecondaryButton size="sm" disabled={isSaving} onClick={store}>
          <SteadyLabel show={isSaving ? "Saving…" : "Save"} labels={["Save", "Saving…"]} />
        </SecondaryButton>
      </div>
    </div>
  );
}
