/** Everything that a viewer shows of a draft that can be edited: its controls, its notices, and the paper itself. */
import { useQuery } from "convex/react";
import { type ReactNode, useState } from "react";
import { api } from "../../../backend/_generated/api";
import { Bones } from "../../kit";
import { lazyPart } from "../../platform/pages";
import { useQuietMoment } from "../../platform/typing-pause";
import type { QuoteHighlight } from "../shell/document-editor";
import { hasOwnUnsavedEdits } from "../sync/open-drafts";
import { ExternalVersionNotice } from "./newer-version";
import { type ImportRefusal, ImportRefusalNotice, LiveDraftControls, MakeEditable } from "./open-for-editing";
import { LiveDraftSave } from "./save";
import { SaveBeforeClose } from "./save-before-close";
import type { SaveIssues } from "./state";

const LiveDraftBody = lazyPart(() => import("./body"), "LiveDraftBody", Opening);

type Request = {
  documentId: string;
  /** Nothing is asked of the backend for other documents. */
  isDraft: boolean;
  highlight?: QuoteHighlight | undefined;
  onClose: () => void;
};

export type LiveDraft = {
  /** In the header: opens the draft for editing, or says why that can't be. */
  controls: ReactNode;
  /** The header's one primary action, while something is unsaved. */
  primary: ReactNode;
  /** Between the header and the document. */
  notice: ReactNode;
  /** In the place of the stored file while the draft is open. */
  body: ReactNode;
  /** Closes the viewer, after asking where this window has unsaved edits. */
  close: () => void;
  /** The same for the Escape key, which in a field of a court block only leaves the field. */
  escape: () => void;
};

export function useLiveDraft({ documentId, isDraft, highlight, onClose }: Request): LiveDraft {
  const state = useQuery(api.liveDrafts.forDocument, isDraft ? { documentId } : "skip");
  const [held, setHeld] = useState(() => blankFor(documentId));
  // What was said about another document is over.
  const shown = held.documentId === documentId ? held : blankFor(documentId);
  const note = (more: Partial<Held>) =>
    setHeld((before) => ({ ...(before.documentId === documentId ? before : blankFor(documentId)), ...more }));
  const { saveIssues, refusal, isDirty, isAsking } = shown;

  const live = state?.state === "live" ? state : undefined;
  const external = live?.externalVersion;
  const isReplaced = external?.held === "no-structure";
  const isMoment = useQuietMoment(isReplaced);
  // Whoever is writing in the draft finishes the sentence first.
  const isHidden = isReplaced && (isMoment || !hasOwnUnsavedEdits(documentId));
  const canSave = live?.canEdit === true && isDirty && !isHidden;
  const onRefused = (next: ImportRefusal | null) => note({ refusal: next });
  const onSaveIssues = (issues: SaveIssues | null) => note({ saveIssues: issues });
  const close = () => (canSave && hasOwnUnsavedEdits(documentId) ? note({ isAsking: true }) : onClose());
  return {
    controls:
      live?.canEdit && isHidden ? (
        // The newest version may be a Word file that can be read, such as one that somebody changed in Word.
        <MakeEditable documentId={documentId} onRefused={onRefused} />
      ) : (
        <LiveDraftControls documentId={documentId} state={state} onImportRefused={onRefused} />
      ),
    primary: canSave && <LiveDraftSave documentId={documentId} onSaveIssues={onSaveIssues} />,
    notice: (
      <>
        {refusal && (!live || isHidden) && <ImportRefusalNotice refusal={refusal} />}
        {live && external && isHidden && (
          <ExternalVersionNotice
            viewing
            documentId={documentId}
            versionNumber={external.versionNumber}
            held={external.reason ?? "no-structure"}
            canEdit={live.canEdit}
          />
        )}
        {isAsking && (
          <SaveBeforeClose
            documentId={documentId}
            onClosed={onClose}
            onCancel={() => note({ isAsking: false })}
            onSaveIssues={onSaveIssues}
          />
        )}
      </>
    ),
    body: live && !isHidden && (
      <LiveDraftBody
        key={live.syncId}
        documentId={documentId}
        state={live}
        saveIssues={saveIssues}
        onDirtyChange={(next) => note({ isDirty: next })}
        highlight={highlight}
      />
    ),
    close,
    escape: () => document.activeElement?.closest("[data-tde-field]") || close(),
  };
}

type Held = {
  documentId: string;
  saveIssues: SaveIssues | null;
  refusal: ImportRefusal | null;
  isDirty: boolean;
  isAsking: boolean;
};

const blankFor = (documentId: string): Held => ({
  documentId,
  saveIssues: null,
  refusal: null,
  isDirty: false,
  isAsking: false,
});

function Opening() {
  return (
    <div role="status" aria-label="Opening the draft…" className="p-8">
      <Bones widths={[60, 90, 80, 95]} />
    </div>
  );
}
