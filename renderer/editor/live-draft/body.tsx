/** A draft open for editing: what has to be said about it, and the paper. */
import type { Editor } from "@tiptap/core";
import { getVersion, sendableSteps } from "prosemirror-collab";
import { type CSSProperties, useEffect, useMemo, useRef, useState } from "react";
import type { HousePageSetup } from "../../../shared/editor/court-page";
import { LinkButton, reportCaught, useLasting, useLatest, useSteady } from "../../kit";
import { useUser } from "../../platform/session/user";
import { useQuietMoment } from "../../platform/typing-pause";
import { DocumentEditor, type QuoteHighlight } from "../shell/document-editor";
import { useDraftSync } from "../sync/use-draft-sync";
import { CourtCautionModal, courtCautionAcknowledged, fingerprint } from "./court-caution";
import { ExternalVersionNotice } from "./external-version";
import { SaveIssuesNotice } from "./save";
import type { OpenDraftState, SaveIssues } from "./state";

export type LiveDraftBodyProps = {
  documentId: string;
  state: OpenDraftState;
  saveIssues: SaveIssues | null;
  /** Whether anybody has edits that are not saved as a version. */
  onDirtyChange: (isDirty: boolean) => void;
  highlight?: QuoteHighlight | null;
};

const LABELS = { loading: "Opening the draft…", noDocument: "This draft isn't available to edit." };
const TROUBLE_SHOWN_AFTER_MS = 3000;

export function LiveDraftBody({ documentId, state, saveIssues, onDirtyChange, highlight }: LiveDraftBodyProps) {
  const { syncId, savedSyncVersion, unsavedEdits, canEdit, courtCaution, externalVersion } = state;
  const { user } = useUser();
  const userId = user?._id ?? "nobody";
  const request = { documentId, syncId, userId, canEdit, savedSyncVersion };
  const { sync, trouble, startAfresh, stranded, dropStranded } = useDraftSync(request);
  const isUnsent = useLasting(trouble === "unsent", TROUBLE_SHOWN_AFTER_MS);
  // A new object with the same page must not make a new editor.
  const court = useSteady(state.court, (before, after) => JSON.stringify(before) === JSON.stringify(after));
  const [editor, setEditor] = useState<Editor>();
  useDirtyTest({ documentId, editor, savedSyncVersion, unsavedEdits, onDirtyChange });
  const [dismissed, setDismissed] = useState<string>();
  const [missingAt, setMissingAt] = useState<number>();
  const isCautionDue = useMemo(
    () =>
      canEdit &&
      courtCaution !== undefined &&
      fingerprint(courtCaution.items) !== dismissed &&
      !courtCautionAcknowledged(documentId, courtCaution.items),
    [canEdit, courtCaution, dismissed, documentId],
  );
  const mayCaution = useQuietMoment(isCautionDue);
  return (
    <div className="flex min-h-0 flex-1 flex-col" style={houseVariables(state.page)}>
      {mayCaution && courtCaution && (
        <CourtCautionModal
          {...courtCaution}
          documentId={documentId}
          onClose={() => setDismissed(fingerprint(courtCaution.items))}
        />
      )}
      {saveIssues && <SaveIssuesNotice issues={saveIssues} />}
      {externalVersion && (
        <ExternalVersionNotice
          documentId={documentId}
          versionNumber={externalVersion.versionNumber}
          held={externalVersion.reason ?? externalVersion.held}
          canEdit={canEdit}
        />
      )}
      {isUnsent && (
        <p role="status" className="flex-none border-b border-accent-line bg-accent-soft px-5 py-1.5 text-ui">
          Your last words aren't saved yet. They are kept on this computer and go out when the connection is back.
        </p>
      )}
      {highlight && missingAt === highlight.setAt && (
        <p role="status" className="flex-none border-b border-accent-line bg-accent-soft px-5 py-1.5 text-ui">
          <strong className="font-semibold">The quoted words are not in this document.</strong>{" "}
          <q className="font-serif">{highlight.quote}</q>
        </p>
      )}
      {trouble === "refused" && (
        <p role="alert" className="flex-none border-b border-danger-line bg-danger-soft px-5 py-1.5 text-ui">
          Your last words don't fit the draft any more and can't be saved. Copy them, then{" "}
          <LinkButton onClick={startAfresh}>open the draft as it is saved</LinkButton>.
        </p>
      )}
      {stranded.length > 0 && (
        <div role="alert" className="flex-none border-b border-danger-line bg-danger-soft px-5 py-1.5 text-ui">
          <p>
            Words that you typed here earlier have no place in the draft any more. Copy what you need, then{" "}
            <LinkButton onClick={dropStranded}>remove them</LinkButton>.
          </p>
          <p className="max-h-24 overflow-y-auto font-serif whitespace-pre-wrap select-text">
            {stranded.map(({ text }) => text).join("\n")}
          </p>
        </div>
      )}
      <DocumentEditor
        docId={syncId}
        sync={sync}
        editable={canEdit}
        page={court}
        houseWidthIn={state.page.paper.widthIn}
        headerText={state.headerText}
        footerText={state.footerText}
        onEditorReady={setEditor}
        assistantHighlight={highlight ?? undefined}
        onQuoteSought={(isFound) => setMissingAt(isFound ? undefined : highlight?.setAt)}
        className="tl-live-draft"
        labels={LABELS}
      />
    </div>
  );
}

