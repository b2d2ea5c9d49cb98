/** A lawyer's note on one document, such as “ignore pages 4 to 9”, that Tolvo reads along with it. */
import { useMutation } from "convex/react";
import { useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  focusAtEnd,
  guardAction,
  PlainButton,
  SecondaryButton,
  SteadyLabel,
  TextAreaField,
  useUnsaved,
} from "../../kit";

/** Notes that were begun, and left to look at another document. */
const begun = new Map<Id<"documents">, string>();

/** A short note on one document that the assistant reads with it. */
export function AgentNoteEditor({ documentId, note = "" }: { documentId: Id<"documents">; note?: string }) {
  const save = useMutation(backend.documents.setAgentNote);
  // Without words of one's own, a colleague's new note shows at once.
  const [typed, setTyped] = useState(() => begun.get(documentId));
  const text = typed ?? note;
  const drop = () => {
    setTyped(undefined);
    begun.delete(documentId);
  };
  const write = (next: string) => {
    if (next === note) return drop();
    setTyped(next);
    begun.set(documentId, next);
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
    const isSaved = await guardAction(() => save({ documentId, note: text.trim() }), {
      area: "agent-note",
      ids: { documentId },
      onError: setError,
    });
    setIsSaving(false);
    // What was typed meanwhile is still to be saved.
    if (isSaved && begun.get(documentId) === text) drop();
  };
  return (
    <div ref={form} className="grid gap-2">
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