/** Nothing when the state of the shared steps can't be read. */
export function editorHasUnsavedEdits(state: Editor["state"], savedSyncVersion: number): boolean | undefined {
  try {
    return getVersion(state) > savedSyncVersion || sendableSteps(state) !== null;
  } catch {
    return undefined;
  }
}

type DirtyTest = Pick<OpenDraftState, "savedSyncVersion" | "unsavedEdits"> & {
  documentId: string;
  editor: Editor | undefined;
  onDirtyChange: (isDirty: boolean) => void;
};

function useDirtyTest({ documentId, editor, savedSyncVersion, unsavedEdits, onDirtyChange }: DirtyTest): void {
  const report = useLatest(onDirtyChange);
  const last = useRef<boolean>(undefined);
  useEffect(() => {
    if (!editor || editor.isDestroyed) return;
    let isReported = false;
    const test = () => {
      const isDirty = editorHasUnsavedEdits(editor.state, savedSyncVersion);
      if (isDirty === undefined && !isReported) {
        isReported = true;
        reportCaught("live-draft-dirty", "collab-state-unreadable", { documentId });
      }
      const next = isDirty ?? unsavedEdits;
      if (last.current !== next) report.current(next);
      last.current = next;
    };
    test();
    editor.on("transaction", test);
    return () => void editor.off("transaction", test);
  }, [editor, documentId, savedSyncVersion, unsavedEdits, report]);
}

/** Word's single line is about 1.15 em high for the faces of the house style. */
const SINGLE_LINE_EM = 1.15;

function houseVariables(page: HousePageSetup): CSSProperties {
  const { font, sizePt, titleSizePt, headingSizePt, lineMultiple, marginsIn, paper } = page;
  return {
    "--tl-font": `"${font.replaceAll('"', "")}"`,
    "--tl-size": `${sizePt}pt`,
    "--tl-title-size": `${titleSizePt}pt`,
    "--tl-heading-size": `${headingSizePt}pt`,
    "--tl-line": String(Math.round(lineMultiple * SINGLE_LINE_EM * 1000) / 1000),
    "--tl-m-top": `${marginsIn.top}in`,
    "--tl-m-right": `${marginsIn.right}in`,
    "--tl-m-bottom": `${marginsIn.bottom}in`,
    "--tl-m-left": `${marginsIn.left}in`,
    "--tl-paper-w": `${paper.widthIn}in`,
    "--tl-paper-h": `${paper.heightIn}in`,
  } as CSSProperties;
}
